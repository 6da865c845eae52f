/*
 * Searches people and messages on the site. The two paged searches ask for one item more than the
 * page holds and cut it off again, which tells whether more can be loaded without a second
 * request. The search for older sites has no paging and shortens the list on the device.
 */
import type { CoreSite } from '@core/classes/site/site';
import type { FoundMessage, MessageSearchResult, UserInList, UserSearchResult } from '../types';
import { cutPage, getLimitToAsk } from './paging';

/** Answers are never the stored ones, and a search that takes long holds up nothing else. */
const SEARCH = { getFromCache: false, skipQueue: true };

export async function searchUsers(
    site: CoreSite,
    query: string,
    limitFrom: number,
    limit: number,
): Promise<UserSearchResult> {
    const { contacts = [], noncontacts = [] } = await site.read<{
        contacts?: UserInList[];
        noncontacts?: UserInList[];
    }>(
        'core_message_message_search_users',
        { userid: site.getUserId(), search: query, limitfrom: limitFrom, limitnum: getLimitToAsk(limit) },
        SEARCH,
    );
    // The site applies the limit to each list, so each is cut by itself. With a limit of 20, 21
    // contacts and 3 others give canLoadMore for the contacts only.
    const [known, others] = [cutPage(contacts, limit), cutPage(noncontacts, limit)];

    return {
        contacts: known.items,
        nonContacts: others.items,
        canLoadMoreContacts: known.canLoadMore,
        canLoadMoreNonContacts: others.canLoadMore,
    };
}

export async function searchMessages(
    site: CoreSite,
    query: string,
    userId: number,
    limitFrom: number,
    limit: number,
): Promise<MessageSearchResult> {
    const answer = await site.read<{ contacts?: FoundMessage[] }>(
        'core_message_data_for_messagearea_search_messages',
        { userid: userId, search: query, limitfrom: limitFrom, limitnum: getLimitToAsk(limit) },
        SEARCH,
    );
    // The site returns the found messages under the name contacts. A missing answer or list gives
    // an empty page.
    const { items, canLoadMore } = cutPage(answer?.contacts ?? [], limit);

    return { messages: items, canLoadMore };
}

/** Only on older sites. @param limit 0 for all. */
export async function searchContacts(site: CoreSite, query: string, limit: number): Promise<UserInList[]> {
    // This request takes no limit, so the whole list is transferred even when only a few are
    // wanted.
    const users = await site.read<UserInList[]>(
        'core_message_search_contacts',
        { searchtext: query, onlymycourses: false },
        SEARCH,
    );

    return limit ? users.slice(0, limit) : users;
}
