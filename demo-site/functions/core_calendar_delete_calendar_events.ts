/*
 * Removes calendar events one list entry at a time, asking canEditEvent before each removal and
 * throwing when it says no.
 */
import { calendarEvents } from '../content/calendar';
import { canEditEvent } from '../kit/calendar-events';
import { noPermission } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { bool, int, list } from '../kit/types';

export default defineFunction({
    parameters: { events: list({ eventid: int(), repeat: bool() }) },
    answer: null,
    run({ events }, call) {
        const rows = call.site.rows(calendarEvents);

        for (const { eventid, repeat } of events) {
            const event = rows.get(eventid);

            if (!canEditEvent(call, event)) {
                throw noPermission('calendar:manageentries');
            }
            // Without the check on series, the 0 stored on an unrepeated event would match every
            // other unrepeated one.
            rows.remove(repeat && event.series ? { series: event.series } : { id: eventid });
        }
    },
});
