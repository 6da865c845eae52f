/*
 * Lists the event types the caller may create, from the roles they hold and their admin flag.
 */
import { AddonCalendarEventType as Type } from '../../src/core/site-protocol/calendar';
import { enrolments } from '../content/courses';
import { isTeacher } from '../kit/access';
import { defineFunction } from '../kit/function';
import { int, list, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: { courseid: int().default(0) },
    answer: { allowedeventtypes: list(text()), warnings: warnings() },
    run({ courseid }, { site, user }) {
        // A courseid of 0, the default, stands for all courses the user is enrolled in, and
        // teaching one of them is enough to unlock course and group events.
        const courseIds = courseid
            ? [courseid]
            : site
                  .rows(enrolments)
                  .where({ user: user.id })
                  .map(({ course }) => course);
        const teaches = courseIds.some(id => isTeacher(site, user, id));

        // Admins get all five types even when they teach nothing.
        return {
            allowedeventtypes: [
                Type.USER,
                ...(teaches || user.isAdmin ? [Type.COURSE, Type.GROUP] : []),
                ...(user.isAdmin ? [Type.SITE, Type.CATEGORY] : []),
            ],
            warnings: [],
        };
    },
});
