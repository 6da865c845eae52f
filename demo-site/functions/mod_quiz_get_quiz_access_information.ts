/*
 * Tells what the caller may do with a quiz, which rules it has and what keeps them out. Most of
 * the permissions hang on one question, whether the caller teaches the quiz's course. Reasons
 * against access are returned as data and do not end the call.
 */
import { isTeacher } from '../kit/access';
import { defineFunction } from '../kit/function';
import { describeRules, getAccessReasons, getActiveRules } from '../kit/quizzes/access';
import { getQuizFor } from '../kit/quizzes/attempts';
import { getReviewOptions } from '../kit/quizzes/review';
import { bool, int, list, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: { quizid: int() },
    answer: {
        canattempt: bool(),
        canmanage: bool(),
        canpreview: bool(),
        canreviewmyattempts: bool(),
        canviewreports: bool(),
        accessrules: list(text()),
        activerulenames: list(text()),
        preventaccessreasons: list(text()),
        warnings: warnings(),
    },
    run({ quizid }, { site, user }) {
        const quiz = getQuizFor(site, user, quizid);
        const isTaught = isTeacher(site, user, quiz.course);

        // Teachers preview and others attempt, so exactly one of these two is true. Others may
        // review only if the options allow it, and these are fetched without an attempt because
        // the question is about the quiz as a whole.
        return {
            canattempt: !isTaught,
            canmanage: isTaught,
            canpreview: isTaught,
            canreviewmyattempts: isTaught || getReviewOptions(quiz).attempt,
            canviewreports: isTaught,
            accessrules: describeRules(quiz),
            activerulenames: getActiveRules(quiz),
            preventaccessreasons: getAccessReasons(site, user, quiz),
            warnings: [],
        };
    },
});
