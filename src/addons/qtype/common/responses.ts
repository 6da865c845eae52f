import { CoreQuestion } from '@core/features/question/services/question';
import type { QuestionAnswersMap } from '@core/features/question/services/types';

// For the types that choose something for each of their fields. A field without a choice holds "0" or nothing.

/** 1 when there is a choice for each field, else 0. */
export function areAllChosen(answers: QuestionAnswersMap): number {
    const values = Object.values(CoreQuestion.getBasicAnswers(answers));

    return values.length && values.every(isChosen) ? 1 : 0;
}

/** 1 when there is a choice for at least one field, else 0. */
export function isAnyChosen(answers: QuestionAnswersMap): number {
    return Object.values(CoreQuestion.getBasicAnswers(answers)).some(isChosen) ? 1 : 0;
}

function isChosen(value: QuestionAnswersMap[string]): boolean {
    return value !== '' && String(value) !== '0';
}
