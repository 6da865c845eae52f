/*
 * Grades an answer as soon as its button is pressed, with or without certainty. Answers sent
 * without the button are saved, and finish grades whatever response came last.
 */
import type { Behaviour } from '../behaviours';
import type { Response } from '../question';
import { getLastStep, getOpenState, gradeResponse, isFinished, type Outcome, type Slot } from '../slot';
import { certaintyFields, gradeWithCertainty, renderCertainty, saveResponse } from './deferred';

/**
 * Any value will do, since process only asks whether the button was sent.
 */
export const checkField = { '-submit': /.*/ };

export const renderCheck = (slot: Slot, prefix: string): string =>
    isFinished(slot) ? '' : renderButton(`${prefix}-submit`, 'Check');

/**
 * The name has to end in the key that process looks up, such as `-submit`.
 */
export function renderButton(name: string, label: string): string {
    return `<input type="submit" id="${name}" name="${name}" value="${label}" class="submit btn btn-secondary">`;
}

/** The button judges the answer, once and for all. */
function check(slot: Slot, response: Response, grade: (slot: Slot, response: Response) => Outcome): Outcome {
    // An incomplete answer isn't graded: it gets the state `invalid` and no fraction.
    return getOpenState(slot, response) === 'complete'
        ? grade(slot, response)
        : { response, state: 'invalid', fraction: null };
}

export const immediateFeedback: Behaviour = {
    fields: checkField,
    render: renderCheck,
    process(slot, response, { '-submit': button }) {
        return button !== undefined && !isFinished(slot)
            ? check(slot, response, gradeResponse)
            : saveResponse(slot, response);
    },
    finish: slot => gradeResponse(slot, getLastStep(slot).response),
};

export const immediateCbm: Behaviour = {
    fields: { ...checkField, ...certaintyFields },
    render: (slot, prefix, response) => renderCertainty(slot, prefix, response) + renderCheck(slot, prefix),
    // Taking `-submit` out leaves the certainty alone in the rest, so the button never becomes
    // part of the stored response.
    process(slot, response, { '-submit': button, ...certainty }) {
        const answer = { ...response, ...certainty };

        return button !== undefined && !isFinished(slot)
            ? check(slot, answer, gradeWithCertainty)
            : saveResponse(slot, answer);
    },
    finish: slot => gradeWithCertainty(slot, getLastStep(slot).response),
};
