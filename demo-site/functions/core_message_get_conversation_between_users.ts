/*
 * Looks up the individual conversation between the caller and another user and describes it with
 * the requested parts.
 */
import { refusal } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { conversationFields, describeWithParts, findIndividual, partsParameters, requireOwn } from '../kit/messages';
import { int } from '../kit/types';

export default defineFunction({
    parameters: { userid: int(), otheruserid: int(), ...partsParameters },
    answer: conversationFields,
    run({ userid, otheruserid, ...parts }, call) {
        requireOwn(call, userid);
        const conversation = findIndividual(call.site, call.user.id, otheruserid);

        // Reading does not create a conversation: two people who have none get this error instead
        // of an empty answer.
        if (!conversation) {
            throw refusal('errorconversationdoesnotexist', 'Conversation does not exist.');
        }

        return describeWithParts(call, conversation, parts);
    },
});
