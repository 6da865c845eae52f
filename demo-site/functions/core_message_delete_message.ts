/*
 * Hides a single message from the caller and leaves its row stored for the others.
 */
import { messages } from '../content/conversations';
import { defineFunction } from '../kit/function';
import { getConversationFor, requireOwn } from '../kit/messages';
import { bool, int, warnings } from '../kit/types';

export default defineFunction({
    parameters: { messageid: int(), userid: int(), read: bool().default(true) },
    answer: { status: bool(), warnings: warnings() },
    run({ messageid, userid }, call) {
        requireOwn(call, userid);
        const message = call.site.rows(messages).get(messageid);
        // The result is unused: the call comes first so that a conversation it refuses stops the
        // change below.
        getConversationFor(call, message.conversation);
        message.hiddenFor = [...(message.hiddenFor ?? []), call.user.id];

        return { status: true, warnings: [] };
    },
});
