/*
 * Counts the contact requests waiting for the caller's reply; requests the caller has sent to
 * others are not included.
 */
import { relations } from '../content/conversations';
import { defineFunction } from '../kit/function';
import { requireOwn } from '../kit/messages';
import { int } from '../kit/types';

export default defineFunction({
    parameters: { userid: int() },
    answer: int(),
    run({ userid }, call) {
        requireOwn(call, userid);

        return call.site.rows(relations).where({ kind: 'request', to: call.user.id }).length;
    },
});
