/*
 * Answers a page of a course's users, after the course itself has been looked up for the caller.
 */
import { getCourseFor } from '../kit/access';
import { defineFunction } from '../kit/function';
import { int, list, text } from '../kit/types';
import { courseUserRecord, describeCourseUser, getCourseUsers } from '../kit/user-records';

export default defineFunction({
    parameters: { courseid: int(), options: list({ name: text(), value: text() }).default([]) },
    answer: list(courseUserRecord),
    run({ courseid, options }, call) {
        getCourseFor(call.site, call.user, courseid);

        // Turns the name and value pairs into numbers by name; the last of a repeated name wins.
        // From 20 with number 10 gives the slice 20 to 30, and number 0 means no end.
        const { limitfrom = 0, limitnumber = 0 } = Object.fromEntries(
            options.map(({ name, value }) => [name, Number(value)]),
        );

        return getCourseUsers(call, courseid)
            .slice(limitfrom, limitnumber ? limitfrom + limitnumber : undefined)
            .map(user => describeCourseUser(call, user, courseid));
    },
});
