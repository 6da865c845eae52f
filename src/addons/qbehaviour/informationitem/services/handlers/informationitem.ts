/*
 * Handles questions whose only response is a "seen" field. For display, it looks for that field in
 * the question and, if there is one, supplies the component that renders it; for the state, it
 * looks for the same field among the stored answers.
 */
import { Injectable, type Type } from '@angular/core';
import type { QuestionBehaviourHandler } from '@core/features/question/services/behaviour-delegate';
import { CoreQuestion } from '@core/features/question/services/question';
import { CoreQuestionHelper } from '@core/features/question/services/question-helper';
import type { AttemptQuestion, QuestionStateInfo } from '@core/features/question/services/types';
import { makeSingleton } from '@core/singletons/singletons';
import { QUESTION_BEHAVIOURS, QUESTION_FIELDS, QUESTION_STATES } from '@core/site-protocol/question';

/** There is nothing to answer. The site wants to know that the learner has seen it. */
@Injectable({ providedIn: 'root' })
export class AddonQbehaviourInformationItemHandlerService implements QuestionBehaviourHandler {
    readonly name = 'AddonQbehaviourInformationItem';
    readonly type = QUESTION_BEHAVIOURS.INFORMATION_ITEM;

    async isEnabled(): Promise<boolean> {
        return true;
    }

    async determineNewState(
        component: string,
        attemptId: number,
        question: AttemptQuestion,
        _componentId: string | number,
        siteId?: string,
    ): Promise<QuestionStateInfo> {
        const answers = await CoreQuestion.getQuestionAnswers(component, attemptId, question.slot, false, siteId);
        const wasSeen = answers.some(({ name }) => CoreQuestion.removeQuestionPrefix(name) === QUESTION_FIELDS.SEEN);
        // A missing or empty state counts as still to do.
        const state = question.state || QUESTION_STATES.TODO;

        return CoreQuestion.getState(wasSeen && state === QUESTION_STATES.TODO ? QUESTION_STATES.COMPLETE : state);
    }

    async handleQuestion(question: AttemptQuestion): Promise<Type<unknown>[] | undefined> {
        // Without the field there is nothing to send back, so no component is added.
        if (!CoreQuestionHelper.extractQbehaviourSeenInput(question)) {
            return undefined;
        }

        // Imported on demand, so the component's code is loaded only once a question needs it.
        const { AddonQbehaviourInformationItemComponent } = await import('../../component/informationitem');

        return [AddonQbehaviourInformationItemComponent];
    }
}

export const AddonQbehaviourInformationItemHandler = makeSingleton(AddonQbehaviourInformationItemHandlerService);
