/*
 * Turns the raw fields sent for an attempt into answers by question, after checking that the
 * sender may give them now. The checks run from the attempt as a whole down to single questions,
 * and the first that fails throws. Callers get the answers and the questions to redo, and process
 * them themselves.
 */
import type { Call } from '../call';
import { refusal } from '../errors';
import { getModuleId } from '../activities';
import { AnswerFiles } from '../questions/answer-files';
import { isFinished, type Slot } from '../questions/slot';
import { getRedoName, readAnswers, type SentAnswer } from '../questions/usage';
import { checkPreflight, requireOpen, requireReachable } from './access';
import { getAttemptFor, type Attempt } from './attempts';

interface Parameters {
    attemptid: number;
    data: { name: string; value: string }[];
    preflightdata: { name: string; value: string }[];
}

/** Reads what somebody sends for an attempt. All of it is looked at before any of it is kept. */
export function receiveAnswers(
    call: Call,
    { attemptid, data, preflightdata }: Parameters,
): {
    attempt: Attempt;
    answers: SentAnswer[];
    /** Questions that the learner wants once more. */
    redone: Slot[];
} {
    const { attempt, quiz } = getAttemptFor(call.site, call.user, attemptid);

    checkPreflight(quiz, preflightdata);
    requireOpen(attempt);
    // Looking up the attempt also lets teachers in, but only its owner may send answers.
    if (attempt.user !== call.user.id) {
        throw refusal('notyourattempt', 'This is not your attempt!');
    }
    // Without data an overdue attempt passes, so that it can still be handed in.
    if (attempt.state === 'overdue' && data.length) {
        throw refusal('attempterroroverdue', 'The time for this attempt is up. You can still submit it.');
    }

    const redone = attempt.slots.filter(
        slot => quiz.canredoquestions && isFinished(slot) && data.some(({ name }) => name === getRedoName(slot)),
    );
    // These names belong to no question's prefix, so readAnswers would refuse them. A redo button
    // for an unfinished question stays in and is refused there.
    const names = redone.map(getRedoName);
    const answers = readAnswers(
        attempt.uniqueid,
        attempt.slots,
        data.filter(({ name }) => !names.includes(name)),
    );

    answers.forEach(({ slot }) => requireReachable(quiz, attempt, slot.page));

    return {
        attempt,
        redone,
        answers: answers.map(({ slot, response, extra }) => ({
            slot,
            extra,
            response: new AnswerFiles(call, getModuleId('quiz', quiz.id), attempt.uniqueid, slot.slot).take(response),
        })),
    };
}
