/*
 * Checks whether the caller may view a user's profile, on the site or within a course, and records
 * nothing.
 */
import { SITE_HOME_ID } from '../content/courses';
import { getCourseFor, getRole } from '../kit/access';
import { refusal } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { bool, int, warnings } from '../kit/types';

export default defineFunction({
    parameters: { userid: int(), courseid: int().default(0) },
    answer: { status: bool(), warnings: warnings() },
    run({ userid, courseid }, { site, user }) {
        const person = site.users.get(userid);

        if (person.suspended) {
            throw refusal('wsaccessusersuspended', 'This user account is suspended.');
        }
        // Course 0 and the site home both mean the profile on the site as a whole, which needs no
        // role. In other courses the caller needs access and the viewed user a role.
        if (courseid && courseid !== SITE_HOME_ID) {
            getCourseFor(site, user, courseid);

            if (!getRole(site, person, courseid)) {
                throw refusal('notenrolledprofile', 'This profile is not available: the user is not in this course.');
            }
        }

        return { status: true, warnings: [] };
    },
});
