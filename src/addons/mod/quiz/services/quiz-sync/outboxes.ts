/*
 * Tells the outbox how to list, send and clean up two kinds of waiting quiz work: answers typed in
 * attempts on the site, and attempts made on the device. Both turn a row into the same shape and
 * pass it to `sendWaiting`, and both are listed through `getItem`. They differ in where the
 * answers are: the first kind has them as JSON in its row, the second reads them from the question
 * storage whenever a step needs them. Cleaning up ends the note about sending first and deletes
 * files last.
 */
import type { Outbox, OutboxItem } from '@core/classes/outbox/outbox';
import { CoreQuestion } from '@core/features/question/services/question';
import type { QuestionAnswersMap } from '@core/features/question/services/types';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreTextFormat } from '@core/site-protocol/text-format';
import { QUIZ_COMPONENT } from '../../component';
import {
    ATTEMPTS_TABLE_NAME,
    type OfflineQuizAttemptRow,
    TYPED_ANSWERS_FINISH,
    TYPED_ANSWERS_TABLE_NAME,
    type TypedAnswersRow,
} from '../database/offline';
import { AddonModQuiz } from '../quiz';
import { deleteAnswerFiles, deleteKeptByTypes, getRestFilesId, getRestFolder } from '../quiz/answer-files';
import { AddonModQuizOffline } from '../quiz-offline';
import type { QuizSyncOutcome } from '../types';
import { sendWaiting } from './send';

/** What was typed in attempts on the site, when the app or the connection ended. */
export const TYPED_ANSWERS: Outbox<TypedAnswersRow, QuizSyncOutcome> = {
    table: TYPED_ANSWERS_TABLE_NAME,
    isOrdered: true,
    // A rest of attempt 12 gets -12 and the other rows of that attempt get 12, so the two form
    // separate groups. `getEnds` takes the absolute value to get back to the attempt.
    getItem: row => ({
        ...getItem(row, async () => readAnswers(row)),
        // Answers that the site can no longer take are apart: they must not hold back what was typed later.
        whole: AddonModQuizOffline.isRest(row) ? -row.attemptid : row.attemptid,
        // The others share theirs with the attempt, which goes on.
        folder: AddonModQuizOffline.isRest(row) ? getRestFolder(row.attemptid) : undefined,
    }),
    // `finish` comes with the spread row. With a `restFilesId`, a second refusal by the site makes
    // `sendWaiting` reject with `CoreOutdatedWorkError` instead of storing the rest again.
    send: (row, siteId) =>
        sendWaiting(
            {
                ...row,
                attemptId: row.attemptid,
                answers: readAnswers(row),
                restFilesId: AddonModQuizOffline.isRest(row) ? getRestFilesId(row) : undefined,
            },
            siteId,
        ),
    removeFiles: async (row, siteId) => {
        if (AddonModQuizOffline.isRest(row)) {
            await AddonModQuizOffline.endSending(row.attemptid, siteId);
            await deleteAnswerFiles(getRestFilesId(row), readAnswers(row), siteId);

            return;
        }

        // The row itself must have left the table by now, as in `sendTypedAnswers`. Otherwise its
        // own names would count as waiting and none of its files would be deleted.
        const all = await AddonModQuizOffline.getTypedAnswers(row.quizid, siteId);
        const others = all.filter(other => !AddonModQuizOffline.isRest(other));
        const waiting = Object.assign({}, ...others.map(readAnswers)) as QuestionAnswersMap;
        // If this row has answers 1 and 2 and a later row has 2 again, only the files of 1 go:
        // those of 2 are still to be sent.
        const done = Object.entries(readAnswers(row)).filter(([name]) => !(name in waiting));

        await AddonModQuizOffline.endSending(row.attemptid, siteId);
        await deleteFiles(row, row.attemptid, Object.fromEntries(done), siteId);
    },
};

/** Attempts that are made on the device. */
export const DEVICE_ATTEMPTS: Outbox<OfflineQuizAttemptRow, QuizSyncOutcome> = {
    table: ATTEMPTS_TABLE_NAME,
    isOrdered: true,
    getItem: row => getItem(row, siteId => readKeptAnswers(row, siteId)),
    // `currentPage` makes `sendWaiting` read the open attempt again after sending, and
    // `sendAttempt` log the page as viewed.
    send: async (row, siteId) =>
        sendWaiting(
            {
                ...row,
                attemptId: row.id,
                answers: await readKeptAnswers(row, siteId),
                finish: row.finished ? TYPED_ANSWERS_FINISH.BY_USER : TYPED_ANSWERS_FINISH.NO,
                currentPage: row.currentpage,
            },
            siteId,
        ),
    removeFiles: async (row, siteId) => {
        // Read before `removeAnswers`, because `deleteFiles` finds the files by these answers.
        const answers = await readKeptAnswers(row, siteId);

        await AddonModQuizOffline.endSending(row.id, siteId);
        await AddonModQuizOffline.removeAnswers(row.id, siteId);
        await deleteFiles(row, row.id, answers, siteId);
    },
};

type QuizRow = Pick<TypedAnswersRow, 'quizid' | 'courseid' | 'userid'>;

function getItem(
    { quizid, courseid, userid }: QuizRow,
    getAnswers: (siteId: string) => Promise<QuestionAnswersMap>,
): OutboxItem {
    return {
        syncId: quizid,
        instanceId: quizid,
        courseId: courseid,
        userId: userid,
        // Name and text are functions, so the quiz and the answers are read only when somebody
        // asks for them.
        name: async siteId => (await AddonModQuiz.getQuizById(courseid, quizid, { siteId })).name,
        text: async siteId => getWords(await getAnswers(siteId)),
        event: { quizId: quizid, attemptFinished: false },
    };
}

/** What somebody has written, in the order of the questions. Choices are numbers that say nothing without their question. */
function getWords(answers: QuestionAnswersMap): string {
    // `q5:2_answer` with "Paris" passes. The same name with "42" has no letter, and
    // `q5:2_answerformat` doesn't end in `answer` or digits after it; it is only looked up below
    // to tell HTML from plain text, which is escaped.
    return Object.entries(answers)
        .filter(([name, value]) => /answer\d*$/.test(name) && /\p{L}/u.test(`${value}`))
        .sort(
            ([one], [other]) => CoreQuestion.getQuestionSlotFromName(one) - CoreQuestion.getQuestionSlotFromName(other),
        )
        .map(([name, value]) =>
            Number(answers[`${name}format`]) === CoreTextFormat.FORMAT_HTML
                ? `${value}`
                : `<p>${CoreTextUtils.escapeHTML(value)}</p>`,
        )
        .join('');
}

const readAnswers = ({ answers }: TypedAnswersRow): QuestionAnswersMap =>
    CoreTextUtils.parseJSON<QuestionAnswersMap>(answers, {});

/**
 * Gives the same map of names to values as `readAnswers`, so that sending and cleaning up can
 * treat both kinds alike.
 */
async function readKeptAnswers({ id }: OfflineQuizAttemptRow, siteId: string): Promise<QuestionAnswersMap> {
    return CoreQuestion.convertAnswersArrayToObject(await CoreQuestion.getAttemptAnswers(QUIZ_COMPONENT, id, siteId));
}

async function deleteFiles(
    { courseid, quizid }: QuizRow,
    attemptId: number,
    answers: QuestionAnswersMap,
    siteId: string,
): Promise<void> {
    // The files are stored under the course module, which the row doesn't have. If the quiz can't
    // be read, this rejects before anything is deleted.
    const { coursemodule: cmId } = await AddonModQuiz.getQuizById(courseid, quizid, { siteId });

    await deleteAnswerFiles(cmId, answers, siteId);
    await deleteKeptByTypes(attemptId, cmId, answers, siteId);
}
