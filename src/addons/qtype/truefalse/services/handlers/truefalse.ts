/*
 * Handles questions with two possible answers, sent as a single 'answer' field. They are drawn by
 * the multiple-choice component, but judged here by whether that field has a value. Any value
 * makes the response both complete and gradable.
 */
import { Injectable, type Type } from '@angular/core';
import type { QuestionTypeHandler } from '@core/features/question/services/question-delegate';
import type { AttemptQuestion, QuestionAnswersMap } from '@core/features/question/services/types';
import { makeSingleton } from '@core/singletons/singletons';
import { sameAtKeyMissingIsBlank } from '@core/utils/compare';

/** A choice between two answers. */
@Injectable({ providedIn: 'root' })
export class AddonQtypeTrueFalseHandlerService implements QuestionTypeHandler {
    name = 'AddonQtypeTrueFalse';
    type = 'qtype_truefalse';

    async isEnabled(): Promise<boolean> {
        return true;
    }

    async getComponent(): Promise<Type<unknown>> {
        return (await import('../../../multichoice/component/multichoice')).AddonQtypeMultichoiceComponent;
    }

    isCompleteResponse(_question: AttemptQuestion, answers: QuestionAnswersMap): number {
        // Testing for blank rather than for truthiness matters, as 0 is one of the two answers:
        // '0' gives 1, while a missing, null or empty value gives 0.
        return (answers['answer'] ?? '') === '' ? 0 : 1;
    }

    isGradableResponse(question: AttemptQuestion, answers: QuestionAnswersMap): number {
        return this.isCompleteResponse(question, answers);
    }

    isSameResponse(_question: AttemptQuestion, previous: QuestionAnswersMap, answers: QuestionAnswersMap): boolean {
        // A response without the field is the same as one with a blank field, so no choice is no
        // change.
        return sameAtKeyMissingIsBlank(previous, answers, 'answer');
    }
}

export const AddonQtypeTrueFalseHandler = makeSingleton(AddonQtypeTrueFalseHandlerService);
