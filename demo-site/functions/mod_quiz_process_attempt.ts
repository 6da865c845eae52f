import { quizzes } from '../content/activities/quiz';
import { now } from '../kit/clock';
import { defineFunction } from '../kit/function';
import { processAnswer, redoQuestion } from '../kit/questions/usage';
import { preflightData } from '../kit/quizzes/access';
import { receiveAnswers } from '../kit/quizzes/answers';
import { finishAttempt, getEndTime, getOriginal } from '../kit/quizzes/attempts';
import { bool, int, list, text, warnings } from '../kit/types';

/** Seconds. With more than that left, it doesn't count that a page takes the time for over. */
const LEAST_TIME = 60;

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
        const end = getEndTime(call.site.rows(quizzes).get(attempt.quiz), attempt);
        // The page may have been opened before a teacher gave more time.
        const isTimeUp = timeup && (!end || end - now() < LEAST_TIME);
        if (finishattempt || isTimeUp) {
            finishAttempt(call.site, attempt);
        }

        return { state: attempt.state, warnings: [] };
    },
});
