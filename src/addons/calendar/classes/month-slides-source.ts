/*
 * Supplies the slides of the month view, one item per month with its weeks, days and column names.
 * A full load asks the site, or builds the weeks on the device when the site is out of reach, then
 * merges offline changes into each day, marks what is past and filters. A preload stops at the
 * bare grid. As with days, data.load() has to be started by the user of the source, because
 * merging waits for it.
 */
import { CoreTimeUtils } from '@core/services/utils/time';
import { CoreSwipeSlidesDynamicItemsManagerSource } from '@core/classes/items-management/swipe-slides-dynamic-items-manager-source';
import type { SwipeSlidesDynamicItem } from '@core/classes/items-management/swipe-slides-dynamic-items-manager-source';
import { type Dayjs, dayjs } from '@core/utils/dates';
import { isPassingTrouble } from '@core/utils/site-refusals';
import { AddonCalendar } from '../services/calendar';
import { AddonCalendarHelper } from '../services/calendar-helper';
import type { CalendarFilter, CalendarMonthAnswer, CalendarWeek } from '../services/types';
import { CalendarViewData } from './view-data';

export interface CalendarMonthItem extends SwipeSlidesDynamicItem {
    /** The first day. */
    moment: Dayjs;
    /**
     * Missing until the month is loaded or preloaded; filterEvents treats that as no weeks.
     */
    weeks?: CalendarWeek[];
    /** The names of the week's days, in the order of the columns. */
    columns?: { short: string; long: string }[];
    isCurrentMonth?: boolean;
}

/** The months of a calendar, with what the user has changed on the device. */
export class AddonCalendarMonthSlidesItemsManagerSource extends CoreSwipeSlidesDynamicItemsManagerSource<CalendarMonthItem> {
    readonly data = new CalendarViewData();

    constructor(
        moment: Dayjs,
        private readonly filter: CalendarFilter,
    ) {
        // Taken as it is, so callers must pass the first of the month.
        super({ moment });
    }

    override getItemId({ moment }: CalendarMonthItem): string {
        // The month is the identity, so a newly made item finds the one already loaded for the
        // same month.
        return moment.format('YYYY-MM');
    }

    /** Applies the filter to what is loaded. */
    filterEvents(weeks = this.getItems()?.flatMap(item => item.weeks ?? []) ?? []): void {
        for (const day of weeks.flatMap(({ days }) => days)) {
            day.filteredEvents = AddonCalendarHelper.getFilteredEvents(
                day.eventsFormated ?? [],
                this.filter,
                this.data.categories,
            );
        }
    }

    protected override async loadItemData({ moment }: CalendarMonthItem, preload = false): Promise<CalendarMonthItem> {
        const item: CalendarMonthItem = { moment, isCurrentMonth: moment.isSame(dayjs(CoreTimeUtils.now()), 'month') };
        // Undefined for two reasons: a preload, which doesn't ask, and a site out of reach. In
        // both cases the weeks come from the device.
        const answer = preload ? undefined : await this.readMonth(moment);
        const { weeks } = answer ?? (await AddonCalendarHelper.getOfflineMonthWeeks(moment));

        // Enough to draw the grid with its dates, without events and without marking the month as
        // failed.
        if (preload) {
            return { ...item, ...nameDays(moment, weeks) };
        }

        const today = dayjs(CoreTimeUtils.now());

        await Promise.all(
            weeks
                .flatMap(({ days }) => days)
                .map(async day => {
                    // A day carries just its number, so the full date is made from the month: 14
                    // becomes the fourteenth of this month.
                    const date = moment.date(day.mday);
                    // Done for each day, so an offline event that lasts three days appears in
                    // three cells, each with its own copy.
                    day.eventsFormated = await this.data.merge(day.events, date);
                    for (const event of day.eventsFormated) {
                        // The site gives seconds, while dates here take milliseconds.
                        const start = event.timestart * 1000;
                        event.ispast = AddonCalendarHelper.isEventPast(event);
                        // The time is written on the day the event starts and left out on the days
                        // it runs on. From the 5th at 22:00 to the 7th, the 5th shows the time and
                        // the 6th and 7th show none.
                        event.formattedtime = date.isSame(start, 'day')
                            ? CoreTimeUtils.userDate(start, this.data.timeFormat)
                            : '';
                    }
                    // The site counts the days of its own place.
                    day.istoday = date.isSame(today, 'day');
                    day.ispast = date.isBefore(today, 'day');
                }),
        );
        // Has to follow the merging, which fills the lists that are filtered and waits for the
        // categories.
        this.filterEvents(weeks);

        return { ...item, ...nameDays(moment, weeks), failed: !answer };
    }

    protected override getPreviousItem({ moment }: CalendarMonthItem): CalendarMonthItem {
        return { moment: moment.subtract(1, 'month') };
    }

    protected override getNextItem({ moment }: CalendarMonthItem): CalendarMonthItem {
        // Adding months keeps the day where it can. From the 1st that gives the 1st again, but 31
        // January would become 28 or 29 February and stay on that day from then on.
        return { moment: moment.add(1, 'month') };
    }

    /** While the site can't be asked, months that were never seen have only what waits on the device. */
    private async readMonth(moment: Dayjs): Promise<CalendarMonthAnswer | undefined> {
        try {
            return await AddonCalendar.getMonthlyEvents(moment.year(), moment.month() + 1);
        } catch (error) {
            // Only trouble that may pass is turned into an offline month. Other errors reach the
            // caller.
            if (!isPassingTrouble(error)) {
                throw error;
            }

            return undefined;
        }
    }
}

/** Whenever anything changes, the page goes through all days of three months: too many to write their dates each time. */
function nameDays(moment: Dayjs, weeks: CalendarWeek[]): Pick<CalendarMonthItem, 'weeks' | 'columns'> {
    // Writes into the given days, so the weeks returned below are the same objects.
    for (const day of weeks.flatMap(({ days }) => days)) {
        day.date = moment.date(day.mday);
        day.isoDate = day.date.format('YYYY-MM-DD');
        day.name = CoreTimeUtils.userDate(day.date.valueOf(), 'core.strftimedaydate');
    }

    // The blanks before the 1st tell where the site's week begins. If the 1st is a Thursday with
    // three blanks before it, this is Monday, and seven days from there name the columns. Without
    // weeks, the columns begin with the weekday of the 1st.
    const first = moment.date(1).subtract(weeks[0]?.prepadding.length ?? 0, 'day');
    const columns = Array.from({ length: 7 }, (_, index) => {
        const day = first.add(index, 'day');

        return { short: day.format('dd'), long: day.format('dddd') };
    });

    return { weeks, columns };
}
