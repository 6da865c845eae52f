/*
 * Summarises a chat's past sessions with their time span and how much each user wrote. Incomplete
 * sessions are left out unless `showall` is set.
 */
import { getSessions } from '../content/activities/chat';
import { getModuleFor } from '../kit/access';
import { getModuleId } from '../kit/activities';
import { defineFunction } from '../kit/function';
import { bool, int, list, warnings } from '../kit/types';

export default defineFunction({
    parameters: { chatid: int(), groupid: int().default(0), showall: bool().default(false) },
    answer: {
        sessions: list({
            sessionstart: int(),
            sessionend: int(),
            sessionusers: list({ userid: int(), messagecount: int() }),
            iscomplete: bool(),
        }),
        warnings: warnings(),
    },
    run({ chatid, showall }, { site, user }) {
        getModuleFor(site, user, getModuleId('chat', chatid));

        // Start and end are read from the first and last message, so getSessions must give
        // sessions that have at least one message, in order of time. System messages put a user on
        // the list but aren't counted: someone who entered and wrote nothing appears with 0.
        return {
            sessions: getSessions(site, chatid)
                .filter(({ iscomplete }) => iscomplete || showall)
                .map(({ messages, iscomplete }) => ({
                    sessionstart: messages[0].timestamp,
                    sessionend: messages.at(-1)!.timestamp,
                    sessionusers: [...new Set(messages.map(({ userid }) => userid))].map(userid => ({
                        userid,
                        messagecount: messages.filter(message => message.userid === userid && !message.issystem).length,
                    })),
                    iscomplete,
                })),
            warnings: [],
        };
    },
});
