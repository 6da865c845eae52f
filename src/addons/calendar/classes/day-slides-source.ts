/*
 * Supplies the slides of the day view, one item per date. Loading a day asks the site, falls back
 * to the month's data when the site is out of reach, merges in what waits on the device and then
 * applies the filter. The full list stays beside the filtered one, so a new filter needs no new
 * request. The page has to start data.load(), since merging waits for it and takes offline events,
 * time format and categories from there.
 */
import { CoreTimeUtils } from '@core/services/utils/time';
import {
    CoreSwipeSlidesDynamicItemsManagerSource,
    type SwipeSlidesDynamicItem,
} from '@core/classes/items-management/swipe-slides-dynamic-items-manager-source';
import { type Dayjs, dayjs } from '@core/utils/dates';
import { ignoreErrors } from '@core/utils/promises';
import { isPassingTrouble } from '@core/utils/site-refusals';
import { AddonCalendar } from '../services/calendar';
import { AddonCalendarHelper } from '../services/calendar-helper';
import type { CalendarEventData, CalendarFilter, FormattedCalendarEvent } from '../services/types';
import { CalendarViewData } from './view-data';

export interface CalendarDayItem extends SwipeSlidesDynamicItem {
    /**
     * Cut to the start of the day by makeDay.
     */
    moment: Dayjs;
    events: FormattedCalendarEvent[];
    filteredEvents: FormattedCalendarEvent[];
}

/** The days of a calendar, with what the user has changed on the device. */
export class AddonCalendarDaySlidesItemsManagerSource extends CoreSwipeSlidesDynamicItemsManagerSource<CalendarDayItem> {
    readonly data = new CalendarViewData();

    constructor(
        moment: Dayjs,
        private readonly filter: CalendarFilter,
    ) {
        super(makeDay(moment));
    }

    override getItemId({ moment }: CalendarDayItem): string {
        // The date is the identity, so two items for the same day count as one, whatever objects
        // they are.
        return moment.format('YYYY-MM-DD');
    }

    /** Applies the filter to what is loaded. */
    filterEvents(days = this.getItems() ?? []): void {
        for (const day of days) {
            day.filteredEvents = AddonCalendarHelper.getFilteredEvents(day.events, this.filter, this.data.categories);
        }
    }

    protected override async loadItemData({ moment }: CalendarDayItem, preload = false): Promise<CalendarDayItem> {
        const day = makeDay(moment);
        // Preloaded days stay empty and cost no request; their events come with a full load.
        if (preload) {
            return day;
        }

        const now = dayjs(CoreTimeUtils.now());
        const events = await this.readDay(moment);
        // An empty list is a real answer. Only undefined marks the day as failed, and even then
        // the events on the device are shown.
        day.failed = !events;
        day.events = await this.data.merge(events ?? [], moment);
        for (const event of day.events) {
            // On earlier days everything is past, even an event that runs on beyond midnight.
            // Today each event is judged by its own end, and on later days none is past.
            event.ispast =
                moment.isBefore(now, 'day') || (moment.isSame(now, 'day') && AddonCalendarHelper.isEventPast(event));
            // The format is read after merge, which has waited for the view data; before that it
            // could still be the default.
            event.formattedtime = AddonCalendar.formatEventTime(event, this.data.timeFormat, moment.valueOf());
        }
        this.filterEvents([day]);

        return day;
    }

    protected override getPreviousItem({ moment }: CalendarDayItem): CalendarDayItem {
        return makeDay(moment.subtract(1, 'day'));
    }

    protected override getNextItem({ moment }: CalendarDayItem): CalendarDayItem {
        return makeDay(moment.add(1, 'day'));
    }

    /** While the site can't be asked, days that were never opened have what their month has shown of them, if it was ever seen. */
    private async readDay(moment: Dayjs): Promise<CalendarEventData[] | undefined> {
        // Dayjs counts months from 0, the service from 1: January is 0 here and 1 there.
        const [year, month] = [moment.year(), moment.month() + 1];

        try {
            return (await AddonCalendar.getDayEvents(year, month, moment.date())).events;
        } catch (error) {
            // Refusals that won't pass by themselves go to the caller instead of being covered by
            // older data.
            if (!isPassingTrouble(error)) {
                throw error;
            }

            // If the month can't be read either, or lacks this day, the result is undefined and
            // the day counts as failed.
            const answer = await ignoreErrors(AddonCalendar.getMonthlyEvents(year, month));

            return answer?.weeks.flatMap(week => week.days).find(({ mday }) => mday === moment.date())?.events;
        }
    }
}

/**
 * Each call makes new arrays, so days never share their lists. As a const it isn't usable until
 * the module has been evaluated, which is the case by the time a source is constructed.
 */
export const makeDay = (moment: Dayjs): CalendarDayItem => ({
    moment: moment.startOf('day'),
    events: [],
    filteredEvents: [],
});
