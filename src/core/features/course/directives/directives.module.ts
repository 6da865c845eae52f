import { CoreCourseDownloadModuleMainFileDirective } from './download-module-main-file';

/** For the templates of site plug-ins. */
export const CoreCourseDirectivesModule = [CoreCourseDownloadModuleMainFileDirective];
