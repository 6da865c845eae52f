/*
 * Lists the caller's conversations, narrowed by type and by favourite mark. Filtering comes before
 * paging, so limitfrom and limitnum count matching conversations.
 */
import { CONVERSATION_TYPES } from '../../src/core/site-protocol/messages';
import { defineFunction } from '../kit/function';
import { conversationFields, describeConversation, getConversations, getState, requireOwn } from '../kit/messages';
import { bool, int, list } from '../kit/types';

export default defineFunction({
    parameters: {
        userid: int(),
        limitfrom: int().default(0),
        limitnum: int().default(0),
        type: int().nullable().default(null),
        favourites: bool().nullable().default(null),
        mergeself: bool().default(false),
    },
    answer: { conversations: list(conversationFields) },
    run({ userid, limitfrom, limitnum, type, favourites, mergeself }, call) {
        requireOwn(call, userid);

        const found = getConversations(call).filter(({ conversation }) => {
            const isWanted =
                type === null ||
                conversation.type === type ||
                (mergeself && conversation.type === CONVERSATION_TYPES.SELF);
            // Conversations with oneself appear just with mergeself, whatever type asks for. With
            // mergeself set, they join the results of any other type.
            const isHidden = conversation.type === CONVERSATION_TYPES.SELF && !mergeself;
            const { isfavourite } = getState(call.site, conversation.id, call.user.id);

            // A favourites of null means no filter. The double negation turns an unset mark into
            // false, so asking for false also finds conversations that were never marked.
            return isWanted && !isHidden && (favourites === null || favourites === !!isfavourite);
        });

        return {
            conversations: found
                .slice(limitfrom, limitnum ? limitfrom + limitnum : undefined)
                .map(({ conversation }) => describeConversation(call, conversation)),
        };
    },
});
