/*
 * Hands out the questions on one page of an attempt that is still being worked on. A row of checks
 * comes first: the preflight data, the state of the attempt, the page number and whether that page
 * may be reached. Each can end the call by throwing, so no question is described until all have
 * passed.
 */
import { QUIZ_NO_NEXT_PAGE } from '../../src/core/site-protocol/quiz';
import { refusal } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { checkPreflight, preflightData, requireOpen, requireReachable } from '../kit/quizzes/access';
import { getAttemptFor } from '../kit/quizzes/attempts';
import { attemptRecord, describeAttempt, describeQuestions, questionRecord } from '../kit/quizzes/records';
import { getReviewOptions } from '../kit/quizzes/review';
import { int, list, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: { attemptid: int(), page: int(), preflightdata: preflightData() },
    answer: {
        attempt: attemptRecord,
        messages: list(text()),
        nextpage: int(),
        questions: list(questionRecord),
        warnings: warnings(),
    },
    run({ attemptid, page, preflightdata }, call) {
        const found = getAttemptFor(call.site, call.user, attemptid);
        const { attempt, quiz } = found;
        // Pages count from 0, so a last slot on page 2 means three pages. This relies on the slots
        // being in page order and on there being at least one.
        const pages = attempt.slots[attempt.slots.length - 1].page + 1;

        checkPreflight(quiz, preflightdata);
        requireOpen(attempt);
        if (attempt.state === 'overdue') {
            throw refusal('attempterroroverdue', 'The time for this attempt is up. You can still submit it.');
        }
        // The range is checked first, so requireReachable only gets pages that exist.
        if (page < 0 || page >= pages) {
            throw refusal('invalidpagenumber', 'Invalid page number');
        }
        requireReachable(quiz, attempt, page);

        // With three pages, page 0 leads to 1 and page 2 gives the marker for no next page.
        return {
            attempt: describeAttempt(attempt),
            messages: [],
            nextpage: page + 1 < pages ? page + 1 : QUIZ_NO_NEXT_PAGE,
            questions: describeQuestions(call, found, {
                options: getReviewOptions(quiz, attempt),
                isReview: false,
                page,
            }),
            warnings: [],
        };
    },
});
