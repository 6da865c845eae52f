/*
 * Marks the caller's individual conversation with one other user as read, through the read time in
 * the caller's state.
 */
import { now } from '../kit/clock';
import { defineFunction } from '../kit/function';
import { findIndividual, getState, requireOwn } from '../kit/messages';
import { bool, int } from '../kit/types';

export default defineFunction({
    parameters: { useridto: int(), useridfrom: int().default(0), timecreatedto: int().default(0) },
    answer: bool(),
    run({ useridto, useridfrom }, call) {
        requireOwn(call, useridto);
        const conversation = findIndividual(call.site, call.user.id, useridfrom);

        // Having no conversation is not an error: nothing changes and the answer is still true.
        if (conversation) {
            getState(call.site, conversation.id, call.user.id).timeread = now();
        }

        return true;
    },
});
