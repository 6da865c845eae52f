import { Injectable } from '@angular/core';
import { sortOut } from '@core/classes/outbox/rows';
import { OFFLINE_ATTACHMENTS } from '@core/features/question/constants';
import { CoreQuestionBehaviourDelegate } from '@core/features/question/services/behaviour-delegate';
import { CoreQuestion } from '@core/features/question/services/question';
import { CoreQuestionDelegate } from '@core/features/question/services/question-delegate';
import type { AttemptQuestion, QuestionAnswersMap } from '@core/features/question/services/types';
import { CoreRefusedWork } from '@core/services/refused-work';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreTimeUtils } from '@core/services/utils/time';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { allPromises, ignoreErrors } from '@core/utils/promises';
import { QUIZ_COMPONENT } from '../component';
import {
    ATTEMPTS_TABLE_NAME,
    type OfflineQuizAttemptRow,
    SENT_ANSWERS_TABLE_NAME,
    type SentAnswersRow,
    TYPED_ANSWERS_FINISH,
    TYPED_ANSWERS_TABLE_NAME,
    type TypedAnswersRow,
} from './database/offline';
import { copyAnswerFiles, getRestFilesId } from './quiz/answer-files';
import type { QuizAttempt, QuizRecord } from './types';

/** The answers to one question, by their names without prefix. */
export interface SlotAnswers {
    prefix: string;
    answers: QuestionAnswersMap;
}

/** Keeps attempts and their answers on the device until the site has them. */
@Injectable({ providedIn: 'root' })
export class AddonModQuizOfflineProvider {
    // Attempts that are made on the device.

    /** Those of all users of the account's device. */
    async getAllAttempts(siteId?: string): Promise<OfflineQuizAttemptRow[]> {
        const db = await CoreSites.getSiteDb(siteId);

        return db.getAllRecords<OfflineQuizAttemptRow>(ATTEMPTS_TABLE_NAME);
    }

    /** Rejects when the attempt isn't made on the device. */
    async getAttemptById(attemptId: number, siteId?: string): Promise<OfflineQuizAttemptRow> {
        const db = await CoreSites.getSiteDb(siteId);

        return db.getRecord<OfflineQuizAttemptRow>(ATTEMPTS_TABLE_NAME, { id: attemptId });
    }

    async getQuizAttempts(quizId: number, siteId?: string, userId?: number): Promise<OfflineQuizAttemptRow[]> {
        const site = await CoreSites.getSite(siteId);

        return site.getDb().getRecords<OfflineQuizAttemptRow>(ATTEMPTS_TABLE_NAME, {
            quizid: quizId,
            userid: userId || site.getUserId(),
        });
    }

    /** Whether the attempt is handed in and waits to be sent. An attempt that the site has refused is open again. */
    async isHandedIn(attempt: OfflineQuizAttemptRow, siteId?: string): Promise<boolean> {
        const db = await CoreSites.getSiteDb(siteId);

        return !!attempt.finished && !(await sortOut(db, ATTEMPTS_TABLE_NAME, [attempt])).refused.length;
    }

    /**
     * Keeps the answers of a page and, with `finish`, that the user has handed in the attempt.
     *
     * @param questions Those of the attempt by slot, with the states of what was kept before.
     */
    async processAttempt(
        quiz: QuizRecord,
        attempt: QuizAttempt,
        questions: Record<number, AttemptQuestion>,
        answers: QuestionAnswersMap,
        finish = false,
        siteId?: string,
    ): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        const now = CoreTimeUtils.timestamp();
        const stored = await ignoreErrors(this.getAttemptById(attempt.id, site.getId()));
        const row: OfflineQuizAttemptRow = {
            id: attempt.id,
            quizid: quiz.id,
            courseid: quiz.course,
            userid: attempt.userid || site.getUserId(),
            attempt: attempt.attempt ?? 0,
            currentpage: attempt.currentpage ?? 0,
            timecreated: now,
            ...stored,
            timemodified: now,
            finished: finish ? 1 : 0,
        };

        await site.getDb().insertRecord(ATTEMPTS_TABLE_NAME, row);
        await this.saveAnswers(quiz, attempt, questions, answers, now, site.getId());
        if (stored) {
            // The site may have refused the earlier version. Pages that show that refusal remove it now.
            await ignoreErrors(CoreRefusedWork.allow(ATTEMPTS_TABLE_NAME, stored, site.getId()));
        }
    }

    /** Where the user goes on with the attempt. */
    async setAttemptCurrentPage(attemptId: number, page: number, siteId?: string): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);

        await db.updateRecords(ATTEMPTS_TABLE_NAME, { currentpage: page }, { id: attemptId });
    }

    /** Gives questions the states that they have with the answers on the device. */
    async loadQuestionsLocalStates(
        attemptId: number,
        questions: AttemptQuestion[],
        siteId?: string,
    ): Promise<AttemptQuestion[]> {
        const stored = await ignoreErrors(CoreQuestion.getAttemptQuestions(QUIZ_COMPONENT, attemptId, siteId), []);
        const states = new Map(stored.map(({ slot, state }) => [slot, state]));

        for (const question of questions) {
            const state = states.get(question.slot);

            if (state !== undefined) {
                question.state = state;
                question.status = Translate.instant(`core.question.${CoreQuestion.getState(state).status}`);
            }
        }

        return questions;
    }

    async removeAttemptAndAnswers(attemptId: number, siteId?: string): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);

        await this.removeAnswers(attemptId, siteId);
        await db.deleteRecords(ATTEMPTS_TABLE_NAME, { id: attemptId });
    }

    /** Leaves the attempt itself. */
    async removeAnswers(attemptId: number, siteId?: string): Promise<void> {
        await allPromises([
            CoreQuestion.removeAttemptAnswers(QUIZ_COMPONENT, attemptId, siteId),
            CoreQuestion.removeAttemptQuestions(QUIZ_COMPONENT, attemptId, siteId),
        ]);
    }

    /** For a question whose answers the site has got in another way. */
    async removeQuestionAndAnswers(attemptId: number, slot: number, siteId?: string): Promise<void> {
        await allPromises([
            CoreQuestion.removeQuestion(QUIZ_COMPONENT, attemptId, slot, siteId),
            CoreQuestion.removeQuestionAnswers(QUIZ_COMPONENT, attemptId, slot, siteId),
        ]);
    }

    // Answers.

    /** Sorts the answers of a page by the slots of their questions. */
    classifyAnswersInQuestions(answers: QuestionAnswersMap): Record<number, SlotAnswers> {
        const classified: Record<number, SlotAnswers> = {};

        for (const [fullName, value] of Object.entries(answers)) {
            const name = CoreQuestion.removeQuestionPrefix(fullName);
            const slotAnswers = (classified[CoreQuestion.getQuestionSlotFromName(fullName)] ??= {
                prefix: fullName.slice(0, fullName.length - name.length),
                answers: {},
            });

            slotAnswers.answers[name] = value;
        }

        return classified;
    }

    /** Turns back what `classifyAnswersInQuestions` did. */
    extractAnswersFromQuestions(classified: Record<number, SlotAnswers>): QuestionAnswersMap {
        return Object.fromEntries(
            Object.values(classified).flatMap(({ prefix, answers }) =>
                Object.entries(answers).map(([name, value]) => [prefix + name, value]),
            ),
        );
    }

    /** Keeps the answers of a page, and what its questions come to with them. */
    async saveAnswers(
        quiz: QuizRecord,
        attempt: QuizAttempt,
        questions: Record<number, AttemptQuestion>,
        answers: QuestionAnswersMap,
        timeModified: number,
        siteId?: string,
    ): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        const userId = attempt.userid || site.getUserId();
        const classified = this.classifyAnswersInQuestions(answers);

        await this.removeClearedAnswers(attempt.id, classified, site.getId());
        await CoreQuestion.saveAnswers(
            QUIZ_COMPONENT,
            quiz.coursemodule,
            attempt.id,
            userId,
            answers,
            timeModified,
            site.getId(),
        );

        await allPromises(
            Object.entries(classified).map(async ([slot, { answers: localAnswers }]) => {
                const question = questions[Number(slot)];
                if (!question) {
                    return;
                }

                const state = await CoreQuestionBehaviourDelegate.determineNewState(
                    CoreQuestionDelegate.getBehaviour(question, quiz.preferredbehaviour ?? ''),
                    QUIZ_COMPONENT,
                    attempt.id,
                    { ...question, localAnswers: toTexts(localAnswers) },
                    quiz.coursemodule,
                    site.getId(),
                );

                // With many questions on a page, most stay as they were.
                if (state.name !== question.state) {
                    await CoreQuestion.saveQuestion(
                        QUIZ_COMPONENT,
                        quiz.coursemodule,
                        attempt.id,
                        userId,
                        question,
                        state.name,
                        site.getId(),
                    );
                }
            }),
        );
    }

    // What is typed in attempts that are made on the site.

    /**
     * Keeps what stands on a page, in place of what was kept of it before. Cheap enough to call while the user types.
     *
     * @param answers Prepared like those that are kept on the device.
     */
    async keepTypedAnswers(
        quiz: QuizRecord,
        attempt: QuizAttempt,
        answers: QuestionAnswersMap,
        finish: number = TYPED_ANSWERS_FINISH.NO,
        siteId?: string,
    ): Promise<TypedAnswersRow> {
        const site = await CoreSites.getSite(siteId);
        const row: TypedAnswersRow = {
            attemptid: attempt.id,
            page: attempt.currentpage ?? 0,
            quizid: quiz.id,
            courseid: quiz.course,
            userid: attempt.userid || site.getUserId(),
            answers: JSON.stringify(answers),
            finish,
            timemodified: Date.now(),
        };

        await site.getDb().insertRecord(TYPED_ANSWERS_TABLE_NAME, row);

        return row;
    }

    /** Keeps answers that the site could not take, with their files, apart from what is typed on their page later. */
    async keepRest(quiz: QuizRecord, attemptId: number, answers: QuestionAnswersMap, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        const timemodified = Date.now();
        const row: TypedAnswersRow = {
            attemptid: attemptId,
            quizid: quiz.id,
            courseid: quiz.course,
            // Pages count from 0.
            page: -timemodified,
            userid: site.getUserId(),
            answers: JSON.stringify(answers),
            finish: TYPED_ANSWERS_FINISH.NO,
            timemodified,
        };

        await copyAnswerFiles(answers, quiz.coursemodule, getRestFilesId(row), site.getId());
        await site.getDb().insertRecord(TYPED_ANSWERS_TABLE_NAME, row);
    }

    isRest({ page }: TypedAnswersRow): boolean {
        return page < 0;
    }

    /** Those of the account's own user, or of one quiz only. */
    async getTypedAnswers(quizId?: number, siteId?: string): Promise<TypedAnswersRow[]> {
        const site = await CoreSites.getSite(siteId);

        return site.getDb().getRecords<TypedAnswersRow>(TYPED_ANSWERS_TABLE_NAME, {
            userid: site.getUserId(),
            ...(quizId && { quizid: quizId }),
        });
    }

    /** Forgets what the site has. Resolves with false when something else was typed since then: that stays. */
    async removeTypedAnswers(row: TypedAnswersRow, siteId?: string): Promise<boolean> {
        const db = await CoreSites.getSiteDb(siteId);

        return (await db.deleteRecords(TYPED_ANSWERS_TABLE_NAME, row)) > 0;
    }

    // What is on its way.

    /** To be called before answers are sent: the site may take them and its reply get lost. */
    async beginSending(attemptId: number, answers: QuestionAnswersMap, siteId?: string): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);
        const before = await this.getUnconfirmedAnswers(attemptId, siteId);
        const row: SentAnswersRow = { attemptid: attemptId, answers: JSON.stringify({ ...before, ...answers }) };

        await db.insertRecord(SENT_ANSWERS_TABLE_NAME, row);
    }

    async endSending(attemptId: number, siteId?: string): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);

        await db.deleteRecords(SENT_ANSWERS_TABLE_NAME, { attemptid: attemptId });
    }

    /** What was sent of an attempt without a reply. Resolves with nothing when there is no doubt. */
    async getUnconfirmedAnswers(attemptId: number, siteId?: string): Promise<QuestionAnswersMap | undefined> {
        const db = await CoreSites.getSiteDb(siteId);
        const [row] = await db.getRecords<SentAnswersRow>(SENT_ANSWERS_TABLE_NAME, { attemptid: attemptId });

        return row && CoreTextUtils.parseJSON<QuestionAnswersMap>(row.answers, {});
    }

    /** A choice that was taken back has no field any more. Files are listed on their own. */
    private async removeClearedAnswers(
        attemptId: number,
        classified: Record<number, SlotAnswers>,
        siteId: string,
    ): Promise<void> {
        const stored = await CoreQuestion.getAttemptAnswers(QUIZ_COMPONENT, attemptId, siteId);
        const cleared = stored.filter(({ name, questionslot }) => {
            const ownName = CoreQuestion.removeQuestionPrefix(name);

            return (
                questionslot in classified &&
                ownName !== OFFLINE_ATTACHMENTS &&
                !(ownName in classified[questionslot].answers)
            );
        });

        await allPromises(
            cleared.map(({ name }) => CoreQuestion.removeAnswer(QUIZ_COMPONENT, attemptId, name, siteId)),
        );
    }
}

export const AddonModQuizOffline = makeSingleton(AddonModQuizOfflineProvider);

/** As they come back from the device. */
const toTexts = (answers: QuestionAnswersMap): Record<string, string> =>
    Object.fromEntries(
        Object.entries(answers).map(([name, value]) => [
            name,
            String(typeof value === 'boolean' ? Number(value) : value),
        ]),
    );
