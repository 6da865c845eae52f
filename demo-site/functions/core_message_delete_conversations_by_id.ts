/*
 * Clears whole conversations for the caller by marking their messages as hidden, while the message
 * rows stay in place for the other members.
 */
import { defineFunction } from '../kit/function';
import { getConversationFor, getMessages, requireOwn } from '../kit/messages';
import { int, list, warnings } from '../kit/types';

export default defineFunction({
    parameters: { userid: int(), conversationids: list(int()) },
    answer: { warnings: warnings() },
    run({ userid, conversationids }, call) {
        const { site, user } = call;

        requireOwn(call, userid);
        for (const id of conversationids) {
            for (const message of getMessages(site, getConversationFor(call, id).id, user.id)) {
                // hiddenFor may be unset until somebody hides the message, hence the fallback to
                // an empty list.
                message.hiddenFor = [...(message.hiddenFor ?? []), user.id];
            }
        }

        return { warnings: [] };
    },
});
