/*
 * Describes users as members of courses, for a list of user and course pairs. A pair whose user
 * has no role in the course is left out, so answers cannot be matched to requests by position.
 */
import { getCourseFor, getRole } from '../kit/access';
import { defineFunction } from '../kit/function';
import { int, list } from '../kit/types';
import { courseUserRecord, describeCourseUser } from '../kit/user-records';

export default defineFunction({
    parameters: { userlist: list({ userid: int(), courseid: int() }) },
    answer: list(courseUserRecord),
    run({ userlist }, call) {
        const { site, user } = call;

        return userlist.flatMap(({ userid, courseid }) => {
            getCourseFor(site, user, courseid);
            const person = site.users.get(userid);

            return getRole(site, person, courseid) ? [describeCourseUser(call, person, courseid)] : [];
        });
    },
});
