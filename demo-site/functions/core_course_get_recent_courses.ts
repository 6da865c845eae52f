/*
 * Lists the caller's visible courses by last visit, newest first. The times come from the caller's
 * enrolments, and paging follows the sorting so that the first page holds the latest visits.
 */
import { courses, enrolments } from '../content/courses';
import { describeEnrolledCourse, enrolledCourse, getOwnCourses } from '../kit/course-records';
import { defineFunction } from '../kit/function';
import { int, list, text } from '../kit/types';

export default defineFunction({
    parameters: {
        userid: int().default(0),
        limit: int().default(0),
        offset: int().default(0),
        sort: text().default(''),
    },
    answer: list(enrolledCourse),
    run({ limit, offset }, call) {
        const { site, user } = call;
        // Zero stands for no enrolment or no visit yet, and the filter below drops such courses.
        const lastAccess = (course: number): number =>
            site.rows(enrolments).first({ course, user: user.id })?.lastaccess ?? 0;

        return getOwnCourses(site, user, site.rows(courses).where({ visible: true }))
            .filter(({ id }) => lastAccess(id))
            .sort((a, b) => lastAccess(b.id) - lastAccess(a.id))
            .slice(offset, limit ? offset + limit : undefined)
            .map(course => describeEnrolledCourse(call, course, user));
    },
});
