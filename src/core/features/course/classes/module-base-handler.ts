import { CoreConstants } from '@core/constants';
import { CoreNavigator, type NavigationOptions } from '@core/services/navigator';
import { CoreCourse } from '../services/course';
import type { ModuleDisplayData } from '../services/module-delegate';
import type { CourseModuleRecord } from '../services/types';

/** What types support that are only read, such as a page. */
export const READING_FEATURES = {
    [CoreConstants.FEATURE_MOD_ARCHETYPE]: CoreConstants.MOD_ARCHETYPE_RESOURCE,
    [CoreConstants.FEATURE_GROUPS]: false,
    [CoreConstants.FEATURE_GROUPINGS]: false,
    [CoreConstants.FEATURE_MOD_INTRO]: true,
    [CoreConstants.FEATURE_COMPLETION_TRACKS_VIEWS]: true,
    [CoreConstants.FEATURE_GRADE_HAS_GRADE]: false,
    [CoreConstants.FEATURE_GRADE_OUTCOMES]: false,
    [CoreConstants.FEATURE_BACKUP_ORVELA2]: true,
    [CoreConstants.FEATURE_SHOW_DESCRIPTION]: true,
    [CoreConstants.FEATURE_MOD_PURPOSE]: CoreConstants.MOD_PURPOSE_CONTENT,
};

/** What sites expect of the types in which people do something, alone or in groups. Grades and the purpose are added. */
export const ACTIVITY_FEATURES = {
    [CoreConstants.FEATURE_GROUPS]: true,
    [CoreConstants.FEATURE_GROUPINGS]: true,
    [CoreConstants.FEATURE_MOD_INTRO]: true,
    [CoreConstants.FEATURE_COMPLETION_TRACKS_VIEWS]: true,
    [CoreConstants.FEATURE_GRADE_HAS_GRADE]: false,
    [CoreConstants.FEATURE_GRADE_OUTCOMES]: false,
    [CoreConstants.FEATURE_BACKUP_ORVELA2]: true,
    [CoreConstants.FEATURE_SHOW_DESCRIPTION]: true,
};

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
            action: CoreCourse.moduleHasView(module)
                ? (_, opened, courseId, options) => this.openActivityPage(opened, courseId, options)
                : undefined,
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
