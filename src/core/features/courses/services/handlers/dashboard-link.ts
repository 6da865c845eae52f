import { Injectable } from '@angular/core';
import { CoreContentLinksHandlerBase } from '@core/features/contentlinks/classes/base-handler';
import type { ContentLinkAction } from '@core/features/contentlinks/services/contentlinks-delegate';
import { CoreMainMenuHomeHandlerService } from '@core/features/mainmenu/services/handlers/home';
import { CoreNavigator } from '@core/services/navigator';
import { makeSingleton } from '@core/singletons/singletons';
import { CoreDashboardHomeHandlerService } from './dashboard-home';
import { CoreCoursesMyCoursesHomeHandlerService } from './my-courses-home';

/** Opens the dashboard, and the page with the user's courses. */
@Injectable({ providedIn: 'root' })
export class CoreCoursesDashboardLinkHandlerService extends CoreContentLinksHandlerBase {
    override name = 'CoreCoursesMyCoursesLinkHandler';
    override pattern = /\/my\/?((index|courses)\.php)?([?#].*)?$/;

    override getActions(_siteIds: string[], url: string): ContentLinkAction[] {
        const path = url.includes('/my/courses.php')
            ? CoreCoursesMyCoursesHomeHandlerService.PAGE_NAME
            : `${CoreMainMenuHomeHandlerService.PAGE_NAME}/${CoreDashboardHomeHandlerService.PAGE_NAME}`;

        return [{ action: siteId => CoreNavigator.navigateToSitePath(path, { siteId, preferCurrentTab: false }) }];
    }
}

export const CoreCoursesDashboardLinkHandler = makeSingleton(CoreCoursesDashboardLinkHandlerService);
