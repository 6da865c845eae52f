/*
 * Builds one HTML string from an event's form fields, working out the end in seconds before both
 * times are written as dates.
 */
import { CoreTimeUtils } from '@core/services/utils/time';
import { CALENDAR_DURATIONS } from '@core/site-protocol/calendar';
import type { CalendarEventFormData } from '../calendar-offline';
import { toHtml } from './typed-text';

type EventFields = Pick<
    CalendarEventFormData,
    'name' | 'timestart' | 'duration' | 'timedurationuntil' | 'location' | 'description'
> &
    Partial<Pick<CalendarEventFormData, 'timedurationminutes'>>;

/** An event as HTML, for people to compare two versions. */
export function describeEvent({
    name,
    timestart,
    duration,
    timedurationuntil,
    timedurationminutes,
    location,
    description,
}: EventFields): string {
    const format = (seconds: number): string => CoreTimeUtils.userDate(seconds * 1000, 'core.strftimedatetime');
    // Minutes count from the start: 1000 with 45 minutes gives 1000 + 45 * 60 = 3700.
    const until =
        duration === CALENDAR_DURATIONS.MINUTES ? timestart + Number(timedurationminutes) * 60 : timedurationuntil;
    // Missing minutes make the sum NaN, which is falsy like an end of 0, so the start then stands
    // alone.
    const end = duration !== CALENDAR_DURATIONS.NONE && until ? ` – ${format(until)}` : '';

    return [
        `<h3>${toHtml(name)}</h3>`,
        `<p>${format(timestart)}${end}</p>`,
        location ? `<p>${toHtml(location)}</p>` : '',
        description,
    ].join('');
}
