/*
 * Answers with status true once getPageFor returns; the page itself isn't used.
 */
import { defineFunction } from '../kit/function';
import { bool, int, warnings } from '../kit/types';
import { getPageFor } from '../kit/wiki';

export default defineFunction({
    parameters: { pageid: int() },
    answer: { status: bool(), warnings: warnings() },
    run({ pageid }, call) {
        getPageFor(call, pageid);

        return { status: true, warnings: [] };
    },
});
