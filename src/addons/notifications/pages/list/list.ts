import { type AfterViewInit, Component, type OnDestroy, ViewChild } from '@angular/core';
import type { Subscription } from 'rxjs';
import { CoreListItemsManager } from '@core/classes/items-management/list-items-manager';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreInfiniteLoadingComponent } from '@core/components/infinite-loading/infinite-loading';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreSplitViewComponent } from '@core/components/split-view/split-view';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreMainMenuDeepLinkManager } from '@core/features/mainmenu/classes/deep-link-manager';
import { CoreMainMenuUserButtonComponent } from '@core/features/mainmenu/components/user-menu-button/user-menu-button';
import { CorePushNotificationsDelegate } from '@core/features/pushnotifications/services/push-delegate';
import { CoreTimeAgoPipe } from '@core/pipes/time-ago';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTimeUtils } from '@core/services/utils/time';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { ignoreErrors } from '@core/utils/promises';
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
        CoreEmptyBoxComponent,
        CoreFormatTextDirective,
        CoreInfiniteLoadingComponent,
        CoreLoadingComponent,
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
    @ViewChild(CoreSplitViewComponent) protected splitView!: CoreSplitViewComponent;

    notifications?: CoreListItemsManager<FormattedNotification, AddonNotificationsNotificationsSource>;
    fetchMoreNotificationsFailed = false;
    canMarkAllNotificationsAsRead = false;
    loadingMarkAllNotificationsAsRead = false;

    protected loaded = false;
    private isCurrentView = false;
    private isDestroyed = false;

    /** Something has come while another page was open. */
    private pendingRefresh = false;
    private listeners: ListenerHandle[] = [];
    private pushes?: Subscription;

    constructor() {
        try {
            this.notifications = new CoreListItemsManager(getNotificationsSource(), AddonNotificationsListPage);
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
            void CoreNavigator.back();
        }
    }

    async ngAfterViewInit(): Promise<void> {
        if (!this.notifications) {
            return;
        }

        await this.fetchInitialNotifications();
        this.loaded = true;
        if (this.isDestroyed) {
            return;
        }

        await this.notifications.start(this.splitView);
        this.listen();
        new CoreMainMenuDeepLinkManager().treatLink();
    }

    ionViewDidEnter(): void {
        this.isCurrentView = true;

        if (this.pendingRefresh) {
            this.pendingRefresh = false;
            void this.refreshNotifications();
        }
    }

    ionViewDidLeave(): void {
        this.isCurrentView = false;
    }

    ngOnDestroy(): void {
        this.isDestroyed = true;
        this.listeners.forEach(listener => listener.off());
        this.pushes?.unsubscribe();
        this.notifications?.destroy();
    }

    /** @param reload Begins with the newest again. */
    async fetchNotifications(reload: boolean): Promise<void> {
        await (reload ? this.notifications?.reload() : this.notifications?.load());

        this.fetchMoreNotificationsFailed = false;
        void this.loadMarkAllAsReadButton();
    }

    async fetchInitialNotifications(): Promise<void> {
        try {
            await this.fetchNotifications(true);
        } catch (error) {
            void CoreDomUtils.showErrorModalDefault(error, 'addon.notifications.errorloading', true);
            this.notifications?.reset();
            this.fetchMoreNotificationsFailed = true;
        }
    }

    async fetchMoreNotifications(complete: () => void): Promise<void> {
        try {
            await this.fetchNotifications(false);
        } catch (error) {
            void CoreDomUtils.showErrorModalDefault(error, 'addon.notifications.errorloadingmore', true);
            this.fetchMoreNotificationsFailed = true;
        }

        complete();
    }

    async markAllNotificationsAsRead(): Promise<void> {
        this.loadingMarkAllNotificationsAsRead = true;

        const unread = this.notifications?.items.filter(({ read }) => !read) ?? [];
        const setRead = (read: boolean): void => unread.forEach(notification => (notification.read = read));
        setRead(true);
        try {
            await AddonNotifications.markAllNotificationsAsRead();
        } catch (error) {
            setRead(false);
            void CoreDomUtils.showErrorModal(error);
        }
        CoreEvents.trigger(
            AddonNotificationsProvider.READ_CHANGED_EVENT,
            { time: CoreTimeUtils.timestamp() },
            CoreSites.getCurrentSiteId(),
        );
        await this.refreshNotifications();
        // After a failed refresh nothing else does it.
        this.loadingMarkAllNotificationsAsRead = false;
    }

    async loadMarkAllAsReadButton(): Promise<void> {
        this.loadingMarkAllNotificationsAsRead = true;

        try {
            const { count } = await AddonNotifications.getUnreadNotificationsCount();
            this.canMarkAllNotificationsAsRead = count > 0;
        } finally {
            this.loadingMarkAllNotificationsAsRead = false;
        }
    }

    async refreshNotifications(refresher?: HTMLIonRefresherElement): Promise<void> {
        await ignoreErrors(AddonNotifications.invalidateNotificationsList());
        await ignoreErrors(this.fetchNotifications(true));
        void refresher?.complete();
    }

    private listen(): void {
        this.listeners = [
            CoreEvents.on(
                AddonNotificationsProvider.READ_CRON_EVENT,
                () => this.isCurrentView && void this.refreshNotifications(),
                CoreSites.getCurrentSiteId(),
            ),
            CoreEvents.on<string, NotificationsReadData>(AddonNotificationsProvider.READ_CHANGED_EVENT, data =>
                this.readChanged(data),
            ),
        ];
        this.pushes = CorePushNotificationsDelegate.on('receive').subscribe(({ notif, site }) => {
            if (!this.isCurrentView) {
                this.pendingRefresh = true;
            } else if (isTrueOrOne(notif) && CoreSites.isCurrentSite(site)) {
                void this.refreshNotifications();
            }
        });
    }

    private readChanged({ id, time, siteId }: NotificationsReadData): void {
        const notification = id && this.notifications?.items.find(item => item.id === id);

        if (notification && CoreSites.isCurrentSite(siteId)) {
            notification.read = true;
            notification.timeread = time;
            void this.loadMarkAllAsReadButton();
        }
    }
}
