/*
 * Translates the messaging calls of plug-ins for the app's services. Long lists of optional
 * arguments become named options through PARTS and readParts, which pair them by position.
 * Messages read from the device get a mark that the app itself doesn't store, and the answer of a
 * synchronisation is cut down to whom it was about and its warnings.
 */
import { AddonMessages } from '@addons/messages/services/messages';
import { AddonMessagesOffline } from '@addons/messages/services/messages-offline';
import { AddonMessagesSync } from '@addons/messages/services/messages-sync';
import type { ConversationSummary } from '@addons/messages/services/types';
import { adapt } from './adapt';
import { syncAll } from './stored-work';

/** What a plug-in wants to know of a conversation with others. */
type ConversationParts = [
    includeContactRequests?: boolean,
    includePrivacyInfo?: boolean,
    messageOffset?: number,
    messageLimit?: number,
    memberOffset?: number,
    memberLimit?: number,
    newestFirst?: boolean,
    siteId?: string,
    userId?: number,
    preferCache?: boolean,
];

type ConversationOptions = NonNullable<Parameters<typeof AddonMessages.getConversation>[1]>;

/** The app keeps no record of the connection at the time of writing: what waits, waits for one. */
const OFFLINE = { deviceoffline: 1 };

export const MESSAGES = adapt(AddonMessages, {
    // The site and the user are among the parts, so they travel inside the options and not as
    // arguments of their own.
    getConversation: (messages, id: number, ...parts: ConversationParts): Promise<ConversationSummary> =>
        messages.getConversation(id, readParts(parts)),
    getConversationBetweenUsers: (
        messages,
        otherUserId: number,
        ...parts: ConversationParts
    ): Promise<ConversationSummary> => messages.getConversationBetweenUsers(otherUserId, readParts(parts)),
    // This call has a shorter list without members or privacy, so readParts, which counts
    // positions, can't be used for it.
    getSelfConversation: (
        messages,
        messageOffset?: number,
        messageLimit?: number,
        newestFirst?: boolean,
        siteId?: string,
        userId?: number,
    ) => messages.getSelfConversation({ messageOffset, messageLimit, newestFirst, siteId, userId }),
});

export const MESSAGES_OFFLINE = adapt(AddonMessagesOffline, {
    // Marks copies, so the rows that the service answered with stay as they are.
    getMessages: async (offline, toUserId: number, siteId?: string) =>
        (await offline.getMessages(toUserId, siteId)).map(message => ({ ...message, ...OFFLINE })),
    getConversationMessages: async (offline, id: number, userIdFrom?: number, siteId?: string) =>
        (await offline.getConversationMessages(id, userIdFrom, siteId)).map(message => ({ ...message, ...OFFLINE })),
    getAllMessages: async (offline, siteId?: string) =>
        (await offline.getAllMessages(siteId)).map(message => ({ ...message, ...OFFLINE })),
});

export const MESSAGES_SYNC = adapt(AddonMessagesSync, {
    // Each call is forced; the last parameter is accepted but has no influence.
    syncAllDiscussions: (sync, siteId?: string, _onlyAfterReconnection?: boolean) => syncAll(sync, siteId, true),
    async syncDiscussion(sync, conversationId?: number, userId?: number, siteId?: string) {
        const { warnings } = await sync.syncDiscussion(conversationId, userId, siteId);

        // A conversationId of 0 or undefined means that the user was the address: (0, 5) gives {
        // userId: 5, warnings }.
        return { ...(conversationId ? { conversationId } : { userId }), warnings };
    },
});

/** The names of these parts in the app's own options, in the same order. */
const PARTS = [
    'includeContactRequests',
    'includePrivacyInfo',
    'messageOffset',
    'messageLimit',
    'memberOffset',
    'memberLimit',
    'newestFirst',
    'siteId',
    'userId',
    'forceCache',
] as const satisfies (keyof ConversationOptions)[];

/**
 * Pairs by index, so ConversationParts and PARTS must change together; the last one is even named
 * differently, preferCache becoming forceCache. For [true, null, 20], contact requests are
 * included, messageOffset is 20 and the rest is undefined. False and 0 are kept.
 */
const readParts = (parts: ConversationParts): ConversationOptions =>
    // Plug-ins can pass null for what they leave out.
    Object.fromEntries(PARTS.map((name, index) => [name, parts[index] ?? undefined]));
