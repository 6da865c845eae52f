/*
 * Stores the page that an attempt is at, after checks of the preflight data, the attempt's state
 * and the page.
 */
import { defineFunction } from '../kit/function';
import { checkPreflight, preflightData, requireOpen, requireReachable } from '../kit/quizzes/access';
import { getAttemptFor } from '../kit/quizzes/attempts';
import { bool, int, warnings } from '../kit/types';

/** Brings an attempt to a page. Those that go only forwards can't be brought back. */
export default defineFunction({
    parameters: { attemptid: int(), page: int(), preflightdata: preflightData() },
    answer: { status: bool(), warnings: warnings() },
    run({ attemptid, page, preflightdata }, { site, user }) {
        const { attempt, quiz } = getAttemptFor(site, user, attemptid);

        checkPreflight(quiz, preflightdata);
        requireOpen(attempt);
        // Has to run before currentpage changes, as it is given the attempt with the page it is
        // still at.
        requireReachable(quiz, attempt, page);
        attempt.currentpage = page;

        return { status: true, warnings: [] };
    },
});
