/*
 * Decides who may join the meeting of a room and who may end it, with teachers of the course
 * allowed both.
 */
import { GROUP_MODES } from '../../src/core/site-protocol/groups';
import type { MeetingRoom } from '../content/activities/bigbluebuttonbn';
import { groups } from '../content/groups';
import type { User } from '../content/people';
import type { Site } from '../site';
import { isTeacher } from './access';
import { refusal } from './errors';

/** Whether somebody may talk in the meeting of a group, and not only know of it. */
export function mayJoin(site: Site, user: User, { course, groupmode }: MeetingRoom, group: number): boolean {
    // Without a group mode anybody may join. With visible groups, group 0 is open too; otherwise
    // only members of the group get in, and an unknown group gives false.
    return (
        isTeacher(site, user, course) ||
        !groupmode ||
        (groupmode === GROUP_MODES.VISIBLE && !group) ||
        !!site.rows(groups).find(group)?.members.includes(user.id)
    );
}

export function requireModerator(site: Site, user: User, { course }: MeetingRoom): void {
    if (!isTeacher(site, user, course)) {
        throw refusal('nopermissions', 'Sorry, but you do not currently have permissions to do that (End the meeting)');
    }
}
