/*
 * Searches the site's users by full name, ignoring case, and splits the matches into the caller's
 * contacts and everybody else. The caller and suspended users are left out.
 */
import { fullName } from '../content/people';
import { defineFunction } from '../kit/function';
import { areContacts, describeMember, memberFields, requireOwn } from '../kit/messages';
import { int, list, text } from '../kit/types';

export default defineFunction({
    parameters: { userid: int(), search: text(), limitfrom: int().default(0), limitnum: int().default(0) },
    answer: { contacts: list(memberFields), noncontacts: list(memberFields) },
    run({ userid, search, limitfrom, limitnum }, call) {
        const { site, user } = call;

        requireOwn(call, userid);
        // Runs once for each group, so paging applies to each on its own: a limitnum of 5 can
        // return ten people in total. An empty search matches every name.
        const find = (isContact: boolean) =>
            site.users.all
                .filter(
                    other =>
                        other.id !== user.id &&
                        !other.suspended &&
                        fullName(other).toLowerCase().includes(search.toLowerCase()) &&
                        areContacts(site, user.id, other.id) === isContact,
                )
                .slice(limitfrom, limitnum ? limitfrom + limitnum : undefined)
                .map(other => describeMember(call, other));

        return { contacts: find(true), noncontacts: find(false) };
    },
});
