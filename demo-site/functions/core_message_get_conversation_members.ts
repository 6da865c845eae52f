/*
 * Describes the members of a conversation, one page at a time, with contact requests and privacy
 * details on demand.
 */
import { defineFunction } from '../kit/function';
import { describeMember, getConversationFor, memberFields, requireOwn } from '../kit/messages';
import { bool, int, list } from '../kit/types';

export default defineFunction({
    parameters: {
        userid: int(),
        conversationid: int(),
        includecontactrequests: bool().default(false),
        includeprivacyinfo: bool().default(false),
        limitfrom: int().default(0),
        limitnum: int().default(0),
    },
    answer: list(memberFields),
    run({ userid, conversationid, includecontactrequests, includeprivacyinfo, limitfrom, limitnum }, call) {
        requireOwn(call, userid);

        // The page is cut before members are described, so just the ids in it are looked up.
        // limitfrom 20 with limitnum 0 returns everybody from index 20 on.
        return getConversationFor(call, conversationid)
            .members.slice(limitfrom, limitnum ? limitfrom + limitnum : undefined)
            .map(id => describeMember(call, call.site.users.get(id), includecontactrequests, includeprivacyinfo));
    },
});
