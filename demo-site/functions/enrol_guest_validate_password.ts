/*
 * Compares the given password with the guest password of the course and, on a match, records the
 * user as a guest there.
 */
import { guests } from '../content/courses';
import { getEnrolmentMethod } from '../kit/enrolment';
import { defineFunction } from '../kit/function';
import { bool, int, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: { instanceid: int(), password: text() },
    answer: { validated: bool(), hint: text().optional(), warnings: warnings() },
    run({ instanceid, password }, { site, user }) {
        const { course } = getEnrolmentMethod(site, instanceid, 'guest');

        const validated = (course.guestAccess?.password ?? '') === password;
        if (validated) {
            // The key is the pair of course and user, so access to one course says nothing about
            // another.
            site.rows(guests).put({ course: course.id, user: user.id }, { course: course.id, user: user.id });
        }

        // A wrong password is an ordinary answer with validated false, not an error.
        return { validated, warnings: [] };
    },
});
