/*
 * Answers true once the attempt is found for the caller and the preflight data passes the check
 * against its quiz. Nothing is written to the attempt here.
 */
import { defineFunction } from '../kit/function';
import { checkPreflight, preflightData } from '../kit/quizzes/access';
import { getAttemptFor } from '../kit/quizzes/attempts';
import { bool, int, warnings } from '../kit/types';

export default defineFunction({
    parameters: { attemptid: int(), preflightdata: preflightData() },
    answer: { status: bool(), warnings: warnings() },
    run({ attemptid, preflightdata }, { site, user }) {
        checkPreflight(getAttemptFor(site, user, attemptid).quiz, preflightdata);

        return { status: true, warnings: [] };
    },
});
