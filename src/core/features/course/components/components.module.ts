import { CoreCourseFormatComponent } from './course-format/course-format';
import { CoreModIconComponent } from './mod-icon/mod-icon';
import { CoreCourseModuleCompletionComponent } from './module-completion/module-completion';
import { CoreCourseModuleDescriptionComponent } from './module-description/module-description';
import { CoreCourseModuleInfoComponent } from './module-info/module-info';
import { CoreCourseModuleManualCompletionComponent } from './module-manual-completion/module-manual-completion';
import { CoreCourseModuleNavigationComponent } from './module-navigation/module-navigation';
import { CoreCourseModuleComponent } from './module/module';
import { CoreCourseTagAreaComponent } from './tag-area/tag-area';
import { CoreCourseUnsupportedModuleComponent } from './unsupported-module/unsupported-module';

/** The components that show activities and how far the user is, for activity types, blocks and site plug-ins. */
export const CoreCourseComponentsModule = [
    CoreCourseFormatComponent,
    CoreCourseModuleCompletionComponent,
    CoreCourseModuleComponent,
    CoreCourseModuleDescriptionComponent,
    CoreCourseModuleInfoComponent,
    CoreCourseModuleManualCompletionComponent,
    CoreCourseModuleNavigationComponent,
    CoreCourseTagAreaComponent,
    CoreCourseUnsupportedModuleComponent,
    CoreModIconComponent,
];
