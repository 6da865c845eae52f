/*
 * Catches links to a badge or to the user's own badges and opens them in the app. The pattern
 * decides which links are meant, isEnabled() whether the site has badges, and the hash among the
 * link's parameters which page opens.
 */
import { Injectable } from '@angular/core';
import { CoreContentLinksHandlerBase } from '@core/features/contentlinks/classes/base-handler';
import type { ContentLinkAction } from '@core/features/contentlinks/services/contentlinks-delegate';
import { CoreNavigator } from '@core/services/navigator';
import { makeSingleton } from '@core/singletons/singletons';
import { BADGE_PAGE, OWN_BADGES_PAGE } from '@core/site-protocol/badges';
import { BADGES_PAGE_NAME } from '../../constants';

/** Opens a badge, or the user's own. */
@Injectable({ providedIn: 'root' })
export class AddonBadgesBadgeLinkHandlerService extends CoreContentLinksHandlerBase {
    override name = 'AddonBadgesBadgeLinkHandler';
    /**
     * The dot of ".php" is escaped, as it would otherwise match any character. A link to the page
     * of a badge only counts if it has a hash, be it the first parameter or a later one.
     */
    override pattern = new RegExp(`(${OWN_BADGES_PAGE}|${BADGE_PAGE}.*[?&]hash=)`.replaceAll('.php', '\\.php'));

    override getActions(
        _siteIds: string[],
        _url: string,
        { hash }: Partial<Record<string, string>>,
    ): ContentLinkAction[] {
        return [
            {
                // With a hash it opens that badge, without one the list. The hash is encoded so
                // that a character such as "/" can't split it into two parts of the path.
                action: siteId =>
                    CoreNavigator.navigateToSitePath(
                        hash ? `/${BADGES_PAGE_NAME}/${encodeURIComponent(hash)}` : `/${BADGES_PAGE_NAME}`,
                        { siteId },
                    ),
            },
        ];
    }

    /**
     * This runs when a link is tapped, not at each start, so it can load the service on demand.
     */
    override async isEnabled(siteId: string): Promise<boolean> {
        const { AddonBadges } = await import('../badges');

        return AddonBadges.isPluginEnabled(siteId);
    }
}

export const AddonBadgesBadgeLinkHandler = makeSingleton(AddonBadgesBadgeLinkHandlerService);
