/*
 * Gives one page of action events for a single course. The id is first resolved by getCourseFor
 * for the calling user, and the remaining parameters go to the shared pager unchanged.
 */
import { getCourseFor } from '../kit/access';
import { eventsPage, getEventsPage } from '../kit/action-events';
import { defineFunction } from '../kit/function';
import { int, text } from '../kit/types';

export default defineFunction({
    parameters: {
        courseid: int(),
        timesortfrom: int().default(0),
        limitnum: int().default(20),
        aftereventid: int().default(0),
        searchvalue: text().default(''),
    },
    answer: eventsPage,
    run: ({ courseid, ...question }, call) =>
        getEventsPage(call, [getCourseFor(call.site, call.user, courseid).id], question),
});
