import { CoreCourses } from '@core/features/courses/services/courses';
import { CoreSites } from '@core/services/sites';
import type { Dayjs } from '@core/utils/dates';
import { ignoreErrors } from '@core/utils/promises';
import { waitBriefly } from '@core/utils/wait-briefly';
import { AddonCalendar } from '../services/calendar';
import { AddonCalendarHelper } from '../services/calendar-helper';
import { AddonCalendarOffline } from '../services/calendar-offline';
import type { CalendarEventData, CategoriesById, FormattedCalendarEvent } from '../services/types';

/** What all parts of a calendar view need: what waits on the device, the categories for the filter, the way to write times. */
export class CalendarViewData {
    timeFormat = 'core.strftimetime';
    categories?: CategoriesById;
    private offlineEvents: FormattedCalendarEvent[] = [];
    private deletedIds = new Set<number>();
    private loading?: Promise<void>;

    /** The events can be asked for meanwhile: `merge` waits for it. */
    load(): Promise<void> {
        return (this.loading = this.read());
    }

    async invalidate(): Promise<void> {
        this.categories = undefined;
        await ignoreErrors(
            Promise.all([
                AddonCalendar.invalidateEvents(),
                AddonCalendar.invalidateTimeFormat(),
                CoreCourses.invalidateCategories(0, true),
            ]),
        );
    }

    /**
     * The site's events with what the user has changed on the device.
     *
     * @param from The first day of the list.
     * @param to The last one.
     */
    async merge(events: CalendarEventData[], from: Dayjs, to = from): Promise<FormattedCalendarEvent[]> {
        await this.loading;

        const { offlineEvents, deletedIds } = this;
        const changedIds = new Set(offlineEvents.map(({ id }) => id));
        const online = await Promise.all(
            events.filter(({ id }) => !changedIds.has(id)).map(event => AddonCalendarHelper.formatEventData(event)),
        );
        const offline = offlineEvents.filter(event => isOnDays(event, from, to)).map(event => ({ ...event }));

        [...online, ...offline].forEach(event => (event.deleted = deletedIds.has(event.id)));

        return offline.length ? AddonCalendarHelper.sortEvents([...online, ...offline]) : online;
    }

    private async read(): Promise<void> {
        const [rows, deletedIds, timeFormat] = await Promise.all([
            AddonCalendarOffline.getAllEditedEvents(),
            AddonCalendarOffline.getAllDeletedEventsIds(),
            AddonCalendar.getCalendarTimeFormat(),
            this.loadCategories(),
        ]);

        this.offlineEvents = rows.map(row => AddonCalendarHelper.formatOfflineEventData(row));
        this.deletedIds = new Set(deletedIds);
        this.timeFormat = timeFormat;
    }

    private async loadCategories(): Promise<void> {
        if (this.categories) {
            return;
        }

        // Without them the filter lets all events of categories through.
        const reading = CoreCourses.getCategories(0, true).then(categories => {
            this.categories = Object.fromEntries(categories.map(category => [category.id, category]));
        });
        await waitBriefly(ignoreErrors(reading), CoreSites.getCurrentSite());
    }
}

/** As the site counts its own: what ends at midnight isn't on the next day. */
function isOnDays({ timestart, timeduration = 0 }: CalendarEventData, from: Dayjs, to: Dayjs): boolean {
    const first = from.startOf('day').unix();

    return timestart <= to.endOf('day').unix() && (timestart >= first || timestart + timeduration > first);
}
