import { ReadingStrategy } from '@core/classes/site/types';
import { CoreFileUploader } from '@core/features/fileuploader/services/fileuploader';
import { OFFLINE_ATTACHMENTS } from '@core/features/question/constants';
import { CoreQuestion } from '@core/features/question/services/question';
import { CoreQuestionDelegate } from '@core/features/question/services/question-delegate';
import type { AttemptQuestion, QuestionAnswersMap } from '@core/features/question/services/types';
import { CoreFile } from '@core/services/file';
import { QUESTION_TYPES } from '@core/site-protocol/question';
import { ignoreErrors } from '@core/utils/promises';
import { QUIZ_COMPONENT } from '../../component';
import type { TypedAnswersRow } from '../database/offline';
import { getAttemptSummary } from './reads';

/** What answers tell of the files that wait with them on the device. */
export function getFileSummaries(answers: QuestionAnswersMap): QuestionAnswersMap {
    return Object.fromEntries(
        Object.entries(answers).filter(([name]) => CoreQuestion.removeQuestionPrefix(name) === OFFLINE_ATTACHMENTS),
    );
}

/** Where the files wait of answers that the site could not take, below `CoreFile.getUnsentFolder`: one folder an attempt. */
export const getRestFolder = (attemptId: number): string =>
    CoreQuestion.getQuestionFolderName(QUESTION_TYPES.ESSAY, QUIZ_COMPONENT, `rest/${attemptId}`);

/** Stands in for the quiz's id where the files of such answers are looked for. */
export const getRestFilesId = ({ attemptid, page }: Pick<TypedAnswersRow, 'attemptid' | 'page'>): string =>
    `rest/${attemptid}/${-page}`;

/** The next attempt puts its own files where those of this one are. */
export async function copyAnswerFiles(
    answers: QuestionAnswersMap,
    from: string | number,
    to: string,
    siteId?: string,
): Promise<void> {
    for (const name of Object.keys(getFileSummaries(answers))) {
        const slot = CoreQuestion.getQuestionSlotFromName(name);
        const [source, target] = [from, to].map(id =>
            CoreQuestion.getQuestionFolder(
                QUESTION_TYPES.ESSAY,
                QUIZ_COMPONENT,
                CoreQuestion.getQuestionComponentId({ slot }, id),
                siteId,
            ),
        );

        for (const file of await ignoreErrors(CoreFileUploader.getStoredFiles(source), [])) {
            await CoreFile.copyFile(`${source}/${file.name}`, `${target}/${file.name}`);
        }
    }
}

/** Deletes the files of answers that no longer wait. @param filesId The quiz's id in the course, or that of a rest. */
export async function deleteAnswerFiles(
    filesId: string | number,
    answers: QuestionAnswersMap,
    siteId?: string,
): Promise<void> {
    await Promise.all(
        Object.keys(getFileSummaries(answers)).map(name => {
            const question = { slot: CoreQuestion.getQuestionSlotFromName(name), type: QUESTION_TYPES.ESSAY };

            return CoreQuestionDelegate.deleteOfflineData(question as AttemptQuestion, QUIZ_COMPONENT, filesId, siteId);
        }),
    );
}

/** Lets the types of questions, some of which plug-ins bring, delete what they have kept beside answers that no longer wait. */
export async function deleteKeptByTypes(
    attemptId: number,
    cmId: number,
    answers: QuestionAnswersMap,
    siteId: string,
): Promise<void> {
    const slots = new Set(Object.keys(answers).map(name => CoreQuestion.getQuestionSlotFromName(name)));
    const stored = { cmId, readingStrategy: ReadingStrategy.ONLY_CACHE, siteId };
    const questions = await ignoreErrors(getAttemptSummary(attemptId, {}, stored), []);

    await Promise.all(
        questions
            // The files of essays may wait for other answers, too: `deleteAnswerFiles` knows which do.
            .filter(({ slot, type }) => slots.has(slot) && type !== QUESTION_TYPES.ESSAY)
            .map(question => CoreQuestionDelegate.deleteOfflineData(question, QUIZ_COMPONENT, cmId, siteId)),
    );
}
