/*
 * Judges a response to a question that has smaller questions embedded in its text. Field names are
 * reduced to the part before the underscore, so that all fields of one embedded question count as
 * one. A response is complete when as many parts are answered as exist, and gradable as soon as
 * one is.
 */
import { Injectable, type Type } from '@angular/core';
import type { QuestionTypeHandler } from '@core/features/question/services/question-delegate';
import type { AttemptQuestion, QuestionAnswersMap } from '@core/features/question/services/types';
import { CoreQuestion } from '@core/features/question/services/question';
import { CoreQuestionHelper } from '@core/features/question/services/question-helper';
import { makeSingleton } from '@core/singletons/singletons';
import { isTrueOrOne } from '@core/utils/values';

/** A text with questions of several kinds in it. */
@Injectable({ providedIn: 'root' })
export class AddonQtypeMultiAnswerHandlerService implements QuestionTypeHandler {
    name = 'AddonQtypeMultiAnswer';
    type = 'qtype_multianswer';

    async isEnabled(): Promise<boolean> {
        return true;
    }

    async getComponent(): Promise<Type<unknown>> {
        return (await import('../../component/multianswer')).AddonQtypeMultiAnswerComponent;
    }

    isCompleteResponse(question: AttemptQuestion, answers: QuestionAnswersMap): number {
        // Nothing is read of radio buttons without a choice, but their names stand in the question.
        const names = Object.keys({ ...CoreQuestionHelper.getAllInputNamesFromHtml(question.html), ...answers });
        // Fields such as ':sequencecheck' have to go, or each would count as a part that
        // getAnsweredParts never finds answered. Several tick boxes of one part collapse into one
        // entry of the set.
        const parts = new Set(names.filter(name => !CoreQuestion.isExtraAnswer(name)).map(getPart));

        // Comparing sizes is enough, because the names include those of the answers, so the
        // answered parts are among the parts. With a text field sub1_answer and radio buttons
        // sub2_answer in the HTML, and sub1_answer '0' as the only answer, it is 2 against 1 and
        // gives 0. Without any parts the result is 0 as well.
        return parts.size && parts.size === getAnsweredParts(answers).size ? 1 : 0;
    }

    isGradableResponse(_question: AttemptQuestion, answers: QuestionAnswersMap): number {
        return getAnsweredParts(answers).size ? 1 : 0;
    }
}

export const AddonQtypeMultiAnswerHandler = makeSingleton(AddonQtypeMultiAnswerHandlerService);

/** The question within the question that a field belongs to: "sub2" for "sub2_answer" and "sub2_choice0". */
function getPart(name: string): string {
    return name.split('_')[0];
}

function getAnsweredParts(answers: QuestionAnswersMap): Set<string> {
    const answered = Object.entries(CoreQuestion.getBasicAnswers(answers)).filter(
        ([name, value]) => value !== '' && value !== false && !(/_choice\d/.test(name) && !isTrueOrOne(value)),
    );

    return new Set(answered.map(([name]) => getPart(name)));
}
