/*
 * Turns a link to the site's tag search into an action that opens the app's own search page. The
 * collection and the words searched for come along from the address, and the link is only handled
 * for a site that has tags.
 */
import { Injectable } from '@angular/core';
import { CoreContentLinksHandlerBase } from '@core/features/contentlinks/classes/base-handler';
import type { ContentLinkAction } from '@core/features/contentlinks/services/contentlinks-delegate';
import { CoreNavigator } from '@core/services/navigator';
import { makeSingleton } from '@core/singletons/singletons';

/** Opens the search for tags. */
@Injectable({ providedIn: 'root' })
export class CoreTagSearchLinkHandlerService extends CoreContentLinksHandlerBase {
    override name = 'CoreTagSearchLinkHandler';
    override pattern = /\/tag\/search\.php/;

    override getActions(
        _siteIds: string[],
        _url: string,
        { tc, query = '' }: Record<string, string>,
    ): ContentLinkAction[] {
        // "3" gives 3. A missing or unreadable collection gives NaN and so 0, which the search
        // page takes for all collections.
        const params = { collectionId: parseInt(tc, 10) || 0, query };

        return [{ action: siteId => CoreNavigator.navigateToSitePath('/tag/search', { params, siteId }) }];
    }

    override async isEnabled(siteId: string): Promise<boolean> {
        // Imported only when asked, so this handler doesn't load the tag service by itself.
        const { CoreTag } = await import('../tag');

        return CoreTag.areTagsAvailable(siteId);
    }
}

export const CoreTagSearchLinkHandler = makeSingleton(CoreTagSearchLinkHandlerService);
