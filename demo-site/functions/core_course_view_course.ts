/*
 * Records that the caller has opened a course, both on the user and on the enrolment in that
 * course.
 */
import { enrolments } from '../content/courses';
import { getCourseFor } from '../kit/access';
import { now } from '../kit/clock';
import { defineFunction } from '../kit/function';
import { bool, int, warnings } from '../kit/types';

export default defineFunction({
    parameters: { courseid: int(), sectionnumber: int().default(0) },
    answer: { status: bool(), warnings: warnings() },
    run({ courseid }, { site, user }) {
        getCourseFor(site, user, courseid);

        const enrolment = site.rows(enrolments).first({ course: courseid, user: user.id });
        // Set even without an enrolment; where there is one, it gets this same value, so the two
        // times agree.
        user.lastaccess = now();

        if (enrolment) {
            enrolment.lastaccess = user.lastaccess;
        }

        return { status: true, warnings: [] };
    },
});
