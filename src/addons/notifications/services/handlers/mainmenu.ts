/*
 * Holds one data object for the menu entry and writes the number of unread notifications into it.
 * Events, incoming pushes and a display during loading all lead to the same private read. While
 * loading is set, that read first fills in the stored badge, then it asks the site. Each read
 * takes the next number of a counter, so that a late answer can be told from the latest one and
 * dropped.
 */
import { Injectable } from '@angular/core';
import { CoreMainMenuProvider } from '@core/features/mainmenu/services/mainmenu';
import type { MainMenuHandler, MainMenuHandlerData } from '@core/features/mainmenu/services/mainmenu-delegate';
import { CorePushNotificationsDelegate } from '@core/features/pushnotifications/services/push-delegate';
import { CoreSites } from '@core/services/sites';
import { CoreEvents } from '@core/singletons/events';
import { makeSingleton } from '@core/singletons/singletons';
import { untilCalm } from '@core/utils/calm';
import { ignoreErrors } from '@core/utils/promises';
import { isTrueOrOne } from '@core/utils/values';
import { NOTIFICATIONS_PAGE_NAME } from '../../constants';
import { AddonNotificationsEvents } from '../events';

/** The notifications in the main menu, with the number of unread ones. */
@Injectable({ providedIn: 'root' })
export class AddonNotificationsMainMenuHandlerService implements MainMenuHandler {
    static readonly PAGE_NAME = NOTIFICATIONS_PAGE_NAME;

    readonly name = 'AddonNotifications';
    readonly priority = 600;

    private readonly data: MainMenuHandlerData = {
        icon: 'fas-bell',
        title: 'addon.notifications.notifications',
        page: NOTIFICATIONS_PAGE_NAME,
        class: 'addon-notifications-handler',
        showBadge: true,
        badge: '',
        badgeA11yText: 'addon.notifications.unreadnotification',
        loading: true,
    };

    /** How often the site was asked for the number. */
    private questions = 0;

    /** Keeps the number up to date from now on. */
    initialize(): void {
        const update = ({ siteId }: { siteId?: string }): Promise<void> => this.updateBadge(siteId);

        CoreEvents.on(AddonNotificationsEvents.READ_CHANGED, update);
        CoreEvents.on(AddonNotificationsEvents.READ_CRON, update);
        // Assigning into the object keeps its identity, so whoever holds it from getDisplayData
        // sees the reset. With loading set again, the next display starts a fresh read.
        CoreEvents.on(CoreEvents.LOGOUT, () => Object.assign(this.data, { badge: '', loading: true }));
        CorePushNotificationsDelegate.on('receive').subscribe(({ notif, site }) => {
            if (isTrueOrOne(notif)) {
                void this.updateBadge(site);
            }
        });
        // The badge is stored under this name, and readBadge looks it up by the same one.
        CorePushNotificationsDelegate.registerCounterHandler(this.name);
    }

    isEnabled(): boolean {
        return true;
    }

    getDisplayData(): MainMenuHandlerData {
        // The caller gets the object at once and sees the number appear in it later. Calls made
        // while loading is set each start a read, of which only the latest may finish.
        if (this.data.loading) {
            void untilCalm().then(() => this.updateBadge());
        }

        return this.data;
    }

    /** Fails in silence: the next news brings the number. */
    private async updateBadge(siteId?: string): Promise<void> {
        await ignoreErrors(this.readBadge(siteId));
    }

    private async readBadge(siteId = CoreSites.getCurrentSiteId()): Promise<void> {
        if (!siteId || !CoreSites.isCurrentSite(siteId)) {
            return;
        }

        // If read 1 is still waiting when read 2 starts, the counter is 2, so read 1 finds 1 !== 2
        // and leaves the badge alone.
        const question = ++this.questions;
        const isOutdated = (): boolean => !CoreSites.isCurrentSite(siteId) || question !== this.questions;
        if (this.data.loading) {
            // There may be no connection, or a slow site.
            const { CorePushNotifications } =
                await import('@core/features/pushnotifications/services/pushnotifications');
            const last = await CorePushNotifications.getAddonBadge(siteId, this.name);
            if (isOutdated()) {
                return;
            }
            // A stored 0 gives an empty badge, not the text "0".
            this.data.badge = last ? String(last) : '';
        }

        const { AddonNotifications } = await import('../notifications');
        const unread = await ignoreErrors(
            AddonNotifications.countUnreadNotifications(CoreSites.getRequiredCurrentSite()),
        );
        // Something may have been read since, and that answer be here already.
        if (isOutdated()) {
            return;
        }

        // Set after a failed count too, or the entry would stay in its loading state for as long
        // as the site does not answer.
        this.data.loading = false;
        if (!unread) {
            // Nobody can tell: the last number stays.
            return;
        }

        const { count, hasMore } = unread;
        // A count of 20 with hasMore shows "20+", while the event below carries the plain 20. A
        // count of 0 clears the badge.
        this.data.badge = count ? `${count}${hasMore ? '+' : ''}` : '';
        CoreEvents.trigger(
            CoreMainMenuProvider.MAIN_MENU_HANDLER_BADGE_UPDATED,
            { handler: this.name, value: count },
            siteId,
        );
    }
}

export const AddonNotificationsMainMenuHandler = makeSingleton(AddonNotificationsMainMenuHandlerService);
