/*
 * Sends links to the page of the user's courses on a site to the tab that shows them in the app.
 */
import { Injectable } from '@angular/core';
import { CoreContentLinksHandlerBase } from '@core/features/contentlinks/classes/base-handler';
import type { ContentLinkAction } from '@core/features/contentlinks/services/contentlinks-delegate';
import { CoreNavigator } from '@core/services/navigator';
import { makeSingleton } from '@core/singletons/singletons';
import { CoreCoursesMyCoursesHomeHandlerService } from './my-courses-home';

/** Opens the page with the user's courses. */
@Injectable({ providedIn: 'root' })
export class CoreCoursesMyCoursesLinkHandlerService extends CoreContentLinksHandlerBase {
    override name = 'CoreCoursesMyCoursesLinkHandler';
    /**
     * Accepts /my/courses.php alone or followed by a query or fragment, but nothing else after the
     * file name.
     */
    override pattern = /\/my\/courses\.php([?#].*)?$/;
    /**
     * Ends in the name of the handler that offers the tab, so links and tab go by the same
     * feature.
     */
    override featureName = 'CoreMainMenuDelegate_CoreCourses';

    override getActions(): ContentLinkAction[] {
        // The tab is a page of the main menu itself, so its name is the whole path.
        const path = CoreCoursesMyCoursesHomeHandlerService.PAGE_NAME;

        return [{ action: siteId => CoreNavigator.navigateToSitePath(path, { siteId, preferCurrentTab: false }) }];
    }
}

export const CoreCoursesMyCoursesLinkHandler = makeSingleton(CoreCoursesMyCoursesLinkHandlerService);
