/*
 * Starts an attempt at a quiz for the caller. An open last attempt or a quiz without pages is an
 * error, while reasons against access come back as warnings, in an answer without an attempt.
 */
import { defineFunction } from '../kit/function';
import { checkPreflight, getAccessReasons, getNewAttemptReasons, preflightData } from '../kit/quizzes/access';
import { getAttempts, getQuizFor, isOpen, startAttempt } from '../kit/quizzes/attempts';
import { attemptRecord, describeAttempt } from '../kit/quizzes/records';
import { refusal } from '../kit/errors';
import { bool, int, warnings } from '../kit/types';

export default defineFunction({
    parameters: { quizid: int(), preflightdata: preflightData(), forcenew: bool().default(false) },
    answer: { attempt: attemptRecord.optional(), warnings: warnings() },
    run({ quizid, preflightdata }, { site, user }) {
        const quiz = getQuizFor(site, user, quizid);
        const last = getAttempts(site, quizid, user.id).at(-1);

        if (last && isOpen(last)) {
            throw refusal('attemptstillinprogress', 'An attempt is still in progress.');
        }
        if (!quiz.pages.length) {
            throw refusal('noquestionsfound', 'No questions have been added to this quiz yet.');
        }

        // Both lists are joined, so that the caller learns all the reasons at once.
        const reasons = [...getAccessReasons(site, user, quiz), ...getNewAttemptReasons(site, user, quiz)];
        if (reasons.length) {
            return { warnings: reasons.map(message => ({ itemid: quizid, warningcode: '1', message })) };
        }
        // Has to come before startAttempt, so that a failed check leaves no attempt behind. It's
        // reached only if nothing else stands in the way.
        checkPreflight(quiz, preflightdata);

        return { attempt: describeAttempt(startAttempt(site, user, quiz)), warnings: [] };
    },
});
