import { CoreUser } from '@core/features/user/services/user';
import { CoreSites } from '@core/services/sites';
import { SERVER_TIMEZONE } from '@core/site-protocol/user';
import { type Dayjs, dayjs } from '@core/utils/dates';
import { ignoreErrors } from '@core/utils/promises';
import type { CalendarEventData } from '../types';

// The site sorts events by the days of the place that the user has named there. They may begin earlier or later than the
// device's own, by which the app sorts them.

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

async function getTimezone(siteId?: string): Promise<string | undefined> {
    const site = await CoreSites.getSite(siteId);
    const user = await ignoreErrors(CoreUser.getProfile(site.getUserId() ?? 0, undefined, false, site.getId()));

    return user?.timezone && user.timezone !== SERVER_TIMEZONE ? user.timezone : site.getStoredConfig('timezone');
}

/** What a clock in that place shows. Nothing when browsers don't know the place, such as the "5.5" of old accounts. */
function readClock(time: Dayjs, timeZone?: string): Dayjs | undefined {
    try {
        return timeZone ? dayjs(time.toDate().toLocaleString('en-US', { timeZone })) : undefined;
    } catch {
        return undefined;
    }
}
