/*
 * Builds discussions for sites without conversations out of single messages. The site is asked
 * separately for each direction and for read and unread messages, so one view takes up to four
 * requests, which are joined here. Times are turned into milliseconds as soon as an answer
 * arrives, and the rest of the code relies on that. Messages that wait on the device are added
 * after those of the site.
 */
import { CoreError } from '@core/classes/errors/error';
import type { CoreSite } from '@core/classes/site/site';
import type { WSPreSets } from '@core/classes/site/types';
import { CoreUser } from '@core/features/user/services/user';
import { ignoreErrors } from '@core/utils/promises';
import { AddonMessagesOffline } from '../messages-offline';
import type { ContactGroups, LegacyDiscussion, LegacyMessage } from '../types';
import * as keys from './cache-keys';
import { getPreSetsForFreshness } from './conversations';
import { sortMessages } from './format';

/** One direction of what people have written. 0 stands for anybody. */
export interface LegacyMessagesParams {
    useridto: number;
    useridfrom: number;
    limitnum?: number;
    limitfrom?: number;
    read?: boolean;
}

export interface LegacyMessagesAnswer {
    messages: LegacyMessage[];
}

/** How many messages of each kind are loaded already. */
export interface LegacyOffsets {
    receivedUnread: number;
    receivedRead: number;
    sentUnread: number;
    sentRead: number;
}

export async function getMessages(
    site: CoreSite,
    params: LegacyMessagesParams,
    preSets: WSPreSets,
): Promise<LegacyMessagesAnswer> {
    // Newest first matters to the callers: they cut the end off an answer and expect to lose the
    // oldest.
    const answer = await site.read<LegacyMessagesAnswer>(
        'core_message_get_messages',
        { ...params, type: 'conversations', newestfirst: true },
        preSets,
    );

    // The read flag comes from the question, not from the answer, and the unread counts in
    // getDiscussions depend on it. A missing time becomes 0 instead of NaN, which would upset the
    // sorting.
    answer.messages?.forEach(message =>
        Object.assign(message, {
            read: !!params.read,
            timecreated: (message.timecreated || 0) * 1000,
            timeread: (message.timeread || 0) * 1000,
        }),
    );

    return answer;
}

/** The newest of one direction: the unread ones first, because the site keeps them apart. */
export async function getRecentMessages(
    site: CoreSite,
    params: LegacyMessagesParams,
    preSets: WSPreSets,
    limitFromUnread: number,
    limitFromRead: number,
): Promise<LegacyMessage[]> {
    // Without a limit this is 0, which any number of unread messages reaches, so the read ones are
    // not asked for.
    const { limitnum = 0 } = params;
    const { messages: unread } = await getMessages(
        site,
        { ...params, read: false, limitfrom: limitFromUnread },
        preSets,
    );

    // An answer without a list of unread messages is an error, whereas a failure to get the read
    // ones further down only shortens the result.
    if (!unread) {
        throw new CoreError('Error fetching recent messages');
    }
    if (unread.length >= limitnum) {
        return unread;
    }

    // Read messages fill what the unread ones leave open. With limitnum 21 and 5 unread, 16 read
    // ones are asked for. They have an offset of their own because the site counts the two kinds
    // separately.
    const missing = { ...params, read: true, limitfrom: limitFromRead, limitnum: limitnum - unread.length };
    const read = await ignoreErrors(getMessages(site, missing, preSets));

    return [...unread, ...(read?.messages ?? [])];
}

export async function getUnreadReceivedMessages(
    site: CoreSite,
    limit: number,
    freshness: { forceCache?: boolean; ignoreCache?: boolean },
): Promise<LegacyMessagesAnswer> {
    // Only the unread part is asked for, from anybody to the user, without filling up with read
    // ones.
    return getMessages(
        site,
        { read: false, limitfrom: 0, limitnum: limit, useridto: site.getUserId(), useridfrom: 0 },
        getPreSetsForFreshness(freshness),
    );
}

/** The next messages between the user and somebody else, of both directions. */
export async function getDiscussion(
    site: CoreSite,
    otherUserId: number,
    excludePending: boolean,
    offsets: LegacyOffsets,
    limit: number,
): Promise<{ messages: LegacyMessage[]; canLoadMore: boolean }> {
    const userId = site.getUserId();
    const preSets = { cacheKey: keys.getCacheKeyForDiscussion(otherUserId) };
    // One more than the limit is read in each direction to learn whether there are more. With a
    // limit of 20, 21 are asked for, and a 21st in either direction sets canLoadMore before it is
    // cut off.
    const read = (useridto: number, useridfrom: number, unreadOffset: number, readOffset: number) =>
        getRecentMessages(site, { useridto, useridfrom, limitnum: limit + 1 }, preSets, unreadOffset, readOffset);
    const [received, sent] = await Promise.all([
        read(userId, otherUserId, offsets.receivedUnread, offsets.receivedRead),
        read(otherUserId, userId, offsets.sentUnread, offsets.sentRead),
    ]);
    const canLoadMore = received.length > limit || sent.length > limit;
    const waiting = excludePending ? [] : await AddonMessagesOffline.getMessages(otherUserId, site.getId());

    // The limit holds for each direction, so up to twice as many can come back, plus the waiting
    // ones. They are joined by direction and not sorted by time.
    return { messages: [...received.slice(0, limit), ...sent.slice(0, limit), ...waiting], canLoadMore };
}

/** Who the user has written with lately, by user id, and the contacts whose newest message is older. */
export async function getDiscussions(
    site: CoreSite,
    limit: number,
    loadContacts: () => Promise<ContactGroups>,
): Promise<Record<string, LegacyDiscussion>> {
    const userId = site.getUserId();
    const [[received, sent], waiting, contacts] = await Promise.all([
        getNewestMessages(site, limit),
        AddonMessagesOffline.getAllMessages(site.getId()),
        // They only complete the list.
        ignoreErrors<ContactGroups, Partial<ContactGroups>>(loadContacts(), {}),
    ]);
    const people = Object.values(contacts).flatMap(users => users ?? []);
    const pictures = new Map(people.map(user => [user.id, user.profileimageurl]));
    const discussions: Record<string, LegacyDiscussion> = {};

    // Each call replaces the message of that person but carries over the name, the picture and the
    // unread count. The order of the calls therefore decides which message is shown. Only messages
    // from the other person that are marked as unread raise the count.
    const add = (otherUserId: number, name: string | undefined, message: LegacyMessage): void => {
        const known = discussions[otherUserId];

        discussions[otherUserId] = {
            fullname: name || known?.fullname || '',
            profileimageurl: known?.profileimageurl ?? pictures.get(otherUserId),
            unread: (known?.unread ?? 0) + Number(message.useridfrom === otherUserId && message.read === false),
            message: {
                id: message.id,
                isOwn: message.useridfrom === userId,
                user: otherUserId,
                message: message.text,
                timecreated: message.timecreated,
                pending: message.pending,
            },
        };
    };

    // The newest last, so that it stays.
    for (const message of sortMessages([...received, ...sent])) {
        // The key is the person at the other end, so both directions meet in one entry: the
        // receiver of what the user sent, the sender of what they received.
        const isOwn = message.useridfrom === userId;
        add(
            isOwn ? (message.useridto ?? 0) : message.useridfrom,
            isOwn ? message.usertofullname : message.userfromfullname,
            message,
        );
    }
    // These come after the site's messages, so a waiting one takes the place of the newest sent or
    // received one.
    for (const message of waiting) {
        // Messages that wait for a conversation have no touserid and are passed over. A profile
        // that can't be read gives an empty name, and add then keeps a name it already knows.
        if ('touserid' in message) {
            const { fullname } = await CoreUser.getProfile(message.touserid, undefined, true, site.getId()).catch(
                () => ({ fullname: '' }),
            );
            add(message.touserid, fullname, message);
        }
    }
    // What was written with them can be older than what was read.
    if (received.length === limit || sent.length === limit) {
        for (const { id, fullname, profileimageurl } of people) {
            // Only people without an entry are added, so discussions found above keep their
            // message and count. Those added here have no message.
            discussions[id] ??= { fullname, profileimageurl, unread: 0 };
        }
    }

    return discussions;
}

/** Reads the cached list of discussions again, after a change of the user's own. */
export async function renewDiscussions(site: CoreSite, limit: number): Promise<void> {
    // Invalidating comes first, so that the read that follows doesn't settle for the old list.
    await site.invalidateWsCacheForKeyStartingWith(keys.getCommonCacheKeyForDiscussions());
    await getNewestMessages(site, limit, { mustBeStored: true });
}

/** Those that the user has received, and those that the user has sent. */
function getNewestMessages(site: CoreSite, limit: number, preSets?: WSPreSets): Promise<LegacyMessage[][]> {
    // The result is always the received ones, then the sent ones, and getDiscussions unpacks it in
    // that order. The 0 on the other side stands for anybody.
    const userId = site.getUserId();
    const directions = [
        { useridto: userId, useridfrom: 0 },
        { useridto: 0, useridfrom: userId },
    ];

    return Promise.all(
        directions.map(direction =>
            getRecentMessages(
                site,
                { ...direction, limitnum: limit },
                { cacheKey: keys.getCacheKeyForDiscussions(), ...preSets },
                0,
                0,
            ),
        ),
    );
}

export async function getDiscussionsUserImg(
    discussions: Record<string, LegacyDiscussion>,
    siteId?: string,
): Promise<Record<string, LegacyDiscussion>> {
    // The person's id is taken from the message, so entries without one are skipped. A profile
    // that can't be read leaves the picture undefined and doesn't stop the others. The given
    // discussions are changed in place.
    await Promise.all(
        Object.values(discussions)
            .filter(({ profileimageurl, message }) => !profileimageurl && message)
            .map(async discussion => {
                const user = await ignoreErrors(CoreUser.getProfile(discussion.message!.user, undefined, true, siteId));

                discussion.profileimageurl = user?.profileimageurl;
            }),
    );

    return discussions;
}
