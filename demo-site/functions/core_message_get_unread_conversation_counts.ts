/*
 * Counts by kind the caller's conversations that hold at least one unread message, however many
 * there are in each.
 */
import { defineFunction } from '../kit/function';
import { countByKind, countsFields, countUnread } from '../kit/messages';
import { int } from '../kit/types';

export default defineFunction({
    parameters: { userid: int().default(0) },
    answer: countsFields,
    run(_, call) {
        return countByKind(call, (conversation, seen) => countUnread(call, conversation.id, seen) > 0);
    },
});
