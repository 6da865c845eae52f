/*
 * Pages through the contact requests sent to the caller and describes the sender of each.
 */
import { relations } from '../content/conversations';
import { defineFunction } from '../kit/function';
import { describeMember, memberFields, requireOwn } from '../kit/messages';
import { int, list } from '../kit/types';

export default defineFunction({
    parameters: { userid: int(), limitfrom: int().default(0), limitnum: int().default(0) },
    answer: list(memberFields),
    run({ userid, limitfrom, limitnum }, call) {
        requireOwn(call, userid);

        // A limitnum of 0 means no upper end. With limitfrom 10 and limitnum 5 the slice covers
        // indexes 10 to 14.
        return call.site
            .rows(relations)
            .where({ kind: 'request', to: call.user.id })
            .slice(limitfrom, limitnum ? limitfrom + limitnum : undefined)
            .map(({ from }) => describeMember(call, call.site.users.get(from)));
    },
});
