/** Under these names answers are stored, so that a change can make the site be asked again. */
const PREFIX = 'mmaMessages:';

/** All lists of a user's conversations. */
export const getCommonCacheKeyForUserConversations = (userId: number): string => `${PREFIX}conversations:${userId}`;

/**
 * A filter that is left out goes into the key as the word undefined: user 5, type 1 and no
 * favourites filter give "mmaMessages:conversations:5:1:undefined". This keeps a list without a
 * filter apart from one where favourites is false.
 */
export const getCacheKeyForConversations = (userId: number, type?: number, favourites?: boolean): string =>
    `${getCommonCacheKeyForUserConversations(userId)}:${type}:${favourites}`;

/**
 * The same conversation can also be stored under the key for two users, so a change has to reach
 * both, as in updateCachedConversation.
 */
export const getCacheKeyForConversation = (userId: number, conversationId: number): string =>
    `${PREFIX}conversation:${userId}:${conversationId}`;

/**
 * The colon at the end closes the user id. Without it, a search by this beginning for user 5 would
 * also find the keys of user 50.
 */
export const getCommonCacheKeyForConversationsBetweenUsers = (userId: number): string =>
    `${PREFIX}conversationBetweenUsers:${userId}:`;

export const getCacheKeyForConversationBetweenUsers = (userId: number, otherUserId: number): string =>
    getCommonCacheKeyForConversationsBetweenUsers(userId) + otherUserId;

export const getCacheKeyForSelfConversation = (userId: number): string => `${PREFIX}selfconversation:${userId}`;

export const getCacheKeyForConversationMembers = (userId: number, conversationId: number): string =>
    `${PREFIX}conversationMembers:${userId}:${conversationId}`;

/**
 * Lets removeCachedMessage search the messages of all conversations, as it knows the message id
 * but not the conversation.
 */
export const getCommonCacheKeyForConversationMessages = (userId: number): string =>
    `${PREFIX}conversationMessages:${userId}:`;

export const getCacheKeyForConversationMessages = (userId: number, conversationId: number): string =>
    getCommonCacheKeyForConversationMessages(userId) + conversationId;

export const getCacheKeyForMemberInfo = (userId: number, otherUserId: number): string =>
    `${PREFIX}memberInfo:${userId}:${otherUserId}`;

export const getMessagePreferencesCacheKey = (): string => `${PREFIX}messagePreferences`;

export const getCacheKeyForConversationCounts = (): string => `${PREFIX}conversationCounts`;

export const getCacheKeyForUnreadConversationCounts = (): string => `${PREFIX}unreadConversationCounts`;

/** On sites without conversations: the list of discussions, and each of them. */
export const getCommonCacheKeyForDiscussions = (): string => `${PREFIX}discussion`;

/** On sites without conversations. */
export const getCacheKeyForMessageCount = (userId: number): string => `${PREFIX}count:${userId}`;

/**
 * Must keep beginning with the text from getCommonCacheKeyForDiscussions, which has no closing
 * colon because it has to match the plural key of the list too.
 */
export const getCacheKeyForDiscussion = (otherUserId: number): string => `${PREFIX}discussion:${otherUserId}`;

export const getCacheKeyForDiscussions = (): string => `${PREFIX}discussions`;

export const getCacheKeyForContacts = (): string => `${PREFIX}contacts`;

export const getCacheKeyForBlockedContacts = (userId: number): string => `${PREFIX}blockedContacts:${userId}`;

/**
 * Holds the flat list that getPeople reads. The answer of getContacts is divided into groups, so
 * the two cannot share a key.
 */
export const getCacheKeyForUserContacts = (): string => `${PREFIX}userContacts`;

export const getCacheKeyForContactRequests = (): string => `${PREFIX}contactRequests`;

export const getCacheKeyForContactRequestsCount = (): string => `${PREFIX}contactRequestsCount`;
