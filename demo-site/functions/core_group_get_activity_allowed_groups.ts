/*
 * Lists the groups of an activity's course that a person may use in it. The activity is looked up
 * for the caller, but the groups are chosen for the person asked about.
 */
import { GROUP_MODES } from '../../src/core/site-protocol/groups';
import { groups } from '../content/groups';
import { getModuleFor, isTeacher } from '../kit/access';
import { defineFunction } from '../kit/function';
import { describeGroup, groupList } from '../kit/groups';
import { bool, int, warnings } from '../kit/types';

export default defineFunction({
    parameters: { cmid: int(), userid: int().default(0) },
    answer: { groups: groupList, canaccessallgroups: bool(), warnings: warnings() },
    run({ cmid, userid }, { site, user }) {
        const { activity } = getModuleFor(site, user, cmid);
        // Zero means the caller.
        const person = userid ? site.users.get(userid) : user;
        // Judged for that person, so a teacher who asks about a student gets the student's choice.
        // Others see just their own groups, unless the mode is visible groups.
        const all = isTeacher(site, person, activity.course);

        return {
            groups: site
                .rows(groups)
                .where({ course: activity.course })
                .filter(
                    ({ members }) => all || activity.groupmode === GROUP_MODES.VISIBLE || members.includes(person.id),
                )
                .map(describeGroup),
            canaccessallgroups: all,
            warnings: [],
        };
    },
});
