/*
 * Sends a batch of messages to individual users and answers with one entry for each, in the same
 * order. A message goes into the conversation the two already share, or into a new one.
 */
import { CONVERSATION_TYPES, REFUSED_MESSAGE_ID } from '../../src/core/site-protocol/messages';
import { CoreTextFormat } from '../../src/core/site-protocol/text-format';
import { conversations } from '../content/conversations';
import { SiteError } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { findIndividual, write } from '../kit/messages';
import { bool, int, list, text } from '../kit/types';

export default defineFunction({
    parameters: {
        messages: list({
            touserid: int(),
            text: text(),
            textformat: int().default(CoreTextFormat.FORMAT_HTML),
            clientmsgid: text().optional(),
        }),
    },
    answer: list({
        msgid: int(),
        clientmsgid: text().optional(),
        errormessage: text().optional(),
        text: text().optional(),
        timecreated: int().optional(),
        conversationid: int().optional(),
        useridfrom: int().optional(),
        candeletemessagesforallusers: bool().optional(),
    }),
    run({ messages }, call) {
        const { site, user } = call;

        return messages.map(({ touserid, text }) => {
            // Stands outside the try below, so an error from this lookup ends the whole batch
            // instead of becoming an entry.
            const to = site.users.get(touserid).id;
            // The conversation is added before the message is written, so it stays behind even if
            // the message is then refused.
            const conversation =
                findIndividual(site, user.id, to) ??
                site.rows(conversations).add({ type: CONVERSATION_TYPES.INDIVIDUAL, members: [user.id, to] });

            try {
                const message = write(call, conversation, text);

                return {
                    msgid: message.id,
                    text: call.html(message.text),
                    timecreated: message.timecreated,
                    conversationid: conversation.id,
                    useridfrom: user.id,
                    candeletemessagesforallusers: user.isAdmin,
                };
            } catch (error) {
                // A refusal by the site affects just its own message, and the rest of the batch
                // goes on.
                if (error instanceof SiteError) {
                    return { msgid: REFUSED_MESSAGE_ID, errormessage: error.message };
                }

                // Anything else is an unexpected failure and must not pass for a refused message.
                throw error;
            }
        });
    },
});
