import {
    CoreRoutedItemsManagerSource,
    type LoadedItemsPage,
} from '@core/classes/items-management/routed-items-manager-source';
import {
    AddonNotifications,
    AddonNotificationsGetReadType,
    AddonNotificationsProvider,
} from '../services/notifications';
import type { FormattedNotification } from '../services/types';

/** How many come at once to whoever scrolls on: they look for something old. */
const OLDER_LENGTH = 40;

interface LoadedNotifications {
    notifications: FormattedNotification[];
    hasMoreNotifications: boolean;
}

/** The user's notifications, the newest first. */
export class AddonNotificationsNotificationsSource extends CoreRoutedItemsManagerSource<FormattedNotification> {
    /** How many there are of each kind, once the last one has been seen. */
    protected totals: Partial<Record<AddonNotificationsGetReadType, number>> = {};

    override getItemPath({ id }: FormattedNotification): string {
        return String(id);
    }

    override getPageLength(): number {
        return AddonNotificationsProvider.LIST_LIMIT;
    }

    protected override async loadPageItems(
        page: number,
        before: FormattedNotification[],
    ): Promise<LoadedItemsPage<FormattedNotification>> {
        const length = this.getPageLength();
        const { notifications, hasMoreNotifications } = await this.loadNotifications(
            AddonNotificationsGetReadType.BOTH,
            page && length + (page - 1) * OLDER_LENGTH,
            page ? OLDER_LENGTH : length,
        );

        return makePage(before, notifications, hasMoreNotifications);
    }

    protected async loadNotifications(
        type: AddonNotificationsGetReadType,
        offset: number,
        limit = this.getPageLength(),
    ): Promise<LoadedNotifications> {
        // One more tells whether there are more.
        const found = await AddonNotifications.getNotificationsWithStatus(type, { offset, limit: limit + 1 });
        const hasMoreNotifications = found.length > limit;

        this.totals[type] = hasMoreNotifications ? undefined : offset + found.length;

        return { notifications: found.slice(0, limit), hasMoreNotifications };
    }
}

/** For sites that give the unread ones and the others apart: the unread ones come first. */
export class AddonLegacyNotificationsNotificationsSource extends AddonNotificationsNotificationsSource {
    protected override async loadPageItems(
        page: number,
        before: FormattedNotification[],
    ): Promise<LoadedItemsPage<FormattedNotification>> {
        const { READ, UNREAD } = AddonNotificationsGetReadType;
        const length = this.getPageLength();
        const getUnreadTotal = (): number => this.totals[UNREAD] ?? Infinity;
        const items: FormattedNotification[] = [];

        if (!page) {
            this.totals = {};
        }
        if (getUnreadTotal() > page * length) {
            // The site doesn't count those as unread any more that were read since they were loaded.
            const readSince = before.filter(({ read }) => read).length;
            items.push(...(await this.loadNotifications(UNREAD, page * length - readSince)).notifications);

            if (this.totals[UNREAD] !== undefined) {
                this.totals[UNREAD] += readSince;
            }
        }
        if (getUnreadTotal() >= (page + 1) * length) {
            // The others are still to come.
            return makePage(before, items, true);
        }

        const offset = Math.max(0, page * length - getUnreadTotal());
        const read = await this.loadNotifications(READ, offset, length - items.length);

        return makePage(before, [...items, ...read.notifications], read.hasMoreNotifications, offset);
    }
}

/** What came or was read since the last page has moved some of the others to the next one: up to as many as there are before. */
function makePage(
    before: FormattedNotification[],
    notifications: FormattedNotification[],
    hasMore: boolean,
    offset = before.length,
): LoadedItemsPage<FormattedNotification> {
    const ids = new Set(before.map(({ id }) => id));
    const items = notifications.filter(({ id }) => !ids.has(id));

    // A site that can't begin later in the list gives the same ones again and again.
    return { items, hasMoreItems: hasMore && (items.length > 0 || offset < before.length) };
}
