import { Injectable, type Type } from '@angular/core';
import { CoreCanceledError } from '@core/classes/errors/cancelederror';
import { CoreError } from '@core/classes/errors/error';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreCourse } from '@core/features/course/services/course';
import type { ActivityWsOptions } from '@core/features/course/services/types';
import type { AttemptQuestion } from '@core/features/question/services/types';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { QUIZ_ALL_PAGES, QUIZ_ATTEMPT_STATES, QUIZ_MARK_LEVELS, QUIZ_REVIEW_OPTIONS } from '@core/site-protocol/quiz';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { isWebServiceError } from '@core/utils/site-refusals';
import { wait } from '@core/utils/timing';
import { AddonModQuizAccessRuleDelegate } from './access-rules-delegate';
import { AddonModQuiz } from './quiz';
import { AddonModQuizOffline } from './quiz-offline';
import type { QuizAccessInfo, QuizAttempt, QuizPreflightData, QuizRecord, QuizReviewOptions } from './types';

/** Milliseconds. An error has to lie above the form that opens again. */
const ERROR_DELAY = 100;

/** Leads into attempts, and adds to the site's records what screens show. */
@Injectable({ providedIn: 'root' })
export class AddonModQuizHelperProvider {
    // The way into an attempt.

    /**
     * Has the user fill in what the quiz's rules want to know, until the site accepts it.
     *
     * @param preflightData Filled in place. The site wants it with each later call.
     * @param attempt The one to go on with. Without it a new one starts.
     * @param offline Whether the attempt is made on the device.
     * @param prefetch Whether the quiz is being downloaded. Then the first failure is the end.
     * @param title Language key of the form's title.
     * @returns The attempt.
     */
    async getAndCheckPreflightData(
        quiz: QuizRecord,
        accessInfo: QuizAccessInfo | undefined,
        preflightData: QuizPreflightData,
        attempt?: QuizAttempt,
        offline = false,
        prefetch = false,
        title = 'addon.mod_quiz.startattempt',
        siteId?: string,
        retrying = false,
    ): Promise<QuizAttempt> {
        const rules = accessInfo?.activerulenames ?? [];
        const isCheckRequired = await AddonModQuizAccessRuleDelegate.isPreflightCheckRequired(
            rules,
            quiz,
            attempt,
            prefetch,
            siteId,
        );

        if (isCheckRequired) {
            const entered = await this.getPreflightData(quiz, accessInfo, attempt, prefetch, title, siteId);
            Object.assign(preflightData, entered);
        }
        await AddonModQuizAccessRuleDelegate.getFixedPreflightData(
            rules,
            quiz,
            preflightData,
            attempt,
            prefetch,
            siteId,
        );

        try {
            return await this.validatePreflightData(
                quiz,
                accessInfo,
                preflightData,
                attempt,
                offline,
                prefetch,
                siteId,
            );
        } catch (error) {
            if (prefetch || (retrying && !isCheckRequired)) {
                throw error;
            }

            void wait(ERROR_DELAY).then(() => CoreDomUtils.showErrorModalDefault(error, 'core.error', true));

            return this.getAndCheckPreflightData(
                quiz,
                accessInfo,
                preflightData,
                attempt,
                offline,
                prefetch,
                title,
                siteId,
                true,
            );
        }
    }

    /** Asks the user. Rejects when the app doesn't know all of the rules, and when the user gives up. */
    async getPreflightData(
        quiz: QuizRecord,
        accessInfo: QuizAccessInfo | undefined,
        attempt: QuizAttempt | undefined,
        prefetch = false,
        title = 'addon.mod_quiz.startattempt',
        siteId?: string,
    ): Promise<QuizPreflightData> {
        const rules = accessInfo?.activerulenames ?? [];
        const unsupported = AddonModQuiz.getUnsupportedRules(rules);
        if (unsupported.length) {
            const message = Translate.instant('addon.mod_quiz.errorrulesnotsupported');

            throw new CoreError(`${message} ${JSON.stringify(unsupported)}`);
        }

        const { AddonModQuizPreflightModalComponent } = await import('../components/preflight-modal/preflight-modal');
        const entered = await CoreDomUtils.openModal<QuizPreflightData>({
            component: AddonModQuizPreflightModalComponent as Type<unknown>,
            componentProps: { title, quiz, attempt, prefetch, siteId, rules },
        });
        if (!entered) {
            throw new CoreCanceledError();
        }

        return entered;
    }

    /** Tries the data by starting the attempt, or by going on with it. Gives it back with the page to begin at. */
    async validatePreflightData(
        quiz: QuizRecord,
        accessInfo: QuizAccessInfo | undefined,
        preflightData: QuizPreflightData,
        attempt?: QuizAttempt,
        offline = false,
        prefetch = false,
        siteId?: string,
    ): Promise<QuizAttempt> {
        const rules = accessInfo?.activerulenames;

        try {
            const validated = attempt
                ? await this.continueAttempt(quiz, attempt, preflightData, offline, siteId)
                : await this.startAttempt(quiz, preflightData, offline, siteId);

            void AddonModQuizAccessRuleDelegate.notifyPreflightCheckPassed(
                rules,
                quiz,
                validated,
                preflightData,
                prefetch,
                siteId,
            );

            return validated;
        } catch (error) {
            if (isWebServiceError(error)) {
                // The next try has to find what the rules have forgotten.
                await AddonModQuizAccessRuleDelegate.notifyPreflightCheckFailed(
                    rules,
                    quiz,
                    attempt,
                    preflightData,
                    prefetch,
                    siteId,
                );
            }

            throw error;
        }
    }

    /** The last try may have begun one, and only the reply got lost: then the site gives no other, and the user goes on with it. */
    private async startAttempt(
        quiz: QuizRecord,
        preflightData: QuizPreflightData,
        offline: boolean,
        siteId?: string,
    ): Promise<QuizAttempt> {
        try {
            return await AddonModQuiz.startAttempt(quiz.id, preflightData, false, siteId);
        } catch (error) {
            const options = { cmId: quiz.coursemodule, readingStrategy: ReadingStrategy.ONLY_NETWORK, siteId };
            const begun = (await ignoreErrors(AddonModQuiz.getUserAttempts(quiz.id, options), [])).at(-1);
            if (!begun || AddonModQuiz.isAttemptFinished(begun.state)) {
                throw error;
            }

            return this.continueAttempt(quiz, begun, preflightData, offline, siteId);
        }
    }

    private async continueAttempt(
        quiz: QuizRecord,
        attempt: QuizAttempt,
        preflightData: QuizPreflightData,
        offline: boolean,
        siteId?: string,
    ): Promise<QuizAttempt> {
        const readingStrategy = offline ? ReadingStrategy.PREFER_CACHE : ReadingStrategy.ONLY_NETWORK;
        const options = { cmId: quiz.coursemodule, readingStrategy, siteId };

        if (attempt.state === QUIZ_ATTEMPT_STATES.OVERDUE || attempt.finishedOffline) {
            await AddonModQuiz.getAttemptSummary(attempt.id, preflightData, options);

            return attempt;
        }

        await AddonModQuiz.getAttemptData(attempt.id, attempt.currentpage ?? 0, preflightData, options);
        if (offline) {
            const stored = await ignoreErrors(AddonModQuizOffline.getAttemptById(attempt.id, siteId));
            attempt.currentpage = stored?.currentpage ?? attempt.currentpage;
        }

        return attempt;
    }

    // The way to a review.

    async getQuizIdByAttemptId(attemptId: number, options: ActivityWsOptions = {}): Promise<number> {
        const { attempt } = await AddonModQuiz.getAttemptReview(attemptId, options);
        if (!attempt.quiz) {
            throw new CoreError('Cannot get quiz ID.');
        }

        return attempt.quiz;
    }

    /** Opens the review of an attempt from anywhere. Never rejects: the user is told. */
    async handleReviewLink(
        attemptId: number,
        page?: number,
        quizId?: number,
        siteId = CoreSites.getCurrentSiteId(),
    ): Promise<void> {
        const modal = await CoreDomUtils.showModalLoading();

        try {
            const id = quizId || (await this.getQuizIdByAttemptId(attemptId, { siteId }));
            const module = await CoreCourse.getModuleBasicInfoByInstance(id, 'quiz', {
                siteId,
                readingStrategy: ReadingStrategy.PREFER_CACHE,
            });
            const path = ['mod_quiz', module.course, module.id, 'review', attemptId];

            await CoreNavigator.navigateToSitePath(path.join('/'), {
                params: { page: Number.isInteger(page) ? page : QUIZ_ALL_PAGES },
                siteId,
            });
        } catch (error) {
            await CoreDomUtils.showErrorModalDefault(error, 'An error occurred while loading the required data.');
        } finally {
            await modal.dismiss();
        }
    }

    // What screens show.

    /** What the user may see of results: nothing while the site can't tell. */
    getReviewOptions({ id, coursemodule }: QuizRecord, siteId?: string): Promise<QuizReviewOptions> {
        return ignoreErrors(AddonModQuiz.getCombinedReviewOptions(id, { cmId: coursemodule, siteId }), {
            someoptions: {},
            alloptions: {},
        });
    }

    /**
     * Adds to an attempt what is shown of it, in place.
     *
     * @param quiz With its own calculated data.
     * @param highlight Whether the attempt that has made the best grade is marked.
     * @param bestGrade As it is written.
     * @param isLastAttempt Only the last one can wait on the device. Unless given, it is looked up.
     */
    async setAttemptCalculatedData(
        quiz: QuizRecord,
        attempt: QuizAttempt,
        highlight = false,
        bestGrade?: string,
        isLastAttempt = true,
        siteId?: string,
    ): Promise<QuizAttempt> {
        attempt.rescaledGrade = AddonModQuiz.rescaleGrade(attempt.sumgrades, quiz, false);
        attempt.finished = AddonModQuiz.isAttemptFinished(attempt.state);
        attempt.readableMark =
            quiz.showMarkColumn && attempt.finished
                ? AddonModQuiz.formatGrade(attempt.sumgrades, quiz.decimalpoints)
                : '';
        attempt.readableGrade = '';

        if (quiz.showGradeColumn && attempt.finished) {
            attempt.readableGrade = AddonModQuiz.formatGrade(attempt.rescaledGrade, quiz.decimalpoints);
            attempt.highlightGrade =
                highlight &&
                !attempt.preview &&
                attempt.state === QUIZ_ATTEMPT_STATES.FINISHED &&
                attempt.readableGrade === bestGrade;
        }
        if (isLastAttempt) {
            attempt.finishedOffline = await AddonModQuiz.isAttemptFinishedOffline(attempt.id, siteId);
        }
        attempt.readableState = AddonModQuiz.getAttemptReadableState(quiz, attempt);

        return attempt;
    }

    /** Adds to a quiz what is shown of it, in place. */
    setQuizCalculatedData(quiz: QuizRecord, { someoptions, alloptions }: QuizReviewOptions): QuizRecord {
        quiz.sumGradesFormatted = AddonModQuiz.formatGrade(quiz.sumgrades, quiz.decimalpoints);
        quiz.gradeFormatted = AddonModQuiz.formatGrade(quiz.grade, quiz.decimalpoints);

        quiz.showAttemptColumn = quiz.attempts !== 1;
        quiz.showGradeColumn =
            someoptions[QUIZ_REVIEW_OPTIONS.MARKS] >= QUIZ_MARK_LEVELS.MARK_AND_MAX && AddonModQuiz.quizHasGrades(quiz);
        quiz.showMarkColumn = quiz.showGradeColumn && quiz.grade !== quiz.sumgrades;
        quiz.showFeedbackColumn = !!quiz.hasfeedback && !!alloptions[QUIZ_REVIEW_OPTIONS.OVERALL_FEEDBACK];

        return quiz;
    }

    /**
     * What the site says beside a question, as markup, apart from what the app shows by itself: its number, its state and its
     * mark.
     */
    getOtherInfo({ infoHtml = '' }: AttemptQuestion): string {
        const element = CoreDomUtils.convertToElement(infoHtml);
        element
            .querySelectorAll('.no, .state, .grade, .questionflag, a, button, input')
            .forEach(known => known.remove());

        return element.textContent?.trim() ? element.innerHTML : '';
    }

    /** The mark of a question, as markup. */
    getQuestionMarkFromHtml(html: string): string | undefined {
        return CoreDomUtils.getContentsOfElement(CoreDomUtils.convertToElement(html), '.grade');
    }
}

export const AddonModQuizHelper = makeSingleton(AddonModQuizHelperProvider);
