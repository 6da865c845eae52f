import { QUESTION_STATES } from '@core/site-protocol/question';
import type { QuestionStateInfo } from './types';

/** The state of a question whose answer was kept on the device and that only the site can judge. No site sends it. */
export const CANNOT_DETERMINE_STATE = 'cannotdeterminestatus';

const STATES: Record<string, Omit<QuestionStateInfo, 'name'>> = {
    [QUESTION_STATES.TODO]: { status: 'notyetanswered', class: 'core-question-notyetanswered' },
    [QUESTION_STATES.INVALID]: { status: 'incompleteanswer', class: 'core-question-incompleteanswer' },
    [QUESTION_STATES.COMPLETE]: { status: 'answersaved', class: 'core-question-answersaved' },
    [QUESTION_STATES.NEEDS_GRADING]: { status: 'requiresgrading', class: 'core-question-requiresgrading' },
    [QUESTION_STATES.FINISHED]: { status: 'complete', class: 'core-question-answersaved' },
    [QUESTION_STATES.GAVE_UP]: { status: 'notanswered', class: 'core-question-notanswered' },
    [QUESTION_STATES.GRADED_WRONG]: { status: 'incorrect', class: 'core-question-incorrect' },
    [QUESTION_STATES.GRADED_PARTIAL]: { status: 'partiallycorrect', class: 'core-question-partiallycorrect' },
    [QUESTION_STATES.GRADED_RIGHT]: { status: 'correct', class: 'core-question-correct' },
    [QUESTION_STATES.MANUALLY_GAVE_UP]: { status: 'notanswered', class: 'core-question-notanswered' },
    [QUESTION_STATES.MANUALLY_GRADED_WRONG]: { status: 'incorrect', class: 'core-question-incorrect' },
    [QUESTION_STATES.MANUALLY_GRADED_PARTIAL]: {
        status: 'partiallycorrect',
        class: 'core-question-partiallycorrect',
    },
    [QUESTION_STATES.MANUALLY_GRADED_RIGHT]: { status: 'correct', class: 'core-question-correct' },
    [CANNOT_DETERMINE_STATE]: { status: 'cannotdeterminestatus', class: 'core-question-unknown' },
};

/** States that the app doesn't know count as one that nothing can be said about. */
export function getState(name: string): QuestionStateInfo {
    const state = Object.hasOwn(STATES, name) ? STATES[name] : STATES[CANNOT_DETERMINE_STATE];

    return { name, ...state };
}
