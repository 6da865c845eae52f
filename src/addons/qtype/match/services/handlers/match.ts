/*
 * Serves matching questions to the question delegate: it supplies the component that shows them
 * and judges how far a response has got. The judging works on the answers alone, since the
 * question isn't looked at. Both judges return 1 or 0 and leave the counting to shared helpers.
 * The handler for random short-answer matching extends this class, so a change here reaches that
 * type too.
 */
import { Injectable, type Type } from '@angular/core';
import type { QuestionTypeHandler } from '@core/features/question/services/question-delegate';
import type { AttemptQuestion, QuestionAnswersMap } from '@core/features/question/services/types';
import { makeSingleton } from '@core/singletons/singletons';
import { areAllChosen, isAnyChosen } from '../../../common/responses';

/** Matching: an answer from a list for each of several texts. */
@Injectable({ providedIn: 'root' })
export class AddonQtypeMatchHandlerService implements QuestionTypeHandler {
    name = 'AddonQtypeMatch';
    type = 'qtype_match';

    async isEnabled(): Promise<boolean> {
        return true;
    }

    async getComponent(): Promise<Type<unknown>> {
        // Imported on demand, so the handler can be registered at app start without pulling in the
        // component.
        return (await import('../../component/match')).AddonQtypeMatchComponent;
    }

    isCompleteResponse(_question: AttemptQuestion, answers: QuestionAnswersMap): number {
        // With sub0 '1' and sub1 '0' this gives 0, as '0' is the list's entry for no choice.
        return areAllChosen(answers);
    }

    isGradableResponse(_question: AttemptQuestion, answers: QuestionAnswersMap): number {
        // One chosen text is enough: the same sub0 '1' and sub1 '0' give 1 here.
        return isAnyChosen(answers);
    }
}

export const AddonQtypeMatchHandler = makeSingleton(AddonQtypeMatchHandlerService);
