/*
 * Gives the caller a link into the meeting of a room and group, starting that meeting if none is
 * running. Whoever may not join gets a warning and no link, and no meeting is started.
 */
import { meetingRooms, meetings } from '../content/activities/bigbluebuttonbn';
import { getModuleFor } from '../kit/access';
import { now } from '../kit/clock';
import { defineFunction } from '../kit/function';
import { mayJoin } from '../kit/meetings';
import { int, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: { cmid: int(), groupid: int().default(0) },
    answer: { join_url: text().optional(), warnings: warnings() },
    run({ cmid, groupid }, { site, user }) {
        const room = site.rows(meetingRooms).get(getModuleFor(site, user, cmid).activity.id);

        if (!mayJoin(site, user, room, groupid)) {
            return {
                warnings: [
                    {
                        item: 'bigbluebuttonbn',
                        itemid: room.id,
                        warningcode: '1',
                        message: 'You can’t join this meeting.',
                    },
                ],
            };
        }

        const place = { room: room.id, group: groupid };
        // The first to join creates the row and so fixes the start time; later callers share it.
        const meeting =
            site.rows(meetings).first(place) ?? site.rows(meetings).add({ ...place, startedat: now(), users: [] });
        // Joining again must not add the user twice, because mod_bigbluebuttonbn_meeting_info
        // counts this list: [4, 7] stays [4, 7] when 7 returns.
        meeting.users = [...new Set([...meeting.users, user.id])];

        return { join_url: `${site.url}/meeting/${room.id}/${groupid}?name=${user.username}&secret=1`, warnings: [] };
    },
});
