/*
 * Reports how a meeting room stands for the caller and one group: whether it is open, running and
 * joinable, and how many are inside. The opening hours come from the room, while the rest depends
 * on the meeting row, which mod_bigbluebuttonbn_get_join_url adds and
 * mod_bigbluebuttonbn_end_meeting removes. Nothing is changed here.
 */
import { MEETING_FEATURES } from '../../src/core/site-protocol/meeting';
import { meetingRooms, meetings } from '../content/activities/bigbluebuttonbn';
import { getModuleFor, isTeacher } from '../kit/access';
import { getModuleId } from '../kit/activities';
import { now } from '../kit/clock';
import { defineFunction } from '../kit/function';
import { mayJoin } from '../kit/meetings';
import { bool, int, list, text } from '../kit/types';

export default defineFunction({
    parameters: { bigbluebuttonbnid: int(), groupid: int().default(0), updatecache: bool().default(false) },
    answer: {
        cmid: int(),
        groupid: int(),
        statusrunning: bool(),
        statusopen: bool(),
        statusclosed: bool(),
        statusmessage: text(),
        canjoin: bool(),
        ismoderator: bool(),
        userlimit: int(),
        openingtime: int().optional(),
        closingtime: int().optional(),
        startedat: int().optional(),
        participantcount: int().optional(),
        moderatorcount: int().optional(),
        features: list({ name: text(), isenabled: bool() }),
    },
    run({ bigbluebuttonbnid, groupid }, { site, user }) {
        const cmid = getModuleId('bigbluebuttonbn', bigbluebuttonbnid);
        getModuleFor(site, user, cmid);

        const room = site.rows(meetingRooms).get(bigbluebuttonbnid);
        const meeting = site.rows(meetings).first({ room: room.id, group: groupid });
        // The opening moment counts as open and the closing moment as closed: with 100 and 200,
        // the room is open from 100 to 199. A missing time sets no bound on its side.
        const open = (room.openingtime ?? 0) <= now() && (room.closingtime ?? Infinity) > now();
        const canjoin = open && mayJoin(site, user, room, groupid);
        // Moderators are the users inside who teach the course. They are taken out of the
        // participant count below, so 5 users with 2 teachers give 3 participants and 2
        // moderators.
        const moderators = meeting?.users.filter(id => isTeacher(site, site.users.get(id), room.course)).length ?? 0;

        // Before the opening time, `statusopen` and `statusclosed` are both false. The message
        // names the first obstacle, closed before group, and mentions a running meeting only to
        // those who can join. Unset times are left out of the answer, and `startedat` is
        // multiplied by 1000 while the opening and closing times go out as stored.
        return {
            cmid,
            groupid,
            statusrunning: !!meeting,
            statusopen: open,
            statusclosed: (room.closingtime ?? Infinity) <= now(),
            statusmessage: !open
                ? 'The room is closed at this time.'
                : !canjoin
                  ? 'Only members of this group can join.'
                  : meeting
                    ? 'This conference is in progress.'
                    : 'This room is ready. You can join the session now.',
            canjoin,
            ismoderator: isTeacher(site, user, room.course),
            userlimit: room.userlimit ?? 0,
            ...(room.openingtime && { openingtime: room.openingtime }),
            ...(room.closingtime && { closingtime: room.closingtime }),
            ...(meeting && {
                startedat: meeting.startedat * 1000,
                participantcount: meeting.users.length - moderators,
                moderatorcount: moderators,
            }),
            features: Object.values(MEETING_FEATURES).map(name => ({ name, isenabled: true })),
        };
    },
});
