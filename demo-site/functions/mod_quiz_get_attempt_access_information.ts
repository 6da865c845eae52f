/*
 * Tells whether the caller may start another attempt at a quiz, when the current one ends and
 * whether a password is asked for first. The attempt matters only for the end time; the reasons
 * against a new attempt come from the quiz and the user.
 */
import { QUIZ_ACCESS_RULES } from '../../src/core/site-protocol/quiz';
import { defineFunction } from '../kit/function';
import { getActiveRules, getNewAttemptReasons, getVisibleEndTime } from '../kit/quizzes/access';
import { getAttemptFor, getAttempts, getQuizFor } from '../kit/quizzes/attempts';
import { bool, int, list, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: { quizid: int(), attemptid: int().default(0) },
    answer: {
        endtime: int().optional(),
        isfinished: bool(),
        ispreflightcheckrequired: bool().optional(),
        preventnewattemptreasons: list(text()),
        warnings: warnings(),
    },
    run({ quizid, attemptid }, { site, user }) {
        const quiz = getQuizFor(site, user, quizid);
        // With an id of 0 the caller's latest attempt is taken, which is undefined if they have
        // none.
        const attempt = attemptid
            ? getAttemptFor(site, user, attemptid).attempt
            : getAttempts(site, quizid, user.id).at(-1);
        const reasons = getNewAttemptReasons(site, user, quiz);
        const endtime = getVisibleEndTime(quiz, attempt);

        // An end time that is empty or 0 is left out. isfinished follows from the reasons: a
        // single one makes it true, whatever the state of the attempt.
        return {
            ...(endtime && { endtime }),
            isfinished: reasons.length > 0,
            ispreflightcheckrequired: getActiveRules(quiz).includes(QUIZ_ACCESS_RULES.PASSWORD),
            preventnewattemptreasons: reasons,
            warnings: [],
        };
    },
});
