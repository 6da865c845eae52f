/*
 * Describes questions of the type qtype_ddmarker to the question delegate: the component to show
 * and the state of an answer. Both answer checks come down to the same shared helper, and the
 * service keeps nothing between calls.
 */
import { Injectable, type Type } from '@angular/core';
import type { QuestionTypeHandler } from '@core/features/question/services/question-delegate';
import type { AttemptQuestion, QuestionAnswersMap } from '@core/features/question/services/types';
import { makeSingleton } from '@core/singletons/singletons';
import { isAnyChosen } from '../../../common/responses';

/** Markers that are dragged to points of a picture. */
@Injectable({ providedIn: 'root' })
export class AddonQtypeDdMarkerHandlerService implements QuestionTypeHandler {
    name = 'AddonQtypeDdMarker';
    type = 'qtype_ddmarker';

    async isEnabled(): Promise<boolean> {
        return true;
    }

    /**
     * The component, and the engine it imports, are fetched when a question first asks for them.
     */
    async getComponent(): Promise<Type<unknown>> {
        return (await import('../../component/ddmarker')).AddonQtypeDdMarkerComponent;
    }

    /** Not every marker has to be used. */
    isCompleteResponse(_question: AttemptQuestion, answers: QuestionAnswersMap): number {
        return isAnyChosen(answers);
    }

    /**
     * The same check as for completeness, so an answer to this type is gradable exactly when it is
     * complete.
     */
    isGradableResponse(_question: AttemptQuestion, answers: QuestionAnswersMap): number {
        return isAnyChosen(answers);
    }
}

export const AddonQtypeDdMarkerHandler = makeSingleton(AddonQtypeDdMarkerHandlerService);
