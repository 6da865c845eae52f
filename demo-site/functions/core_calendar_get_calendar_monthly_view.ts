/*
 * Lays out one month as weeks of described days, with padding counts that fill the first and last
 * row to seven cells. The caller's events are fetched once and shared by all days. The configured
 * first weekday decides both where rows break and how the day names are rotated.
 */
import { eventRecord, getDayEvents, getEvents } from '../kit/calendar-events';
import { defineFunction } from '../kit/function';
import { getSiteConfig } from '../kit/site-config';
import { bool, int, list, text } from '../kit/types';

/**
 * The order must match Date.getDay, where Sunday is 0, because dayno indexes this list.
 */
const DAY_NAMES = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday'];

/**
 * One entry per empty cell: pad(3) gives 0, 1, 2.
 */
const pad = (length: number): number[] => Array.from({ length }, (_, index) => index);

export default defineFunction({
    parameters: {
        year: int(),
        month: int(),
        courseid: int().default(1),
        categoryid: int().optional(),
        includenavigation: bool().default(true),
        mini: bool().default(false),
        day: int().default(1),
    },
    answer: {
        weeks: list({
            prepadding: list(int()),
            postpadding: list(int()),
            days: list({
                mday: int(),
                wday: int(),
                istoday: bool(),
                isweekend: bool(),
                hasevents: bool(),
                events: list(eventRecord),
            }),
        }),
        daynames: list({ dayno: int(), shortname: text(), fullname: text() }),
    },
    run({ year, month }, call) {
        const all = getEvents(call);
        const firstDay = Number(getSiteConfig(call.site)['calendar_startwday']);
        // The month parameter counts from 1 and Date from 0, so day 0 here is the last day of the
        // wanted month: 2024 and 2 give 29.
        const length = new Date(year, month, 0).getDate();
        const weeks: { prepadding: number[]; postpadding: number[]; days: ReturnType<typeof describeDay>[] }[] = [];
        const today = new Date().toDateString();

        function describeDay(mday: number) {
            const date = new Date(year, month - 1, mday);
            const events = getDayEvents(call, all, year, month, mday);

            return {
                mday,
                wday: date.getDay(),
                istoday: date.toDateString() === today,
                isweekend: [0, 6].includes(date.getDay()),
                hasevents: events.length > 0,
                events,
            };
        }

        for (let mday = 1; mday <= length; mday++) {
            const day = describeDay(mday);
            // Column of the day in its row. Adding 7 keeps the remainder from going negative: with
            // Monday first, a Sunday gives (0 - 1 + 7) % 7 = 6.
            const place = (day.wday - firstDay + 7) % 7;

            // A row starts at column 0, and also on day 1 wherever it falls; only that first row
            // can need padding in front.
            if (!weeks.length || !place) {
                weeks.push({ prepadding: pad(weeks.length ? 0 : place), postpadding: [], days: [] });
            }
            weeks.at(-1)!.days.push(day);
            if (mday === length) {
                weeks.at(-1)!.postpadding = pad(6 - place);
            }
        }

        return {
            weeks,
            daynames: DAY_NAMES.map((_, index) => {
                // With firstDay 1, index 0 gives Monday and index 6 wraps round to Sunday.
                const dayno = (index + firstDay) % 7;

                return { dayno, shortname: DAY_NAMES[dayno].slice(0, 3), fullname: DAY_NAMES[dayno] };
            }),
        };
    },
});
