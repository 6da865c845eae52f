/*
 * Holds answers back until the end of the attempt and grades the last one then, plainly or
 * weighted by certainty. Other behaviours share saveResponse for answers sent without a check.
 */
import type { Behaviour } from '../behaviours';
import type { Response } from '../question';
import { getLastStep, getOpenState, gradeResponse, isFinished, isSameResponse, type Slot } from '../slot';

/** An answer that was given and not judged. */
export function saveResponse(slot: Slot, response: Response): ReturnType<Behaviour['process']> {
    const last = getLastStep(slot);

    // Undefined means no new step. Spreading `last` carries the fraction and the tries along,
    // which repeated checks build on; `isChecked` must be reset, or a merely saved answer would
    // pass for a checked one.
    return isFinished(slot) || isSameResponse(last.response, response)
        ? undefined
        : { ...last, response, state: getOpenState(slot, response), isChecked: false };
}

export const deferredFeedback: Behaviour = {
    fields: {},
    process: saveResponse,
    finish: slot => gradeResponse(slot, getLastStep(slot).response),
};

/** How sure one is, and what a right and a wrong answer are worth then. */
const CERTAINTY = [
    { value: '1', text: 'Not very (less than 67%)', right: 1, wrong: 0 },
    { value: '2', text: 'Fairly (more than 67%)', right: 2, wrong: -2 },
    { value: '3', text: 'Very (more than 80%)', right: 3, wrong: -6 },
];

export const certaintyFields = { '-certainty': /[1-3]/ };

export function renderCertainty(slot: Slot, prefix: string, { '-certainty': chosen }: Response): string {
    const disabled = isFinished(slot) ? ' disabled="disabled"' : '';
    const choices = CERTAINTY.map(({ value, text }) => {
        const id = `${prefix}-certainty${value}`;
        const checked = chosen === value ? ' checked="checked"' : '';

        return `<label for="${id}"><input type="radio" name="${prefix}-certainty" id="${id}" value="${value}"${checked}${disabled}>C=${value} ${text}</label>`;
    });

    return `<div class="certaintychoices">How certain are you? ${choices.join(' ')}</div>`;
}

/**
 * Certainty 3 turns a fraction of 0.5 into 1.5 and a fraction of 0 into -6. Without a choice the
 * first level applies, so a wrong answer costs nothing.
 */
export function gradeWithCertainty(slot: Slot, response: Response): ReturnType<typeof gradeResponse> {
    const { right, wrong } = CERTAINTY.find(({ value }) => value === response['-certainty']) ?? CERTAINTY[0];

    return gradeResponse(slot, response, fraction => (fraction > 0 ? right * fraction : wrong));
}

export const deferredCbm: Behaviour = {
    fields: certaintyFields,
    render: renderCertainty,
    // The certainty is stored within the response, because finish has only the last step to read
    // it from.
    process: (slot, response, extra) => saveResponse(slot, { ...response, ...extra }),
    finish: slot => gradeWithCertainty(slot, getLastStep(slot).response),
};
