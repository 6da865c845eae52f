/*
 * Chooses the combined list for sites from 4.0 on and the one with unread and read notifications
 * apart for older ones, and gets it from the tracker, so that a source which exists already is
 * used again.
 */
import { CoreRoutedItemsManagerSourcesTracker } from '@core/classes/items-management/routed-items-manager-sources-tracker';
import { CoreSites } from '@core/services/sites';
import {
    AddonLegacyNotificationsNotificationsSource,
    AddonNotificationsNotificationsSource,
} from './notifications-source';

/** The list that the screens of the current account share. */
export function getNotificationsSource(): AddonNotificationsNotificationsSource {
    return CoreRoutedItemsManagerSourcesTracker.getOrCreateSource(
        CoreSites.getRequiredCurrentSite().isVersionGreaterEqualThan('4.0')
            ? AddonNotificationsNotificationsSource
            : AddonLegacyNotificationsNotificationsSource,
        [],
    );
}
