/*
 * Lists who is present in a chat, found through the caller's session id: everyone with a visit,
 * plus the chat's regulars, who need no visit.
 */
import { chats, chatVisits, getVisit } from '../content/activities/chat';
import { fullName } from '../content/people';
import { defineFunction } from '../kit/function';
import { getPictureUrl } from '../kit/people';
import { int, list, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: { chatsid: text() },
    answer: { users: list({ id: int(), fullname: text(), profileimageurl: text() }), warnings: warnings() },
    run({ chatsid }, { site, user }) {
        const { chat } = getVisit(site, chatsid, user);
        const visitors = site
            .rows(chatVisits)
            .where({ chat })
            .map(visit => visit.user);
        // The set lists a regular who also has a visit only once: visitors 4 and 9 with regulars 9
        // and 2 give 4, 9, 2.
        const ids = new Set([...visitors, ...(site.rows(chats).get(chat).regulars ?? [])]);

        return {
            users: [...ids].map(id => {
                const present = site.users.get(id);

                return { id, fullname: fullName(present), profileimageurl: getPictureUrl(site, present) };
            }),
            warnings: [],
        };
    },
});
