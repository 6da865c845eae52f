/*
 * Looks up the attempt for the caller and answers true unless that throws. The attempt itself
 * isn't used any further.
 */
import { defineFunction } from '../kit/function';
import { getAttemptFor } from '../kit/quizzes/attempts';
import { bool, int, warnings } from '../kit/types';

export default defineFunction({
    parameters: { attemptid: int() },
    answer: { status: bool(), warnings: warnings() },
    run({ attemptid }, { site, user }) {
        getAttemptFor(site, user, attemptid);

        return { status: true, warnings: [] };
    },
});
