/*
 * Takes the answers that receiveAnswers finds in the sent data and keeps them as drafts. Unlike
 * mod_quiz_process_attempt, it neither processes them nor can end the attempt; it just marks the
 * attempt as modified now.
 */
import { now } from '../kit/clock';
import { defineFunction } from '../kit/function';
import { keepDraft } from '../kit/questions/usage';
import { preflightData } from '../kit/quizzes/access';
import { receiveAnswers } from '../kit/quizzes/answers';
import { bool, int, list, text, warnings } from '../kit/types';

/** Keeps answers in passing, while they are being written. */
export default defineFunction({
    parameters: { attemptid: int(), data: list({ name: text(), value: text() }), preflightdata: preflightData() },
    answer: { status: bool(), warnings: warnings() },
    run(parameters, call) {
        const { attempt, answers } = receiveAnswers(call, parameters);

        answers.forEach(keepDraft);
        attempt.timemodified = now();

        return { status: true, warnings: [] };
    },
});
