/*
 * Blocks several users for the caller, storing one relation for each id in the list.
 */
import { relations } from '../content/conversations';
import { defineFunction } from '../kit/function';
import { requireOwn } from '../kit/messages';
import { int, list, warnings } from '../kit/types';

export default defineFunction({
    parameters: { userids: list(int()), userid: int().default(0) },
    answer: warnings(),
    run({ userids, userid }, call) {
        // Comes before the loop, so a refused userid stores nothing. The relations start from the
        // caller's own id, not from the parameter.
        requireOwn(call, userid);
        for (const to of userids) {
            const relation = { kind: 'block', from: call.user.id, to } as const;
            call.site.rows(relations).put(relation, relation);
        }

        return [];
    },
});
