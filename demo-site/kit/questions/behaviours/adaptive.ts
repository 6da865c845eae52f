import type { Behaviour } from '../behaviours';
import type { Response } from '../question';
import {
    getGradedState,
    getLastStep,
    getOpenState,
    getType,
    isFinished,
    isSameResponse,
    type Outcome,
    type Slot,
} from '../slot';
import { saveResponse } from './deferred';
import { checkField, renderCheck } from './immediate';

/** The answer can be checked again and again. Each wrong try costs a part of the mark, and the best try counts. */
const defineAdaptive = (hasPenalty: boolean): Behaviour => ({
    fields: checkField,
    render: renderCheck,
    process(slot, response, { '-submit': button }) {
        return button !== undefined && !isFinished(slot)
            ? check(slot, response, hasPenalty)
            : saveResponse(slot, response);
    },
    finish(slot) {
        const last = getLastStep(slot);
        const outcome = check(slot, last.response, hasPenalty) ?? last;

        return outcome.fraction === null
            ? { ...outcome, state: 'gaveup' }
            : { ...outcome, state: getGradedState(outcome.fraction) };
    },
});

export const adaptive = defineAdaptive(true);
export const adaptiveNoPenalty = defineAdaptive(false);

function check(slot: Slot, response: Response, hasPenalty: boolean): Outcome | undefined {
    const { question, steps } = slot;
    const { fraction: best, tries = 0 } = getLastStep(slot);

    if (getOpenState(slot, response) !== 'complete') {
        return { response, state: 'invalid', fraction: best, tries };
    }

    // Steps that only save an answer keep the number of tries.
    const lastTry = tries ? steps.find(step => step.tries === tries) : undefined;
    if (lastTry && isSameResponse(lastTry.response, response)) {
        return undefined;
    }

    const penalty = hasPenalty ? tries * (question.penalty ?? 1 / 3) : 0;
    const fraction = Math.max(best ?? 0, (getType(slot).grade(question, response) ?? 0) - penalty);

    return { response, fraction, tries: tries + 1, state: fraction >= 0.999 ? 'complete' : 'todo' };
}
