/*
 * Turns links to `/course/search.php` into an action that opens the app's course list in search
 * mode, on the site that is passed in when the action runs.
 */
import { Injectable } from '@angular/core';
import { CoreContentLinksHandlerBase } from '@core/features/contentlinks/classes/base-handler';
import type { ContentLinkAction } from '@core/features/contentlinks/services/contentlinks-delegate';
import { CoreNavigator } from '@core/services/navigator';
import { makeSingleton } from '@core/singletons/singletons';

/** Searches for courses as a link to the site's own search does. */
@Injectable({ providedIn: 'root' })
export class CoreCoursesSearchLinkHandlerService extends CoreContentLinksHandlerBase {
    override name = 'CoreCoursesSearchLinkHandler';
    override pattern = /\/course\/search\.php/;

    override getActions(_siteIds: string[], _url: string, { search, q }: Record<string, string>): ContentLinkAction[] {
        // `||` also passes over an empty `search`, so `?search=&q=art` looks for "art". With
        // neither parameter, the list opens without a search text.
        const params = { mode: 'search', search: search || q };

        return [{ action: siteId => CoreNavigator.navigateToSitePath('courses/list', { params, siteId }) }];
    }
}

export const CoreCoursesSearchLinkHandler = makeSingleton(CoreCoursesSearchLinkHandlerService);
