/*
 * Reads notifications, their unread number and the user's preferences from the site, and marks
 * notifications as read there. All lists share one cache key, so marking can update every cached
 * page in one go and then have it read again. Raw messages pass through the formatting functions
 * before a caller gets them. Paging and counting each have a second way for sites that lack the
 * newer one. No method here triggers an event: callers who mark something as read do that
 * themselves.
 */
import { Injectable } from '@angular/core';
import { CoreSite } from '@core/classes/site/site';
import type { ReadingStrategy } from '@core/classes/site/types';
import type { PushNotificationData } from '@core/features/pushnotifications/services/push-delegate';
import { CoreSites } from '@core/services/sites';
import { CoreTimeUtils } from '@core/services/utils/time';
import { CoreLogger } from '@core/singletons/logger';
import { makeSingleton } from '@core/singletons/singletons';
import { NOTIFICATIONS_READ_TYPE } from '@core/site-protocol/notifications';
import { ignoreErrors } from '@core/utils/promises';
import { AddonNotificationsEvents } from './events';
import { convertPushToMessage, formatNotification } from './notifications/format';
import type {
    FormattedNotification,
    NotificationMessage,
    NotificationPreferences,
    UnreadNotificationsCount,
} from './types';

/**
 * The values go to the site unchanged as the read parameter, so they come from the site protocol
 * and not from this enum's own numbering.
 */
export enum AddonNotificationsGetReadType {
    READ = NOTIFICATIONS_READ_TYPE.READ,
    UNREAD = NOTIFICATIONS_READ_TYPE.UNREAD,
    BOTH = NOTIFICATIONS_READ_TYPE.BOTH,
}

/**
 * A missing offset means 0 and a missing limit means LIST_LIMIT. The defaults stand in for
 * undefined only, so a limit of 0 is passed on as 0.
 */
export interface NotificationsReadOptions {
    offset?: number;
    limit?: number;
    siteId?: string;
    readingStrategy?: ReadingStrategy;
}

/**
 * Starts each cache key of this class. Answers cached under another prefix would no longer be
 * found.
 */
const CACHE_KEY = 'zqaNotifications:';
const COUNT_FUNCTION = 'core_message_get_unread_notification_count';

/**
 * For the log only. The Record type makes the compiler ask for a text when a type is added to the
 * enum.
 */
const TYPE_TEXTS: Record<AddonNotificationsGetReadType, string> = {
    [AddonNotificationsGetReadType.READ]: 'read',
    [AddonNotificationsGetReadType.UNREAD]: 'unread',
    [AddonNotificationsGetReadType.BOTH]: 'read and unread',
};

/** Reads what the parts of the site tell the user. Messages of people are another feature's. */
@Injectable({ providedIn: 'root' })
export class AddonNotificationsProvider {
    /** How many notifications are read at once, and counted on older sites. */
    static readonly LIST_LIMIT = 20;
    /**
     * The same names as in the events file, for code that already has the provider at hand. The
     * main menu handler takes them from there, since it loads this module only when it has to
     * count.
     */
    static readonly READ_CHANGED_EVENT = AddonNotificationsEvents.READ_CHANGED;
    static readonly READ_CRON_EVENT = AddonNotificationsEvents.READ_CRON;

    private readonly logger = CoreLogger.getInstance('AddonNotificationsProvider');

    /** The newest first. */
    async getNotificationsWithStatus(
        type: AddonNotificationsGetReadType,
        options: NotificationsReadOptions = {},
    ): Promise<FormattedNotification[]> {
        const { offset = 0, limit = AddonNotificationsProvider.LIST_LIMIT } = options;
        this.logger.debug(`Get ${TYPE_TEXTS[type]} notifications from ${offset}. Limit: ${limit}`);

        const site = await CoreSites.getSite(options.siteId);
        // The key leaves out type, offset and limit, so whatever invalidates or edits it is meant
        // for all the lists. The presets of the reading strategy are spread last and win over what
        // stands before them.
        const { messages } = await site.read<{ messages: NotificationMessage[] }>(
            'core_message_get_messages',
            {
                useridto: site.getUserId(),
                useridfrom: 0,
                type: 'notifications',
                read: type,
                newestfirst: true,
                limitfrom: offset,
                limitnum: limit,
            },
            {
                cacheKey: this.getNotificationsCacheKey(),
                ...CoreSites.getReadingStrategyPreSets(options.readingStrategy),
            },
        );

        return this.formatNotificationsData(messages);
    }

    /** The page after those that are loaded. Superseded by `getNotificationsWithStatus`. */
    async getNotifications(
        loaded: FormattedNotification[] = [],
        options: Omit<NotificationsReadOptions, 'offset'> = {},
    ): Promise<{ notifications: FormattedNotification[]; canLoadMore: boolean }> {
        // With a limit of 20 the reads below ask for 21. If 21 come, 20 are returned and
        // canLoadMore is true.
        const limit = options.limit ?? AddonNotificationsProvider.LIST_LIMIT;
        const site = await CoreSites.getSite(options.siteId);
        // The id of the resolved site is passed on, so both reads of an older site go to the same
        // account even if the current one changes in between.
        const read = (type: AddonNotificationsGetReadType, offset: number, limit: number) =>
            this.getNotificationsWithStatus(type, { ...options, offset, limit, siteId: site.getId() });
        const { READ, UNREAD, BOTH } = AddonNotificationsGetReadType;
        // One more tells whether there are more.
        const wanted = limit + 1;
        let notifications: FormattedNotification[];

        if (site.isVersionGreaterEqualThan('4.0')) {
            // From 4.0 on one read gives both kinds in a single order, so the number of loaded
            // ones is the offset.
            notifications = await read(BOTH, loaded.length, wanted);
        } else {
            // Older sites are read in two runs, first the unread and then the read ones, each with
            // its own offset. With 20 loaded, 5 of them unread, the unread list goes on at 5 and
            // the read list at 15.
            const unread = loaded.filter(({ read }) => !read).length;
            notifications = await read(UNREAD, unread, wanted);

            if (notifications.length < wanted) {
                try {
                    // Fills up what is missing: after 5 unread ones with 21 wanted, 16 read ones
                    // are asked for.
                    const others = await read(READ, loaded.length - unread, wanted - notifications.length);
                    notifications = [...notifications, ...others];
                } catch (error) {
                    // Unread ones that did arrive are still shown when the second read fails. They
                    // are fewer than wanted, so canLoadMore is then false. With nothing to show,
                    // the caller gets the error.
                    if (!notifications.length) {
                        throw error;
                    }
                }
            }
        }

        return { notifications: notifications.slice(0, limit), canLoadMore: notifications.length > limit };
    }

    /** Gives 0 when nobody can tell. */
    async getUnreadNotificationsCount(userId?: number, siteId?: string): Promise<UnreadNotificationsCount> {
        const site = await CoreSites.getSite(siteId);

        // A 0 from here can mean no unread ones or no answer. Callers who need to tell these apart
        // use countUnreadNotifications.
        return ignoreErrors(this.countUnreadNotifications(site, userId), { count: 0, hasMore: false });
    }

    /** The same for those who keep the last number when nobody can tell: then it rejects. */
    async countUnreadNotifications(site: CoreSite, userId = site.getUserId()): Promise<UnreadNotificationsCount> {
        const { LIST_LIMIT } = AddonNotificationsProvider;

        if (site.wsAvailable(COUNT_FUNCTION)) {
            // Both cache settings are off so that a failure rejects and does not pass an old
            // number off as the present one. The main menu relies on this to keep its last badge.
            const count = await site.read<number>(
                COUNT_FUNCTION,
                { useridto: userId },
                {
                    cacheKey: this.getUnreadNotificationsCountCacheKey(userId),
                    getFromCache: false,
                    emergencyCache: false,
                    typeExpected: 'number',
                },
            );

            return { count, hasMore: false };
        }

        // Without the count function the unread list is fetched and counted, with one more than
        // the limit to see whether there are others.
        const unread = await this.getNotificationsWithStatus(AddonNotificationsGetReadType.UNREAD, {
            limit: LIST_LIMIT + 1,
            siteId: site.getId(),
        });

        // The cached list still holds those that were read since.
        const count = unread.filter(({ read }) => !read).length;

        // 21 unread give a count of 20 with hasMore, while exactly 20 give 20 without it.
        return { count: Math.min(count, LIST_LIMIT), hasMore: count > LIST_LIMIT };
    }

    async markNotificationRead(notificationId: number, siteId?: string): Promise<unknown> {
        const site = await CoreSites.getSite(siteId);
        const answer = await site.write('core_message_mark_notification_read', {
            notificationid: notificationId,
            timeread: CoreTimeUtils.timestamp(),
        });
        // The site has accepted the change by now, so trouble with the cache must not look like a
        // failed marking. If the write itself rejects, the cache is left as it was.
        await ignoreErrors(this.storeReadState(site, ({ id }) => id === notificationId));

        return answer;
    }

    async markAllNotificationsAsRead(siteId?: string): Promise<boolean> {
        const site = await CoreSites.getSite(siteId);
        // The site answers with a bare boolean and not an object, which typeExpected announces.
        const isDone = await site.write<boolean>(
            'core_message_mark_all_notifications_as_read',
            { useridto: site.getUserId() },
            { typeExpected: 'boolean' },
        );
        await ignoreErrors(this.storeReadState(site, () => true));

        return isDone;
    }

    async getNotificationPreferences(
        options: Pick<NotificationsReadOptions, 'siteId' | 'readingStrategy'> = {},
    ): Promise<NotificationPreferences> {
        this.logger.debug('Get notification preferences');

        const site = await CoreSites.getSite(options.siteId);
        // The update frequency stands before the strategy's presets, so a caller who asks for
        // fresh data can override it.
        const { preferences } = await site.read<{ preferences: NotificationPreferences }>(
            'core_message_get_user_notification_preferences',
            {},
            {
                cacheKey: this.getNotificationPreferencesCacheKey(),
                updateFrequency: CoreSite.FREQUENCY_SOMETIMES,
                ...CoreSites.getReadingStrategyPreSets(options.readingStrategy),
            },
        );

        return preferences;
    }

    /** Applies what the user has changed on the site to the cached preferences, and has them read again. */
    async editNotificationPreferences(
        edit: (preferences: NotificationPreferences) => void,
        siteId?: string,
    ): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        const key = this.getNotificationPreferencesCacheKey();

        // Errors are ignored, those thrown by edit included, so that the invalidation below runs
        // in any case.
        await ignoreErrors(
            site.editWsCacheForKey<{ preferences: NotificationPreferences }>(key, ({ preferences }) =>
                edit(preferences),
            ),
        );
        // The next read asks the site again; the edited copy is there for when the site cannot be
        // reached.
        await site.invalidateWsCacheForKey(key);
    }

    async invalidateNotificationsList(siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        await site.invalidateWsCacheForKey(this.getNotificationsCacheKey());
    }

    async invalidateNotificationPreferences(siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        await site.invalidateWsCacheForKey(this.getNotificationPreferencesCacheKey());
    }

    /** Completes the records in place. */
    formatNotificationsData(notifications: NotificationMessage[]): Promise<FormattedNotification[]> {
        // The result keeps the order of the input, and one record that fails to format rejects the
        // whole list.
        return Promise.all(notifications.map(notification => formatNotification(notification)));
    }

    /** Makes what the phone was sent look like what the site's list has. */
    convertPushToMessage(notification: PushNotificationData): Promise<FormattedNotification> {
        return convertPushToMessage(notification);
    }

    /** Marks notifications as read in the cached lists. */
    private async storeReadState(
        site: CoreSite,
        isRead: (notification: NotificationMessage) => boolean,
    ): Promise<void> {
        const timeread = CoreTimeUtils.timestamp();
        const key = this.getNotificationsCacheKey();

        // Only records without a timeread are changed, so those read earlier keep their time. The
        // test passed in picks one id or accepts all.
        await site.editWsCacheForKey<{ messages: NotificationMessage[] }>(key, ({ messages }) =>
            messages
                .filter(notification => !notification.timeread && isRead(notification))
                .forEach(notification => (notification.timeread = timeread)),
        );
        // Invalidating does not discard the edited lists: they still serve when the site does not
        // answer, and then show the right records as read.
        await site.invalidateWsCacheForKey(key);
    }

    protected getNotificationsCacheKey(): string {
        return `${CACHE_KEY}list`;
    }

    protected getNotificationPreferencesCacheKey(): string {
        return `${CACHE_KEY}notificationPreferences`;
    }

    /**
     * The user is part of the key, since the count can be asked for another user than the site's
     * own.
     */
    protected getUnreadNotificationsCountCacheKey(userId: number): string {
        return `${CACHE_KEY}count:${userId}`;
    }
}

export const AddonNotifications = makeSingleton(AddonNotificationsProvider);
