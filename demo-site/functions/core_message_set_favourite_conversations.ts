/*
 * Marks each listed conversation as a favourite of the caller, by setting a flag on that user's
 * own state for it; marking one twice changes nothing more.
 */
import { defineFunction } from '../kit/function';
import { getConversationFor, getState, requireOwn } from '../kit/messages';
import { int, list, warnings } from '../kit/types';

export default defineFunction({
    parameters: { userid: int().default(0), conversations: list(int()) },
    answer: { warnings: warnings() },
    run({ userid, conversations }, call) {
        requireOwn(call, userid);
        for (const id of conversations) {
            getState(call.site, getConversationFor(call, id).id, call.user.id).isfavourite = true;
        }

        return { warnings: [] };
    },
});
