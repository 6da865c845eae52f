/*
 * Lifts a block by removing the relation that runs from the caller to the other user. A block in
 * the opposite direction is a separate relation and stays.
 */
import { relations } from '../content/conversations';
import { defineFunction } from '../kit/function';
import { requireOwn } from '../kit/messages';
import { int, warnings } from '../kit/types';

export default defineFunction({
    parameters: { userid: int(), unblockeduserid: int() },
    answer: { warnings: warnings() },
    run({ userid, unblockeduserid }, call) {
        requireOwn(call, userid);
        const relation = { kind: 'block', from: call.user.id, to: call.site.users.get(unblockeduserid).id } as const;
        call.site.rows(relations).remove(relation);

        return { warnings: [] };
    },
});
