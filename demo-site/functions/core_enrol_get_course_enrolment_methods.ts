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
        return getEnrolmentMethods(site.rows(courses).get(courseid)).map(({ id, type, name }) => ({
            id,
            courseid,
            type,
            name,
            status: '1',
            ...(type !== 'manual' && { wsfunction: `enrol_${type}_get_instance_info` }),
        }));
    },
});
