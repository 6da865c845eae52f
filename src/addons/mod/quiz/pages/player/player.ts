import {
    Component,
    ElementRef,
    inject,
    type OnDestroy,
    type OnInit,
    type QueryList,
    ViewChild,
    ViewChildren,
} from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { CoreNetworkError } from '@core/classes/errors/networkerror';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadErrorComponent } from '@core/components/load-error/load-error';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreTimerComponent } from '@core/components/timer/timer';
import { CoreQuestionHelper } from '@core/features/question/services/question-helper';
import type { AttemptQuestion, QuestionBehaviourButton } from '@core/features/question/services/types';
import type { CanLeave } from '@core/guards/can-leave';
import { CoreNavigator } from '@core/services/navigator';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { QUIZ_ATTEMPT_STATES } from '@core/site-protocol/quiz';
import { NgZone } from '@core/singletons/angular';
import { CoreDirectivesRegistry } from '@core/singletons/directives-registry';
import { CoreEvents } from '@core/singletons/events';
import { CoreForms } from '@core/singletons/forms';
import { ModalController } from '@core/singletons/ionic';
import { CoreTime } from '@core/singletons/time';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors, promiseWorks } from '@core/utils/promises';
import { getSiteClock } from '@core/utils/site-clock';
import { isRefusedBySite } from '@core/utils/site-refusals';
import { nextTick, wait } from '@core/utils/timing';
import { type AttemptSummary, summarize } from '../../classes/attempt-summary';
import { AttemptTimer } from '../../classes/attempt-timer';
import { AddonModQuizAutoSave, isOutOfSequence } from '../../classes/auto-save';
import { handIn, HandInOutcome } from '../../classes/hand-in';
import { PlayedAttempt } from '../../classes/played-attempt';
import { scrollToQuestion } from '../../classes/scroll-to-question';
import { AddonModQuizHeaderComponent } from '../../components/header/header';
import {
    AddonModQuizNavigationModalComponent,
    type QuizNavigationChoice,
} from '../../components/navigation-modal/navigation-modal';
import { AddonModQuizQuestionComponent } from '../../components/question/question';
import { AddonModQuizSummaryComponent } from '../../components/summary/summary';
import { QUIZ_COMPONENT } from '../../component';
import { AddonModQuizModuleHandlerService } from '../../services/handlers/module';
import { AddonModQuiz, AddonModQuizProvider } from '../../services/quiz';
import { AddonModQuizHelper } from '../../services/quiz-helper';
import type { QuizAttempt } from '../../services/types';
import { logViewPage, logViewSummary } from './views';

/** In place of a page: the list of all questions, from which the attempt is handed in. */
const SUMMARY = -1;

/** Milliseconds. */
const QUICK = 300;

/** From then on answers are watched, whatever is missing on the page. Milliseconds. */
const LONGEST_DRAWING = 5000;

/** Where the learner answers the questions of a quiz, page by page, and hands them in. */
@Component({
    selector: 'page-addon-mod-quiz-player',
    imports: [
        AddonModQuizHeaderComponent,
        AddonModQuizQuestionComponent,
        AddonModQuizSummaryComponent,
        CoreEmptyBoxComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CoreTimerComponent,
        PAGE_PARTS,
    ],
    templateUrl: './player.html',
    styleUrl: './player.scss',
})
export class AddonModQuizPlayerPage implements CanLeave, OnInit, OnDestroy {
    @ViewChild(IonContent) protected content?: IonContent;
    @ViewChildren(AddonModQuizQuestionComponent)
    protected questionComponents!: QueryList<AddonModQuizQuestionComponent>;

    protected courseId = 0;
    protected cmId = 0;
    protected loaded = false;
    protected loadFailed = false;

    /** Another one each time that the screen is seen: what began before goes no further. */
    protected played = new PlayedAttempt(0, 0, '');

    protected questions: AttemptQuestion[] = [];

    /** All questions of the attempt. */
    protected navigation: AttemptQuestion[] = [];
    protected pageCount = 0;
    protected nextPage = -2;
    protected previousPage = -1;

    /** While the learner looks at the whole attempt, in place of a page. */
    protected summary?: AttemptSummary;

    protected readonly timer = new AttemptTimer(
        getSiteClock(CoreSites.getCurrentSite()?.getURL() ?? ''),
        () => void this.timeUp(),
    );
    protected readableTimeLimit?: string;
    protected autoSaveError = false;

    private autoSave!: AddonModQuizAutoSave;

    /** The attempt after which the learner wants a new one: 0 for none. The address alone begins nothing. */
    private wantedAfter?: number;
    private isDataLoaded = false;

    /** The list of questions is older than the newest answers. */
    private reloadNavigation = false;
    private timeUpCalled = false;

    /** The device's clock has jumped, and the site could not be asked. */
    private isTimeDoubted = false;
    private forceLeave = false;
    private changingPage?: Promise<void>;
    private readonly element: HTMLElement = inject(ElementRef).nativeElement;
    private readonly keepTab = (event: BeforeUnloadEvent): void => {
        if (!this.played.isClosed && this.autoSave.hasUnsavedAnswers) {
            void this.autoSave.keepNow();
            event.preventDefault();
        }
    };
    private readonly connections = CoreNetwork.onConnectShouldBeStable().subscribe(() => {
        if (this.isTimeDoubted) {
            NgZone.run(() => void this.timeUp());
        }
    });

    async ngOnInit(): Promise<void> {
        let siteId: string;

        try {
            siteId = CoreSites.getRequiredCurrentSite().getId();
            this.cmId = CoreNavigator.getRequiredRouteNumberParam('cmId');
            this.courseId = CoreNavigator.getRequiredRouteNumberParam('courseId');
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
            void CoreNavigator.back();

            return;
        }

        this.wantedAfter = CoreNavigator.getRouteNumberParam('after');
        this.played = new PlayedAttempt(this.courseId, this.cmId, siteId);
        this.autoSave = new AddonModQuizAutoSave(
            this.element,
            'addon-mod_quiz-player-form',
            '#addon-mod_quiz-connection-error-button',
            siteId,
        );
        this.autoSave.onError().subscribe(hasError => (this.autoSaveError = hasError));
        window.addEventListener('beforeunload', this.keepTab);
        await this.start();
    }

    ngOnDestroy(): void {
        this.close();
        this.timer.off();
        this.connections.unsubscribe();
        window.removeEventListener('beforeunload', this.keepTab);
    }

    ionViewDidEnter(): void {
        const { siteId, preflightData, isClosed } = this.played;
        if (!isClosed) {
            return;
        }

        // The learner was in another tab of the menu, and the attempt has gone on since.
        this.played = new PlayedAttempt(this.courseId, this.cmId, siteId, preflightData);
        this.isDataLoaded = false;
        void this.start();
    }

    async ionViewWillLeave(): Promise<void> {
        const modal = await ModalController.getTop();
        await modal?.dismiss();
    }

    ionViewDidLeave(): void {
        this.close();
    }

    async canLeave(): Promise<boolean> {
        const { siteId } = this.played;

        if (this.forceLeave || !this.questions.length || this.summary) {
            return true;
        }
        if (!CoreSites.isLoggedIn() || !CoreSites.isCurrentSite(siteId)) {
            // Whoever has to sign in again finds the answers on the device.
            await this.autoSave.keepNow();

            return true;
        }

        try {
            await this.whileSending(() => this.processAttempt(false, false));
        } catch {
            // An attempt that is made on the device has nowhere else to go.
            const isKept = this.autoSave.isKept && !this.played.offline;
            const question = isKept ? 'confirmleavequizonerror' : 'confirmleavefull';
            await CoreDomUtils.showConfirm(Translate.instant(`addon.mod_quiz.${question}`));
            CoreForms.triggerFormCancelledEvent(this.getForm(), siteId);
        }

        return true;
    }

    /** @param mayBegin Whether the learner wants a new attempt, should there be none to go on with. */
    protected async start(mayBegin = false): Promise<void> {
        const { played } = this;

        this.loaded = false;
        this.loadFailed = false;
        try {
            if (!this.isDataLoaded) {
                await played.fetchData();
                this.isDataLoaded = true;
            }
            if (!played.newAttempt || mayBegin || this.wantedAfter === (played.lastAttempt?.id ?? 0)) {
                await this.startOrContinueAttempt();
            }
        } catch (error) {
            if (!played.isClosed) {
                this.loadFailed = !CoreDomUtils.isCanceledError(error);
                void CoreDomUtils.showErrorModalDefault(error, 'addon.mod_quiz.errorgetquiz', true);
            }
        }
        this.loaded ||= !played.isClosed;
    }

    protected readonly openNavigation = async (): Promise<void> => {
        if (this.reloadNavigation) {
            const modal = await CoreDomUtils.showModalLoading();
            await ignoreErrors(this.loadNavigation());
            await modal.dismiss();
            this.reloadNavigation = false;
        }

        const choice = await CoreDomUtils.openSideModal<QuizNavigationChoice>({
            component: AddonModQuizNavigationModalComponent,
            componentProps: {
                navigation: this.navigation,
                summaryShown: !!this.summary,
                currentPage: this.played.attempt?.currentpage,
                isReview: false,
                canJump: !this.played.isSequential && (!this.summary || this.summary.canReturn),
            },
        });

        if (choice) {
            void this.changePage(choice.page, true, choice.slot);
        }
    };

    protected readonly openQuestion = ({ page, slot }: AttemptQuestion): Promise<void> =>
        this.changePage(page, false, slot);

    /** @param page -1 for the summary. */
    protected async changePage(page: number, fromModal = false, slot?: number): Promise<void> {
        if (this.changingPage) {
            return;
        }

        this.changingPage = this.performChangePage(page, fromModal, slot);
        try {
            await this.changingPage;
        } finally {
            this.changingPage = undefined;
        }
    }

    protected async behaviourButtonClicked(button: QuestionBehaviourButton): Promise<void> {
        const { played, questions } = this;
        if (!(await promiseWorks(CoreDomUtils.showConfirm(Translate.instant('core.areyousure'))))) {
            return;
        }

        try {
            await this.whileSending(async () => {
                await this.autoSave.sendPage(played.quiz!, questions, typed =>
                    played.processButton(questions, typed, button),
                );
                this.reloadNavigation = true;
                await this.reloadPage();
            });
        } catch (error) {
            void CoreDomUtils.showErrorModalDefault(error, 'addon.mod_quiz.erroraction', true);
        }
    }

    protected showAutoSaveError(event?: Event): void {
        void this.autoSave.showAutoSaveError(event);
    }

    protected async finishAttempt(): Promise<void> {
        const { unansweredCount = 0 } = this.summary ?? {};
        const question = unansweredCount ? 'confirmhandinunanswered' : 'confirmhandin';
        await CoreDomUtils.showConfirm(
            Translate.instant(`addon.mod_quiz.${question}`, { $a: unansweredCount }),
            undefined,
            Translate.instant('addon.mod_quiz.submitallandfinish'),
        );

        // The time may have run out meanwhile.
        if (!this.forceLeave) {
            await this.handIn(false);
        }
    }

    /** Runs once, when the clock has reached the end of the attempt. */
    protected async timeUp(): Promise<void> {
        const { attempt, isClosed } = this.played;
        if (this.timeUpCalled || this.forceLeave || !attempt || isClosed) {
            return;
        }

        this.timeUpCalled = true;
        await ignoreErrors(this.changingPage);
        if (this.timer.clock.isSure || !(await this.hasTimeLeft())) {
            await this.handIn(true);
        }
    }

    // Loading.

    private async startOrContinueAttempt(): Promise<void> {
        const { played, timer } = this;
        const { newAttempt } = played;
        const { timelimit } = played.quiz!;

        this.readableTimeLimit = timelimit ? CoreTime.formatTime(timelimit) : undefined;
        const startedAt = Date.now();
        const attempt = await played.startOrContinueAttempt();
        if (newAttempt && attempt.timestart && !timer.clock.isSure) {
            timer.clock.hear(attempt.timestart * 1000, startedAt);
        }
        this.pageCount = AddonModQuiz.getPagesFromLayout(attempt.layout).length;

        const warnings = await played.sendTypedAnswers();
        if (warnings.length) {
            void CoreDomUtils.showAlert(undefined, CoreTextUtils.buildMessage(warnings));
        }
        await this.loadNavigation();

        if (attempt.state === QUIZ_ATTEMPT_STATES.OVERDUE || attempt.finishedOffline) {
            await this.loadSummary();
        } else {
            await this.loadPage(attempt.currentpage ?? 0);
        }
    }

    private async loadPage(page: number, options = this.played.readOptions): Promise<void> {
        const { played } = this;
        const { isSequential } = played;

        if (isSequential) {
            await logViewPage(played, page);
        }
        const { attempt, questions, nextpage } = await played.readPage(page, options);

        for (const question of questions) {
            question.readableMark = AddonModQuizHelper.getQuestionMarkFromHtml(question.html);
            CoreQuestionHelper.extractQuestionInfoBox(question, '.info');
            if (AddonModQuiz.isQuestionBlocked(question)) {
                question.type = 'description';
            }
        }

        this.autoSave.leavePage();
        played.attempt = { ...attempt, currentpage: page };
        this.questions = questions;
        this.nextPage = nextpage;
        this.previousPage = isSequential ? -1 : page - 1;
        this.summary = undefined;

        if (!isSequential) {
            void logViewPage(played, page);
        }
        this.timer.watch({
            attempt: played.attempt,
            endTime: played.attemptAccessInfo?.endtime ?? 0,
            rules: played.quizAccessInfo?.activerulenames ?? [],
        });
        void this.watchAnswers();
    }

    private async loadSummary(): Promise<void> {
        const { played } = this;
        const questions = await played.readSummary();

        this.autoSave.leavePage();
        this.navigation = questions;
        this.reloadNavigation = false;
        this.summary = summarize(played.quiz!, played.attempt!, questions);
        void logViewSummary(played);
    }

    private async loadNavigation(): Promise<void> {
        this.navigation = await this.played.readSummary();
    }

    // Changing pages.

    private async performChangePage(page: number, fromModal: boolean, slot?: number): Promise<void> {
        const { attempt, isSequential } = this.played;
        const isSummary = page === SUMMARY;
        if (!attempt || (!isSummary && (attempt.state === QUIZ_ATTEMPT_STATES.OVERDUE || attempt.finishedOffline))) {
            return;
        }

        const isCurrent = page === attempt.currentpage && !this.summary;
        if (isCurrent && slot !== undefined) {
            return scrollToQuestion(this.element, slot);
        }
        if (isCurrent || (isSummary && this.summary) || (fromModal && isSequential && !isSummary)) {
            return;
        }

        const { summary, questions } = this;
        await this.whileSending(async () => {
            if (this.summary || (await this.savePage())) {
                await this.showPage(page);
            }
        });
        if (summary !== this.summary || questions !== this.questions) {
            await this.focusHeading();
        }
        if (slot !== undefined) {
            await scrollToQuestion(this.element, slot);
        }
    }

    /** The keyboard goes on at the top of the new page, and who can't see it hears where they are. */
    private async focusHeading(): Promise<void> {
        await nextTick();
        const heading = this.element.querySelector<HTMLElement>('.core-quiz-page h2');

        heading?.setAttribute('tabindex', '-1');
        heading?.focus({ preventScroll: true });
    }

    private async showPage(page: number): Promise<void> {
        const { played } = this;

        try {
            await (page === SUMMARY ? this.loadSummary() : this.loadPage(page));
            void this.content?.scrollToTop();
        } catch (error) {
            if (played.isClosed) {
                return;
            }
            if (played.isSequential && !played.offline && page !== SUMMARY) {
                // The site has the answers of the old page, and may take no others: it has to say where the learner is.
                this.autoSave.leavePage();
                this.questions = [];
                this.isDataLoaded = false;
                this.loadFailed = true;
            }
            void CoreDomUtils.showErrorModalDefault(error, 'addon.mod_quiz.errorgetquestions', true);
        }
    }

    private async savePage(): Promise<boolean> {
        try {
            await this.processAttempt(false, false);
            this.reloadNavigation = true;

            return true;
        } catch (error) {
            void CoreDomUtils.showErrorModalDefault(error, 'addon.mod_quiz.errorsaveattempt', true);

            return false;
        }
    }

    /** Reads the page again that the site has changed. */
    private async reloadPage(): Promise<void> {
        const { attempt, readOptions } = this.played;
        const scroll = await this.content?.getScrollElement();
        const position = scroll?.scrollTop;

        await this.loadPage(attempt?.currentpage ?? 0, {
            ...readOptions,
            readingStrategy: ReadingStrategy.ONLY_NETWORK,
        });
        if (position) {
            await wait(50);
            await this.content?.scrollToPoint(0, position);
        }
    }

    // Saving.

    private async watchAnswers(): Promise<void> {
        const { questions, played } = this;

        await nextTick();
        await Promise.race([
            CoreDirectivesRegistry.waitDirectivesReady(this.element, 'core-question'),
            wait(LONGEST_DRAWING),
        ]);
        // Their last fields are drawn.
        await nextTick();
        if (questions === this.questions && !this.summary && !played.isClosed) {
            const { preflightData, offline } = played;

            this.autoSave.startCheckChangesProcess({
                quiz: played.quiz!,
                attempt: played.attempt!,
                questions,
                preflightData,
                offline,
                clock: this.timer.clock,
                fixSequenceChecks: () => this.fixSequenceChecks(),
            });
        }
    }

    /** Sends the page on the screen. On the summary there is none. */
    private async processAttempt(userFinish: boolean, timeUp: boolean, retrying = false): Promise<void> {
        const { played } = this;
        const quiz = played.quiz!;
        const questions = this.summary ? [] : this.questions;

        try {
            await this.autoSave.sendPage(quiz, questions, typed =>
                played.processAttempt(questions, typed, userFinish, timeUp),
            );
        } catch (error) {
            if (!isOutOfSequence(error) || !(await promiseWorks(this.fixSequenceChecks())) || retrying) {
                throw error;
            }

            return this.processAttempt(userFinish, timeUp, true);
        }

        const form = this.getForm();
        if (form) {
            CoreForms.triggerFormSubmittedEvent(form, !played.offline, played.siteId);
        }
        await CoreQuestionHelper.clearTmpData(questions, QUIZ_COMPONENT, quiz.coursemodule);
    }

    private async fixSequenceChecks(): Promise<void> {
        const checks = await this.played.readSequenceChecks();
        const hosts = this.questionComponents.map(({ host }) => host);
        const isNew = (slot: number): boolean =>
            hosts.some(host => host?.question?.slot === slot && host.seqCheck.value !== checks[slot]?.value);

        this.autoSave.leaveToSite(Object.keys(checks).map(Number).filter(isNew));
        hosts.forEach(host => host?.updateSequenceCheck(checks));
    }

    // The end.

    /** What the site can't take now waits on the device, and the learner is done all the same. */
    private async handIn(isTimeUp: boolean): Promise<void> {
        const { played } = this;
        const { offline, siteId } = played;

        try {
            const outcome = await this.whileSending(() =>
                handIn({
                    quiz: played.quiz!,
                    attempt: played.attempt!,
                    offline,
                    isTimeUp,
                    siteId,
                    send: () => this.processAttempt(!isTimeUp || offline, isTimeUp),
                    refresh: () => played.refreshAttempt(),
                }),
            );

            if (outcome === HandInOutcome.OVERDUE) {
                await this.loadSummary();
                void CoreDomUtils.showAlert(undefined, Translate.instant('addon.mod_quiz.timeupoverdue'));
            } else if (outcome === HandInOutcome.OPEN) {
                await ignoreErrors(this.fixSequenceChecks());
                this.askAgain();
            } else {
                await this.leaveFinished(outcome === HandInOutcome.DONE, isTimeUp);
            }
        } catch (error) {
            void CoreDomUtils.showErrorModalDefault(error, 'addon.mod_quiz.errorsaveattempt', true);
            if (isTimeUp) {
                this.askAgain();
            }
        }
    }

    /**
     * Finds out whether the clock was right. An attempt can't be taken back once it is handed in, so the site has to tell. Where
     * it can't, a clock that has jumped proves nothing.
     */
    private async hasTimeLeft(): Promise<boolean> {
        const { timer } = this;
        const sentAt = Date.now();

        try {
            const attempt = await this.sendAndRefresh();
            if (attempt?.state !== QUIZ_ATTEMPT_STATES.IN_PROGRESS || !attempt.timemodified) {
                return false;
            }
            if (!timer.clock.isSure) {
                timer.clock.hear(attempt.timemodified * 1000, sentAt);
            }
            this.isTimeDoubted = false;
        } catch (error) {
            if (isRefusedBySite(error)) {
                return false;
            }
            if (timer.clock.ignoreJump() && timer.hasTimeLeft) {
                this.isTimeDoubted = true;
                void CoreDomUtils.showAlert(undefined, Translate.instant('addon.mod_quiz.timedoubted'));
            }
        }
        if (!timer.hasTimeLeft) {
            return false;
        }

        this.timeUpCalled = false;
        timer.update();

        return true;
    }

    /** What the site notes for the attempt tells what time it is there. */
    private async sendAndRefresh(): Promise<QuizAttempt | undefined> {
        const { played } = this;
        if (played.offline || !CoreNetwork.isOnline()) {
            throw new CoreNetworkError();
        }

        return this.whileSending(async () => {
            await this.processAttempt(false, false);
            await ignoreErrors(this.fixSequenceChecks());

            return played.refreshAttempt();
        });
    }

    private askAgain(): void {
        this.timeUpCalled = false;
        this.timer.askAgain();
    }

    private async leaveFinished(synced: boolean, isTimeUp: boolean): Promise<void> {
        const { quiz, lastAttempt, siteId, isClosed } = this.played;

        this.forceLeave = true;
        await ignoreErrors(AddonModQuiz.invalidateAllQuizData(quiz!.id, this.courseId, lastAttempt!.id, siteId));
        CoreEvents.trigger(
            AddonModQuizProvider.ATTEMPT_FINISHED_EVENT,
            { quizId: quiz!.id, attemptId: lastAttempt!.id, synced },
            siteId,
        );
        if (isTimeUp) {
            const key = synced ? 'timeuphandedin' : 'timeupkept';
            void CoreDomUtils.showAlert(undefined, Translate.instant(`addon.mod_quiz.${key}`));
        } else {
            void CoreDomUtils.showToast(`addon.mod_quiz.${synced ? 'handedin' : 'handedinoffline'}`, true);
        }
        if (isClosed) {
            return;
        }

        await CoreNavigator.back();
        // Whoever followed a link, or had to sign in again, didn't come from there.
        const quizPath = `${AddonModQuizModuleHandlerService.PAGE_NAME}/${this.courseId}/${this.cmId}`;
        if (!CoreNavigator.getCurrentPath().endsWith(`/${quizPath}`)) {
            await CoreNavigator.navigateToSitePath(quizPath);
        }
    }

    // The rest.

    /** Nothing of the screen goes on when it isn't seen. */
    private close(): void {
        if (this.played.isClosed) {
            return;
        }

        this.played.close();
        this.questions = [];
        this.timer.stop();
        this.autoSave?.leavePage();
        this.autoSave?.hideAutoSaveError();
    }

    /** Nothing can be changed meanwhile. What is quick happens without a notice. */
    private async whileSending<T>(work: () => Promise<T>): Promise<T> {
        const focused = document.activeElement as HTMLElement | null;
        let modal: ReturnType<typeof CoreDomUtils.showModalLoading> | undefined;
        const timer = setTimeout(() => (modal = CoreDomUtils.showModalLoading('core.sending', true)), QUICK);

        this.element.inert = true;
        try {
            return await work();
        } finally {
            clearTimeout(timer);
            await (await modal)?.dismiss();
            this.element.inert = false;
            if (document.activeElement === document.body) {
                focused?.focus({ preventScroll: true });
            }
        }
    }

    private getForm(): ElementRef<HTMLElement> | undefined {
        const form = this.autoSave.getForm();

        return form ? new ElementRef<HTMLElement>(form) : undefined;
    }
}
