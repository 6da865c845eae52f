/*
 * Deletes a message row outright, so it is gone for every member and not just hidden from one.
 */
import { messages } from '../content/conversations';
import { noPermission } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { requireOwn } from '../kit/messages';
import { int, warnings } from '../kit/types';

export default defineFunction({
    parameters: { messageid: int(), userid: int() },
    answer: { warnings: warnings() },
    run({ messageid, userid }, call) {
        requireOwn(call, userid);
        // Must stay ahead of the removal, which itself looks at nothing but the id.
        if (!call.user.isAdmin) {
            throw noPermission('Delete messages for everybody');
        }
        call.site.rows(messages).remove({ id: messageid });

        return { warnings: [] };
    },
});
