import { OFFLINE_ATTACHMENTS } from '@core/features/question/constants';
import { CoreQuestion } from '@core/features/question/services/question';
import { CoreQuestionDelegate } from '@core/features/question/services/question-delegate';
import type { AttemptQuestion, QuestionAnswersMap } from '@core/features/question/services/types';
import { QUESTION_TYPES } from '@core/site-protocol/question';
import { QUIZ_COMPONENT } from '../../component';
import type { QuizRecord } from '../types';

/** What answers tell of the files that wait with them on the device. */
export function getFileSummaries(answers: QuestionAnswersMap): QuestionAnswersMap {
    return Object.fromEntries(
        Object.entries(answers).filter(([name]) => CoreQuestion.removeQuestionPrefix(name) === OFFLINE_ATTACHMENTS),
    );
}

/** Deletes the files of answers that no longer wait. */
export async function deleteAnswerFiles(
    { coursemodule }: QuizRecord,
    answers: QuestionAnswersMap,
    siteId?: string,
): Promise<void> {
    await Promise.all(
        Object.keys(getFileSummaries(answers)).map(name => {
            const question = { slot: CoreQuestion.getQuestionSlotFromName(name), type: QUESTION_TYPES.ESSAY };

            return CoreQuestionDelegate.deleteOfflineData(
                question as AttemptQuestion,
                QUIZ_COMPONENT,
                coursemodule,
                siteId,
            );
        }),
    );
}
