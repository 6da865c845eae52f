/*
 * Matches links to the site's page of notification preferences and answers them with one action,
 * which opens the matching page of the app for the site that the action is given. The path is
 * built from the page name of the settings handler, so both ways lead to the same place.
 */
import { Injectable } from '@angular/core';
import { CoreContentLinksHandlerBase } from '@core/features/contentlinks/classes/base-handler';
import type { ContentLinkAction } from '@core/features/contentlinks/services/contentlinks-delegate';
import { CoreNavigator } from '@core/services/navigator';
import { makeSingleton } from '@core/singletons/singletons';
import { NOTIFICATION_PREFERENCES_PAGE } from '@core/site-protocol/notifications';
import { AddonNotificationsSettingsHandlerService } from './settings';

/** Opens the preferences for notifications. */
@Injectable({ providedIn: 'root' })
export class AddonNotificationsPreferencesLinkHandlerService extends CoreContentLinksHandlerBase {
    override name = 'AddonNotificationsPreferencesLinkHandler';
    override pattern = new RegExp(NOTIFICATION_PREFERENCES_PAGE.replace('.', '\\.'));

    override getActions(): ContentLinkAction[] {
        return [
            {
                // With the present page name the path is "preferences/notifications". Taking the
                // name from the settings handler keeps the link right when that name changes.
                action: siteId =>
                    CoreNavigator.navigateToSitePath(
                        `preferences/${AddonNotificationsSettingsHandlerService.PAGE_NAME}`,
                        { siteId },
                    ),
            },
        ];
    }
}

export const AddonNotificationsPreferencesLinkHandler = makeSingleton(AddonNotificationsPreferencesLinkHandlerService);
