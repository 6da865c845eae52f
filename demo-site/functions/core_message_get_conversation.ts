/*
 * Describes one conversation, found by its id on behalf of the caller. The remaining parameters
 * travel together as `parts` and tell describeWithParts what to include.
 */
import { defineFunction } from '../kit/function';
import {
    conversationFields,
    describeWithParts,
    getConversationFor,
    partsParameters,
    requireOwn,
} from '../kit/messages';
import { int } from '../kit/types';

export default defineFunction({
    parameters: { userid: int(), conversationid: int(), ...partsParameters },
    answer: conversationFields,
    run({ userid, conversationid, ...parts }, call) {
        requireOwn(call, userid);

        return describeWithParts(call, getConversationFor(call, conversationid), parts);
    },
});
