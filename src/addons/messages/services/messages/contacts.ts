/*
 * Reads contacts, contact requests and blocked people from the site, and sends the user's changes
 * to them. Reads are stored under the shared keys, while the writes leave stored answers as they
 * are, so a caller has to update or invalidate those itself. Where a site lacks the newer block
 * functions, older ones with other parameters are used.
 */
import { CoreWSError, type WSErrorRecord } from '@core/classes/errors/wserror';
import { CoreSite } from '@core/classes/site/site';
import * as keys from './cache-keys';
import type { ContactGroups, UserInList } from '../types';
import { cutPage, getLimitToAsk } from './paging';

/** A page of people: contacts, or those who want to be. */
export async function getPeople(
    site: CoreSite,
    list: 'contacts' | 'requests',
    limitFrom: number,
    limit: number,
): Promise<{ people: UserInList[]; canLoadMore: boolean }> {
    const isContacts = list === 'contacts';
    const answer = await site.read<UserInList[]>(
        isContacts ? 'core_message_get_user_contacts' : 'core_message_get_contact_requests',
        { userid: site.getUserId(), limitfrom: limitFrom, limitnum: getLimitToAsk(limit) },
        {
            cacheKey: isContacts ? keys.getCacheKeyForUserContacts() : keys.getCacheKeyForContactRequests(),
            updateFrequency: CoreSite.FREQUENCY_OFTEN,
        },
    );
    // No answer counts as an empty list. The limit must be the same one that was given to
    // getLimitToAsk, as cutPage uses it to tell whether more people follow.
    const { items, canLoadMore } = cutPage(answer ?? [], limit);

    return { people: items, canLoadMore };
}

export function getContactRequestsCount(site: CoreSite): Promise<number> {
    // The answer is a bare number and not an object, so the expected type is stated.
    return site.read<number>(
        'core_message_get_received_contact_requests_count',
        { userid: site.getUserId() },
        { cacheKey: keys.getCacheKeyForContactRequestsCount(), typeExpected: 'number' },
    );
}

export async function createContactRequest(site: CoreSite, userId: number): Promise<void> {
    const { warnings } = await site.write<{ warnings?: WSErrorRecord[] }>('core_message_create_contact_request', {
        userid: site.getUserId(),
        requesteduserid: userId,
    });

    // The site can report a refusal as a warning inside a successful answer. Without this, the
    // caller would take the request as sent. Only the first warning is passed on.
    if (warnings?.length) {
        throw new CoreWSError(warnings[0]);
    }
}

/** Answers what somebody else has asked. */
export async function answerContactRequest(site: CoreSite, userId: number, isAccepted: boolean): Promise<void> {
    // The roles are the reverse of createContactRequest: userid is the person who asked. When user
    // 5 answers user 9, userid is 9 and requesteduserid is 5.
    await site.write(isAccepted ? 'core_message_confirm_contact_request' : 'core_message_decline_contact_request', {
        userid: userId,
        requesteduserid: site.getUserId(),
    });
}

export async function blockContact(site: CoreSite, userId: number): Promise<void> {
    // The older function takes a list of ids and no id of the current user.
    await (site.wsAvailable('core_message_block_user')
        ? site.write('core_message_block_user', { userid: site.getUserId(), blockeduserid: userId })
        : site.write('core_message_block_contacts', { userids: [userId] }));
}

export async function unblockContact(site: CoreSite, userId: number): Promise<void> {
    // The older function sends nothing back, so the write must not wait for a response to
    // interpret.
    await (site.wsAvailable('core_message_unblock_user')
        ? site.write('core_message_unblock_user', { userid: site.getUserId(), unblockeduserid: userId })
        : site.write('core_message_unblock_contacts', { userids: [userId] }, { responseExpected: false }));
}

/** Only on older sites. */
export async function getContacts(site: CoreSite): Promise<ContactGroups> {
    const answer = await site.read<ContactGroups>(
        'core_message_get_contacts',
        {},
        {
            cacheKey: keys.getCacheKeyForContacts(),
            updateFrequency: CoreSite.FREQUENCY_OFTEN,
            typeExpected: 'record',
        },
    );
    // The three groups exist from the start, so callers find them even if the answer leaves one
    // out. A group that is null becomes an empty list.
    const contacts: ContactGroups = { online: [], offline: [], strangers: [] };

    for (const [group, users] of Object.entries(answer)) {
        // Below 0 are senders of notifications.
        contacts[group] = users?.filter(({ id }) => id > 0) ?? [];
    }

    return contacts;
}

export function getBlockedContacts(site: CoreSite): Promise<{ users?: UserInList[] }> {
    const userId = site.getUserId();

    return site.read(
        'core_message_get_blocked_users',
        { userid: userId },
        { cacheKey: keys.getCacheKeyForBlockedContacts(userId), updateFrequency: CoreSite.FREQUENCY_OFTEN },
    );
}
