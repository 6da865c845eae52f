/*
 * Filters the events that getEvents yields for the caller by explicit id, or by time range
 * together with course.
 */
import { eventRecord, getEvents } from '../kit/calendar-events';
import { defineFunction } from '../kit/function';
import { bool, int, list, record, warnings } from '../kit/types';

export default defineFunction({
    parameters: {
        events: record({
            eventids: list(int()).default([]),
            courseids: list(int()).default([]),
            groupids: list(int()).default([]),
            categoryids: list(int()).default([]),
        }).default({ eventids: [], courseids: [], groupids: [], categoryids: [] }),
        options: record({
            userevents: bool().default(true),
            siteevents: bool().default(true),
            timestart: int().default(0),
            timeend: int().default(0),
            ignorehidden: bool().default(true),
        }).default({ userevents: true, siteevents: true, timestart: 0, timeend: 0, ignorehidden: true }),
    },
    answer: { events: list(eventRecord), warnings: warnings() },
    // An event listed by id passes whatever its time. Others must start within the range, both
    // ends included, and a timeend of 0 leaves it open: with 100 and 200, a start at 200 passes
    // and one at 99 does not. After that, a course event needs its course listed, while one
    // without a course depends on userevents.
    run: ({ events, options }, call) => ({
        events: getEvents(call).filter(
            event =>
                events.eventids.includes(event.id) ||
                (event.timestart >= options.timestart &&
                    (!options.timeend || event.timestart <= options.timeend) &&
                    (event.course ? events.courseids.includes(event.course.id) : options.userevents)),
        ),
        warnings: [],
    }),
});
