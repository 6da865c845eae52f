/*
 * Moves people between the stored contact requests and contacts after an answer, a removal or a
 * block. The requests are edited first, because the person accepted there is the one added to the
 * contacts.
 */
import type { CoreSite } from '@core/classes/site/site';
import type { MemberInfoChangedData } from '../events';
import type { ConversationMember } from '../types';
import * as keys from './cache-keys';

/** Applies what the user has changed between them and a person to the cached lists of people. */
export async function updateCachedPerson(
    site: CoreSite,
    { userId, ...change }: Omit<MemberInfoChangedData, 'siteId'>,
): Promise<void> {
    const isAnswered = !!change.contactRequestConfirmed || !!change.contactRequestDeclined;
    let newContact: ConversationMember | undefined;

    if (isAnswered) {
        // Awaited, since the callback fills newContact for the next edit. A declined person is
        // removed but not kept.
        await site.editWsCacheForKey<ConversationMember[]>(keys.getCacheKeyForContactRequests(), people => {
            const person = remove(people, userId);
            newContact ??= change.contactRequestConfirmed ? person : undefined;
        });
    }
    await site.editWsCacheForKey<ConversationMember[]>(keys.getCacheKeyForUserContacts(), people => {
        const person = people.find(({ id }) => id === userId);

        if (change.contactRemoved) {
            remove(people, userId);
        } else if (person && (change.userBlocked || change.userUnblocked)) {
            // Unblocking leaves userBlocked unset, which gives false here.
            person.isblocked = !!change.userBlocked;
        } else if (newContact && !person) {
            people.unshift({ ...newContact, iscontact: true });
        }
    });
}

function remove(people: ConversationMember[], userId: number): ConversationMember | undefined {
    // Without the check, an index of -1 would make splice remove the last person.
    const index = people.findIndex(({ id }) => id === userId);

    return index < 0 ? undefined : people.splice(index, 1)[0];
}
