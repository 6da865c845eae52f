/*
 * Gives a learner several tries with hints between them. A slot alternates between answering and
 * waiting: a wrong try sets `isWaiting`, and only the try again button clears it. The number of
 * tries passes from step to step and sets the penalty.
 */
import type { Behaviour } from '../behaviours';
import { getLastStep, getOpenState, getType, gradeResponse, isFinished } from '../slot';
import { saveResponse } from './deferred';
import { checkField, renderButton, renderCheck } from './immediate';

/** After a wrong try comes a hint, and the learner may try again, as often as there are hints. */
export const interactive: Behaviour = {
    fields: { ...checkField, '-tryagain': /.*/ },
    render: (slot, prefix) => (getLastStep(slot).isWaiting ? '' : renderCheck(slot, prefix)),
    process(slot, response, extra) {
        const last = getLastStep(slot);
        const { question } = slot;
        const { tries = 0 } = last;

        if (isFinished(slot)) {
            return undefined;
        }
        // Must come before the look at `-submit`: while a hint is shown, answers and checks are
        // ignored.
        if (last.isWaiting) {
            return '-tryagain' in extra ? { ...last, isWaiting: false } : undefined;
        }
        if (!('-submit' in extra)) {
            return saveResponse(slot, response);
        }
        if (getOpenState(slot, response) !== 'complete') {
            // Keeps `tries`, so an incomplete answer costs nothing.
            return { ...last, response, state: 'invalid' };
        }

        // `tries` excludes the current one. Two hints thus allow three tries: at the third it is
        // 2, and the answer is graded even if wrong.
        const isLast = tries >= (question.hints?.length ?? 0);
        const fraction = getType(slot).grade(question, response) ?? 0;

        return isLast || fraction >= 0.999
            ? { ...gradeResponse(slot, response, part => getReduced(part, tries, question.penalty)), tries: tries + 1 }
            : { response, state: 'todo', fraction: null, tries: tries + 1, isWaiting: true };
    },
    finish(slot) {
        const { response, tries = 0, isWaiting } = getLastStep(slot);
        // While waiting, the last answer is already counted in `tries` but must not be penalized
        // for itself: one wrong try gives 0 penalties.
        const penalties = isWaiting ? tries - 1 : tries;

        return gradeResponse(slot, response, part => getReduced(part, penalties, slot.question.penalty));
    },
};

/** The button stands with the hint, in the feedback. */
export const renderTryAgain = (prefix: string): string => renderButton(`${prefix}-tryagain`, 'Try again');

/**
 * A right answer after two wrong ones keeps 1 - 2/3 = 0.333; the result never drops below 0.
 */
const getReduced = (fraction: number, tries: number, penalty = 1 / 3): number =>
    Math.max(0, fraction - Math.max(0, tries) * penalty);
