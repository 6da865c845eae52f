import type { QuestionBehaviourHandler } from '../services/behaviour-delegate';
import { CoreQuestionHelper } from '../services/question-helper';
import type { AttemptQuestion } from '../services/types';

/** A behaviour that adds buttons to a question. Only the site can tell what follows from them. */
export abstract class CoreQuestionButtonBehaviourHandler implements QuestionBehaviourHandler {
    abstract readonly name: string;
    abstract readonly type: string;

    async isEnabled(): Promise<boolean> {
        return true;
    }

    handleQuestion(question: AttemptQuestion): void {
        CoreQuestionHelper.extractQbehaviourButtons(question);
    }
}
