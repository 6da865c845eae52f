import { Component, inject, type OnDestroy, type OnInit } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { CoreSwipeNavigationItemsManager } from '@core/classes/items-management/swipe-navigation-items-manager';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreExternalContentDirective } from '@core/directives/external-content';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreSwipeNavigationDirective } from '@core/directives/swipe-navigation';
import {
    type ContentLinkAction,
    CoreContentLinksDelegate,
} from '@core/features/contentlinks/services/contentlinks-delegate';
import type { PushNotificationData } from '@core/features/pushnotifications/services/push-delegate';
import { CoreFormatDatePipe } from '@core/pipes/format-date';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { Translate } from '@core/singletons/translate';
import { NOTIFICATIONS_PAGE } from '@core/site-protocol/notifications';
import { getNotificationsSource } from '../../classes/get-source';
import type { AddonNotificationsNotificationsSource } from '../../classes/notifications-source';
import { AddonNotificationsIconComponent } from '../../components/notification-icon';
import { NOTIFICATIONS_COMPONENT } from '../../constants';
import { AddonNotifications } from '../../services/notifications';
import { AddonNotificationsHelper } from '../../services/notifications-helper';
import type { FormattedNotification } from '../../services/types';

/** Leads from one notification of the list to the next. */
class AddonNotificationSwipeItemsManager extends CoreSwipeNavigationItemsManager<
    FormattedNotification,
    AddonNotificationsNotificationsSource
> {}

/** One notification, and the ways to what it is about. */
@Component({
    selector: 'page-addon-notifications-notification',
    imports: [
        AddonNotificationsIconComponent,
        CoreExternalContentDirective,
        CoreFormatDatePipe,
        CoreFormatTextDirective,
        CoreLoadingComponent,
        CoreSwipeNavigationDirective,
        PAGE_PARTS,
    ],
    templateUrl: './notification.html',
    styleUrl: './notification.scss',
})
export class AddonNotificationsNotificationPage implements OnInit, OnDestroy {
    notification?: FormattedNotification;
    notifications?: AddonNotificationSwipeItemsManager;
    loaded = false;
    actions: ContentLinkAction[] = [];
    actionsData?: Record<string, unknown>;
    contextUrl?: string;
    courseId?: number;

    protected readonly component = NOTIFICATIONS_COMPONENT;
    private readonly route = inject(ActivatedRoute);

    async ngOnInit(): Promise<void> {
        let found: FormattedNotification | PushNotificationData;

        try {
            found = this.findNotification();
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
            void CoreNavigator.back();

            return;
        }

        this.notification = 'subject' in found ? (found as FormattedNotification) : await this.convert(found);
        await this.loadActions(this.notification);
        void AddonNotificationsHelper.markNotificationAsRead(found);
        this.loaded = true;

        if (found.id) {
            void CoreAnalytics.logEvent({
                type: CoreAnalyticsEventType.VIEW_ITEM,
                ws: 'core_message_get_messages',
                name: Translate.instant('addon.notifications.notifications'),
                data: { id: found.id, category: 'notifications' },
                url: `${NOTIFICATIONS_PAGE}?notificationid=${found.id}&offset=0`,
            });
        }
    }

    ngOnDestroy(): void {
        this.notifications?.destroy();
    }

    protected async run({ action, sites = [] }: ContentLinkAction): Promise<void> {
        const currentSiteId = CoreSites.getCurrentSiteId();

        await action(!sites.length || sites.includes(currentSiteId) ? currentSiteId : sites[0]);
    }

    private findNotification(): FormattedNotification | PushNotificationData {
        const { route } = this;
        const id = CoreNavigator.getRouteNumberParam('id', { route });

        if (id) {
            const source = getNotificationsSource();
            const listed = source.getItems()?.find(item => item.id === id);

            if (listed) {
                this.notifications = new AddonNotificationSwipeItemsManager(source);
                void this.notifications.start();

                return listed;
            }
        }

        return CoreNavigator.getRequiredRouteParam<FormattedNotification | PushNotificationData>('notification', {
            route,
        });
    }

    private convert(push: FormattedNotification | PushNotificationData): Promise<FormattedNotification> {
        return AddonNotifications.convertPushToMessage(push as PushNotificationData);
    }

    private async loadActions({ contexturl, customdata, courseid }: FormattedNotification): Promise<void> {
        const appUrl = customdata?.['appurl'] ? String(customdata['appurl']) : undefined;
        if (!contexturl && !appUrl) {
            return;
        }

        this.actionsData = customdata;
        this.contextUrl = contexturl ?? undefined;
        this.courseId = courseid;

        for (const url of [appUrl, contexturl]) {
            const actions = url
                ? await CoreContentLinksDelegate.getActionsFor(
                      url,
                      Number(courseid) || undefined,
                      undefined,
                      this.actionsData,
                  )
                : [];

            if (actions.length) {
                this.actions = actions;

                return;
            }
        }

        this.actions = [
            {
                message: 'core.view',
                icon: 'fas-eye',
                action: siteId => this.openInBrowser(appUrl || contexturl || '', siteId),
            },
        ];
    }

    private async openInBrowser(url: string, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        await site.openInBrowserWithAutoLogin(url);
    }
}
