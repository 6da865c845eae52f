/*
 * Fetches one event for the caller through getEvent and returns it beside an empty warning list.
 */
import { eventRecord, getEvent } from '../kit/calendar-events';
import { defineFunction } from '../kit/function';
import { int, warnings } from '../kit/types';

export default defineFunction({
    parameters: { eventid: int() },
    answer: { event: eventRecord, warnings: warnings() },
    run: ({ eventid }, call) => ({ event: getEvent(call, eventid), warnings: [] }),
});
