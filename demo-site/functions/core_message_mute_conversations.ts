/*
 * Mutes the listed conversations for the caller. The flag sits in the caller's own state for each
 * conversation, so other members are not affected.
 */
import { defineFunction } from '../kit/function';
import { getConversationFor, getState, requireOwn } from '../kit/messages';
import { int, list, warnings } from '../kit/types';

export default defineFunction({
    parameters: { userid: int(), conversationids: list(int()) },
    answer: { warnings: warnings() },
    run({ userid, conversationids }, call) {
        requireOwn(call, userid);
        for (const id of conversationids) {
            getState(call.site, getConversationFor(call, id).id, call.user.id).ismuted = true;
        }

        return { warnings: [] };
    },
});
