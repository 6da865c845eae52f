/*
 * Sets or clears the favourite flag on the caller's enrolment in each course of the list.
 */
import { enrolments } from '../content/courses';
import { getCourseFor } from '../kit/access';
import { defineFunction } from '../kit/function';
import { bool, int, list, warnings } from '../kit/types';

export default defineFunction({
    parameters: { courses: list({ id: int(), favourite: bool() }) },
    answer: { warnings: warnings() },
    run({ courses }, { site, user }) {
        for (const { id, favourite } of courses) {
            getCourseFor(site, user, id);
            // Without an enrolment the flag goes to a throwaway object, so the course is passed
            // over without an error.
            Object.assign(site.rows(enrolments).first({ course: id, user: user.id }) ?? {}, { isfavourite: favourite });
        }

        return { warnings: [] };
    },
});
