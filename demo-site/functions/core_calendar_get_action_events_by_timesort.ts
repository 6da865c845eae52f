/*
 * Pages action events across the courses that getOwnCourses picks for the caller, so the client
 * sends no course id. The pager takes those ids as one list, so limitnum is handed over once and
 * not per course.
 */
import { courses } from '../content/courses';
import { eventsPage, getEventsPage } from '../kit/action-events';
import { getOwnCourses } from '../kit/course-records';
import { defineFunction } from '../kit/function';
import { bool, int, text } from '../kit/types';

export default defineFunction({
    parameters: {
        timesortfrom: int().default(0),
        limitnum: int().default(20),
        limittononsuspendedevents: bool().default(false),
        aftereventid: int().default(0),
        searchvalue: text().default(''),
    },
    answer: eventsPage,
    run(question, call) {
        const own = getOwnCourses(call.site, call.user, call.site.rows(courses).all);

        return getEventsPage(
            call,
            own.map(({ id }) => id),
            question,
        );
    },
});
