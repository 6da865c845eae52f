/*
 * Blocks one user for the caller by storing a relation from the one to the other.
 */
import { relations } from '../content/conversations';
import { defineFunction } from '../kit/function';
import { requireOwn } from '../kit/messages';
import { int, warnings } from '../kit/types';

export default defineFunction({
    parameters: { userid: int(), blockeduserid: int() },
    answer: { warnings: warnings() },
    run({ userid, blockeduserid }, call) {
        requireOwn(call, userid);
        // The other's id is read from the looked-up user, and the sender is the caller, not the
        // userid parameter.
        const relation = { kind: 'block', from: call.user.id, to: call.site.users.get(blockeduserid).id } as const;
        call.site.rows(relations).put(relation, relation);

        return { warnings: [] };
    },
});
