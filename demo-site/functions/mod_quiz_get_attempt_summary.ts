/*
 * Describes the questions of an open attempt for the summary before it is submitted. The preflight
 * data and the state are checked first, in that order, and either can stop the call.
 */
import { defineFunction } from '../kit/function';
import { checkPreflight, preflightData, requireOpen } from '../kit/quizzes/access';
import { getAttemptFor } from '../kit/quizzes/attempts';
import { describeQuestions, questionRecord } from '../kit/quizzes/records';
import { getReviewOptions } from '../kit/quizzes/review';
import { int, list, warnings } from '../kit/types';

export default defineFunction({
    parameters: { attemptid: int(), preflightdata: preflightData() },
    answer: { questions: list(questionRecord), warnings: warnings() },
    run({ attemptid, preflightdata }, call) {
        const found = getAttemptFor(call.site, call.user, attemptid);

        checkPreflight(found.quiz, preflightdata);
        requireOpen(found.attempt);

        // No page is given, so the questions are not narrowed down to one page as they are when an
        // attempt is being answered.
        return {
            questions: describeQuestions(call, found, {
                options: getReviewOptions(found.quiz, found.attempt),
                isReview: false,
            }),
            warnings: [],
        };
    },
});
