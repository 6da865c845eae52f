import { refusal } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { checkPreflight, preflightData, requireOpen } from '../kit/quizzes/access';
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
        if (quiz.navmethod === 'sequential' && page < attempt.currentpage) {
            throw refusal('outofsequenceaccess', 'Out of sequence access.');
        }
        attempt.currentpage = page;

        return { status: true, warnings: [] };
    },
});
