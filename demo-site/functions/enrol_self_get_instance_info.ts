/*
 * Describes a self-enrolment method and its course, both found by the instance id.
 */
import { getEnrolmentMethod } from '../kit/enrolment';
import { defineFunction } from '../kit/function';
import { bool, int, text } from '../kit/types';

export default defineFunction({
    parameters: { instanceid: int() },
    answer: {
        id: int(),
        courseid: int(),
        type: text(),
        name: text(),
        status: bool(),
        enrolpassword: text().optional(),
    },
    run({ instanceid }, { site }) {
        const { course, method } = getEnrolmentMethod(site, instanceid, 'self');

        // The enrolpassword is a fixed label, not the key. It is present only when the course has
        // a key, so its presence alone tells that one is needed.
        return {
            id: instanceid,
            courseid: course.id,
            type: method.type,
            name: method.name,
            status: true,
            ...(course.selfEnrolment?.key && { enrolpassword: 'Enrolment key' }),
        };
    },
});
