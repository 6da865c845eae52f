/*
 * Reads conversations, their members and messages, and message preferences from the site, and
 * keeps some stored answers up to date. Callers' wishes about freshness are turned into cache
 * settings in one place, and conversation summaries are formatted before they are returned. Paged
 * reads ask for an amount set by getLimitToAsk and cut the answer with cutPage. Message times are
 * in seconds in stored answers but in milliseconds in returned pages, so whatever is written back
 * has to be converted.
 */
import { CoreError } from '@core/classes/errors/error';
import { CoreSite } from '@core/classes/site/site';
import type { WSPreSets } from '@core/classes/site/types';
import { CONVERSATION_TYPES } from '@core/site-protocol/messages';
import { uniqueArray } from '@core/utils/lists';
import { ignoreErrors } from '@core/utils/promises';
import { isRefusedBySite } from '@core/utils/site-refusals';
import { AddonMessagesOffline } from '../messages-offline';
import type {
    ConversationMember,
    ConversationMessage,
    ConversationMessagesOptions,
    ConversationMessagesPage,
    ConversationOptions,
    ConversationsPage,
    ConversationSummary,
    Freshness,
    MessagePreferences,
} from '../types';
import * as keys from './cache-keys';
import { formatConversation } from './format';
import { cutPage, getLimitToAsk } from './paging';

/**
 * The order decides between conflicting wishes: forceCache or onlyCache wins over ignoreCache.
 * With either of them an expired answer is accepted, and onlyCache also keeps the request from
 * going to the site. With ignoreCache a stored answer is not used even if the request fails. The
 * mustBeStored wish counts only when none of the others is set.
 */
export function getPreSetsForFreshness({ forceCache, onlyCache, ignoreCache, mustBeStored }: Freshness): WSPreSets {
    if (forceCache || onlyCache) {
        return { omitExpires: true, forceOffline: onlyCache };
    }

    return ignoreCache ? { getFromCache: false, emergencyCache: false } : { mustBeStored };
}

export async function getConversations(
    site: CoreSite,
    userId: number,
    limit: number,
    {
        type,
        favourites,
        limitFrom,
        ...freshness
    }: Freshness & { type?: number; favourites?: boolean; limitFrom: number },
): Promise<ConversationsPage> {
    // Can be called twice with different extra parameters under the same key. The filters are sent
    // only when defined, because favourites being false is a filter of its own and must not be
    // dropped.
    const read = (parameters: object): Promise<{ conversations: ConversationSummary[] }> =>
        site.read(
            'core_message_get_conversations',
            {
                userid: userId,
                limitfrom: limitFrom,
                limitnum: getLimitToAsk(limit),
                ...(type !== undefined && { type }),
                ...(favourites !== undefined && { favourites }),
                ...parameters,
            },
            {
                cacheKey: keys.getCacheKeyForConversations(userId, type, favourites),
                ...getPreSetsForFreshness(freshness),
            },
        );
    // Groups are left out because a conversation with oneself is never one of them. Any failure of
    // the merged read leads to a second one without the parameter, and only a failure of that
    // reaches the caller.
    const canMerge = site.isVersionGreaterEqualThan('3.7') && type !== CONVERSATION_TYPES.GROUP;
    // What was stored before the site became newer has no notes to oneself in it.
    const { conversations } = canMerge ? await read({ mergeself: true }).catch(() => read({})) : await read({});
    // Cut before formatting, so that an entry beyond the page is not processed.
    const { items, canLoadMore } = cutPage(conversations, limit);

    return { conversations: items.map(conversation => formatConversation(conversation, userId)), canLoadMore };
}

/** Reads the conversation with the id, or the one that the user has with somebody. */
export async function getConversation(
    site: CoreSite,
    place: { conversationid: number } | { otheruserid: number },
    options: ConversationOptions,
): Promise<ConversationSummary> {
    const { userId = site.getUserId() } = options;
    // The field present in place selects both the function and the key. The same object is then
    // spread into the parameters, so its field names must stay those the site expects.
    const [name, cacheKey] =
        'conversationid' in place
            ? ['core_message_get_conversation', keys.getCacheKeyForConversation(userId, place.conversationid)]
            : [
                  'core_message_get_conversation_between_users',
                  keys.getCacheKeyForConversationBetweenUsers(userId, place.otheruserid),
              ];
    // Unless told otherwise, asks for two members and the newest message.
    const conversation = await site.read<ConversationSummary>(
        name,
        {
            userid: userId,
            ...place,
            ...getMessageParameters(options),
            includecontactrequests: !!options.includeContactRequests,
            includeprivacyinfo: !!options.includePrivacyInfo,
            memberoffset: options.memberOffset ?? 0,
            memberlimit: options.memberLimit ?? 2,
        },
        { cacheKey, ...getPreSetsForFreshness(options) },
    );

    return formatConversation(conversation, userId);
}

export async function getSelfConversation(site: CoreSite, options: ConversationOptions): Promise<ConversationSummary> {
    const { userId = site.getUserId() } = options;
    // The key needs only the user id, as no other choice of conversation exists here.
    const conversation = await site.read<ConversationSummary>(
        'core_message_get_self_conversation',
        { userid: userId, ...getMessageParameters(options) },
        { cacheKey: keys.getCacheKeyForSelfConversation(userId), ...getPreSetsForFreshness(options) },
    );

    return formatConversation(conversation, userId);
}

const getMessageParameters = ({ messageOffset = 0, messageLimit = 1, newestFirst = true }: ConversationOptions) => ({
    messageoffset: messageOffset,
    messagelimit: messageLimit,
    newestmessagesfirst: newestFirst,
});

export async function getConversationMembers(
    site: CoreSite,
    userId: number,
    conversationId: number,
    {
        limitFrom,
        limitTo,
        includeContactRequests,
    }: { limitFrom: number; limitTo: number; includeContactRequests: boolean },
): Promise<{ members: ConversationMember[]; canLoadMore: boolean }> {
    // Despite its name, limitTo is a page size and not an end position: from 50 with a limit of 50
    // means the page that starts at offset 50.
    const members = await site.read<ConversationMember[]>(
        'core_message_get_conversation_members',
        {
            userid: userId,
            conversationid: conversationId,
            limitfrom: limitFrom,
            limitnum: getLimitToAsk(limitTo),
            includecontactrequests: includeContactRequests,
            includeprivacyinfo: true,
        },
        {
            cacheKey: keys.getCacheKeyForConversationMembers(userId, conversationId),
            updateFrequency: CoreSite.FREQUENCY_SOMETIMES,
        },
    );
    const { items, canLoadMore } = cutPage(members, limitTo);

    return { members: items, canLoadMore };
}

export async function getConversationMessages(
    site: CoreSite,
    conversationId: number,
    options: ConversationMessagesOptions,
    defaultLimit: number,
): Promise<ConversationMessagesPage> {
    // Here timeFrom is in seconds, and limitTo is a number of messages. Only a read with both
    // limitFrom and timeFrom at 0 may use or fill the cache.
    const { userId = site.getUserId(), limitFrom = 0, limitTo = defaultLimit, timeFrom = 0 } = options;
    // Stored pages of different times would not fit together.
    const freshness =
        limitFrom || timeFrom
            ? { getFromCache: false, saveToCache: false, emergencyCache: false }
            : getPreSetsForFreshness(options);

    const answer = await site.read<ConversationMessagesPage>(
        'core_message_get_conversation_messages',
        {
            currentuserid: userId,
            convid: conversationId,
            limitfrom: limitFrom,
            limitnum: getLimitToAsk(limitTo),
            newest: options.newestFirst ?? true,
            timefrom: timeFrom,
        },
        { cacheKey: keys.getCacheKeyForConversationMessages(userId, conversationId), ...freshness },
    );
    const { items, canLoadMore } = cutPage(answer.messages, limitTo);
    // Turns seconds into milliseconds, 1700000000 into 1700000000000. A missing time becomes 0 and
    // not NaN. Copies are made, so the objects in the answer keep their seconds.
    const onSite = items.map(message => ({ ...message, timecreated: (message.timecreated || 0) * 1000 }));
    // Added after the cut, so waiting messages do not affect canLoadMore, and the page can hold
    // more than limitTo.
    const waiting = options.excludePending
        ? []
        : await AddonMessagesOffline.getConversationMessages(conversationId, userId, site.getId());

    return { ...answer, messages: [...onSite, ...waiting], canLoadMore };
}

/**
 * What has come since a message, together with it. It joins what is stored.
 *
 * @returns Nothing when the message is gone, or when more has come than fits on a page.
 */
export async function getNewerMessages(
    site: CoreSite,
    conversationId: number,
    { id, timecreated }: ConversationMessage,
    limit: number,
): Promise<ConversationMessagesPage | undefined> {
    // Back to the seconds that the site expects.
    const timeFrom = timecreated / 1000;
    // A start time makes this read bypass the cache. A refusal by the site becomes an empty
    // result, while other errors, such as a lost connection, go on to the caller.
    const page = await getConversationMessages(site, conversationId, { timeFrom }, limit).catch(error => {
        if (isRefusedBySite(error)) {
            return undefined;
        }

        throw error;
    });
    // Messages without an id cannot be matched or stored, so they are left out of the steps below.
    // The returned page still has them.
    const messages = page?.messages.filter(message => message.id) ?? [];

    // Finding the known message in the answer shows that the new ones connect to what is stored.
    // If more could be loaded, or it is missing, joining them could leave a gap.
    if (!page || page.canLoadMore || !messages.some(message => message.id === id)) {
        return undefined;
    }
    // A single message is the known one itself, so there is nothing to add.
    if (messages.length > 1) {
        const key = keys.getCacheKeyForConversationMessages(site.getUserId(), conversationId);

        await site.editWsCacheForKey<ConversationMessagesPage>(key, stored => {
            // Stored answers hold seconds. Without the division, the next read would multiply the
            // times a second time.
            const onSite = messages.map(message => ({ ...message, timecreated: message.timecreated / 1000 }));

            // New 12, 11, 10 and stored 10, 9, 8 become 12, 11, 10, 9, 8. The result is cut to the
            // amount that a normal read asks for, so that cutPage can still tell whether more
            // follows.
            stored.messages = uniqueArray([...onSite, ...stored.messages], 'id').slice(0, getLimitToAsk(limit));
            // New messages can come from somebody who is not among the stored members yet.
            stored.members = uniqueArray([...page.members, ...stored.members], 'id');
        });
    }

    return page;
}

export async function getMemberInfo(site: CoreSite, userId: number, otherUserId: number): Promise<ConversationMember> {
    const members = await site.read<ConversationMember[]>(
        'core_message_get_member_info',
        {
            referenceuserid: userId,
            userids: [otherUserId],
            includecontactrequests: true,
            includeprivacyinfo: true,
        },
        {
            cacheKey: keys.getCacheKeyForMemberInfo(userId, otherUserId),
            updateFrequency: CoreSite.FREQUENCY_OFTEN,
        },
    );

    // The answer is a list even for one person. An empty one becomes an error, so callers never
    // receive undefined.
    if (!members?.[0]) {
        throw new CoreError('Error fetching member info.');
    }

    return members[0];
}

/**
 * The site puts blocknoncontacts beside the preferences, not inside them. Reading joins the two,
 * and editing has to separate them again.
 */
interface MessagePreferencesAnswer {
    preferences?: MessagePreferences;
    blocknoncontacts: number | boolean;
}

export async function getMessagePreferences(site: CoreSite): Promise<MessagePreferences> {
    const { preferences, blocknoncontacts } = await site.read<MessagePreferencesAnswer>(
        'core_message_get_user_message_preferences',
        {},
        { cacheKey: keys.getMessagePreferencesCacheKey(), updateFrequency: CoreSite.FREQUENCY_SOMETIMES },
    );

    if (!preferences) {
        throw new CoreError('Error getting message preferences');
    }

    return { ...preferences, blocknoncontacts };
}

export async function editMessagePreferences(
    site: CoreSite,
    edit: (preferences: MessagePreferences) => void,
): Promise<void> {
    const key = keys.getMessagePreferencesCacheKey();

    const editing = site.editWsCacheForKey<MessagePreferencesAnswer>(key, answer => {
        // Gives edit the same joined form that getMessagePreferences returns. The copy is shallow:
        // changes inside nested objects reach the stored answer directly, while blocknoncontacts
        // has to be copied back. Another top-level field that edit replaces would be lost.
        const preferences = { ...answer.preferences!, blocknoncontacts: answer.blocknoncontacts };
        edit(preferences);
        answer.blocknoncontacts = preferences.blocknoncontacts;
    });
    // A failed edit must not prevent the invalidation, which makes the preferences be asked for
    // again.
    await ignoreErrors(editing);
    await site.invalidateWsCacheForKey(key);
}
