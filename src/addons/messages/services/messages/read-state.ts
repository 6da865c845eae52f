/*
 * Counts conversations, in total or unread, and marks messages as read. Answers of newer and older
 * sites are brought into one shape, so callers needn't know which kind of site they have. Unread
 * counts are also announced through an event. Requests can overlap, so a running number and a
 * record for each account keep an older answer from being announced after a newer one.
 */
import type { CoreSite } from '@core/classes/site/site';
import type { WSPreSets } from '@core/classes/site/types';
import { CoreEvents } from '@core/singletons/events';
import { CoreTimeUtils } from '@core/services/utils/time';
import { CONVERSATION_TYPES } from '@core/site-protocol/messages';
import { AddonMessagesEvents } from '../events';
import type { ConversationCounts } from '../types';
import * as keys from './cache-keys';

/** By kind of conversation. Older sites leave kinds out. */
interface CountsAnswer {
    favourites: number;
    types: Record<number, number | undefined>;
}

/** How often it was asked what is unread. */
let questions = 0;

/** By account: the newest question that has its answer. */
const answeredQuestions = new Map<string, number>();

export async function getConversationCounts(site: CoreSite, preSets?: WSPreSets): Promise<ConversationCounts> {
    const answer = await site.read<CountsAnswer>(
        'core_message_get_conversation_counts',
        {},
        { cacheKey: keys.getCacheKeyForConversationCounts(), ...preSets },
    );

    return toCounts(answer);
}

/** Tells everybody who shows them. */
export async function getUnreadConversationCounts(
    site: CoreSite,
    hasConversations: boolean,
): Promise<ConversationCounts> {
    // The number is taken before the request starts, so it tells the order of asking, not of
    // answering. If question 5 is answered before question 4, 5 is stored and announced; 4 then
    // fails the comparison and triggers no event, though its caller still gets the counts. A
    // failed request stores nothing, so it doesn't hold back an earlier one that answers later.
    const question = ++questions;
    const counts = hasConversations ? await getUnreadByKind(site) : await getUnreadOnOlderSite(site);

    // Something may have been read since, and that answer be here already.
    if (question > (answeredQuestions.get(site.getId()) ?? 0)) {
        answeredQuestions.set(site.getId(), question);
        CoreEvents.trigger(AddonMessagesEvents.UNREAD_CONVERSATION_COUNTS, counts, site.getId());
    }

    return counts;
}

export function markMessageRead(site: CoreSite, messageId: number): Promise<unknown> {
    return site.write('core_message_mark_message_read', {
        messageid: messageId,
        timeread: CoreTimeUtils.timestamp(),
    });
}

/**
 * Unlike getUnreadConversationCounts, this triggers no event. The given preSets come last and can
 * override the cache key.
 */
export async function getUnreadByKind(site: CoreSite, preSets?: WSPreSets): Promise<ConversationCounts> {
    const answer = await site.read<CountsAnswer>(
        'core_message_get_unread_conversation_counts',
        {},
        { cacheKey: keys.getCacheKeyForUnreadConversationCounts(), ...preSets },
    );

    return toCounts(answer);
}

/**
 * Such a site answers with one number for all, which is reported as individual; the other kinds
 * stay 0.
 */
async function getUnreadOnOlderSite(site: CoreSite): Promise<ConversationCounts> {
    const userId = site.getUserId();
    const individual = await site.read<number>(
        'core_message_get_unread_conversations_count',
        { useridto: userId },
        { cacheKey: keys.getCacheKeyForMessageCount(userId), typeExpected: 'number' },
    );

    return { favourites: 0, individual, group: 0, self: 0 };
}

/**
 * A kind that the site leaves out counts as 0, so callers can add and compare without checking.
 */
function toCounts({ favourites, types }: CountsAnswer): ConversationCounts {
    return {
        favourites,
        individual: types[CONVERSATION_TYPES.INDIVIDUAL] ?? 0,
        group: types[CONVERSATION_TYPES.GROUP] ?? 0,
        self: types[CONVERSATION_TYPES.SELF] ?? 0,
    };
}
