/*
 * Describes the type qtype_description to the question delegate. As there is nothing to answer, it
 * has no checks for complete or gradable answers, but sets the behaviour and the sequence check
 * itself.
 */
import { Injectable, type Type } from '@angular/core';
import type { QuestionTypeHandler } from '@core/features/question/services/question-delegate';
import { QUESTION_BEHAVIOURS } from '@core/site-protocol/question';
import { makeSingleton } from '@core/singletons/singletons';

/** A text between the questions, which takes no answer. */
@Injectable({ providedIn: 'root' })
export class AddonQtypeDescriptionHandlerService implements QuestionTypeHandler {
    name = 'AddonQtypeDescription';
    type = 'qtype_description';

    async isEnabled(): Promise<boolean> {
        return true;
    }

    /**
     * Loads the component when it is first asked for.
     */
    async getComponent(): Promise<Type<unknown>> {
        return (await import('../../component/description')).AddonQtypeDescriptionComponent;
    }

    /**
     * Fixed for the type: the result doesn't depend on the question.
     */
    getBehaviour(): string {
        return QUESTION_BEHAVIOURS.INFORMATION_ITEM;
    }

    /** There is no answer that could be too old. */
    validateSequenceCheck(): boolean {
        return true;
    }
}

export const AddonQtypeDescriptionHandler = makeSingleton(AddonQtypeDescriptionHandlerService);
