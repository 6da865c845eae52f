/*
 * Writes a batch of messages into one existing conversation and returns them in the order given.
 */
import { CoreTextFormat } from '../../src/core/site-protocol/text-format';
import { defineFunction } from '../kit/function';
import { getConversationFor, messageFields, toMessage, write } from '../kit/messages';
import { int, list, text } from '../kit/types';

export default defineFunction({
    parameters: {
        conversationid: int(),
        messages: list({ text: text(), textformat: int().default(CoreTextFormat.FORMAT_HTML) }),
    },
    answer: list(messageFields),
    run({ conversationid, messages }, call) {
        // Looked up once, ahead of the first write. Errors from `write` are not caught per
        // message, so one ends the batch.
        const conversation = getConversationFor(call, conversationid);

        return messages.map(({ text }) => toMessage(call, write(call, conversation, text)));
    },
});
