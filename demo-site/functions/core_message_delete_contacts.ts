/*
 * Ends the contact between the caller and each listed user, after checking whom the call is made
 * for.
 */
import { relations } from '../content/conversations';
import { defineFunction } from '../kit/function';
import { requireOwn } from '../kit/messages';
import { int, list } from '../kit/types';

export default defineFunction({
    parameters: { userids: list(int()), userid: int().default(0) },
    answer: null,
    run({ userids, userid }, call) {
        requireOwn(call, userid);
        for (const other of userids) {
            // Either person can stand in `from`, so both directions go; a leftover row would still
            // link them.
            call.site.rows(relations).remove({ kind: 'contact', from: call.user.id, to: other });
            call.site.rows(relations).remove({ kind: 'contact', from: other, to: call.user.id });
        }
    },
});
