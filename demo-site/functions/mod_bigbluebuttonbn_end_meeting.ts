/*
 * Ends a meeting by removing its row, once the caller has passed the access and moderator checks.
 */
import { meetingRooms, meetings } from '../content/activities/bigbluebuttonbn';
import { getModuleFor } from '../kit/access';
import { getModuleId } from '../kit/activities';
import { defineFunction } from '../kit/function';
import { requireModerator } from '../kit/meetings';
import { int, warnings } from '../kit/types';

export default defineFunction({
    parameters: { bigbluebuttonbnid: int(), groupid: int().default(0) },
    answer: { warnings: warnings() },
    run({ bigbluebuttonbnid, groupid }, { site, user }) {
        getModuleFor(site, user, getModuleId('bigbluebuttonbn', bigbluebuttonbnid));
        requireModerator(site, user, site.rows(meetingRooms).get(bigbluebuttonbnid));
        // Room and group together identify a meeting, so those of other groups in the same room
        // carry on.
        site.rows(meetings).remove({ room: bigbluebuttonbnid, group: groupid });

        return { warnings: [] };
    },
});
