/*
 * Describes the requested users in the order their ids were given.
 */
import { defineFunction } from '../kit/function';
import { describeMember, memberFields, requireOwn } from '../kit/messages';
import { bool, int, list } from '../kit/types';

export default defineFunction({
    parameters: {
        referenceuserid: int(),
        userids: list(int()),
        includecontactrequests: bool().default(false),
        includeprivacyinfo: bool().default(false),
    },
    answer: list(memberFields),
    run({ referenceuserid, userids, includecontactrequests, includeprivacyinfo }, call) {
        requireOwn(call, referenceuserid);

        // An id that finds nobody becomes an empty list, which flatMap drops, so the answer can be
        // shorter than userids. A repeated id is described twice.
        return userids
            .flatMap(id => call.site.users.find(id) ?? [])
            .map(member => describeMember(call, member, includecontactrequests, includeprivacyinfo));
    },
});
