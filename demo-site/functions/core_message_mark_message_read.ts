/*
 * Marks a conversation as read for the caller up to the given message, and so any earlier messages
 * too.
 */
import { messages } from '../content/conversations';
import { defineFunction } from '../kit/function';
import { getConversationFor, getState } from '../kit/messages';
import { int, warnings } from '../kit/types';

export default defineFunction({
    parameters: { messageid: int(), timeread: int().default(0) },
    answer: { messageid: int(), warnings: warnings() },
    run({ messageid }, call) {
        const { conversation, timecreated } = call.site.rows(messages).get(messageid);
        const state = getState(call.site, getConversationFor(call, conversation).id, call.user.id);
        // The time must not move back: at 900, marking a message created at 700 keeps 900.
        state.timeread = Math.max(state.timeread ?? 0, timecreated);

        return { messageid, warnings: [] };
    },
});
