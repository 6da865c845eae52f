/*
 * Confirms that a report was viewed once the activity has been found for the caller; the user and
 * attempt ids play no part.
 */
import { defineFunction } from '../kit/function';
import { getH5PActivityFor } from '../kit/h5p';
import { bool, int, warnings } from '../kit/types';

export default defineFunction({
    parameters: { h5pactivityid: int(), userid: int().optional(), attemptid: int().optional() },
    answer: { status: bool(), warnings: warnings() },
    run({ h5pactivityid }, call) {
        getH5PActivityFor(call, h5pactivityid);

        return { status: true, warnings: [] };
    },
});
