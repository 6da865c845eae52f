/*
 * Sends links to the dashboard of a site to the dashboard inside the app's home page.
 */
import { Injectable } from '@angular/core';
import { CoreContentLinksHandlerBase } from '@core/features/contentlinks/classes/base-handler';
import type { ContentLinkAction } from '@core/features/contentlinks/services/contentlinks-delegate';
import { CoreMainMenuHomeHandlerService } from '@core/features/mainmenu/services/handlers/home';
import { CoreNavigator } from '@core/services/navigator';
import { makeSingleton } from '@core/singletons/singletons';
import { CoreDashboardHomeHandlerService } from './dashboard-home';

/** Opens the dashboard. */
@Injectable({ providedIn: 'root' })
export class CoreCoursesDashboardLinkHandlerService extends CoreContentLinksHandlerBase {
    override name = 'CoreCoursesDashboardLinkHandler';
    /**
     * Accepts /my, /my/ and /my/index.php, each with a query or fragment. The page of the user's
     * courses, /my/courses.php, doesn't match and has a handler of its own.
     */
    override pattern = /\/my\/?(index\.php)?([?#].*)?$/;
    override featureName = 'CoreMainMenuDelegate_CoreCoursesDashboard';

    override getActions(): ContentLinkAction[] {
        // The dashboard is a page within the home page, so its path needs the names of both.
        // Taking them from their handlers keeps the link in step with the pages.
        const path = `${CoreMainMenuHomeHandlerService.PAGE_NAME}/${CoreDashboardHomeHandlerService.PAGE_NAME}`;

        return [{ action: siteId => CoreNavigator.navigateToSitePath(path, { siteId, preferCurrentTab: false }) }];
    }
}

export const CoreCoursesDashboardLinkHandler = makeSingleton(CoreCoursesDashboardLinkHandlerService);
