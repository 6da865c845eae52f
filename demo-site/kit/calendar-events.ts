/*
 * Builds the calendar that one caller sees, from two sources: events that people wrote and dates
 * that come from activities. getEvents filters and describes the written ones, adds those of
 * getModuleEvents and sorts the whole; getEvent and getDayEvents then pick from such a list.
 * Because both sources yield the same record, later steps need not tell them apart.
 */
import { AddonCalendarEventType as Type } from '../../src/core/site-protocol/calendar';
import { CoreTextFormat } from '../../src/core/site-protocol/text-format';
import { SERVER_TIMEZONE } from '../../src/core/site-protocol/user';
import { calendarEvents, type CalendarEvent } from '../content/calendar';
import { categories, courses, enrolments, SITE_HOME_ID } from '../content/courses';
import { groups } from '../content/groups';
import { canAccessCourse, isTeacher } from './access';
import { getModules } from './activities';
import type { Call } from './call';
import { missingRecord } from './errors';
import { isListed } from './modules';
import { getSiteConfig } from './site-config';
import { bool, int, record, text, type Value } from './types';

const SECONDS_DAY = 86_400;

/** Activities' events have ids above those that people write. */
const MODULE_EVENT_IDS = 100_000;

/**
 * Absence takes two forms here: nullable fields are sent as null, while `location`, `course` and
 * `category` can be left out.
 */
export const eventRecord = record({
    id: int(),
    name: text(),
    description: text(),
    descriptionformat: int(),
    location: text().optional(),
    categoryid: int().nullable(),
    groupid: int().nullable(),
    userid: int().nullable(),
    repeatid: int().nullable(),
    eventcount: int().nullable(),
    modulename: text().nullable(),
    instance: int().nullable(),
    eventtype: text(),
    timestart: int(),
    timeduration: int(),
    timesort: int(),
    timemodified: int(),
    visible: int(),
    course: record({ id: int(), fullname: text(), viewurl: text() }).optional(),
    category: record({ id: int(), name: text() }).optional(),
    icon: record({ key: text(), component: text(), alttext: text() }),
    canedit: bool(),
    candelete: bool(),
    url: text(),
    viewurl: text(),
    normalisedeventtype: text(),
});

type DescribedEvent = Value<typeof eventRecord>;

/** The events that the caller may see, the earliest first. */
export function getEvents(call: Call): DescribedEvent[] {
    const { site } = call;
    // The filter has to run on the raw rows, as isVisible reads the author and group in the form
    // in which they are stored.
    const written = site
        .rows(calendarEvents)
        .all.filter(event => isVisible(call, event))
        .map(event => describeEvent(call, event));

    // Events that start at the same second are ordered by id, which keeps the order stable between
    // calls.
    return [...written, ...getModuleEvents(call)].sort((a, b) => a.timestart - b.timestart || a.id - b.id);
}

export function getEvent(call: Call, id: number): DescribedEvent {
    // Searching the caller's own list means that an event hidden from the caller fails just like
    // one that does not exist. It also finds activities' events, which have no row in the table.
    const event = getEvents(call).find(event => event.id === id);
    if (!event) {
        throw missingRecord('event');
    }

    return event;
}

/** Those that are on a day where the caller lives, also when they began before it. */
export function getDayEvents(
    { site, user }: Call,
    events: DescribedEvent[],
    year: number,
    month: number,
    day: number,
): DescribedEvent[] {
    // A user who keeps the server's time zone gets the one from the site's configuration.
    const timeZone = user.timezone === SERVER_TIMEZONE ? getSiteConfig(site)['timezone'] : user.timezone;
    // Swedes write 2026-05-03.
    const { format } = new Intl.DateTimeFormat('sv-SE', { timeZone });
    // The wanted day is built in UTC only to write it with leading zeros, so no zone can shift it.
    // `month` counts from 1: 2026, 5, 3 gives "2026-05-03".
    const date = new Date(Date.UTC(year, month - 1, day)).toISOString().slice(0, 10);

    // Dates in this form sort as text, so string comparison is enough. The last second of an event
    // is its end minus one: 22:00 with a duration of 7200 ends at 23:59:59 and stays off the next
    // day. With a duration of 0, Math.max keeps the end at the start.
    return events.filter(
        ({ timestart, timeduration }) =>
            format(timestart * 1000) <= date && format((timestart + Math.max(timeduration - 1, 0)) * 1000) >= date,
    );
}

export function canEditEvent({ site, user }: Call, { type, user: author, course }: CalendarEvent): boolean {
    // The check for a course above 0 keeps events without a course from reaching isTeacher.
    return user.isAdmin || (type === Type.USER && author === user.id) || (course > 0 && isTeacher(site, user, course));
}

function isVisible({ site, user }: Call, { type, user: author, course, group }: CalendarEvent): boolean {
    // Personal events are shown to their author alone, even when an admin asks. A group's events
    // reach its members and the course's teachers, and a course's events need both an enrolment
    // and access. Other types are visible to everybody.
    switch (type) {
        case Type.USER:
            return author === user.id;
        case Type.GROUP:
            return isTeacher(site, user, course) || !!site.rows(groups).find(group)?.members.includes(user.id);
        case Type.COURSE:
            return !!site.rows(enrolments).first({ user: user.id, course }) && canAccessCourse(site, user, course);
        default:
            return true;
    }
}

/**
 * Does not check visibility itself, so callers must have done that if it matters.
 */
export function describeEvent(call: Call, event: CalendarEvent): DescribedEvent {
    const { site } = call;
    const category = event.category ? site.rows(categories).get(event.category) : undefined;
    const isEditable = canEditEvent(call, event);
    const viewurl = `${site.url}/calendar/view.php?view=day&time=${event.start}#event_${event.id}`;

    // Zeros in the row, such as a group or series of 0, become null, and a course of 0 adds no
    // `course` key. `eventcount` counts all rows of the series, not just those that the caller may
    // see.
    return {
        id: event.id,
        name: call.html(event.name),
        description: call.html(event.description),
        descriptionformat: CoreTextFormat.FORMAT_HTML,
        location: event.location,
        categoryid: event.category || null,
        groupid: event.group || null,
        userid: event.user,
        repeatid: event.series || null,
        eventcount: event.series ? site.rows(calendarEvents).where({ series: event.series }).length : null,
        modulename: null,
        instance: null,
        eventtype: event.type,
        timestart: event.start,
        timeduration: event.duration,
        timesort: event.start,
        timemodified: event.modified,
        visible: 1,
        ...(event.course && { course: describeCourse(call, event.course) }),
        ...(category && { category: { id: category.id, name: call.html(category.name) } }),
        icon: { key: `i/${event.type}event`, component: 'core', alttext: `${event.type} event` },
        canedit: isEditable,
        candelete: isEditable,
        url: viewurl,
        viewurl,
        normalisedeventtype: event.type,
    };
}

/**
 * Computes events anew from the dates of activities in the caller's courses; nothing is stored.
 */
function getModuleEvents(call: Call): DescribedEvent[] {
    const { site, user } = call;
    const courseIds = site
        .rows(enrolments)
        .where({ user: user.id })
        .map(({ course }) => course);

    // Access to the course is checked before its modules are read, and isListed then drops single
    // modules. Types that define no dates yield no events.
    return courseIds
        .filter(id => canAccessCourse(site, user, id))
        .flatMap(id => getModules(site, id))
        .filter(module => isListed(call, module))
        .flatMap(({ id, type, activity }) =>
            (type.dates?.(activity) ?? []).map(({ label, timestamp, dataid }, index): DescribedEvent => {
                const url = `${site.url}/mod/${type.name}/view.php?id=${id}`;

                // Ids leave room for ten dates per module: the second date of module 12 gets
                // 100000 + 120 + 1 = 100121, and an eleventh would take the first id of module 13.
                // The name joins the activity and the label, so "Opens:" ends up as "opens". For
                // the type, one affix is removed from `dataid`: "timeopen" gives "open" and
                // "duedate" gives "due".
                return {
                    id: MODULE_EVENT_IDS + id * 10 + index,
                    name: `${call.html(activity.name)} ${label.replace(':', '').toLowerCase()}`,
                    description: '',
                    descriptionformat: CoreTextFormat.FORMAT_HTML,
                    categoryid: null,
                    groupid: null,
                    userid: null,
                    repeatid: null,
                    eventcount: null,
                    modulename: type.name,
                    instance: id,
                    eventtype: dataid.replace(/^time|date$/, ''),
                    timestart: timestamp,
                    timeduration: 0,
                    timesort: timestamp,
                    timemodified: timestamp - 30 * SECONDS_DAY,
                    visible: 1,
                    course: describeCourse(call, activity.course),
                    icon: { key: 'monologo', component: type.name, alttext: 'Activity event' },
                    canedit: false,
                    candelete: false,
                    url,
                    viewurl: url,
                    normalisedeventtype: 'course',
                };
            }),
        );
}

function describeCourse(call: Call, id: number): { id: number; fullname: string; viewurl: string } {
    // An id of 0 takes its full name from the site home.
    const { fullname } = call.site.rows(courses).get(id || SITE_HOME_ID);

    return { id, fullname: call.html(fullname), viewurl: `${call.site.url}/course/view.php?id=${id}` };
}
