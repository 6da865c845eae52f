/*
 * Returns those of the user's own visible courses that they have starred, one page at a time.
 */
import { courses, enrolments } from '../content/courses';
import { describeEnrolledCourse, enrolledCourse, getOwnCourses } from '../kit/course-records';
import { defineFunction } from '../kit/function';
import { int, list } from '../kit/types';

export default defineFunction({
    parameters: { limit: int().default(0), offset: int().default(0) },
    answer: list(enrolledCourse),
    run({ limit, offset }, call) {
        const { site, user } = call;

        // The star belongs to the user's enrolment, so a course without one is dropped. With
        // offset 2 and limit 3 the slice runs from 2 to 5; limit 0 means no end.
        return getOwnCourses(site, user, site.rows(courses).where({ visible: true }))
            .filter(({ id }) => site.rows(enrolments).first({ course: id, user: user.id })?.isfavourite)
            .slice(offset, limit ? offset + limit : undefined)
            .map(course => describeEnrolledCourse(call, course, user));
    },
});
