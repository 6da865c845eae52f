/*
 * Lets the learner check an answer repeatedly and keeps the best mark reached. Both the button and
 * the end of the attempt go through check, which reads the earlier tries from the slot's steps;
 * other changes are only saved.
 */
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
        // An answer saved but not yet checked counts as one more try here, with its penalty. If it
        // was the last one checked, check returns undefined and the last step stands.
        const outcome = check(slot, last.response, hasPenalty) ?? last;

        // A null fraction means that no try ever counted. Otherwise the state follows the final
        // answer without penalties, while the fraction remains the best one.
        return outcome.fraction === null
            ? { ...outcome, state: 'gaveup' }
            : { ...outcome, state: getGradedState(getType(slot).grade(slot.question, outcome.response) ?? 0) };
    },
});

export const adaptive = defineAdaptive(true);
export const adaptiveNoPenalty = defineAdaptive(false);

function check(slot: Slot, response: Response, hasPenalty: boolean): Outcome | undefined {
    const { question, steps } = slot;
    const { fraction: best, tries = 0 } = getLastStep(slot);

    // An incomplete answer costs no try and keeps the best fraction.
    if (getOpenState(slot, response) !== 'complete') {
        return { response, state: 'invalid', fraction: best, tries };
    }

    // Saved steps carry `isChecked` false and are skipped. Only the latest checked answer is
    // compared, so going back to an older one is a new try.
    const lastTry = steps.findLast(({ isChecked }) => isChecked);
    if (lastTry && isSameResponse(lastTry.response, response)) {
        return undefined;
    }

    const penalty = hasPenalty ? tries * (question.penalty ?? 1 / 3) : 0;
    const rightness = getType(slot).grade(question, response) ?? 0;

    // With a penalty of 1/3, a half right first try gives 0.5, a right second one 1 - 1/3 = 0.667.
    // A later, lower result leaves 0.667 in place.
    return {
        response,
        fraction: Math.max(best ?? 0, rightness - penalty),
        tries: tries + 1,
        isChecked: true,
        state: rightness >= 0.999 ? 'complete' : 'todo',
    };
}
