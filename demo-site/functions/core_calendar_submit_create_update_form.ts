/*
 * Creates or updates calendar events from a URL-encoded form. Bad input is reported as
 * validationerror, while a missing permission throws; both happen before a row changes. An update
 * can spread over a whole series, and a new event can be repeated weekly, the copies tied together
 * by the first event's id.
 */
import {
    AddonCalendarEventType as Type,
    CALENDAR_DURATIONS,
    CALENDAR_FORMS,
} from '../../src/core/site-protocol/calendar';
import { calendarEvents, type CalendarEvent } from '../content/calendar';
import { canEditEvent, describeEvent, eventRecord } from '../kit/calendar-events';
import { now } from '../kit/clock';
import { noPermission } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { bool, text } from '../kit/types';

const WEEK = 7 * 86_400;

export default defineFunction({
    parameters: { formdata: text() },
    answer: { event: eventRecord.optional(), validationerror: bool() },
    run({ formdata }, call) {
        const { site, user } = call;
        const form = new URLSearchParams(formdata);
        const read = (name: string): string => form.get(name) ?? '';
        const rows = site.rows(calendarEvents);
        // A missing id reads as 0, which selects the create path from here on.
        const id = Number(read('id'));
        const start = Number(read('timestart'));
        const type = read('eventtype') as Type;

        // The form must also carry the marker field of the path chosen by the id, so a create form
        // that has an id is refused.
        if (
            !read('name').trim() ||
            !start ||
            !Object.values(Type).includes(type) ||
            !form.has(id ? CALENDAR_FORMS.UPDATE : CALENDAR_FORMS.CREATE)
        ) {
            return { validationerror: true };
        }

        // User events get course 0 through the multiplication: courseid 5 becomes 5 * 0. Category
        // and group are likewise kept only for their own type.
        const values: Omit<CalendarEvent, 'id'> = {
            name: read('name'),
            description: read('description[text]'),
            location: read('location'),
            type,
            user: user.id,
            course: Number(read(type === Type.GROUP ? 'groupcourseid' : 'courseid')) * Number(type !== Type.USER),
            category: type === Type.CATEGORY ? Number(read('categoryid')) : 0,
            group: type === Type.GROUP ? Number(read('groupid')) : 0,
            start,
            duration: readDuration(form, start),
            modified: now(),
            series: 0,
        };

        // An existing event is judged by its stored row, a new one by the values about to be
        // saved.
        if (!canEditEvent(call, id ? rows.get(id) : { ...values, id })) {
            throw noPermission('calendar:manageentries');
        }
        if (id) {
            const { series } = rows.get(id);
            const changed = form.get('repeateditall') === '1' && series ? rows.where({ series }) : [rows.get(id)];
            // Measured before the loop overwrites the rows. Each event moves by the same amount
            // and so keeps its distance in the series: a start changed from 1000 to 4600 shifts
            // the others by 3600 too.
            const shift = start - rows.get(id).start;
            changed.forEach(event => Object.assign(event, values, { series, start: event.start + shift }));

            return { event: describeEvent(call, rows.get(id)), validationerror: false };
        }

        const first = rows.add(values);
        // The series takes the id of its first event, which exists only after the add. That event
        // counts as one of the repeats, so 3 adds two more, one and two weeks later.
        if (form.get('repeat') === '1') {
            first.series = first.id;
            for (let week = 1; week < Number(read('repeats')); week++) {
                rows.add({ ...values, series: first.id, start: start + week * WEEK });
            }
        }

        return { event: describeEvent(call, first), validationerror: false };
    },
});

/**
 * Returns seconds. An end time is turned into a length, so until 5000 with a start of 1400 gives
 * 3600; minutes are multiplied by 60, and any other choice gives 0.
 */
function readDuration(form: URLSearchParams, start: number): number {
    const duration = Number(form.get('duration'));

    if (duration === CALENDAR_DURATIONS.UNTIL) {
        return Number(form.get('timedurationuntil')) - start;
    }

    return duration === CALENDAR_DURATIONS.MINUTES ? Number(form.get('timedurationminutes')) * 60 : 0;
}
