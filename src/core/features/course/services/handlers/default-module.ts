import { Injectable } from '@angular/core';
import { CoreNavigator, type NavigationOptions } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreCourse } from '../course';
import type { ActivityTypeHandler, ModuleDisplayData } from '../module-delegate';
import type { CourseModuleRecord } from '../types';

/** Shows activities of types that the app doesn't know, or that the site has switched off: they open on the site. */
@Injectable({ providedIn: 'root' })
export class CoreCourseModuleDefaultHandler implements ActivityTypeHandler {
    name = 'CoreCourseModuleDefault';
    modName = 'default';

    async isEnabled(): Promise<boolean> {
        return true;
    }

    getData(module: CourseModuleRecord): ModuleDisplayData {
        const data: ModuleDisplayData = {
            icon: CoreCourse.getModuleIconSrc(module.modname, module.modicon),
            title: module.name,
            class: `core-course-default-handler core-course-module-${module.modname}-handler`,
            showDownloadButton: false,
            action: (_, opened, courseId, options) => this.openActivityPage(opened, courseId, options),
        };

        if (module.url) {
            data.buttons = [
                {
                    icon: 'fas-up-right-from-square',
                    label: 'core.openinbrowser',
                    action: async event => {
                        event.preventDefault();
                        event.stopPropagation();
                        await CoreSites.getCurrentSite()?.openInBrowserWithAutoLogin(module.url ?? '');
                    },
                },
            ];
        }

        return data;
    }

    /** A page that says why the activity isn't shown, and leads to the site. */
    async openActivityPage(
        module: CourseModuleRecord,
        courseId: number,
        options: NavigationOptions = {},
    ): Promise<void> {
        await CoreNavigator.navigateToSitePath(`course/${courseId}/${module.id}/module-preview`, {
            ...options,
            params: { ...options.params, module },
        });
    }

    /** For all types that say nothing else: their screens have no refresher of their own. */
    displayRefresherInSingleActivity(): boolean {
        return true;
    }
}
