/*
 * Returns a page of a conversation's messages together with the people who wrote them. Messages
 * pass through the time filter first and the paging second, and the member list is drawn from what
 * is left.
 */
import { NO_MESSAGES_ERROR_CODE } from '../../src/core/site-protocol/messages';
import { refusal } from '../kit/errors';
import { defineFunction } from '../kit/function';
import {
    describeMember,
    describeMessages,
    getConversationFor,
    getMessages,
    memberFields,
    messageFields,
    pick,
    requireOwn,
} from '../kit/messages';
import { bool, int, list } from '../kit/types';

export default defineFunction({
    parameters: {
        currentuserid: int(),
        convid: int(),
        limitfrom: int().default(0),
        limitnum: int().default(0),
        newest: bool().default(false),
        timefrom: int().default(0),
    },
    answer: { id: int(), members: list(memberFields), messages: list(messageFields) },
    run({ currentuserid, convid, limitfrom, limitnum, newest, timefrom }, call) {
        requireOwn(call, currentuserid);
        const { id } = getConversationFor(call, convid);
        const found = getMessages(call.site, id, call.user.id).filter(({ timecreated }) => timecreated >= timefrom);

        // An empty result is an error just when timefrom was given; without it, a conversation
        // with no messages gives empty lists.
        if (timefrom && !found.length) {
            throw refusal(NO_MESSAGES_ERROR_CODE, 'Invalid response value detected');
        }

        const messages = pick(found, {
            messageoffset: limitfrom,
            messagelimit: limitnum,
            newestmessagesfirst: newest,
        });

        // The Set keeps one entry per writer: messages by users 3, 5 and 3 give members 3 and 5.
        // Members who wrote nothing on the page are left out.
        return {
            id,
            members: [...new Set(messages.map(({ user }) => user))].map(user =>
                describeMember(call, call.site.users.get(user)),
            ),
            messages: describeMessages(call, messages),
        };
    },
});
