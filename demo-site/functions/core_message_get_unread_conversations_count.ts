/*
 * Gives the number of conversations with something unread, not of messages: two conversations with
 * five unread messages each make 2.
 */
import { defineFunction } from '../kit/function';
import { countUnread, getConversations, requireOwn } from '../kit/messages';
import { int } from '../kit/types';

export default defineFunction({
    parameters: { useridto: int() },
    answer: int(),
    run({ useridto }, call) {
        requireOwn(call, useridto);

        return getConversations(call).filter(({ conversation, seen }) => countUnread(call, conversation.id, seen) > 0)
            .length;
    },
});
