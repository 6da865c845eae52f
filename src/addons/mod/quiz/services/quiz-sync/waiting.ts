import { CoreQuestion } from '@core/features/question/services/question';
import type { QuestionAnswersMap } from '@core/features/question/services/types';
import { CoreTextUtils } from '@core/services/utils/text';
import { QUIZ_COMPONENT } from '../../component';
import {
    ATTEMPTS_TABLE_NAME,
    TYPED_ANSWERS_FINISH,
    TYPED_ANSWERS_TABLE_NAME,
    type TypedAnswersRow,
} from '../database/offline';
import { AddonModQuizOffline } from '../quiz-offline';

/** What waits of one attempt. */
export interface WaitingAttempt {
    attemptId: number;
    answers: QuestionAnswersMap;

    /** One of `TYPED_ANSWERS_FINISH`. */
    finish: number;

    /** Where the user was, for attempts that are made on the device. */
    currentPage?: number;

    /** What goes when it is settled. */
    rows: { table: string; row: object }[];
}

/** All that waits of a quiz. An attempt that is made on the device comes by itself, after what was typed on the site. */
export async function getWaitingAttempts(quizId: number, siteId: string): Promise<WaitingAttempt[]> {
    const [typed, attempts] = await Promise.all([
        AddonModQuizOffline.getTypedAnswers(quizId, siteId),
        AddonModQuizOffline.getQuizAttempts(quizId, siteId),
    ]);
    const typedIds = [...new Set(typed.map(({ attemptid }) => attemptid))];

    return [
        ...typedIds.map(id => mergeTypedAnswers(typed.filter(({ attemptid }) => attemptid === id))),
        ...(await Promise.all(
            attempts.map(async row => ({
                attemptId: row.id,
                answers: CoreQuestion.convertAnswersArrayToObject(
                    await CoreQuestion.getAttemptAnswers(QUIZ_COMPONENT, row.id, siteId),
                ),
                finish: row.finished ? TYPED_ANSWERS_FINISH.BY_USER : TYPED_ANSWERS_FINISH.NO,
                currentPage: row.currentpage,
                rows: [{ table: ATTEMPTS_TABLE_NAME, row }],
            })),
        )),
    ];
}

/** @param rows Of one attempt. */
export function mergeTypedAnswers(rows: TypedAnswersRow[]): WaitingAttempt {
    return {
        attemptId: rows[0].attemptid,
        answers: Object.assign(
            {},
            ...rows.map(({ answers }) => CoreTextUtils.parseJSON<QuestionAnswersMap>(answers, {})),
        ) as QuestionAnswersMap,
        finish: Math.max(...rows.map(({ finish }) => finish)),
        rows: rows.map(row => ({ table: TYPED_ANSWERS_TABLE_NAME, row })),
    };
}
