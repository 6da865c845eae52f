import type { BehaviourName, QuestionState, QuestionType, Response } from './question';
import { QUESTION_TYPES, type Question } from './types';

/** A question at its place in an attempt. */
export interface Slot {
    slot: number;
    page: number;
    /** As this attempt has it. */
    question: Question;
    behaviour: BehaviourName;
    /** Everything that happened to it. How many steps there are is the question's sequence check. */
    steps: Step[];
    /** The answer as it was saved in passing, without a step of its own. */
    draft?: Response;
}

export interface Step {
    time: number;
    /** The whole answer. */
    response: Response;
    state: QuestionState;
    /** The part of the mark. Null: none yet. */
    fraction: number | null;
    /** How often answers were checked. */
    tries?: number;
    /** This answer was checked, and the learner may go on with it. */
    isChecked?: boolean;
    /** The answer was checked and can't be changed before the learner asks to try again. */
    isWaiting?: boolean;
    /** HTML of the teacher who graded it. */
    comment?: string;
}

/** What a behaviour makes of an answer. */
export type Outcome = Omit<Step, 'time'>;

export const getType = ({ question }: Pick<Slot, 'question'>): QuestionType<Question> =>
    QUESTION_TYPES[question.type] as unknown as QuestionType<Question>;

export const getLastStep = ({ steps }: Slot): Step => steps[steps.length - 1];

export const getMaxMark = ({ question }: Pick<Slot, 'question'>): number =>
    question.type === 'description' ? 0 : (question.mark ?? 1);

/** The mark, or null while there is none. */
export function getMark(slot: Slot): number | null {
    const { fraction } = getLastStep(slot);

    return fraction === null ? null : fraction * getMaxMark(slot);
}

const FINISHED: QuestionState[] = [
    ...(['finished', 'gaveup', 'needsgrading', 'gradedwrong', 'gradedpartial', 'gradedright'] as const),
    ...(['mangrwrong', 'mangrpartial', 'mangrright'] as const),
];

/** Nothing about it can be changed by the learner any more. */
export const isFinished = (slot: Slot): boolean => FINISHED.includes(getLastStep(slot).state);

export function isSameResponse(first: Response, second: Response): boolean {
    return [...new Set([...Object.keys(first), ...Object.keys(second)])].every(
        name => (first[name] ?? '') === (second[name] ?? ''),
    );
}

/** The state of an answer that nobody has graded yet. */
export function getOpenState(slot: Slot, response: Response): QuestionState {
    if (getType(slot).isComplete(slot.question, response)) {
        return 'complete';
    }

    return Object.values(response).some(Boolean) ? 'invalid' : 'todo';
}

/** Some questions wait for the one in front of them. */
export const waitsForPrevious = (slots: Slot[], { slot, question }: Slot): boolean =>
    !!question.needsPrevious && slot > 1 && !isFinished(slots[slot - 2]);

/** How right the last answer is, whatever it has cost to find it. Nothing while nobody knows. */
export function getRightness(slot: Slot): number | undefined {
    const { response, state, fraction } = getLastStep(slot);

    if (state === 'gaveup' || state === 'needsgrading') {
        return undefined;
    }

    return (state.startsWith('man') ? fraction : getType(slot).grade(slot.question, response)) ?? undefined;
}

export function getGradedState(fraction: number): QuestionState {
    return fraction >= 0.999 ? 'gradedright' : fraction > 0.0001 ? 'gradedpartial' : 'gradedwrong';
}

/** What the answer is worth, once and for all. */
export function gradeResponse(slot: Slot, response: Response, adjust = (fraction: number) => fraction): Outcome {
    const { question } = slot;
    const { grade, isComplete, isGradable = isComplete } = getType(slot);

    if (!isGradable(question, response)) {
        return { response, state: 'gaveup', fraction: null };
    }

    const fraction = grade(question, response);

    return fraction === null
        ? { response, state: 'needsgrading', fraction: null }
        : { response, state: getGradedState(fraction), fraction: adjust(fraction) };
}
