import { Injectable, type Type } from '@angular/core';
import type { QuestionBehaviourHandler } from '@core/features/question/services/behaviour-delegate';
import { CoreQuestionHelper } from '@core/features/question/services/question-helper';
import type { AttemptQuestion } from '@core/features/question/services/types';
import { makeSingleton } from '@core/singletons/singletons';
import { QUESTION_BEHAVIOURS } from '@core/site-protocol/question';

/** There is nothing to answer. The site wants to know that the learner has seen it. */
@Injectable({ providedIn: 'root' })
export class AddonQbehaviourInformationItemHandlerService implements QuestionBehaviourHandler {
    readonly name = 'AddonQbehaviourInformationItem';
    readonly type = QUESTION_BEHAVIOURS.INFORMATION_ITEM;

    async isEnabled(): Promise<boolean> {
        return true;
    }

    async handleQuestion(question: AttemptQuestion): Promise<Type<unknown>[] | undefined> {
        if (!CoreQuestionHelper.extractQbehaviourSeenInput(question)) {
            return undefined;
        }

        const { AddonQbehaviourInformationItemComponent } = await import('../../component/informationitem');

        return [AddonQbehaviourInformationItemComponent];
    }
}

export const AddonQbehaviourInformationItemHandler = makeSingleton(AddonQbehaviourInformationItemHandlerService);
