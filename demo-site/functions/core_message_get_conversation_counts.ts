/*
 * Counts the caller's conversations by kind; the predicate accepts every one, read or not.
 */
import { defineFunction } from '../kit/function';
import { countByKind, countsFields } from '../kit/messages';
import { int } from '../kit/types';

export default defineFunction({
    parameters: { userid: int().default(0) },
    answer: countsFields,
    run(_, call) {
        return countByKind(call, () => true);
    },
});
