import { getEnrolmentMethod } from '../kit/enrolment';
import { defineFunction } from '../kit/function';
import { bool, int, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: { instanceid: int(), password: text() },
    answer: { validated: bool(), hint: text().optional(), warnings: warnings() },
    run({ instanceid, password }, { site }) {
        const { course } = getEnrolmentMethod(site, instanceid, 'guest');

        return { validated: (course.guestAccess?.password ?? '') === password, warnings: [] };
    },
});
