/*
 * Completes and orders the conversations and messages that lists show. Both functions that fill in
 * a conversation write into the object they are given, and the two sorts reorder the array they
 * are given, so the caller's own data changes along with what is returned. Dates on a conversation
 * are in seconds.
 */
import { CoreTextUtils } from '@core/services/utils/text';
import { CONVERSATION_TYPES } from '@core/site-protocol/messages';
import type { NewMessageData } from '../events';
import type { ConversationSummary } from '../types';

/** Completes a conversation for the user who looks at it. */
export function formatConversation(conversation: ConversationSummary, userId: number): ConversationSummary {
    const message = conversation.messages.at(-1);

    if (message) {
        conversation.lastmessage = message.text;
        conversation.lastmessagedate = message.timecreated;
        conversation.sentfromcurrentuser = message.useridfrom === userId;
    }
    if (conversation.type === CONVERSATION_TYPES.GROUP) {
        return conversation;
    }

    const isIndividual = conversation.type === CONVERSATION_TYPES.INDIVIDUAL;
    // The comparison flips with the kind. In an individual conversation it finds the member whose
    // id differs from the user's; otherwise it finds the user, who is the only one to show in
    // notes to themselves.
    const otherUser = conversation.members.find(({ id }) => (id === userId) !== isIndividual);

    if (!otherUser) {
        return conversation;
    }

    return Object.assign(conversation, {
        name: conversation.name || CoreTextUtils.escapeHTML(otherUser.fullname),
        imageurl: conversation.imageurl || otherUser.profileimageurl,
        otherUser,
        userid: otherUser.id,
        showonlinestatus: otherUser.showonlinestatus,
        isonline: otherUser.isonline,
        isblocked: otherUser.isblocked,
    });
}

/** Shows a message that was written or waits as the last one. */
export function setLastMessage(
    conversation: ConversationSummary,
    { message, timecreated, isOwn, isPending }: Pick<NewMessageData, 'message' | 'timecreated' | 'isOwn' | 'isPending'>,
): void {
    // Conversations keep seconds while a new message carries milliseconds, so 1500 becomes 1.5.
    Object.assign(conversation, {
        lastmessage: message,
        lastmessagedate: timecreated / 1000,
        lastmessagepending: isPending,
        sentfromcurrentuser: isOwn,
    });
}

/** The newest message first. */
export function sortConversations(conversations: ConversationSummary[]): ConversationSummary[] {
    // A conversation without a date counts as 0 and ends up last. Equal dates fall back to the
    // higher id.
    return conversations.sort((a, b) => Number(b.lastmessagedate ?? 0) - Number(a.lastmessagedate ?? 0) || b.id - a.id);
}

/** The oldest first, and at the end those that wait, in the order in which they were written. */
export function sortMessages<Message extends { id?: number; timecreated: number; pending?: boolean }>(
    messages: Message[],
): Message[] {
    // Waiting messages have no id, so equal times compare as 0 and the stable sort keeps them as
    // they came.
    return messages.sort(
        (a, b) =>
            Number(!!a.pending) - Number(!!b.pending) || a.timecreated - b.timecreated || (a.id ?? 0) - (b.id ?? 0),
    );
}
