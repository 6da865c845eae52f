/*
 * Brings stored answers in line with what the user has just done, without asking the site where an
 * edit is enough. Changes and removals rewrite the stored lists, single conversations and message
 * pages in place, found by the shared beginnings of their keys. Removing a message ends in a
 * conversation update when it was the newest one, because the summaries carry that message as
 * well. Where an edit cannot tell which list a conversation belongs to, the lists are invalidated
 * and read anew.
 */
import type { CoreSite } from '@core/classes/site/site';
import { CONVERSATION_TYPES } from '@core/site-protocol/messages';
import type { ConversationMessagesPage, ConversationSummary, SummaryMessage } from '../types';
import * as keys from './cache-keys';
import { getConversations } from './conversations';
import { getConversationCounts } from './read-state';

interface ListAnswer {
    conversations: ConversationSummary[];
}

/** The lists that the app shows. */
const LISTS = [
    { favourites: true },
    { favourites: false, type: CONVERSATION_TYPES.GROUP },
    { favourites: false, type: CONVERSATION_TYPES.INDIVIDUAL },
];

/** Applies what the user has done with a conversation to the cached responses that describe it. */
export async function updateCachedConversation(
    site: CoreSite,
    conversationId: number,
    changes: Partial<ConversationSummary>,
): Promise<void> {
    const userId = site.getUserId();
    // The id check is needed even for single answers, since the search by beginning finds the
    // user's conversations with everybody. Fields are replaced whole: a messages array in the
    // changes takes the place of the old one and is not merged with it.
    const apply = (conversation: ConversationSummary): void => {
        if (conversation.id === conversationId) {
            Object.assign(conversation, changes);
        }
    };

    await Promise.all([
        editLists(site, conversations => {
            conversations.forEach(apply);

            // New messages can change the order, so the latest goes first: for times 100 and 300
            // the result is 200, which puts 300 in front.
            return conversations.sort((a, b) => getLastTime(b) - getLastTime(a));
        }),
        site.editWsCacheForKey(keys.getCacheKeyForConversation(userId, conversationId), apply),
        site.editWsCacheForKeyStartingWith(keys.getCommonCacheKeyForConversationsBetweenUsers(userId), apply),
    ]);
}

/** Removes a conversation that the user has deleted from the cached lists, with its messages. */
export async function removeCachedConversation(site: CoreSite, conversationId: number): Promise<void> {
    const messagesKey = keys.getCacheKeyForConversationMessages(site.getUserId(), conversationId);

    await Promise.all([
        editLists(site, conversations => conversations.filter(({ id }) => id !== conversationId)),
        site.editWsCacheForKey<ConversationMessagesPage>(messagesKey, answer => (answer.messages = [])),
    ]);
}

/** Removes a message that the user has deleted from the cached responses. */
export async function removeCachedMessage(site: CoreSite, messageId: number): Promise<void> {
    // Maps a conversation id to the message that is now its newest, or to an empty list when none
    // is left.
    const newest = new Map<number, SummaryMessage[]>();

    await site.editWsCacheForKeyStartingWith<ConversationMessagesPage>(
        keys.getCommonCacheKeyForConversationMessages(site.getUserId()),
        answer => {
            const others = answer.messages.filter(({ id }) => id !== messageId);
            // Relies on the newest message standing first. Filtering keeps the same objects, so
            // the first one differs only if it was removed: from 9, 8, 7, removing 9 records 8,
            // while removing 8 records nothing.
            if (others[0] !== answer.messages[0]) {
                newest.set(answer.id, others.slice(0, 1) as SummaryMessage[]);
            }
            answer.messages = others;
        },
    );
    // One after another, because each update edits the same stored lists.
    for (const [conversationId, messages] of newest) {
        await updateCachedConversation(site, conversationId, { messages });
    }
}

/** Reads the cached lists again. Required when a conversation is new or belongs to another list than before. */
export async function renewCachedLists(site: CoreSite, limit: number): Promise<void> {
    const userId = site.getUserId();

    // Must be finished before the reads below, which could otherwise be answered with the old
    // lists.
    await Promise.all([
        site.invalidateWsCacheForKeyStartingWith(keys.getCommonCacheKeyForUserConversations(userId)),
        site.invalidateWsCacheForKey(keys.getCacheKeyForConversationCounts()),
    ]);
    await Promise.all([
        getConversationCounts(site, { mustBeStored: true }),
        ...LISTS.map(list => getConversations(site, userId, limit, { ...list, limitFrom: 0, mustBeStored: true })),
    ]);
}

const editLists = (
    site: CoreSite,
    edit: (conversations: ConversationSummary[]) => ConversationSummary[],
): Promise<void> =>
    site.editWsCacheForKeyStartingWith<ListAnswer>(
        keys.getCommonCacheKeyForUserConversations(site.getUserId()),
        answer => (answer.conversations = edit(answer.conversations)),
    );

/**
 * A conversation without messages counts as 0 and so sorts to the end.
 */
const getLastTime = ({ messages }: ConversationSummary): number => messages.at(-1)?.timecreated ?? 0;
