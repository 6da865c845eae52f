/*
 * Shows one notification with the actions that lead to its subject, and marks it as read. The page
 * is opened with a record, an id or both, and a match in the list is preferred to the record.
 * `readNotification` finds the notification, converts a push where needed and gathers the actions
 * before the fields are set. Running an action on the current site first drops the cached content
 * of the activity concerned.
 */
import { Component, inject, type OnDestroy, type OnInit } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { CoreError } from '@core/classes/errors/error';
import { CoreSwipeNavigationItemsManager } from '@core/classes/items-management/swipe-navigation-items-manager';
import { CoreLoader, type ShowContent } from '@core/classes/loader/loader';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreExternalContentDirective } from '@core/directives/external-content';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreSwipeNavigationDirective } from '@core/directives/swipe-navigation';
import {
    type ContentLinkAction,
    CoreContentLinksDelegate,
} from '@core/features/contentlinks/services/contentlinks-delegate';
import { CoreCourse } from '@core/features/course/services/course';
import { CoreCourseModulePrefetchDelegate } from '@core/features/course/services/module-prefetch-delegate';
import type { PushNotificationData } from '@core/features/pushnotifications/services/push-delegate';
import { CoreFormatDatePipe } from '@core/pipes/format-date';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreUrlUtils } from '@core/services/utils/url';
import { Translate } from '@core/singletons/translate';
import { NOTIFICATIONS_PAGE } from '@core/site-protocol/notifications';
import { ignoreErrors } from '@core/utils/promises';
import { getNotificationsSource } from '../../classes/get-source';
import type { AddonNotificationsNotificationsSource } from '../../classes/notifications-source';
import { AddonNotificationsIconComponent } from '../../components/notification-icon';
import { NOTIFICATIONS_COMPONENT } from '../../constants';
import { AddonNotifications } from '../../services/notifications';
import { AddonNotificationsHelper } from '../../services/notifications-helper';
import type { FormattedNotification } from '../../services/types';

/** How far back the list is searched. The site may have deleted the notification, and the list draws all that is loaded. */
const SEARCHED_ROWS = 1000;

/**
 * Matches `/mod/forum/view.php?id=12` but not `/mod/forum/discuss.php?d=3`, whose parameter isn't
 * a module id.
 */
const ACTIVITY_PAGE = /\/mod\/\w+\/view\.php\?/;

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
        CoreLoadedComponent,
        CoreSwipeNavigationDirective,
        PAGE_PARTS,
    ],
    templateUrl: './notification.html',
    styleUrl: './notification.scss',
})
export class AddonNotificationsNotificationPage implements OnInit, OnDestroy {
    notification?: FormattedNotification;
    /**
     * Set only for a notification that was found in the list, since others have no neighbours to
     * swipe to.
     */
    notifications?: AddonNotificationSwipeItemsManager;
    actions: ContentLinkAction[] = [];

    protected readonly component = NOTIFICATIONS_COMPONENT;
    protected readonly loader = new CoreLoader({
        read: () => this.readNotification(),
        logView: () => this.logView(),
    });

    /**
     * Stays undefined when the page was opened with a record alone.
     */
    private id?: number;
    private isDestroyed = false;

    /** What the page was opened with. */
    private record?: FormattedNotification | PushNotificationData;
    private readonly route = inject(ActivatedRoute);

    ngOnInit(): void {
        const { route } = this;

        try {
            // The id is required only when there is no record, because one of the two is needed to
            // show anything. A missing id then throws, and the loader gets the error.
            this.record = CoreNavigator.getRouteObjectParam('notification', { route });
            this.id = this.record
                ? CoreNavigator.getRouteNumberParam('id', { route })
                : CoreNavigator.getRequiredRouteNumberParam('id', { route });
        } catch (error) {
            this.loader.leave(error);
        }
    }

    ngOnDestroy(): void {
        // Ends the search in `findListed`, which could otherwise go on loading rows for a closed
        // page.
        this.isDestroyed = true;
        this.notifications?.destroy();
    }

    protected async run({ action, sites = [] }: ContentLinkAction): Promise<void> {
        const currentSiteId = CoreSites.getCurrentSiteId();
        // An action without sites runs on the current one, and so does one whose sites include it.
        // With current site `a` and sites `b` and `c`, it runs on `b`.
        const siteId = !sites.length || sites.includes(currentSiteId) ? currentSiteId : sites[0];

        if (siteId === currentSiteId) {
            // Awaited, so that the action doesn't open the activity on old responses. A failure
            // here mustn't keep the action from running.
            await ignoreErrors(this.invalidateActivity());
        }
        await action(siteId);
    }

    /** A notification about an activity announces a change, such as a grade, that the cached responses lack. */
    private async invalidateActivity(): Promise<void> {
        const url = this.notification?.contexturl ?? '';
        // Gives false for other pages and NaN when the address has no id. Both end the method
        // below.
        const moduleId = ACTIVITY_PAGE.test(url) && Number(CoreUrlUtils.extractUrlParams(url).id);
        if (!moduleId) {
            return;
        }

        const { modname, course } = await CoreCourse.getModuleBasicInfo(moduleId, {
            readingStrategy: ReadingStrategy.PREFER_CACHE,
        });

        // Kinds of activity without a prefetch handler are left as they are.
        await CoreCourseModulePrefetchDelegate.getPrefetchHandlerFor(modname)?.invalidateContent(moduleId, course);
    }

    private async readNotification(): Promise<ShowContent> {
        // A listed notification comes first, because `markNotificationAsRead` then gets the very
        // object that the list holds.
        const listed = this.id ? await this.findListed(this.id) : undefined;
        const found = listed ?? this.record;
        // Happens when there was no record and the search ended without a match.
        if (!found) {
            throw new CoreError();
        }

        // The presence of `subject` tells a formatted notification from the data of a push, which
        // has to be converted first.
        const notification = 'subject' in found ? (found as FormattedNotification) : await this.convert(found);
        const actions = await this.getActions(notification);

        // All waiting is done by now, so the notification and its actions change together.
        return () => {
            this.notification = notification;
            this.actions = actions;
            // Reading can happen more than once, but the manager for swiping is created only the
            // first time.
            if (listed && !this.notifications) {
                this.notifications = new AddonNotificationSwipeItemsManager(getNotificationsSource());
                void this.notifications.start();
            }
            // Gets what was found, not the converted copy made from a push.
            void AddonNotificationsHelper.markNotificationAsRead(found);
        };
    }

    /** After a reload, the list isn't there yet. */
    private async findListed(id: number): Promise<FormattedNotification | undefined> {
        const source = getNotificationsSource();
        const find = (): FormattedNotification | undefined => source.getItems()?.find(item => item.id === id);

        // The limit is checked before each load, so the list may end somewhat above it: with 990
        // rows loaded, one more load is still made.
        const canSearch = (): boolean => !source.isCompleted() && (source.getItems()?.length ?? 0) < SEARCHED_ROWS;

        // With a record at hand, only the rows already loaded are looked through. Without one,
        // loading goes on until the notification turns up, the list ends, the limit is reached or
        // the page closes.
        while (!find() && !this.record && canSearch() && !this.isDestroyed) {
            await source.load();
        }

        return find();
    }

    private logView(): void {
        // Relies on being called after the function returned by `readNotification` has set the
        // notification.
        const { id } = this.notification!;

        // A notification without an id can't be named in the log, so nothing is logged.
        if (id) {
            void CoreAnalytics.logEvent({
                type: CoreAnalyticsEventType.VIEW_ITEM,
                ws: 'core_message_get_messages',
                name: Translate.instant('addon.notifications.notifications'),
                data: { id, category: 'notifications' },
                url: `${NOTIFICATIONS_PAGE}?notificationid=${id}&offset=0`,
            });
        }
    }

    private convert(push: FormattedNotification | PushNotificationData): Promise<FormattedNotification> {
        // The cast holds because `readNotification` calls this only for data without a `subject`.
        return AddonNotifications.convertPushToMessage(push as PushNotificationData);
    }

    private async getActions({
        contexturl,
        customdata,
        courseid,
    }: FormattedNotification): Promise<ContentLinkAction[]> {
        // Custom data isn't typed, so the address is turned into a string here.
        const appUrl = customdata?.['appurl'] ? String(customdata['appurl']) : undefined;
        if (!contexturl && !appUrl) {
            return [];
        }

        // The app's own address goes first. The context address is tried only when the first is
        // missing or yields no actions, and the two are never mixed.
        for (const url of [appUrl, contexturl]) {
            const actions = url
                ? await CoreContentLinksDelegate.getActionsFor(
                      url,
                      Number(courseid) || undefined,
                      undefined,
                      customdata,
                  )
                : [];

            if (actions.length) {
                return actions;
            }
        }

        // No handler knows either address, so the single action left is to open it in the browser.
        return [
            {
                message: 'core.view',
                icon: 'fas-eye',
                // Keeps the same preference as the loop above. One of the two is set, or the
                // method would have returned earlier.
                action: siteId => this.openInBrowser(appUrl || contexturl || '', siteId),
            },
        ];
    }

    private async openInBrowser(url: string, siteId?: string): Promise<void> {
        // The site comes from the action, so the browser logs in to the one that `run` chose,
        // which may not be the current one.
        const site = await CoreSites.getSite(siteId);

        await site.openInBrowserWithAutoLogin(url);
    }
}
