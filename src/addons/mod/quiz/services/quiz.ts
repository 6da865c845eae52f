import { Injectable } from '@angular/core';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreCourseActivityServiceBase } from '@core/features/course/classes/activity-service';
import { CoreCourseLogHelper } from '@core/features/course/services/log-helper';
import type { ActivityWsOptions } from '@core/features/course/services/types';
import { CoreGradesHelper } from '@core/features/grades/services/grades-helper';
import type { GradeItemDisplay } from '@core/features/grades/services/types';
import type { AttemptQuestion, QuestionAnswersMap } from '@core/features/question/services/types';
import { CoreSites } from '@core/services/sites';
import { CoreTimeUtils } from '@core/services/utils/time';
import {
    QUIZ_ATTEMPT_STATES,
    QUIZ_GRADE_METHODS,
    QUIZ_MARK_LEVELS,
    QUIZ_NAVIGATION_METHODS,
} from '@core/site-protocol/quiz';
import { makeSingleton } from '@core/singletons/singletons';
import { arrayToObject } from '@core/utils/lists';
import { allPromises, ignoreErrors } from '@core/utils/promises';
import { SHOW_TIME_BEFORE_DEADLINE } from '../accessrules/open-close-date';
import { QUIZ_COMPONENT } from '../component';
import { AddonModQuizAccessRuleDelegate } from './access-rules-delegate';
import { TYPED_ANSWERS_FINISH } from './database/offline';
import * as keys from './quiz/cache-keys';
import * as grades from './quiz/grades';
import * as layout from './quiz/layout';
import * as reads from './quiz/reads';
import * as states from './quiz/states';
import * as submission from './quiz/submission';
import * as writes from './quiz/writes';
import { AddonModQuizOffline } from './quiz-offline';
import type {
    AttemptAccessInfo,
    QuizAccessInfo,
    QuizAttempt,
    QuizAttemptData,
    QuizAttemptReview,
    QuizBestGrade,
    QuizFeedback,
    QuizPreflightData,
    QuizRecord,
    QuizReviewOptions,
} from './types';

/** Reads quizzes and attempts, takes the user's answers, and says what the site's records mean. */
@Injectable({ providedIn: 'root' })
export class AddonModQuizProvider extends CoreCourseActivityServiceBase<QuizRecord> {
    static readonly ATTEMPT_IN_PROGRESS = QUIZ_ATTEMPT_STATES.IN_PROGRESS;
    static readonly ATTEMPT_OVERDUE = QUIZ_ATTEMPT_STATES.OVERDUE;
    static readonly ATTEMPT_FINISHED = QUIZ_ATTEMPT_STATES.FINISHED;
    static readonly ATTEMPT_ABANDONED = QUIZ_ATTEMPT_STATES.ABANDONED;

    static readonly GRADEHIGHEST = QUIZ_GRADE_METHODS.HIGHEST;
    static readonly GRADEAVERAGE = QUIZ_GRADE_METHODS.AVERAGE;
    static readonly ATTEMPTFIRST = QUIZ_GRADE_METHODS.FIRST_ATTEMPT;
    static readonly ATTEMPTLAST = QUIZ_GRADE_METHODS.LAST_ATTEMPT;

    /** From this level of the review option "marks" on, marks are shown. */
    static readonly QUESTION_OPTIONS_MARK_AND_MAX = QUIZ_MARK_LEVELS.MARK_AND_MAX;

    /** Seconds before the end from which a quiz without time limit shows the time left. */
    static readonly QUIZ_SHOW_TIME_BEFORE_DEADLINE = SHOW_TIME_BEFORE_DEADLINE;

    static readonly ATTEMPT_FINISHED_EVENT = 'addon_mod_quiz_attempt_finished';

    constructor() {
        super({ modName: 'quiz', listName: 'quizzes', component: QUIZ_COMPONENT });
    }

    // Quizzes.

    getQuiz(courseId: number, cmId: number, options?: ActivityWsOptions): Promise<QuizRecord> {
        return this.getActivity(courseId, cmId, options);
    }

    getQuizById(courseId: number, id: number, options?: ActivityWsOptions): Promise<QuizRecord> {
        return this.getActivityByField(courseId, 'id', id, options);
    }

    getQuizAccessInformation(quizId: number, options?: ActivityWsOptions): Promise<QuizAccessInfo> {
        return reads.getQuizAccessInformation(quizId, options);
    }

    /** The latest attempt is the last. */
    getUserAttempts(quizId: number, options?: reads.UserAttemptsOptions): Promise<QuizAttempt[]> {
        return reads.getUserAttempts(quizId, options);
    }

    getUserBestGrade(quizId: number, options?: reads.QuizUserOptions): Promise<QuizBestGrade> {
        return reads.getUserBestGrade(quizId, options);
    }

    getFeedbackForGrade(quizId: number, grade: number, options?: ActivityWsOptions): Promise<QuizFeedback> {
        return reads.getFeedbackForGrade(quizId, grade, options);
    }

    getCombinedReviewOptions(quizId: number, options?: reads.QuizUserOptions): Promise<QuizReviewOptions> {
        return reads.getCombinedReviewOptions(quizId, options);
    }

    /** The names of the types of its questions. */
    getQuizRequiredQtypes(quizId: number, options?: ActivityWsOptions): Promise<string[]> {
        return reads.getQuizRequiredQtypes(quizId, options);
    }

    /** The quiz's own entry among the user's grades, if there is one. */
    async getGradeFromGradebook(
        courseId: number,
        moduleId: number,
        ignoreCache?: boolean,
        siteId?: string,
        userId?: number,
    ): Promise<GradeItemDisplay | undefined> {
        const [item] = await CoreGradesHelper.getGradeModuleItems(
            courseId,
            moduleId,
            userId,
            undefined,
            siteId,
            ignoreCache,
        );

        return item;
    }

    /** Whether people move through the quiz only forwards. */
    isNavigationSequential({ navmethod }: QuizRecord): boolean {
        return navmethod === QUIZ_NAVIGATION_METHODS.SEQUENTIAL;
    }

    /** Whether attempts are made on the device and sent later. */
    isQuizOffline({ allowofflineattempts }: QuizRecord): boolean {
        return !!allowofflineattempts && !CoreSites.getCurrentSite()?.isOfflineDisabled();
    }

    // Attempts.

    async startAttempt(
        quizId: number,
        preflightData: QuizPreflightData,
        forceNew?: boolean,
        siteId?: string,
    ): Promise<QuizAttempt> {
        const { clock } = await CoreSites.getSite(siteId);
        const sentAt = Date.now();
        const attempt = await writes.startAttempt(quizId, preflightData, forceNew, siteId);
        if (attempt.timestart && !clock.isSure) {
            clock.hear(attempt.timestart * 1000, sentAt);
        }
        // Whoever comes back another way finds the attempt.
        await ignoreErrors(this.invalidateUserAttemptsForUser(quizId, siteId));

        return attempt;
    }

    /** @param attemptId 0 for the user's last one, also when there is none. */
    getAttemptAccessInformation(
        quizId: number,
        attemptId: number,
        options?: ActivityWsOptions,
    ): Promise<AttemptAccessInfo> {
        return reads.getAttemptAccessInformation(quizId, attemptId, options);
    }

    /** One page of an attempt. Pages count from 0. */
    getAttemptData(
        attemptId: number,
        page: number,
        preflightData: QuizPreflightData,
        options?: ActivityWsOptions,
    ): Promise<QuizAttemptData> {
        return reads.getAttemptData(attemptId, page, preflightData, options);
    }

    /**
     * The questions of an attempt by slot: those of all pages that the site still shows, or of the given ones. The site shows
     * no earlier page of a sequential quiz.
     */
    async getAllQuestionsData(
        quiz: QuizRecord,
        attempt: QuizAttempt,
        preflightData: QuizPreflightData,
        { pages = this.getPagesFromLayout(attempt.layout), ...options }: ActivityWsOptions & { pages?: number[] } = {},
    ): Promise<Record<number, AttemptQuestion>> {
        const firstPage = this.isNavigationSequential(quiz) ? (attempt.currentpage ?? 0) : 0;
        const answers = await Promise.all(
            pages
                .filter(page => page >= firstPage)
                .map(page => this.getAttemptData(attempt.id, page, preflightData, options)),
        );

        return arrayToObject(
            answers.flatMap(({ questions }) => questions),
            'slot',
        );
    }

    /**
     * All questions of an attempt with their states.
     *
     * @param options `loadLocal` gives questions the states that they have with the answers on the device.
     */
    async getAttemptSummary(
        attemptId: number,
        preflightData: QuizPreflightData,
        { loadLocal, ...options }: ActivityWsOptions & { loadLocal?: boolean } = {},
    ): Promise<AttemptQuestion[]> {
        const questions = await reads.getAttemptSummary(attemptId, preflightData, options);

        return loadLocal
            ? AddonModQuizOffline.loadQuestionsLocalStates(attemptId, questions, options.siteId)
            : questions;
    }

    /** @param options `page` is that of all questions unless given. */
    getAttemptReview(attemptId: number, options?: ActivityWsOptions & { page?: number }): Promise<QuizAttemptReview> {
        return reads.getAttemptReview(attemptId, options);
    }

    /**
     * Takes the answers of a page, without an end of its questions' steps on the site.
     *
     * @param offline Whether the attempt is made on the device. Otherwise the answers wait there only until the site has them.
     */
    saveAttempt(
        quiz: QuizRecord,
        attempt: QuizAttempt,
        answers: QuestionAnswersMap,
        preflightData: QuizPreflightData,
        offline?: boolean,
        siteId?: string,
    ): Promise<void> {
        return submission.logFailure(
            offline
                ? submission.processAttemptOffline(quiz, attempt, answers, preflightData, false, siteId)
                : submission.sendAnswers(
                      quiz,
                      attempt,
                      answers,
                      { finish: TYPED_ANSWERS_FINISH.NO, isStep: false, siteId },
                      () => this.saveAttemptOnline(attempt.id, answers, preflightData, siteId),
                  ),
        );
    }

    saveAttemptOnline(
        attemptId: number,
        answers: QuestionAnswersMap,
        preflightData: QuizPreflightData,
        siteId?: string,
    ): Promise<void> {
        return writes.saveAttemptOnline(attemptId, answers, preflightData, siteId);
    }

    /**
     * Takes the answers of a page as the user leaves it and, with `finish`, hands in the attempt.
     *
     * @param offline See `saveAttempt`.
     */
    async processAttempt(
        quiz: QuizRecord,
        attempt: QuizAttempt,
        answers: QuestionAnswersMap,
        preflightData: QuizPreflightData,
        finish?: boolean,
        timeUp?: boolean,
        offline?: boolean,
        siteId?: string,
    ): Promise<void> {
        if (offline) {
            return submission.processAttemptOffline(quiz, attempt, answers, preflightData, finish, siteId);
        }

        await submission.sendAnswers(
            quiz,
            attempt,
            answers,
            { finish: getFinish(finish, timeUp), isStep: true, siteId },
            () => this.processAttemptOnline(attempt.id, answers, preflightData, finish, timeUp, siteId),
        );
        if (finish || timeUp) {
            await ignoreErrors(this.invalidateUserAttemptsForUser(quiz.id, siteId));
        }
    }

    /** Resolves with the attempt's new state. */
    processAttemptOnline(
        attemptId: number,
        answers: QuestionAnswersMap,
        preflightData: QuizPreflightData,
        finish?: boolean,
        timeUp?: boolean,
        siteId?: string,
    ): Promise<string> {
        return writes.processAttemptOnline(attemptId, answers, preflightData, finish, timeUp, siteId);
    }

    processAttemptOffline(
        quiz: QuizRecord,
        attempt: QuizAttempt,
        answers: QuestionAnswersMap,
        preflightData: QuizPreflightData,
        finish?: boolean,
        siteId?: string,
    ): Promise<void> {
        return submission.processAttemptOffline(quiz, attempt, answers, preflightData, finish, siteId);
    }

    /** Why the questions keep the attempt from being handed in. */
    getPreventSubmitMessages(questions: readonly AttemptQuestion[]): string[] {
        return submission.getPreventSubmitMessages(questions);
    }

    /** @param offline Whether the attempt is made on the device: the page is noted there too. */
    async logViewAttempt(
        attemptId: number,
        page = 0,
        preflightData: QuizPreflightData = {},
        offline?: boolean,
        siteId?: string,
    ): Promise<void> {
        await allPromises([
            writes.logViewAttemptOnline(attemptId, page, preflightData, siteId),
            offline && AddonModQuizOffline.setAttemptCurrentPage(attemptId, page, siteId),
        ]);
    }

    logViewAttemptSummary(
        attemptId: number,
        preflightData: QuizPreflightData,
        quizId: number,
        siteId?: string,
    ): Promise<void> {
        return CoreCourseLogHelper.log(
            'mod_quiz_view_attempt_summary',
            { attemptid: attemptId },
            QUIZ_COMPONENT,
            quizId,
            siteId,
            Object.keys(preflightData).length ? { preflightdata: reads.toPairs(preflightData) } : undefined,
        );
    }

    logViewAttemptReview(attemptId: number, quizId: number, siteId?: string): Promise<void> {
        return CoreCourseLogHelper.log(
            'mod_quiz_view_attempt_review',
            { attemptid: attemptId },
            QUIZ_COMPONENT,
            quizId,
            siteId,
        );
    }

    /** Whether another question has to be answered first. */
    isQuestionBlocked({ blockedbyprevious }: AttemptQuestion): boolean {
        return !!blockedbyprevious;
    }

    // Grades.

    formatGrade(grade: number | string | null | undefined, decimals?: number): string {
        return grades.formatGrade(grade, decimals);
    }

    /** Turns raw marks into a grade of the quiz. Gives nothing for what isn't graded. */
    rescaleGrade(
        rawGrade: number | string | null | undefined,
        quiz: QuizRecord,
        format?: grades.GradeFormat,
    ): string | undefined {
        return grades.rescaleGrade(rawGrade, quiz, format);
    }

    /** How many decimals the marks of questions have. */
    getGradeDecimals(quiz: QuizRecord): number {
        return grades.getGradeDecimals(quiz);
    }

    /** What the grading method is called. */
    getQuizGradeMethod(method?: number | string): string {
        return grades.getQuizGradeMethod(method);
    }

    /** Whether grades of the quiz say anything. */
    quizHasGrades(quiz: QuizRecord): boolean {
        return grades.quizHasGrades(quiz);
    }

    // States and times.

    /** Sentences about how far the attempt is. */
    getAttemptReadableState(quiz: QuizRecord, attempt: QuizAttempt): string[] {
        return states.getAttemptReadableState(quiz, attempt);
    }

    getAttemptReadableStateName(state?: string): string {
        return states.getAttemptReadableStateName(state);
    }

    /** Also abandoned attempts are over. */
    isAttemptFinished(state?: string): boolean {
        return states.isAttemptFinished(state);
    }

    getLastFinishedAttemptFromList(attempts: readonly QuizAttempt[] = []): QuizAttempt | undefined {
        return attempts.findLast(({ state }) => this.isAttemptFinished(state));
    }

    /** In milliseconds; 0 for none. */
    getAttemptDueDate(quiz: QuizRecord, attempt: QuizAttempt): number {
        return states.getAttemptDueDate(quiz, attempt);
    }

    getAttemptDueDateWarning(quiz: QuizRecord, attempt: QuizAttempt): string | undefined {
        return states.getAttemptDueDateWarning(quiz, attempt);
    }

    /**
     * Whether the attempt ends before the next automatic save would run.
     *
     * @param now By the site's clock, in milliseconds, if that is known.
     */
    isAttemptTimeNearlyOver(quiz: QuizRecord, attempt: QuizAttempt, now = CoreTimeUtils.now()): boolean {
        return states.isAttemptTimeNearlyOver(quiz, attempt, now);
    }

    /** @param endTime In seconds. */
    shouldShowTimeLeft(rules: readonly string[] | undefined, attempt: QuizAttempt, endTime: number): boolean {
        return (
            attempt.state === QUIZ_ATTEMPT_STATES.IN_PROGRESS &&
            AddonModQuizAccessRuleDelegate.shouldShowTimeLeft(rules, attempt, endTime, CoreTimeUtils.timestamp())
        );
    }

    /** The numbers of an attempt's pages. */
    getPagesFromLayout(text?: string): number[] {
        return layout.getPagesFromLayout(text);
    }

    /** The numbers of the pages that have any of the questions. These are given by slot. */
    getPagesFromLayoutAndQuestions(text: string, questions: Record<number, unknown>): number[] {
        return layout.getPagesFromLayoutAndQuestions(text, questions);
    }

    // What the app can't do.

    getUnsupportedQuestions(types: readonly string[]): string[] {
        return submission.getUnsupportedQuestions(types);
    }

    /** The same, with what plug-ins of the site know that are still on their way. */
    findUnsupportedQuestions(types: readonly string[]): Promise<string[]> {
        return submission.findUnsupportedQuestions(types);
    }

    getUnsupportedRules(rules: readonly string[]): string[] {
        return rules.filter(rule => !AddonModQuizAccessRuleDelegate.isAccessRuleSupported(rule));
    }

    // What waits on the device.

    /** Whether the user has handed in the attempt on the device, and the site doesn't know yet. */
    async isAttemptFinishedOffline(attemptId: number, siteId?: string): Promise<boolean> {
        const attempt = await ignoreErrors(AddonModQuizOffline.getAttemptById(attemptId, siteId));

        return !!attempt && AddonModQuizOffline.isHandedIn(attempt, siteId);
    }

    async isLastAttemptOfflineUnfinished(quiz: QuizRecord, siteId?: string, userId?: number): Promise<boolean> {
        const attempts = await ignoreErrors(AddonModQuizOffline.getQuizAttempts(quiz.id, siteId, userId), []);
        const last = attempts.at(-1);

        return !!last && !(await AddonModQuizOffline.isHandedIn(last, siteId));
    }

    // Answers of the site that are read anew.

    invalidateQuizData(courseId: number, siteId?: string): Promise<void> {
        return this.invalidateActivities(courseId, siteId);
    }

    invalidateQuizAccessInformation(quizId: number, siteId?: string): Promise<void> {
        return this.invalidate(keys.getQuizAccessInformationCacheKey(quizId), siteId);
    }

    invalidateQuizRequiredQtypes(quizId: number, siteId?: string): Promise<void> {
        return this.invalidate(keys.getQuizRequiredQtypesCacheKey(quizId), siteId);
    }

    /** Those of all users. */
    invalidateUserAttempts(quizId: number, siteId?: string): Promise<void> {
        return this.invalidateAll(keys.getUserAttemptsCommonCacheKey(quizId), siteId);
    }

    invalidateUserAttemptsForUser(quizId: number, siteId?: string, userId?: number): Promise<void> {
        return this.invalidateOfUser(keys.getUserAttemptsCacheKey, quizId, siteId, userId);
    }

    /** Those of all users. */
    invalidateUserBestGrade(quizId: number, siteId?: string): Promise<void> {
        return this.invalidateAll(keys.getUserBestGradeCommonCacheKey(quizId), siteId);
    }

    invalidateUserBestGradeForUser(quizId: number, siteId?: string, userId?: number): Promise<void> {
        return this.invalidateOfUser(keys.getUserBestGradeCacheKey, quizId, siteId, userId);
    }

    invalidateFeedback(quizId: number, siteId?: string): Promise<void> {
        return this.invalidateAll(keys.getFeedbackForGradeCommonCacheKey(quizId), siteId);
    }

    invalidateFeedbackForGrade(quizId: number, grade: number, siteId?: string): Promise<void> {
        return this.invalidate(keys.getFeedbackForGradeCacheKey(quizId, grade), siteId);
    }

    /** Those of all users. */
    invalidateCombinedReviewOptions(quizId: number, siteId?: string): Promise<void> {
        return this.invalidateAll(keys.getCombinedReviewOptionsCommonCacheKey(quizId), siteId);
    }

    invalidateCombinedReviewOptionsForUser(quizId: number, siteId?: string, userId?: number): Promise<void> {
        return this.invalidateOfUser(keys.getCombinedReviewOptionsCacheKey, quizId, siteId, userId);
    }

    /** That of all attempts at the quiz. */
    invalidateAttemptAccessInformation(quizId: number, siteId?: string): Promise<void> {
        return this.invalidateAll(keys.getAttemptAccessInformationCommonCacheKey(quizId), siteId);
    }

    invalidateAttemptAccessInformationForAttempt(quizId: number, attemptId: number, siteId?: string): Promise<void> {
        return this.invalidate(keys.getAttemptAccessInformationCacheKey(quizId, attemptId), siteId);
    }

    /** All pages. */
    invalidateAttemptData(attemptId: number, siteId?: string): Promise<void> {
        return this.invalidateAll(keys.getAttemptDataCommonCacheKey(attemptId), siteId);
    }

    invalidateAttemptDataForPage(attemptId: number, page: number, siteId?: string): Promise<void> {
        return this.invalidate(keys.getAttemptDataCacheKey(attemptId, page), siteId);
    }

    /** All pages. */
    invalidateAttemptReview(attemptId: number, siteId?: string): Promise<void> {
        return this.invalidateAll(keys.getAttemptReviewCommonCacheKey(attemptId), siteId);
    }

    invalidateAttemptReviewForPage(attemptId: number, page: number, siteId?: string): Promise<void> {
        return this.invalidate(keys.getAttemptReviewCacheKey(attemptId, page), siteId);
    }

    invalidateAttemptSummary(attemptId: number, siteId?: string): Promise<void> {
        return this.invalidate(keys.getAttemptSummaryCacheKey(attemptId), siteId);
    }

    invalidateGradeFromGradebook(courseId: number, siteId?: string, userId?: number): Promise<void> {
        return CoreGradesHelper.invalidateGradeModuleItems(courseId, userId, undefined, siteId);
    }

    /** Forgets all that is known of a quiz but its own record. */
    async invalidateAllQuizData(
        quizId: number,
        courseId?: number,
        attemptId?: number,
        siteId = CoreSites.getCurrentSiteId(),
        userId?: number,
    ): Promise<void> {
        await allPromises([
            this.invalidateAttemptAccessInformation(quizId, siteId),
            this.invalidateCombinedReviewOptionsForUser(quizId, siteId, userId),
            this.invalidateFeedback(quizId, siteId),
            this.invalidateQuizAccessInformation(quizId, siteId),
            this.invalidateQuizRequiredQtypes(quizId, siteId),
            this.invalidateUserAttemptsForUser(quizId, siteId, userId),
            this.invalidateUserBestGradeForUser(quizId, siteId, userId),
            attemptId && this.invalidateAttemptData(attemptId, siteId),
            attemptId && this.invalidateAttemptReview(attemptId, siteId),
            attemptId && this.invalidateAttemptSummary(attemptId, siteId),
            courseId && this.invalidateGradeFromGradebook(courseId, siteId, userId),
        ]);
    }

    /** Forgets what a download of the quiz has stored, except files. */
    override async invalidateContent(
        moduleId: number,
        courseId: number,
        siteId = CoreSites.getCurrentSiteId(),
    ): Promise<void> {
        const quiz = await this.getQuiz(courseId, moduleId, { readingStrategy: ReadingStrategy.PREFER_CACHE, siteId });
        const attempts = await this.getUserAttempts(quiz.id, { cmId: moduleId, siteId });

        await this.invalidateAllQuizData(quiz.id, courseId, attempts.at(-1)?.id, siteId);
    }

    private async invalidateAll(commonCacheKey: string, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        await site.invalidateWsCacheForKeyStartingWith(commonCacheKey);
    }

    private async invalidateOfUser(
        getKey: (quizId: number, userId: number) => string,
        quizId: number,
        siteId?: string,
        userId?: number,
    ): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        await site.invalidateWsCacheForKey(getKey(quizId, userId || site.getUserId()));
    }
}

export const AddonModQuiz = makeSingleton(AddonModQuizProvider);

function getFinish(finish?: boolean, timeUp?: boolean): number {
    if (timeUp) {
        return TYPED_ANSWERS_FINISH.TIME_UP;
    }

    return finish ? TYPED_ANSWERS_FINISH.BY_USER : TYPED_ANSWERS_FINISH.NO;
}
