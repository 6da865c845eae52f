/*
 * Handles questions answered with a short text, looking at the 'answer' field and nothing else.
 * Complete and gradable are one test, and a change of response is a change of that field.
 */
import { Injectable, type Type } from '@angular/core';
import type { QuestionTypeHandler } from '@core/features/question/services/question-delegate';
import type { AttemptQuestion, QuestionAnswersMap } from '@core/features/question/services/types';
import { makeSingleton } from '@core/singletons/singletons';
import { sameAtKeyMissingIsBlank } from '@core/utils/compare';

/** A few words. */
@Injectable({ providedIn: 'root' })
export class AddonQtypeShortAnswerHandlerService implements QuestionTypeHandler {
    name = 'AddonQtypeShortAnswer';
    type = 'qtype_shortanswer';

    async isEnabled(): Promise<boolean> {
        return true;
    }

    async getComponent(): Promise<Type<unknown>> {
        return (await import('../../component/shortanswer')).AddonQtypeShortAnswerComponent;
    }

    isCompleteResponse(_question: AttemptQuestion, answers: QuestionAnswersMap): number {
        // An empty or missing text counts as no answer, but '0' and a single space are non-empty
        // strings and give 1.
        return answers['answer'] ? 1 : 0;
    }

    isGradableResponse(question: AttemptQuestion, answers: QuestionAnswersMap): number {
        return this.isCompleteResponse(question, answers);
    }

    isSameResponse(_question: AttemptQuestion, previous: QuestionAnswersMap, answers: QuestionAnswersMap): boolean {
        // A missing field equals a blank one, so opening a question without typing is no change.
        // 'Heron' and 'heron' do differ.
        return sameAtKeyMissingIsBlank(previous, answers, 'answer');
    }
}

export const AddonQtypeShortAnswerHandler = makeSingleton(AddonQtypeShortAnswerHandlerService);
