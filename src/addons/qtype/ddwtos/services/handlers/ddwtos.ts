/*
 * Describes questions of the type qtype_ddwtos to the question delegate. It names the component
 * and passes the learner's answers to the shared helpers, which differ in strictness: one asks for
 * all, the other for any.
 */
import { Injectable, type Type } from '@angular/core';
import type { QuestionTypeHandler } from '@core/features/question/services/question-delegate';
import type { AttemptQuestion, QuestionAnswersMap } from '@core/features/question/services/types';
import { makeSingleton } from '@core/singletons/singletons';
import { areAllChosen, isAnyChosen } from '../../../common/responses';

/** Words that are dragged into the gaps of a text. */
@Injectable({ providedIn: 'root' })
export class AddonQtypeDdwtosHandlerService implements QuestionTypeHandler {
    name = 'AddonQtypeDdwtos';
    type = 'qtype_ddwtos';

    async isEnabled(): Promise<boolean> {
        return true;
    }

    /**
     * Imported on demand, so registering the handler doesn't load the component.
     */
    async getComponent(): Promise<Type<unknown>> {
        return (await import('../../component/ddwtos')).AddonQtypeDdwtosComponent;
    }

    isCompleteResponse(_question: AttemptQuestion, answers: QuestionAnswersMap): number {
        return areAllChosen(answers);
    }

    /**
     * One word in a gap is enough here, while a complete answer needs them all.
     */
    isGradableResponse(_question: AttemptQuestion, answers: QuestionAnswersMap): number {
        return isAnyChosen(answers);
    }
}

export const AddonQtypeDdwtosHandler = makeSingleton(AddonQtypeDdwtosHandlerService);
