/*
 * Shows a quiz's page and leads from it to the player, to an attempt or to a review. Each reading
 * builds a whole overview, which replaces the one on the screen in a single step; extras that come
 * late lead to a second reading. The way to the player and back is kept in hasPlayed and
 * autoReview: a finished attempt is noted by an event, and its review opens either right on return
 * or once the site lists the attempt as finished. The download status sets showStatusSpinner,
 * which also blocks the main button.
 */
import { Component, inject, type OnDestroy } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { BASIC_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreConstants } from '@core/constants';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreCourseModuleMainActivityComponent } from '@core/features/course/classes/main-activity-component';
import type { ShowContent } from '@core/features/course/classes/main-resource-component';
import { CoreCourseModuleInfoComponent } from '@core/features/course/components/module-info/module-info';
import { CoreNavigator } from '@core/services/navigator';
import { CoreNetwork } from '@core/services/network';
import { CoreDomUtils } from '@core/services/utils/dom';
import { QUIZ_ALL_PAGES } from '@core/site-protocol/quiz';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { allPromises, ignoreErrors } from '@core/utils/promises';
import { isRefusedBySite } from '@core/utils/site-refusals';
import { AddonModQuizPrefetchHandler } from '../../services/handlers/prefetch';
import { AddonModQuiz, AddonModQuizProvider } from '../../services/quiz';
import { AddonModQuizSync } from '../../services/quiz-sync';
import type { QuizAttempt, QuizRecord, QuizStartChoice, QuizSyncOutcome } from '../../services/types';
import { type QuizOverview, readOverview } from './overview';

/**
 * What the event about a finished attempt carries. It is kept until its review is tried or the
 * page is entered by another way than from the player.
 */
interface FinishedAttempt {
    quizId: number;
    attemptId: number;

    /** The site knows. */
    synced: boolean;
}

/** The door of a quiz: its rules, what the user has done so far, and the button that leads into it. */
@Component({
    selector: 'addon-mod-quiz-index',
    imports: [BASIC_PARTS, CoreCourseModuleInfoComponent, CoreFormatTextDirective, CoreLoadingComponent, LIST_PARTS],
    templateUrl: './index.html',
    styleUrl: './index.scss',
})
export class AddonModQuizIndexComponent
    extends CoreCourseModuleMainActivityComponent<QuizSyncOutcome>
    implements OnDestroy
{
    protected override readonly service = AddonModQuiz;
    protected override readonly sender = AddonModQuizSync;

    protected override fetchContentDefaultError = 'addon.mod_quiz.errorgetquiz';

    /**
     * Undefined until the first reading succeeds. It is replaced as a whole, so comparing
     * references tells whether a newer one has arrived.
     */
    protected overview?: QuizOverview;

    /** In place of the main button, while the quiz is downloaded. */
    protected showStatusSpinner = true;

    /**
     * Set as soon as the quiz is known, before its overview is read. If that reading fails, a
     * refresh can still invalidate the quiz's data.
     */
    private candidateQuiz?: QuizRecord;

    /** The user went from here to the questions. */
    private hasPlayed = false;

    /** The attempt whose review opens by itself. */
    private autoReview?: FinishedAttempt;
    private finishedObserver?: ListenerHandle;
    private readonly route = inject(ActivatedRoute);

    protected override prepare(): void {
        super.prepare();
        this.loader.followTime();
        this.finishedObserver = CoreEvents.on(
            AddonModQuizProvider.ATTEMPT_FINISHED_EVENT,
            (data: unknown) => {
                const finished = data as FinishedAttempt;
                // The event tells of any quiz of this site, so those of others are passed over.
                // Before the first overview is there, nothing matches.
                if (finished.quizId === this.overview?.quiz.id) {
                    this.autoReview = finished;
                }
            },
            this.siteId,
        );
    }

    override ngOnDestroy(): void {
        super.ngOnDestroy();
        this.finishedObserver?.off();
    }

    override ionViewDidEnter(): void {
        super.ionViewDidEnter();
        // Only openQuiz sets this flag. Whoever enters the page in another way, for example back
        // from viewAttempt, loses a waiting review, so that it doesn't open out of context.
        if (this.hasPlayed) {
            this.hasPlayed = false;
            void this.returnFromPlayer();
        } else {
            this.autoReview = undefined;
        }
    }

    /** A teacher may still have to read something. */
    protected isGraded({ sumgrades }: QuizAttempt): boolean {
        // A grade of 0 is a number too and counts as graded, while null or a missing value
        // doesn't.
        return typeof sumgrades === 'number';
    }

    protected get isDownloading(): boolean {
        return this.currentStatus === CoreConstants.DOWNLOADING;
    }

    protected async attemptQuiz(): Promise<void> {
        const { quiz } = this.overview ?? {};
        if (!quiz || this.showStatusSpinner) {
            return;
        }

        // A quiz that can be taken offline needs a current copy first. Any other quiz, and one
        // already downloaded, goes straight to the player.
        if (AddonModQuiz.isQuizOffline(quiz) && this.currentStatus !== CoreConstants.DOWNLOADED) {
            // Read before the download starts, because currentStatus may change while it runs.
            const isOutdated = this.currentStatus === CoreConstants.OUTDATED;

            // Set before the first wait, so that a second tap ends at the check above instead of
            // starting another download.
            this.showStatusSpinner = true;
            try {
                await AddonModQuizPrefetchHandler.prefetch(this.module, this.courseId, true);
            } catch (error) {
                // Whoever cancels stays on this page without a message. The finally block still
                // brings the button back.
                if (CoreDomUtils.isCanceledError(error)) {
                    return;
                }
                // Whoever has begun on this device, or has an older copy, can go on with it. Others need the site: perhaps
                // it only lacks a picture.
                const isPlayable = this.hasOffline || isOutdated || (CoreNetwork.isOnline() && !isRefusedBySite(error));
                // For example, without a connection, with no answers on the device and no older
                // copy, the error is shown and the player stays closed. With a connection, a
                // failure that isn't a refusal by the site lets the user go on.
                if (!isPlayable) {
                    void CoreDomUtils.showErrorModalDefault(error, 'core.errordownloading', true);

                    return;
                }
            } finally {
                this.showStatusSpinner = false;
            }
            if (!CoreNavigator.isStaying(this.route)) {
                // Whoever has gone on meanwhile isn't taken back.
                return;
            }
        }

        await this.openQuiz();
    }

    protected async viewAttempt(attemptId: number): Promise<void> {
        await this.openPage(`attempt/${attemptId}`);
    }

    protected override async invalidateContent(): Promise<void> {
        // Until a quiz has been read there is no id, and only the course's list of quizzes is
        // invalidated.
        const { id } = this.candidateQuiz ?? {};

        await allPromises([
            AddonModQuiz.invalidateQuizData(this.courseId),
            ...(id
                ? [
                      AddonModQuiz.invalidateUserAttemptsForUser(id),
                      AddonModQuiz.invalidateQuizAccessInformation(id),
                      AddonModQuiz.invalidateQuizRequiredQtypes(id),
                      AddonModQuiz.invalidateAttemptAccessInformation(id),
                      AddonModQuiz.invalidateCombinedReviewOptionsForUser(id),
                      AddonModQuiz.invalidateUserBestGradeForUser(id),
                      AddonModQuiz.invalidateGradeFromGradebook(this.courseId),
                  ]
                : []),
        ]);
    }

    protected override async fetchContent(refresh = false): Promise<ShowContent> {
        const quiz = await AddonModQuiz.getQuiz(this.courseId, this.module.id);
        this.candidateQuiz = quiz;
        const overview = await readOverview(quiz, this.siteId);

        // Nothing on the screen changes before the caller runs this function, so a reading that
        // fails leaves the old content as it was. The overview is set first, because
        // reviewSentAttempt leads to code that reads its access information. The status and the
        // extras are not waited for.
        return () => {
            this.overview = overview;
            this.description = quiz.intro;
            this.dataRetrieved.emit(quiz);
            void this.followStatus(refresh);
            this.reviewSentAttempt(overview);
            void ignoreErrors(this.addExtras(overview));
        };
    }

    protected override async sync(): Promise<QuizSyncOutcome> {
        // Asks for the quiz itself instead of using the overview, so that sending doesn't depend
        // on content having been shown.
        const quiz = await AddonModQuiz.getQuiz(this.courseId, this.module.id);

        return AddonModQuizSync.syncQuiz(quiz, true, this.siteId);
    }

    protected override isRefreshSyncNeeded(syncEventData: unknown): boolean {
        const { quizId, attemptFinished } = syncEventData as { quizId: number; attemptFinished: boolean };

        // Comes before the comparison of ids, so completion is checked also when the finished
        // attempt belongs to another quiz.
        if (attemptFinished) {
            this.checkCompletion();
        }
        if (quizId !== this.overview?.quiz.id) {
            return false;
        }

        void this.content?.scrollToTop();

        return true;
    }

    protected override showStatus(status: string, previousStatus?: string): void {
        this.showStatusSpinner = status === CoreConstants.DOWNLOADING;

        // Only the step from downloading to downloaded reads the content again. A quiz found
        // downloaded must not, since each reading follows the status anew.
        if (status === CoreConstants.DOWNLOADED && previousStatus === CoreConstants.DOWNLOADING) {
            // The download may have begun an attempt.
            void this.showLoadingAndFetch();
        }
    }

    private async addExtras(overview: QuizOverview): Promise<void> {
        const { lateExtras, quiz } = overview;
        if (!lateExtras) {
            return;
        }

        // Waiting first means that the second reading gets the same promise already settled, so
        // the extras are not requested twice.
        await lateExtras;
        const complete = await readOverview(quiz, this.siteId, lateExtras);
        // If the page was refreshed meanwhile, its newer overview stays and this one is dropped.
        if (this.overview === overview) {
            this.overview = complete;
        }
    }

    private async openQuiz(): Promise<void> {
        // Set before the page changes, so that ionViewDidEnter finds it on the way back.
        this.hasPlayed = true;
        // Whoever comes back to the player later, when this attempt is over, is asked before another one begins.
        const after = this.overview?.attempts.at(-1)?.id ?? 0;
        await this.openPage('player', { choice: { after } satisfies QuizStartChoice });
    }

    private async followStatus(refresh: boolean): Promise<void> {
        try {
            await this.setStatusListener(refresh);
        } catch {
            // The spinner is on from the start. Without this, a status that can't be read would
            // block the main button for good.
            this.showStatusSpinner = false;
        }
    }

    private async returnFromPlayer(): Promise<void> {
        const { autoReview } = this;
        // Only an attempt that the site knows can be reviewed at once. Another one stays in
        // autoReview, and reviewSentAttempt looks at it after each reading.
        const reviewing = autoReview?.synced ? this.goToAutoReview(autoReview) : undefined;
        if (reviewing) {
            // Cleared before the refresh, whose content would otherwise make reviewSentAttempt
            // open the same review a second time.
            this.autoReview = undefined;
        }

        this.showLoading = true;
        void this.content?.scrollToTop();
        // A review that can't be read doesn't reject here, so the refresh still follows.
        await reviewing;
        await this.refreshContent(true);
        this.showLoading = false;
    }

    /** An attempt that was handed in on the device has reached the site. */
    private reviewSentAttempt({ lastFinished }: QuizOverview): void {
        const { autoReview } = this;

        // While attempt 5 waits, a last finished attempt 4 changes nothing, whereas 5 or a later
        // one shows that the site has it.
        if (autoReview && lastFinished && lastFinished.id >= autoReview.attemptId) {
            this.autoReview = undefined;
            // The waiting review is dropped even when another page is in front, so it doesn't pop
            // up later.
            if (this.isCurrentView) {
                void this.goToAutoReview(autoReview);
            }
        }
    }

    private async goToAutoReview({ attemptId }: FinishedAttempt): Promise<void> {
        // Done before the check below, since an attempt may complete the activity also where
        // reviews aren't allowed.
        this.checkCompletion();
        if (!this.overview?.quizAccessInfo.canreviewmyattempts) {
            return;
        }

        try {
            // The review is fetched before its page opens, so a failure leaves the user here
            // instead of on an empty page. Fetching takes time, hence the check that the user
            // hasn't left.
            await AddonModQuiz.getAttemptReview(attemptId, { page: QUIZ_ALL_PAGES, cmId: this.module.id });
            if (CoreNavigator.isStaying(this.route)) {
                await this.openPage(`review/${attemptId}`);
            }
        } catch {
            // It can't be seen now.
        }
    }
}
