import { CoreNavigator, type NavigationOptions } from '@core/services/navigator';
import { CoreCourse } from '../services/course';
import type { ModuleDisplayData } from '../services/module-delegate';
import type { CourseModuleRecord } from '../services/types';

/** Base of the activity types: they add their names, what they support, and how they differ. */
export class CoreModuleHandlerBase {
    /** First part of the type's routes, such as "mod_folder". */
    protected pageName = '';

    async isEnabled(): Promise<boolean> {
        return true;
    }

    getData(
        module: CourseModuleRecord,
        _courseId?: number,
        _sectionId?: number,
        _forCoursePage?: boolean,
    ): ModuleDisplayData | Promise<ModuleDisplayData> {
        return {
            icon: this.getIconSrc(module, module.modicon) as string,
            title: module.name,
            class: `addon-mod_${module.modname}-handler`,
            showDownloadButton: true,
            action: (_, opened, courseId, options) => this.openActivityPage(opened, courseId, options),
        };
    }

    async openActivityPage(
        module: CourseModuleRecord,
        courseId: number,
        options: NavigationOptions = {},
    ): Promise<void> {
        if (!CoreCourse.moduleHasView(module)) {
            return;
        }

        options.params = { ...options.params, module };
        await CoreNavigator.navigateToSitePath(`${this.pageName}/${courseId}/${module.id}`, options);
    }

    getIconSrc(module?: CourseModuleRecord, modicon?: string): string | undefined | Promise<string | undefined> {
        return module ? CoreCourse.getModuleIconSrc(module.modname, modicon) : modicon;
    }
}
