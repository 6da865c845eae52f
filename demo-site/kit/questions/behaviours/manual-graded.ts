/*
 * Saves answers during the attempt and leaves the fraction null at its end, so that a gradable
 * answer waits as `needsgrading`.
 */
import type { Behaviour } from '../behaviours';
import { getLastStep, getType } from '../slot';
import { saveResponse } from './deferred';

/** A teacher reads the answer after the attempt. */
export const manualGraded: Behaviour = {
    fields: {},
    process: saveResponse,
    finish(slot) {
        const { response } = getLastStep(slot);
        // Types without their own `isGradable` are judged by `isComplete`.
        const { isComplete, isGradable = isComplete } = getType(slot);

        return {
            response,
            fraction: null,
            state: isGradable(slot.question, response) ? 'needsgrading' : 'gaveup',
        };
    },
};
