/*
 * Turns down a contact request that somebody sent to the caller by deleting its row, and fails
 * when no such request is stored.
 */
import { relations } from '../content/conversations';
import { missingRecord } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { requireOwn } from '../kit/messages';
import { int, warnings } from '../kit/types';

export default defineFunction({
    parameters: { userid: int(), requesteduserid: int() },
    answer: { warnings: warnings() },
    run({ userid, requesteduserid }, call) {
        requireOwn(call, requesteduserid);
        const rows = call.site.rows(relations);
        // The sender goes in `from` and the caller in `to`, so a request going the other way is
        // not matched.
        const request = rows.first({ kind: 'request', from: userid, to: call.user.id });

        if (!request) {
            throw missingRecord(relations.name);
        }
        rows.remove({ id: request.id });

        return { warnings: [] };
    },
});
