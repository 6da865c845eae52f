/*
 * Shows a finished attempt for review, with its grade, its overall feedback and its questions. The
 * review options decide how much is seen: whether there is a review at all, and then whether marks
 * and feedback are part of it. Sum of marks, grade and feedback build on each other, so hiding the
 * marks removes all three.
 */
import { QUIZ_ALL_PAGES, QUIZ_NO_REVIEW_ERROR_CODE } from '../../src/core/site-protocol/quiz';
import { refusal } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { getAttemptFor, getSumOfMarks } from '../kit/quizzes/attempts';
import { toGrade } from '../kit/quizzes/grades';
import { attemptRecord, describeAttempt, describeQuestions, questionRecord } from '../kit/quizzes/records';
import { getReviewOptions, showsMarks } from '../kit/quizzes/review';
import { getModuleId } from '../kit/activities';
import { contextId } from '../kit/contexts';
import { int, list, record, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: { attemptid: int(), page: int().default(QUIZ_ALL_PAGES) },
    answer: {
        grade: text(),
        attempt: attemptRecord,
        additionaldata: list(record({ id: text(), title: text(), content: text() })),
        questions: list(questionRecord),
        warnings: warnings(),
    },
    run({ attemptid, page }, call) {
        const found = getAttemptFor(call.site, call.user, attemptid);
        const { attempt, quiz } = found;
        const options = getReviewOptions(quiz, attempt);

        // Checked before the options, so an unfinished attempt is refused as such and not as a
        // review that is not allowed.
        if (attempt.state !== 'finished') {
            throw refusal('attemptclosed', 'This attempt has not been finished yet.');
        }
        if (!options.attempt) {
            throw refusal(QUIZ_NO_REVIEW_ERROR_CODE, 'You are not allowed to review this attempt.');
        }

        // Null means there is no grade to show, which differs from a grade of 0. A quiz with a
        // maximum grade of 0 has none either.
        const marks = showsMarks(options) && quiz.grade ? getSumOfMarks(attempt) : null;
        const grade = marks === null ? null : toGrade(quiz, marks);
        // Each from is a share of the maximum grade: in a quiz out of 10, a from of 0.5 stands for
        // 5, so a grade of 7 reaches it. The first match wins, so the list has to run from the
        // highest bound to the lowest.
        const feedback =
            grade !== null && options.overallfeedback
                ? quiz.overallfeedback.find(({ from }) => grade >= from * quiz.grade)?.text
                : undefined;
        const area = `${contextId('module', getModuleId('quiz', quiz.id))}/mod_quiz/feedback/0`;

        // A page is passed on only if one was asked for; otherwise the key is left out altogether.
        return {
            grade: grade === null ? '' : String(grade),
            attempt: describeAttempt(attempt, showsMarks(options)),
            additionaldata: feedback ? [{ id: 'feedback', title: 'Feedback', content: call.html(feedback, area) }] : [],
            questions: describeQuestions(call, found, {
                options,
                isReview: true,
                ...(page !== QUIZ_ALL_PAGES && { page }),
            }),
            warnings: [],
        };
    },
});
