/*
 * Lists the groups that a user is a member of, in one course or across the site.
 */
import { groups } from '../content/groups';
import { getCourseFor } from '../kit/access';
import { defineFunction } from '../kit/function';
import { describeGroup, groupList } from '../kit/groups';
import { int, warnings } from '../kit/types';

export default defineFunction({
    parameters: { courseid: int().default(0), userid: int().default(0), groupingid: int().default(0) },
    answer: { groups: groupList, warnings: warnings() },
    run({ courseid, userid }, { site, user }) {
        // Course 0 stands for all courses, so there is no single course to look up.
        if (courseid) {
            getCourseFor(site, user, courseid);
        }

        // Both zero values widen or default the search: no course filter, and the caller as the
        // member.
        return {
            groups: site
                .rows(groups)
                .all.filter(({ course }) => !courseid || course === courseid)
                .filter(({ members }) => members.includes(userid || user.id))
                .map(describeGroup),
            warnings: [],
        };
    },
});
