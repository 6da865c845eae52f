/*
 * Leads links to the course index of a site to the app's list of courses or to one category,
 * depending on the category id in the link.
 */
import { Injectable } from '@angular/core';
import { CoreContentLinksHandlerBase } from '@core/features/contentlinks/classes/base-handler';
import type { ContentLinkAction } from '@core/features/contentlinks/services/contentlinks-delegate';
import { CoreNavigator } from '@core/services/navigator';
import { makeSingleton } from '@core/singletons/singletons';

/** Opens the site's list of courses, or a category of it. */
@Injectable({ providedIn: 'root' })
export class CoreCoursesIndexLinkHandlerService extends CoreContentLinksHandlerBase {
    override name = 'CoreCoursesIndexLinkHandler';
    /**
     * Accepts /course, /course/ and /course/index.php with any query. The end of the pattern keeps
     * out other pages below it, such as /course/view.php.
     */
    override pattern = /\/course\/?(index\.php.*)?$/;

    override getActions(_siteIds: string[], _url: string, { categoryid }: Record<string, string>): ContentLinkAction[] {
        return [
            {
                // Category 7 opens courses/categories/7. A missing id, 0 or text that is no number
                // is falsy after conversion and opens the whole list.
                action: siteId =>
                    Number(categoryid)
                        ? CoreNavigator.navigateToSitePath(`courses/categories/${Number(categoryid)}`, { siteId })
                        : CoreNavigator.navigateToSitePath('courses/list', { params: { mode: 'all' }, siteId }),
            },
        ];
    }
}

export const CoreCoursesIndexLinkHandler = makeSingleton(CoreCoursesIndexLinkHandlerService);
