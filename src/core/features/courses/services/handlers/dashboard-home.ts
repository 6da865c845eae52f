/*
 * Describes the dashboard as an entry of the home page: whether it is shown, where it ranks and
 * which page it opens.
 */
import { Injectable } from '@angular/core';
import type { HomeHandler, HomeHandlerData } from '@core/features/mainmenu/services/home-delegate';
import { CoreSites } from '@core/services/sites';
import { makeSingleton } from '@core/singletons/singletons';
import { CoreCoursesDashboard } from '../dashboard';

/** Offers the dashboard on the home page. */
@Injectable({ providedIn: 'root' })
export class CoreDashboardHomeHandlerService implements HomeHandler {
    /**
     * The handler for dashboard links builds its path from this name as well, so both lead to the
     * same page.
     */
    static readonly PAGE_NAME = 'dashboard';

    readonly name = 'CoreCoursesDashboard';
    readonly priority = 1100;

    /**
     * The entry is hidden only if the site can tell its blocks and has the dashboard switched off.
     * The setting isn't even looked at when the function for blocks is missing.
     */
    async isEnabled(): Promise<boolean> {
        // Sites that can't tell their blocks get those that everybody needs.
        const siteId = CoreSites.getCurrentSiteId();

        return !(await CoreCoursesDashboard.isAvailable(siteId)) || !(await CoreCoursesDashboard.isDisabled(siteId));
    }

    getDisplayData(): HomeHandlerData {
        return {
            title: 'core.courses.myorvela',
            page: CoreDashboardHomeHandlerService.PAGE_NAME,
            class: 'core-courses-dashboard-handler',
        };
    }
}

export const CoreDashboardHomeHandler = makeSingleton(CoreDashboardHomeHandlerService);
