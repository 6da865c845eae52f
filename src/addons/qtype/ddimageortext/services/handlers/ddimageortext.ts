/*
 * Describes questions of the type qtype_ddimageortext to the question delegate: which component
 * shows them, and whether an answer is complete or can be graded. The answers come in as arguments
 * and go straight to the shared response helpers, so the service keeps no state of an attempt.
 */
import { Injectable, type Type } from '@angular/core';
import type { QuestionTypeHandler } from '@core/features/question/services/question-delegate';
import type { AttemptQuestion, QuestionAnswersMap } from '@core/features/question/services/types';
import { makeSingleton } from '@core/singletons/singletons';
import { areAllChosen, isAnyChosen } from '../../../common/responses';

/** Words and pictures that are dragged onto a picture. */
@Injectable({ providedIn: 'root' })
export class AddonQtypeDdImageOrTextHandlerService implements QuestionTypeHandler {
    name = 'AddonQtypeDdImageOrText';
    type = 'qtype_ddimageortext';

    async isEnabled(): Promise<boolean> {
        return true;
    }

    /**
     * Imported on demand, so the component isn't loaded along with the handler.
     */
    async getComponent(): Promise<Type<unknown>> {
        return (await import('../../component/ddimageortext')).AddonQtypeDdImageOrTextComponent;
    }

    isCompleteResponse(_question: AttemptQuestion, answers: QuestionAnswersMap): number {
        return areAllChosen(answers);
    }

    /**
     * Uses the weaker check, so an answer can be gradable while places are still empty.
     */
    isGradableResponse(_question: AttemptQuestion, answers: QuestionAnswersMap): number {
        return isAnyChosen(answers);
    }
}

export const AddonQtypeDdImageOrTextHandler = makeSingleton(AddonQtypeDdImageOrTextHandlerService);
