import { Injectable } from '@angular/core';
import type { OutboxItem } from '@core/classes/outbox/outbox';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreCourseActivitySyncBaseProvider } from '@core/features/course/classes/activity-sync';
import { CoreCourse } from '@core/features/course/services/course';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import type { QuestionAnswersMap } from '@core/features/question/services/types';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { makeSingleton } from '@core/singletons/singletons';
import { getErrorMessageFromError } from '@core/utils/error-texts';
import { ignoreErrors } from '@core/utils/promises';
import { isRefusedBySite } from '@core/utils/site-refusals';
import { QUIZ_COMPONENT } from '../component';
import { TYPED_ANSWERS_FINISH } from './database/offline';
import { AddonModQuizPrefetchHandler } from './handlers/prefetch';
import { AddonModQuiz } from './quiz';
import { getPreflightData, setStatusAfterPrefetch } from './quiz-download';
import { AddonModQuizOffline } from './quiz-offline';
import { DEVICE_ATTEMPTS, TYPED_ANSWERS } from './quiz-sync/outboxes';
import { sendAttempt } from './quiz-sync/send';
import type { QuizAttempt, QuizPreflightData, QuizRecord, QuizSyncOutcome } from './types';

/** Sends attempts that were made on the device, and what was typed in others when the app or the connection ended. */
@Injectable({ providedIn: 'root' })
export class AddonModQuizSyncProvider extends CoreCourseActivitySyncBaseProvider<QuizSyncOutcome> {
    static readonly AUTO_SYNCED = 'addon_mod_quiz_autom_synced';

    override readonly syncedEvent = AddonModQuizSyncProvider.AUTO_SYNCED;
    protected override readonly blockedComponent = QUIZ_COMPONENT;
    protected override readonly outboxes = [TYPED_ANSWERS, DEVICE_ATTEMPTS];
    protected override componentTranslatableString = 'quiz';

    constructor() {
        super('AddonModQuizSyncProvider');
    }

    /**
     * Sends what waits of a quiz.
     *
     * @param ask Whether the user can be asked for what the quiz's rules want to know.
     */
    async syncQuiz(quiz: QuizRecord, ask = false, siteId = CoreSites.getCurrentSiteId()): Promise<QuizSyncOutcome> {
        if (ask && (await this.hasWork(quiz.id, siteId))) {
            await askForPreflightData(quiz, siteId);
        }

        return this.syncItem(quiz.id, siteId);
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
        const warnings = new Set<string>();

        for (const row of rows.filter(({ attemptid }) => attemptid === attempt.id)) {
            if (AddonModQuizOffline.isRest(row)) {
                continue;
            }

            // The user goes on: what was to be handed in can be changed again.
            const waiting = {
                answers: CoreTextUtils.parseJSON<QuestionAnswersMap>(row.answers, {}),
                finish: TYPED_ANSWERS_FINISH.NO,
            };
            const { rest, reason } = await sendAttempt(quiz, attempt, waiting, preflightData, siteId).catch(
                (error: unknown) => {
                    if (!isRefusedBySite(error)) {
                        throw error;
                    }

                    return { rest: waiting.answers, reason: getErrorMessageFromError(error) ?? '' };
                },
            );

            if (Object.keys(rest).length) {
                await AddonModQuizOffline.keepRest(quiz, attempt.id, rest, siteId);
                warnings.add(reason);
            }
            if (await AddonModQuizOffline.removeTypedAnswers(row, siteId)) {
                await TYPED_ANSWERS.removeFiles?.(row, siteId);
            }
        }

        return [...warnings];
    }

    protected override async performSync(quizId: string | number, siteId: string): Promise<QuizSyncOutcome> {
        const outcome = await super.performSync(quizId, siteId);
        outcome.attemptFinished ??= false;

        if (CoreNetwork.isOnline()) {
            // Whoever goes on with an attempt on the device may have to know when the site last heard of it.
            await ignoreErrors(this.setSyncTime(quizId, siteId));
        }

        return outcome;
    }

    /** Where the time is limited, each attempt has an end of its own. */
    protected override async getEnds(item: OutboxItem, siteId: string): Promise<number[]> {
        const options = { readingStrategy: ReadingStrategy.PREFER_CACHE, siteId };
        const [dates, access] = await Promise.all([
            ignoreErrors(super.getEnds(item, siteId), []),
            ignoreErrors(
                AddonModQuiz.getAttemptAccessInformation(
                    Number(item.syncId),
                    Math.abs(Number(item.whole ?? 0)),
                    options,
                ),
            ),
        ]);

        return [...dates, access?.endtime ?? 0];
    }

    protected override async afterSync(item: OutboxItem, siteId: string): Promise<void> {
        // Whoever goes on with the attempt doesn't wait for it: its pages have just been read.
        void ignoreErrors(this.updateDownload(Number(item.syncId), siteId));
        await super.afterSync(item, siteId);
    }

    /** Brings the copy on the device up to date. New files of a teacher are left for the user to download. */
    protected override async updateDownload(quizId: number, siteId: string): Promise<void> {
        const options = { readingStrategy: ReadingStrategy.PREFER_CACHE, siteId };
        const basicInfo = await CoreCourse.getModuleBasicInfoByInstance(quizId, 'quiz', options);
        const module = basicInfo as unknown as CourseModuleRecord;
        const downloads = {
            download: () =>
                AddonModQuizPrefetchHandler.download(module, module.course, undefined, false, false, siteId),
        };

        if (!(await this.prefetchAfterUpdate(downloads, module, module.course, undefined, siteId))) {
            await setStatusAfterPrefetch(module, module.course, siteId, ReadingStrategy.PREFER_NETWORK);
        }
    }
}

export const AddonModQuizSync = makeSingleton(AddonModQuizSyncProvider);

/** The quiz's rules remember it for the attempt that waits. */
async function askForPreflightData(quiz: QuizRecord, siteId: string): Promise<void> {
    const options = { cmId: quiz.coursemodule, readingStrategy: ReadingStrategy.ONLY_NETWORK, siteId };
    const [attempts, accessInfo] = await Promise.all([
        AddonModQuiz.getUserAttempts(quiz.id, options),
        AddonModQuiz.getQuizAccessInformation(quiz.id, options),
    ]);
    const attempt = attempts.at(-1);

    if (attempt && !AddonModQuiz.isAttemptFinished(attempt.state)) {
        await getPreflightData(quiz, accessInfo, attempt, true, 'core.settings.synchronization', siteId);
    }
}
