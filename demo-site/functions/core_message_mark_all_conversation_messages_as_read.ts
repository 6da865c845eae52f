/*
 * Marks a conversation as read by moving the caller's read time to now. No message row is touched,
 * and other members' states stay as they are.
 */
import { now } from '../kit/clock';
import { defineFunction } from '../kit/function';
import { getConversationFor, getState, requireOwn } from '../kit/messages';
import { int } from '../kit/types';

export default defineFunction({
    parameters: { userid: int(), conversationid: int() },
    answer: null,
    run({ userid, conversationid }, call) {
        requireOwn(call, userid);
        getState(call.site, getConversationFor(call, conversationid).id, call.user.id).timeread = now();
    },
});
