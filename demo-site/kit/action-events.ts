/*
 * Works out which deadlines somebody still has to meet. getEventsPage collects the events of the
 * given courses through describeEvents, filters them by time and search text, sorts them and cuts
 * out one page. Nothing is kept between calls: the list is built anew each time, and the id of an
 * event tells where the next page begins.
 */
import { COMPLETION_STATE } from '../../src/core/site-protocol/completion';
import { courses } from '../content/courses';
import { getModules, type Module } from './activities';
import type { Call } from './call';
import { now } from './clock';
import { getCompletionState } from './completion';
import { describeCourse } from './course-records';
import { isListed } from './modules';
import { bool, int, list, record, text, type Value } from './types';

/** What ends by this time: the other dates of an activity ask nothing of anybody. */
const DEADLINES = ['duedate', 'timeclose'];

const actionEvent = record({
    id: int(),
    name: text(),
    activityname: text(),
    activitystr: text(),
    modulename: text(),
    instance: int(),
    eventtype: text(),
    timestart: int(),
    timesort: int(),
    overdue: bool(),
    url: text(),
    course: record({ id: int(), fullname: text(), fullnamedisplay: text() }),
    action: record({ name: text(), url: text(), itemcount: int(), actionable: bool(), showitemcount: bool() }),
});

/** One page of events. */
export const eventsPage = { events: list(actionEvent), firstid: int(), lastid: int() };

interface Question {
    timesortfrom: number;
    limitnum: number;
    /**
     * The event after which the page starts. Absent or 0 means from the top.
     */
    aftereventid?: number;
    searchvalue?: string;
}

/** What is expected of somebody in some courses, the most urgent first. */
export function getEventsPage(call: Call, courseIds: number[], question: Question): Value<typeof eventsPage> {
    const { timesortfrom, limitnum, aftereventid, searchvalue = '' } = question;
    // Filters and sorting come before the cut, so that a page is filled from matching events.
    // Equal times are ordered by id, which keeps the order the same from one page to the next.
    const all = courseIds
        .flatMap(id => getModules(call.site, id).flatMap(module => describeEvents(call, module)))
        .filter(({ timesort }) => timesort >= timesortfrom)
        .filter(({ activityname, modulename }) =>
            `${activityname} ${modulename}`.toLowerCase().includes(searchvalue.toLowerCase()),
        )
        .sort((a, b) => a.timesort - b.timesort || a.id - b.id);
    // An event found at index 2 makes the page start at 3. One that is no longer in the list gives
    // -1 + 1 = 0, the first page again.
    const start = aftereventid ? all.findIndex(({ id }) => id === aftereventid) + 1 : 0;
    const events = all.slice(start, start + limitnum);

    // An empty page has 0 for both ids.
    return { events, firstid: events[0]?.id ?? 0, lastid: events.at(-1)?.id ?? 0 };
}

function describeEvents(call: Call, module: Module): Value<typeof actionEvent>[] {
    const { site, user } = call;
    const { id, type, activity } = module;

    // Modules that the user doesn't see listed, or whose state is anything but incomplete, ask for
    // nothing.
    if (!isListed(call, module) || getCompletionState(site, user, module) !== COMPLETION_STATE.INCOMPLETE) {
        return [];
    }

    const course = describeCourse(call, site.rows(courses).get(activity.course));
    const url = `${site.url}/mod/${type.name}/view.php?id=${id}`;

    // Types without dates yield no events. An activity with the dates timeopen and timeclose
    // yields one, of the type "close", and it is overdue as soon as its time lies before now.
    return (type.dates?.(activity) ?? [])
        .filter(({ dataid }) => DEADLINES.includes(dataid))
        .map(({ dataid, timestamp }) => ({
            id,
            name: `${call.html(activity.name)} is due`,
            activityname: call.html(activity.name),
            activitystr: `${type.name} is due`,
            modulename: type.name,
            instance: id,
            eventtype: dataid === 'duedate' ? 'due' : 'close',
            timestart: timestamp,
            timesort: timestamp,
            overdue: timestamp < now(),
            url,
            course: { id: course.id, fullname: course.fullname, fullnamedisplay: course.displayname },
            action: { name: 'Go to activity', url, itemcount: 1, actionable: true, showitemcount: false },
        }));
}
