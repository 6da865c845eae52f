/*
 * Decides whether the answers to a calculated question are complete, can be graded or have
 * changed, and loads its component on demand. Completeness builds on gradability and adds a check
 * of the unit, which depends on the question's settings.
 */
import { Injectable, type Type } from '@angular/core';
import type { QuestionTypeHandler } from '@core/features/question/services/question-delegate';
import type { AttemptQuestion, QuestionAnswersMap } from '@core/features/question/services/types';
import { makeSingleton } from '@core/singletons/singletons';
import { sameAtKeyMissingIsBlank } from '@core/utils/compare';

/** A number that the learner works out, with or without a unit. */
@Injectable({ providedIn: 'root' })
export class AddonQtypeCalculatedHandlerService implements QuestionTypeHandler {
    name = 'AddonQtypeCalculated';
    type = 'qtype_calculated';

    /** How the unit is given. */
    static readonly UNITINPUT = '0';
    /**
     * For radio buttons and lists the unit is an answer of its own; with a text input it is part
     * of the number's text.
     */
    static readonly UNITRADIO = '1';
    static readonly UNITSELECT = '2';
    /**
     * Also assumed when the settings don't say how the unit is shown.
     */
    static readonly UNITNONE = '3';

    /** Whether the unit counts. */
    static readonly UNITOPTIONAL = '0';
    static readonly UNITGRADED = '1';

    async isEnabled(): Promise<boolean> {
        return true;
    }

    async getComponent(): Promise<Type<unknown>> {
        return (await import('../../component/calculated')).AddonQtypeCalculatedComponent;
    }

    /** There is a number, and its unit if that counts. */
    isCompleteResponse(question: AttemptQuestion, answers: QuestionAnswersMap): number {
        return this.isGradableResponse(question, answers) && !isUnitMissing(question, answers) ? 1 : 0;
    }

    /**
     * One digit anywhere is enough, so "-3,5" passes and "abc" or a missing answer doesn't.
     */
    isGradableResponse(_question: AttemptQuestion, answers: QuestionAnswersMap): number {
        return /\d/.test(String(answers['answer'] ?? '')) ? 1 : 0;
    }

    /**
     * Only the number and the unit are compared; a new sequence check alone is no change.
     */
    isSameResponse(_question: AttemptQuestion, previous: QuestionAnswersMap, answers: QuestionAnswersMap): boolean {
        return ['answer', 'unit'].every(name => sameAtKeyMissingIsBlank(previous, answers, name));
    }
}

export const AddonQtypeCalculatedHandler = makeSingleton(AddonQtypeCalculatedHandlerService);

/**
 * Expects an answer with a digit, which the caller checks first. In a text input, "1.2e5" is cut
 * to "1.", where no unit is left, but "1.2e5 m" keeps its "m".
 */
function isUnitMissing({ parsedSettings }: AttemptQuestion, { answer, unit = '' }: QuestionAnswersMap): boolean {
    const { UNITGRADED, UNITINPUT, UNITNONE } = AddonQtypeCalculatedHandlerService;
    const display = String(parsedSettings?.['unitdisplay'] ?? UNITNONE);

    if (display === UNITNONE || String(parsedSettings?.['unitgrading']) !== UNITGRADED) {
        return false;
    }

    // Letters of a number such as "1.2e5" aren't a unit.
    return display === UNITINPUT ? !/[^\d\s+.,-]/.test(String(answer).replace(/\de[+-]?\d/i, '')) : unit === '';
}
