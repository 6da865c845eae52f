/*
 * Pages through the caller's contacts and describes each as a member. A limitnum of 0 returns
 * everything from limitfrom on, in the order getRelated gives them.
 */
import { defineFunction } from '../kit/function';
import { describeMember, getRelated, memberFields, requireOwn } from '../kit/messages';
import { int, list } from '../kit/types';

export default defineFunction({
    parameters: { userid: int(), limitfrom: int().default(0), limitnum: int().default(0) },
    answer: list(memberFields),
    run({ userid, limitfrom, limitnum }, call) {
        requireOwn(call, userid);

        return getRelated(call, 'contact')
            .slice(limitfrom, limitnum ? limitfrom + limitnum : undefined)
            .map(member => describeMember(call, member));
    },
});
