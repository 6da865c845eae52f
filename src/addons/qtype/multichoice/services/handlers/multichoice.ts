/*
 * Judges multiple-choice responses of both kinds, one choice or several, by first turning them
 * into a list of what is chosen. A response is complete when that list isn't empty, and two
 * responses are the same when their lists are. Complete and gradable therefore mean the same here.
 */
import { Injectable, type Type } from '@angular/core';
import type { QuestionTypeHandler } from '@core/features/question/services/question-delegate';
import type { AttemptQuestion, QuestionAnswersMap } from '@core/features/question/services/types';
import { makeSingleton } from '@core/singletons/singletons';
import { isTrueOrOne } from '@core/utils/values';

/** One or several of some answers. */
@Injectable({ providedIn: 'root' })
export class AddonQtypeMultichoiceHandlerService implements QuestionTypeHandler {
    name = 'AddonQtypeMultichoice';
    type = 'qtype_multichoice';

    async isEnabled(): Promise<boolean> {
        return true;
    }

    async getComponent(): Promise<Type<unknown>> {
        return (await import('../../component/multichoice')).AddonQtypeMultichoiceComponent;
    }

    isCompleteResponse(_question: AttemptQuestion, answers: QuestionAnswersMap): number {
        return getChosen(answers).length ? 1 : 0;
    }

    isGradableResponse(question: AttemptQuestion, answers: QuestionAnswersMap): number {
        return this.isCompleteResponse(question, answers);
    }

    isSameResponse(_question: AttemptQuestion, previous: QuestionAnswersMap, answers: QuestionAnswersMap): boolean {
        // The lists are compared as joined text. choice0 '0' with choice1 '1' and choice0 false
        // with choice1 true both become "choice1", so the form in which a tick is stored makes no
        // difference.
        return String(getChosen(previous)) === String(getChosen(answers));
    }
}

export const AddonQtypeMultichoiceHandler = makeSingleton(AddonQtypeMultichoiceHandlerService);

/** The value of the only choice, or the names of the ticked boxes. */
function getChosen({ answer, ...boxes }: QuestionAnswersMap): string[] {
    // An answer field, even a blank one, decides that this is a single choice. Blank gives an
    // empty list, while '0' stays, being a text with a character in it. Sorting the box names
    // keeps the order of the fields from making equal responses differ.
    return answer !== undefined
        ? [String(answer)].filter(Boolean)
        : Object.keys(boxes)
              .filter(name => /^choice\d/.test(name) && isTrueOrOne(boxes[name]))
              .sort();
}
