import { courses } from '../content/courses';
import { getEnrolmentMethods } from '../kit/course-records';
import { defineFunction } from '../kit/function';
import { int, list, text } from '../kit/types';

export default defineFunction({
    parameters: { courseid: int() },
    answer: list({
        id: int(),
        courseid: int(),
        type: text(),
        name: text(),
        status: text(),
        wsfunction: text().optional(),
    }),
    run({ courseid }, { site }) {
        // Only ways that can be gone from outside: not the teacher's, nor those that need a page of the site.
        return getEnrolmentMethods(site.rows(courses).get(courseid))
            .filter(({ type }) => type === 'self' || type === 'guest')
            .map(({ id, type, name }) => ({
                id,
                courseid,
                type,
                name,
                status: '1',
                wsfunction: `enrol_${type}_get_instance_info`,
            }));
    },
});
