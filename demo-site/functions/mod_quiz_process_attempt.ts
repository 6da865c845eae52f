import { now } from '../kit/clock';
import { defineFunction } from '../kit/function';
import { processAnswer, redoQuestion } from '../kit/questions/usage';
import { preflightData } from '../kit/quizzes/access';
import { receiveAnswers } from '../kit/quizzes/answers';
import { finishAttempt, getOriginal } from '../kit/quizzes/attempts';
import { bool, int, list, text, warnings } from '../kit/types';

/** Takes the answers of a page, and ends the attempt if asked to. */
export default defineFunction({
    parameters: {
        attemptid: int(),
        data: list({ name: text(), value: text() }).default([]),
        finishattempt: bool().default(false),
        timeup: bool().default(false),
        preflightdata: preflightData(),
    },
    answer: { state: text(), warnings: warnings() },
    run({ finishattempt, timeup, ...parameters }, call) {
        const { attempt, answers, redone } = receiveAnswers(call, parameters);

        answers.forEach(processAnswer);
        redone.forEach(slot => redoQuestion(slot, getOriginal(call.site, attempt, slot)));
        attempt.timemodified = now();
        if (finishattempt || timeup) {
            finishAttempt(call.site, attempt);
        }

        return { state: attempt.state, warnings: [] };
    },
});
