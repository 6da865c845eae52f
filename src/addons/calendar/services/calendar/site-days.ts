import type { CoreSite } from '@core/classes/site/site';
import { CoreUser } from '@core/features/user/services/user';
import { CoreSites } from '@core/services/sites';
import { SERVER_TIMEZONE } from '@core/site-protocol/user';
import { type Dayjs, dayjs } from '@core/utils/dates';
import { ignoreErrors } from '@core/utils/promises';
import { waitBriefly } from '@core/utils/wait-briefly';
import type { CalendarEventData } from '../types';

// The site sorts events by the days of the place that the user has named there. They may begin earlier or later than the
// device's own, by which the app sorts them.

/** By the id of the site. Whoever turns the pages of a calendar asks often. */
const timezones = new Map<string, string>();

/** What is taken for it when the site doesn't tell, and until when: no page waits in vain again soon. */
const guesses = new Map<string, { timezone?: string; end: number }>();
const GUESS_TIME = 5 * 60_000;

/** The days or months before and after one of the device that share some time with it on the site. */
export async function findNeighbours(start: Dayjs, unit: 'day' | 'month', siteId?: string): Promise<Dayjs[]> {
    const timezone = await getTimezone(siteId);
    const end = start.endOf(unit);
    const first = readClock(start, timezone) ?? start.subtract(1, 'day');
    const last = readClock(end, timezone) ?? end.add(1, 'day');

    return [first, last].filter(time => !time.isSame(start, unit)).map(time => time.startOf(unit));
}

/** Those that happen on a day of the device, also when they began before it. The earliest come first. */
export function getEventsOfDay(events: CalendarEventData[], day: Dayjs): CalendarEventData[] {
    const start = day.unix();
    const end = day.add(1, 'day').unix();

    return events
        .filter(
            ({ timestart, timeduration = 0 }) =>
                timestart < end && (timestart >= start || timestart + timeduration > start),
        )
        .sort((a, b) => a.timestart - b.timestart);
}

/** Has the place read anew, in case the user has changed it. */
export async function forgetTimezone(siteId?: string): Promise<void> {
    const site = await CoreSites.getSite(siteId);

    timezones.delete(site.getId());
    guesses.delete(site.getId());
    await CoreUser.invalidateUserCache(site.getUserId(), site.getId());
}

async function getTimezone(siteId?: string): Promise<string | undefined> {
    const site = await CoreSites.getSite(siteId);
    const id = site.getId();
    if (!timezones.has(id) && performance.now() >= (guesses.get(id)?.end ?? 0)) {
        const guess = await waitBriefly(readTimezone(site), site);
        guesses.set(id, { timezone: guess, end: performance.now() + GUESS_TIME });
    }
    const timezone = timezones.get(id) ?? guesses.get(id)?.timezone;

    return timezone === SERVER_TIMEZONE ? site.getStoredConfig('timezone') : timezone;
}

async function readTimezone(site: CoreSite): Promise<string> {
    const user = await ignoreErrors(CoreUser.getUserFromWS(site.getUserId(), undefined, site.getId(), true));

    if (user?.timezone) {
        timezones.set(site.getId(), user.timezone);
    }

    return user?.timezone ?? SERVER_TIMEZONE;
}

/** What a clock in that place shows. Nothing when browsers don't know the place, such as the "5.5" of old accounts. */
function readClock(time: Dayjs, timeZone?: string): Dayjs | undefined {
    try {
        return timeZone ? dayjs(time.toDate().toLocaleString('en-US', { timeZone })) : undefined;
    } catch {
        return undefined;
    }
}
