import { Injectable } from '@angular/core';
import { CoreSyncBlockedError } from '@core/classes/base-sync';
import { settleRow } from '@core/classes/outbox/rows';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreCourseActivitySyncBaseProvider } from '@core/features/course/classes/activity-sync';
import { CoreCourse } from '@core/features/course/services/course';
import { CoreCourseModulePrefetchDelegate } from '@core/features/course/services/module-prefetch-delegate';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import { CoreQuestionDelegate } from '@core/features/question/services/question-delegate';
import type { AttemptQuestion } from '@core/features/question/services/types';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CoreSync } from '@core/services/sync';
import { CoreEvents } from '@core/singletons/events';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { allPromises, ignoreErrors } from '@core/utils/promises';
import { QUIZ_COMPONENT } from '../component';
import { TYPED_ANSWERS_FINISH } from './database/offline';
import { AddonModQuizPrefetchHandler } from './handlers/prefetch';
import { AddonModQuiz } from './quiz';
import { deleteAnswerFiles } from './quiz/answer-files';
import { getPreflightData, readOpenAttempt, setStatusAfterPrefetch } from './quiz-download';
import { AddonModQuizOffline } from './quiz-offline';
import { getClosedAttemptWarnings, sendAttempt } from './quiz-sync/send';
import { getWaitingAttempts, mergeTypedAnswers, type WaitingAttempt } from './quiz-sync/waiting';
import type { QuizAccessInfo, QuizAttempt, QuizPreflightData, QuizRecord, QuizSyncOutcome } from './types';

/**
 * Sends attempts that were made on the device, and what was typed in others when the app or the connection ended. Answers go
 * from the device only when the site has them, or can no longer take them: then the user is told.
 */
@Injectable({ providedIn: 'root' })
export class AddonModQuizSyncProvider extends CoreCourseActivitySyncBaseProvider<QuizSyncOutcome> {
    static readonly AUTO_SYNCED = 'addon_mod_quiz_autom_synced';

    protected override componentTranslatableString = 'quiz';

    constructor() {
        super('AddonModQuizSyncProvider');
    }

    /** Sends the work on all quizzes of an account, except for those that are being played. */
    override async syncSite(siteId: string, force = false): Promise<void> {
        const [attempts, typed] = await Promise.all([
            AddonModQuizOffline.getAllAttempts(siteId),
            AddonModQuizOffline.getTypedAnswers(undefined, siteId),
        ]);
        const courseIds = new Map([...attempts, ...typed].map(({ quizid, courseid }) => [quizid, courseid]));

        await allPromises(
            [...courseIds]
                .filter(([quizId]) => !CoreSync.isBlocked(QUIZ_COMPONENT, quizId, siteId))
                .map(async ([quizId, courseId]) => {
                    const quiz = await AddonModQuiz.getQuizById(courseId, quizId, { siteId });
                    const outcome = force
                        ? await this.syncQuiz(quiz, false, siteId)
                        : await this.syncQuizIfNeeded(quiz, false, siteId);

                    if (outcome) {
                        const { attemptFinished, warnings } = outcome;
                        CoreEvents.trigger(
                            AddonModQuizSyncProvider.AUTO_SYNCED,
                            { quizId, attemptFinished, warnings },
                            siteId,
                        );
                    }
                }),
        );
    }

    async syncQuizIfNeeded(quiz: QuizRecord, ask = false, siteId?: string): Promise<QuizSyncOutcome | undefined> {
        return (await this.isSyncNeeded(quiz.id, siteId)) ? this.syncQuiz(quiz, ask, siteId) : undefined;
    }

    /**
     * Sends what waits of a quiz. Its warnings are kept until `tellWarnings` has shown them.
     *
     * @param ask Whether the user can be asked for what the quiz's rules want to know.
     */
    async syncQuiz(quiz: QuizRecord, ask = false, siteId = CoreSites.getCurrentSiteId()): Promise<QuizSyncOutcome> {
        const ongoing = this.getOngoingSync(quiz.id, siteId);
        if (ongoing) {
            return ongoing;
        }
        if (CoreSync.isBlocked(QUIZ_COMPONENT, quiz.id, siteId)) {
            this.logger.debug(`Cannot sync quiz ${quiz.id} because it is blocked.`);

            throw new CoreSyncBlockedError(Translate.instant('core.errorsyncblocked'));
        }

        return this.addOngoingSync(quiz.id, this.performSyncQuiz(quiz, ask, siteId), siteId);
    }

    async hasDataToSync(quizId: number, siteId?: string): Promise<boolean> {
        const [attempts, typed] = await Promise.all([
            AddonModQuizOffline.getQuizAttempts(quizId, siteId),
            AddonModQuizOffline.getTypedAnswers(quizId, siteId),
        ]);

        return attempts.length + typed.length > 0;
    }

    override hasWork(quizId: string | number, siteId?: string): Promise<boolean> {
        return this.hasDataToSync(Number(quizId), siteId);
    }

    /**
     * Sends what was typed in an attempt on the site when the app or the connection ended. The player calls it before it shows
     * a page, so that the page has these answers.
     *
     * @returns Sentences for the user about answers that the site could no longer take.
     */
    async sendTypedAnswers(
        quiz: QuizRecord,
        attempt: QuizAttempt,
        preflightData: QuizPreflightData,
        siteId = CoreSites.getCurrentSiteId(),
    ): Promise<string[]> {
        const rows = await AddonModQuizOffline.getTypedAnswers(quiz.id, siteId);
        const ofAttempt = rows.filter(({ attemptid }) => attemptid === attempt.id);
        if (!ofAttempt.length) {
            return [];
        }

        // The user goes on: what was to be handed in can be changed again.
        const waiting = { ...mergeTypedAnswers(ofAttempt), finish: TYPED_ANSWERS_FINISH.NO };
        const { questions, warnings } = await sendAttempt(quiz, attempt, waiting, preflightData, siteId);
        await this.settle(quiz, waiting, questions, [], siteId);

        return warnings;
    }

    private async performSyncQuiz(quiz: QuizRecord, ask: boolean, siteId: string): Promise<QuizSyncOutcome> {
        const waitingAttempts = await getWaitingAttempts(quiz.id, siteId);
        const outcome: QuizSyncOutcome = { warnings: [], attemptFinished: false, updated: waitingAttempts.length > 0 };

        if (outcome.updated) {
            const options = { cmId: quiz.coursemodule, readingStrategy: ReadingStrategy.ONLY_NETWORK, siteId };
            const [attempts, accessInfo] = await Promise.all([
                AddonModQuiz.getUserAttempts(quiz.id, options),
                AddonModQuiz.getQuizAccessInformation(quiz.id, options),
            ]);

            for (const waiting of waitingAttempts) {
                const attempt = attempts.find(({ id }) => id === waiting.attemptId);
                outcome.warnings.push(...(await this.syncAttempt(quiz, accessInfo, attempt, waiting, ask, siteId)));
            }

            outcome.attemptFinished = await this.finishSync(quiz, attempts, waitingAttempts, siteId);
        }
        if (CoreNetwork.isOnline()) {
            await ignoreErrors(this.setSyncTime(quiz.id, siteId));
        }

        return outcome;
    }

    /** Resolves with sentences for the user. They are on the device before the answers go. */
    private async syncAttempt(
        quiz: QuizRecord,
        accessInfo: QuizAccessInfo,
        attempt: QuizAttempt | undefined,
        waiting: WaitingAttempt,
        ask: boolean,
        siteId: string,
    ): Promise<string[]> {
        if (!attempt || AddonModQuiz.isAttemptFinished(attempt.state)) {
            const warnings = await getClosedAttemptWarnings(quiz, attempt, waiting, siteId);
            await this.settle(quiz, waiting, {}, warnings, siteId);

            return warnings;
        }

        const title = 'core.settings.synchronization';
        const preflightData = await getPreflightData(quiz, accessInfo, attempt, ask, title, siteId);
        const { questions, warnings, isFinished } = await sendAttempt(quiz, attempt, waiting, preflightData, siteId);

        if (!isFinished && waiting.currentPage !== undefined) {
            // The stored pages don't have the answers. Whoever goes on without a connection needs these, or the new pages.
            await readOpenAttempt(quiz, attempt, preflightData, siteId);
        }
        await this.settle(quiz, waiting, questions, warnings, siteId);

        return warnings;
    }

    /** Takes from the device what the site has, or can't take. */
    private async settle(
        quiz: QuizRecord,
        { attemptId, answers, currentPage, rows }: WaitingAttempt,
        questions: Record<number, AttemptQuestion>,
        warnings: string[],
        siteId: string,
    ): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);

        if (currentPage !== undefined) {
            await AddonModQuizOffline.removeAnswers(attemptId, siteId);
        }
        await allPromises(
            Object.values(questions).map(question =>
                CoreQuestionDelegate.deleteOfflineData(question, QUIZ_COMPONENT, quiz.coursemodule, siteId),
            ),
        );
        // Of an attempt that is over, the site shows no questions.
        await deleteAnswerFiles(quiz, answers, siteId);
        await AddonModQuizOffline.endSending(attemptId, siteId);

        const [first, ...others] = rows;
        const item = { component: this.component, syncId: String(quiz.id) };
        await settleRow(db, first, first.row, true, { ...item, warnings });
        for (const { table, row } of others) {
            await settleRow(db, { table }, row, true, { ...item, warnings: [] });
        }
    }

    /** Has screens and downloads follow what was sent. Resolves with whether an attempt was handed in by that. */
    private async finishSync(
        quiz: QuizRecord,
        attemptsBefore: readonly QuizAttempt[],
        waitingAttempts: readonly WaitingAttempt[],
        siteId: string,
    ): Promise<boolean> {
        await ignoreErrors(
            allPromises(
                waitingAttempts.map(({ attemptId }) =>
                    AddonModQuiz.invalidateAllQuizData(quiz.id, quiz.course, attemptId, siteId),
                ),
            ),
        );
        await ignoreErrors(this.prefetchAfterUpdateQuiz(quiz, siteId));
        await ignoreErrors(this.afterSync({ syncId: quiz.id, courseId: quiz.course }, siteId));

        const wasOpen = ({ id }: QuizAttempt): boolean =>
            waitingAttempts.some(({ attemptId }) => attemptId === id) &&
            attemptsBefore.some(before => before.id === id && !AddonModQuiz.isAttemptFinished(before.state));
        const attempts = await ignoreErrors(
            AddonModQuiz.getUserAttempts(quiz.id, { cmId: quiz.coursemodule, siteId }),
            [],
        );

        return attempts.some(attempt => wasOpen(attempt) && AddonModQuiz.isAttemptFinished(attempt.state));
    }

    /** Brings the copy on the device up to date. New files of a teacher are left for the user to download. */
    private async prefetchAfterUpdateQuiz({ id, course }: QuizRecord, siteId: string): Promise<void> {
        const module = (await CoreCourse.getModuleBasicInfoByInstance(id, 'quiz', {
            siteId,
        })) as unknown as CourseModuleRecord;
        const answer = await CoreCourseModulePrefetchDelegate.getModuleUpdates(module, course, true, siteId);
        const updates = answer ? answer.updates : [];

        if (updates.length && !updates.some(({ name }) => /^.*files$/.test(name))) {
            await AddonModQuizPrefetchHandler.download(module, course, undefined, false, false, siteId);
        } else {
            await setStatusAfterPrefetch(module, course, siteId, ReadingStrategy.PREFER_NETWORK);
        }
    }
}

export const AddonModQuizSync = makeSingleton(AddonModQuizSyncProvider);
