/*
 * Finds a guest enrolment method by its instance id and describes it together with its course.
 */
import { getEnrolmentMethod } from '../kit/enrolment';
import { defineFunction } from '../kit/function';
import { bool, int, record, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: { instanceid: int() },
    answer: {
        instanceinfo: record({
            id: int(),
            courseid: int(),
            type: text(),
            name: text(),
            status: bool(),
            passwordrequired: bool(),
        }),
        warnings: warnings(),
    },
    run({ instanceid }, { site }) {
        // Both the course and the method come from this one lookup, which asks for the 'guest'
        // type.
        const { course, method } = getEnrolmentMethod(site, instanceid, 'guest');

        // The password itself is never sent: passwordrequired only says whether there is one, and
        // is false for a course without guestAccess.
        return {
            instanceinfo: {
                id: instanceid,
                courseid: course.id,
                type: method.type,
                name: method.name,
                status: true,
                passwordrequired: !!course.guestAccess?.password,
            },
            warnings: [],
        };
    },
});
