/*
 * Matches links to the site's notifications page and answers them with one action, which goes to
 * the list inside the app for the site that the action is given.
 */
import { Injectable } from '@angular/core';
import { CoreContentLinksHandlerBase } from '@core/features/contentlinks/classes/base-handler';
import type { ContentLinkAction } from '@core/features/contentlinks/services/contentlinks-delegate';
import { CoreNavigator } from '@core/services/navigator';
import { makeSingleton } from '@core/singletons/singletons';
import { NOTIFICATIONS_PAGE } from '@core/site-protocol/notifications';
import { NOTIFICATIONS_PAGE_NAME } from '../../constants';

/** Opens the list of notifications. */
@Injectable({ providedIn: 'root' })
export class AddonNotificationsLinkHandlerService extends CoreContentLinksHandlerBase {
    override name = 'AddonNotificationsLinkHandler';
    /**
     * The part after the underscore is the name of the main menu handler, so the two have to stay
     * alike.
     */
    override featureName = 'CoreMainMenuDelegate_AddonNotifications';
    /**
     * Unescaped, the dot would match any character. A string as first argument makes replace
     * change the first dot only.
     */
    override pattern = new RegExp(NOTIFICATIONS_PAGE.replace('.', '\\.'));

    override getActions(): ContentLinkAction[] {
        return [
            {
                action: siteId =>
                    CoreNavigator.navigateToSitePath(NOTIFICATIONS_PAGE_NAME, { siteId, preferCurrentTab: false }),
            },
        ];
    }
}

export const AddonNotificationsLinkHandler = makeSingleton(AddonNotificationsLinkHandlerService);
