/*
 * Narrows the caller's events to one calendar day. Only year, month and day affect the result; the
 * course and category parameters are merely accepted.
 */
import { eventRecord, getDayEvents, getEvents } from '../kit/calendar-events';
import { defineFunction } from '../kit/function';
import { int, list } from '../kit/types';

export default defineFunction({
    parameters: { year: int(), month: int(), day: int(), courseid: int().default(1), categoryid: int().optional() },
    answer: { events: list(eventRecord) },
    run: ({ year, month, day }, call) => ({ events: getDayEvents(call, getEvents(call), year, month, day) }),
});
