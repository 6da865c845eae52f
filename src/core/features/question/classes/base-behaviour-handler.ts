import { Injectable } from '@angular/core';
import { makeSingleton } from '@core/singletons/singletons';
import type { QuestionBehaviourHandler } from '../services/behaviour-delegate';
import { CoreQuestion } from '../services/question';
import type { AttemptQuestion, QuestionStateInfo } from '../services/types';

/** A behaviour that adds nothing to a question and leaves its state alone. */
export class CoreQuestionBehaviourBaseHandler implements Required<QuestionBehaviourHandler> {
    name = 'CoreQuestionBehaviourBase';
    type = 'base';

    async isEnabled(): Promise<boolean> {
        return true;
    }

    determineNewState(
        _component: string,
        _attemptId: number,
        question: AttemptQuestion,
        _componentId: string | number,
        _siteId?: string,
    ): QuestionStateInfo | Promise<QuestionStateInfo> {
        return CoreQuestion.getState(question.state ?? '');
    }

    handleQuestion(_question: AttemptQuestion): ReturnType<NonNullable<QuestionBehaviourHandler['handleQuestion']>> {
        return undefined;
    }
}

/** Answers for behaviours that the app doesn't know, and what the handlers of others leave out. */
@Injectable({ providedIn: 'root' })
export class CoreQuestionBehaviourDefaultHandlerService extends CoreQuestionBehaviourBaseHandler {
    override name = 'CoreQuestionBehaviourDefault';
    override type = 'default';
}

export const CoreQuestionBehaviourDefaultHandler = makeSingleton(CoreQuestionBehaviourDefaultHandlerService);
