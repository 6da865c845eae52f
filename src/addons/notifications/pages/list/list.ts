/*
 * Shows the notifications in a split view and keeps them current while the page is open. `loader`
 * reads the list together with the unread count, then the list is started on the split view and
 * the listeners are added. Events and pushes either mark the whole content as outdated or, when
 * one notification was read, change that row and count again.
 */
import { type AfterViewInit, Component, type OnDestroy, ViewChild } from '@angular/core';
import type { Subscription } from 'rxjs';
import { CoreListItemsManager } from '@core/classes/items-management/list-items-manager';
import { CoreLoader } from '@core/classes/loader/loader';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreSplitViewComponent } from '@core/components/split-view/split-view';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreMainMenuDeepLinkManager } from '@core/features/mainmenu/classes/deep-link-manager';
import { CoreMainMenuUserButtonComponent } from '@core/features/mainmenu/components/user-menu-button/user-menu-button';
import { CorePushNotificationsDelegate } from '@core/features/pushnotifications/services/push-delegate';
import { CoreUserProvider } from '@core/features/user/services/user';
import { CoreTimeAgoPipe } from '@core/pipes/time-ago';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTimeUtils } from '@core/services/utils/time';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { isTrueOrOne } from '@core/utils/values';
import { getNotificationsSource } from '../../classes/get-source';
import type { AddonNotificationsNotificationsSource } from '../../classes/notifications-source';
import { AddonNotificationsIconComponent } from '../../components/notification-icon';
import type { NotificationsReadData } from '../../services/events';
import { AddonNotifications, AddonNotificationsProvider } from '../../services/notifications';
import type { FormattedNotification } from '../../services/types';

/** What the site has told the user. */
@Component({
    selector: 'page-addon-notifications-list',
    imports: [
        AddonNotificationsIconComponent,
        CoreFormatTextDirective,
        CoreLoadedComponent,
        CoreMainMenuUserButtonComponent,
        CoreSplitViewComponent,
        CoreTimeAgoPipe,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './list.html',
    styleUrl: './list.scss',
})
export class AddonNotificationsListPage implements AfterViewInit, OnDestroy {
    /**
     * Angular fills this in before `ngAfterViewInit`, which is why the page starts its work there.
     */
    @ViewChild(CoreSplitViewComponent) protected splitView!: CoreSplitViewComponent;

    /**
     * The field order matters: `loader` takes `notifications`, and `unread` adds its part to
     * `loader`, so each has to be set before the next.
     */
    readonly notifications = new CoreListItemsManager<FormattedNotification, AddonNotificationsNotificationsSource>(
        getNotificationsSource(),
        AddonNotificationsListPage,
    );
    protected readonly loader = new CoreLoader({
        list: this.notifications,
        forget: () => AddonNotifications.invalidateNotificationsList(),
        errorText: 'addon.notifications.errorloading',
    });

    /** The button is missing while there is nothing to mark. */
    private readonly unread = this.loader.addPart({
        read: async () => {
            // The count is fetched first, and the field changes only when the returned function is
            // called. A count of 0 gives false.
            const { count } = await AddonNotifications.countUnreadNotifications(CoreSites.getRequiredCurrentSite());

            return () => (this.canMarkAllNotificationsAsRead = count > 0);
        },
    });
    canMarkAllNotificationsAsRead = false;

    /** Named on the notification's own page. In the list, the name would stand in most rows. */
    protected readonly noReplyUserId = CoreUserProvider.USER_NOREPLY_USER;

    /**
     * Tells `ngAfterViewInit` that the page was closed while it was waiting.
     */
    private isDestroyed = false;
    private listeners: ListenerHandle[] = [];
    private pushes?: Subscription;

    async ngAfterViewInit(): Promise<void> {
        await this.loader.begin();
        // `ngOnDestroy` has run by then, so listeners added from here on would never be removed.
        if (this.isDestroyed) {
            return;
        }

        await this.notifications.start(this.splitView);
        this.listen();
        new CoreMainMenuDeepLinkManager().treatLink();
    }

    ngOnDestroy(): void {
        this.isDestroyed = true;
        this.listeners.forEach(listener => listener.off());
        // Missing when the page closes before `listen` was reached.
        this.pushes?.unsubscribe();
        this.notifications.destroy();
    }

    async markAllNotificationsAsRead(): Promise<void> {
        // Collected before anything is changed, because a failure may set back only these. Of
        // three rows with the first one read already, just the last two return to unread.
        const unread = this.notifications.items.filter(({ read }) => !read);
        const setRead = (read: boolean): void => unread.forEach(notification => (notification.read = read));
        // The rows change at once, without waiting for the site.
        setRead(true);
        try {
            await AddonNotifications.markAllNotificationsAsRead();
        } catch (error) {
            setRead(false);
            void CoreDomUtils.showErrorModal(error);
        }
        // The event carries no id, so this page's own `readChanged` passes over it.
        CoreEvents.trigger(
            AddonNotificationsProvider.READ_CHANGED_EVENT,
            { time: CoreTimeUtils.timestamp() },
            CoreSites.getCurrentSiteId(),
        );
        await this.loader.setOutdated();
    }

    private listen(): void {
        // The first listener is bound to the current site. The second hears of all sites, which is
        // why `readChanged` compares the site itself.
        this.listeners = [
            CoreEvents.on(
                AddonNotificationsProvider.READ_CRON_EVENT,
                () => void this.loader.setOutdated(),
                CoreSites.getCurrentSiteId(),
            ),
            CoreEvents.on<string, NotificationsReadData>(AddonNotificationsProvider.READ_CHANGED_EVENT, data =>
                this.readChanged(data),
            ),
        ];
        this.pushes = CorePushNotificationsDelegate.on('receive').subscribe(({ notif, site }) => {
            // The flag counts both as true and as one. Pushes for other sites don't concern this
            // list.
            if (isTrueOrOne(notif) && CoreSites.isCurrentSite(site)) {
                void this.loader.setOutdated();
            }
        });
    }

    private readChanged({ id, time, siteId }: NotificationsReadData): void {
        // Without an id, or with one that isn't among the loaded rows, there is nothing to change.
        const notification = id && this.notifications.items.find(item => item.id === id);

        // Ids are counted by each site on its own, so the same number can belong to another
        // notification elsewhere.
        if (notification && CoreSites.isCurrentSite(siteId)) {
            notification.read = true;
            notification.timeread = time;
            // Only the count is read again. The row has been updated in place, so the list needn't
            // be loaded.
            void this.unread.load();
        }
    }
}
