/*
 * Sends messages to the site, either to a person or to a conversation. The functions for several
 * messages hand back the site's answers as they are, while those for a single one build on them
 * and also take care of the cache. Once the site has a message, trouble with the cache is
 * swallowed, because an error would make a sent message look unsent.
 */
import { CoreWSError } from '@core/classes/errors/wserror';
import type { CoreSite } from '@core/classes/site/site';
import { REFUSED_MESSAGE_ID } from '@core/site-protocol/messages';
import { CoreTextFormat } from '@core/site-protocol/text-format';
import { uniqueArray } from '@core/utils/lists';
import { ignoreErrors } from '@core/utils/promises';
import type { SentMessage, SummaryMessage } from '../types';
import * as keys from './cache-keys';
import { updateCachedConversation } from './cached-conversations';

export interface InstantMessage {
    touserid: number;

    /** HTML. */
    text: string;
    textformat: number;
}

/** Several of one discussion may get the same time from the site, and lose their order. */
export function sendMessagesOnline(site: CoreSite, messages: InstantMessage[]): Promise<SentMessage[]> {
    return site.write('core_message_send_instant_messages', { messages });
}

export async function sendMessageOnline(site: CoreSite, toUserId: number, text: string): Promise<SentMessage> {
    const [message] = await sendMessagesOnline(site, [
        { touserid: toUserId, text, textformat: CoreTextFormat.FORMAT_HTML },
    ]);

    // The site can refuse a message without failing the request, so the refusal has to be read
    // from the id. Throwing here also leaves the cached discussion untouched.
    if (message.msgid === REFUSED_MESSAGE_ID) {
        throw new CoreWSError({ message: message.errormessage, warningcode: 'messagenotsent' });
    }

    await ignoreErrors(site.invalidateWsCacheForKey(keys.getCacheKeyForDiscussion(toUserId)));

    return message;
}

export function sendMessagesToConversationOnline(
    site: CoreSite,
    conversationId: number,
    messages: { text: string; textformat?: number }[],
): Promise<SentMessage[]> {
    // Only the text and its format are passed on, whatever else the objects carry. Without a
    // format the text goes as HTML.
    return site.write('core_message_send_messages_to_conversation', {
        conversationid: conversationId,
        messages: messages.map(({ text, textformat = CoreTextFormat.FORMAT_HTML }) => ({ text, textformat })),
    });
}

export async function sendMessageToConversationOnline(
    site: CoreSite,
    conversationId: number,
    text: string,
): Promise<SentMessage> {
    const [message] = await sendMessagesToConversationOnline(site, conversationId, [{ text }]);
    const key = keys.getCacheKeyForConversationMessages(site.getUserId(), conversationId);

    // The connection may end before the conversation is read again.
    if (message?.id) {
        // The stored messages and the stored conversation are updated independently: if one isn't
        // there or fails, the other still gets the message, and nothing is thrown.
        await Promise.allSettled([
            site.editWsCacheForKey<{ messages: SentMessage[] }>(key, stored => {
                // The new message goes to the front, and comparing ids keeps it from being listed
                // twice.
                stored.messages = uniqueArray([message, ...stored.messages], 'id');
            }),
            updateCachedConversation(site, conversationId, { messages: [message as SummaryMessage] }),
        ]);
    }
    await ignoreErrors(site.invalidateWsCacheForKey(key));

    return message;
}
