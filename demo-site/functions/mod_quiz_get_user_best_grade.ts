/*
 * Answers with the best grade of a user at a quiz, if there is one and marks may be shown.
 */
import { defineFunction } from '../kit/function';
import { requireOwnOrTaught } from '../kit/quizzes/access';
import { getAttempts, getQuizFor } from '../kit/quizzes/attempts';
import { getBestGrade } from '../kit/quizzes/grades';
import { getReviewOptions, showsMarks } from '../kit/quizzes/review';
import { bool, float, int, warnings } from '../kit/types';

export default defineFunction({
    parameters: { quizid: int(), userid: int().default(0) },
    answer: {
        hasgrade: bool(),
        grade: float().optional(),
        gradetopass: float().optional(),
        warnings: warnings(),
    },
    run({ quizid, userid }, { site, user }) {
        const quiz = getQuizFor(site, user, quizid);
        requireOwnOrTaught(site, user, quiz, userid);

        // Without attempts this is undefined, and the review options are asked for all the same.
        // The last attempt decides whether the best grade shows, whichever attempt earned it.
        const last = getAttempts(site, quizid, userid || user.id).at(-1);
        const grade = showsMarks(getReviewOptions(quiz, last)) ? getBestGrade(site, quiz, userid || user.id) : null;

        // A grade of 0 still counts as a grade, while a gradepass of 0 is left out.
        return {
            hasgrade: grade !== null,
            ...(grade !== null && { grade }),
            ...(quiz.gradepass && { gradetopass: quiz.gradepass }),
            warnings: [],
        };
    },
});
