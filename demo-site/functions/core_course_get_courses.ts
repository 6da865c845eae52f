/*
 * Describes the courses that were asked for by id, or all courses of the site when no ids are
 * given.
 */
import { courses } from '../content/courses';
import { getCourseFor } from '../kit/access';
import { courseDetails, describeCourse } from '../kit/course-records';
import { defineFunction } from '../kit/function';
import { int, list, record } from '../kit/types';

export default defineFunction({
    parameters: { options: record({ ids: list(int()).optional() }).default({}) },
    answer: list(courseDetails),
    run({ options }, call) {
        const { site, user } = call;
        // Only a missing list means all courses; an empty one stays empty and gives an empty
        // answer.
        const ids = options.ids ?? site.rows(courses).all.map(({ id }) => id);

        return ids.map(id => describeCourse(call, getCourseFor(site, user, id)));
    },
});
