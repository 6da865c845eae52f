/*
 * Tells the question engine how to show a gap text and how far it is answered. The component is
 * imported when it is needed, and the answers are judged by helpers shared with other question
 * types.
 */
import { Injectable, type Type } from '@angular/core';
import type { QuestionTypeHandler } from '@core/features/question/services/question-delegate';
import type { AttemptQuestion, QuestionAnswersMap } from '@core/features/question/services/types';
import { makeSingleton } from '@core/singletons/singletons';
import { areAllChosen, isAnyChosen } from '../../../common/responses';

/** A text with gaps, each with a list to choose from. */
@Injectable({ providedIn: 'root' })
export class AddonQtypeGapSelectHandlerService implements QuestionTypeHandler {
    name = 'AddonQtypeGapSelect';
    type = 'qtype_gapselect';

    async isEnabled(): Promise<boolean> {
        return true;
    }

    async getComponent(): Promise<Type<unknown>> {
        return (await import('../../component/gapselect')).AddonQtypeGapSelectComponent;
    }

    /**
     * Looks at the answers alone, so the question isn't used. Each gap needs a choice here, while
     * one is enough to be gradable.
     */
    isCompleteResponse(_question: AttemptQuestion, answers: QuestionAnswersMap): number {
        return areAllChosen(answers);
    }

    isGradableResponse(_question: AttemptQuestion, answers: QuestionAnswersMap): number {
        return isAnyChosen(answers);
    }
}

export const AddonQtypeGapSelectHandler = makeSingleton(AddonQtypeGapSelectHandlerService);
