import { NgTemplateOutlet } from '@angular/common';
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
import { CoreCanceledError } from '@core/classes/errors/cancelederror';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadErrorComponent } from '@core/components/load-error/load-error';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreTimerComponent } from '@core/components/timer/timer';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import type { ActivityWsOptions } from '@core/features/course/services/types';
import { CoreQuestionHelper } from '@core/features/question/services/question-helper';
import type {
    AttemptQuestion,
    QuestionAnswersMap,
    QuestionBehaviourButton,
    QuestionHiddenInput,
} from '@core/features/question/services/types';
import type { CanLeave } from '@core/guards/can-leave';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreNavigator } from '@core/services/navigator';
import { CoreOutboxJob } from '@core/services/outbox-job';
import { CoreSites } from '@core/services/sites';
import { CoreSync } from '@core/services/sync';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { QUESTION_STATES } from '@core/site-protocol/question';
import { QUIZ_ATTEMPT_STATES } from '@core/site-protocol/quiz';
import { CoreDirectivesRegistry } from '@core/singletons/directives-registry';
import { CoreDom } from '@core/singletons/dom';
import { CoreEvents } from '@core/singletons/events';
import { CoreForms } from '@core/singletons/forms';
import { ModalController } from '@core/singletons/ionic';
import { CoreTime } from '@core/singletons/time';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors, promiseWorks } from '@core/utils/promises';
import { nextTick, wait } from '@core/utils/timing';
import { Alarm } from '../../classes/alarm';
import { AddonModQuizAutoSave, isOutOfSequence } from '../../classes/auto-save';
import { handIn, HandInOutcome } from '../../classes/hand-in';
import { SiteClock } from '../../classes/site-clock';
import {
    AddonModQuizNavigationModalComponent,
    type QuizNavigationChoice,
} from '../../components/navigation-modal/navigation-modal';
import { AddonModQuizQuestionComponent } from '../../components/question/question';
import { getQuestionStateIcon } from '../../components/question-state-icon';
import { QUIZ_COMPONENT } from '../../component';
import { AddonModQuizModuleHandlerService } from '../../services/handlers/module';
import { AddonModQuiz, AddonModQuizProvider } from '../../services/quiz';
import { AddonModQuizHelper } from '../../services/quiz-helper';
import { AddonModQuizOffline } from '../../services/quiz-offline';
import { AddonModQuizSync } from '../../services/quiz-sync';
import type {
    AttemptAccessInfo,
    QuizAccessInfo,
    QuizAttempt,
    QuizPreflightData,
    QuizRecord,
} from '../../services/types';

/** In place of a page: the list of all questions, from which the attempt is handed in. */
const SUMMARY = -1;

/** When the site says that there is time left, it is asked again so much later. Milliseconds. */
const ASK_AGAIN = 30_000;

/** Milliseconds. */
const QUICK = 300;

/** From then on answers are watched, whatever is missing on the page. Milliseconds. */
const LONGEST_DRAWING = 5000;

/** Where the learner answers the questions of a quiz, page by page, and hands them in. */
@Component({
    selector: 'page-addon-mod-quiz-player',
    imports: [
        AddonModQuizQuestionComponent,
        CoreEmptyBoxComponent,
        CoreFormatTextDirective,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CoreTimerComponent,
        LIST_PARTS,
        NgTemplateOutlet,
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
    protected quiz?: QuizRecord;
    protected quizAccessInfo?: QuizAccessInfo;
    protected attemptAccessInfo?: AttemptAccessInfo;
    protected lastAttempt?: QuizAttempt;

    /** The one that is being made. Its `currentpage` is the one on the screen. */
    protected attempt?: QuizAttempt;
    protected loaded = false;
    protected loadFailed = false;
    protected quizDataLoaded = false;

    /** Whether the attempt is made on the device and sent later. */
    protected offline = false;
    protected isSequential = false;
    protected newAttempt = false;
    protected preflightData: QuizPreflightData = {};

    protected questions: AttemptQuestion[] = [];

    /** All questions of the attempt. */
    protected navigation: AttemptQuestion[] = [];
    protected pageCount = 0;
    protected nextPage = -2;
    protected previousPage = -1;

    protected showSummary = false;
    protected summaryQuestions: AttemptQuestion[] = [];
    protected unansweredCount = 0;
    protected canReturn = false;
    protected preventSubmitMessages: string[] = [];
    protected dueDateWarning?: string;
    protected readableTimeLimit?: string;

    /** Seconds since 1970, while the time left is shown. */
    protected endTime?: number;
    protected autoSaveError = false;
    protected readonly getIcon = getQuestionStateIcon;

    private siteId = '';
    private autoSave!: AddonModQuizAutoSave;

    /** The list of questions is older than the newest answers. */
    private reloadNavigation = false;
    private timeUpCalled = false;
    private forceLeave = false;

    /** Counts how often the screen was left. What began before goes no further. */
    private visit = 0;
    private isShown = true;
    private changingPage?: Promise<void>;
    private readonly element: HTMLElement = inject(ElementRef).nativeElement;
    private readonly siteClock = new SiteClock();
    private readonly endAlarm = new Alarm(() => void this.timeUp());
    private readonly timerAlarm = new Alarm(() => this.initTimer());
    private readonly keepTab = (event: BeforeUnloadEvent): void => {
        if (this.isShown && this.autoSave.hasUnsavedAnswers) {
            void this.autoSave.keepNow();
            event.preventDefault();
        }
    };

    private get readOptions(): ActivityWsOptions {
        return {
            cmId: this.quiz?.coursemodule,
            readingStrategy: this.offline ? ReadingStrategy.PREFER_CACHE : ReadingStrategy.ONLY_NETWORK,
            siteId: this.siteId,
        };
    }

    async ngOnInit(): Promise<void> {
        try {
            this.siteId = CoreSites.getRequiredCurrentSite().getId();
            this.cmId = CoreNavigator.getRequiredRouteNumberParam('cmId');
            this.courseId = CoreNavigator.getRequiredRouteNumberParam('courseId');
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
            void CoreNavigator.back();

            return;
        }

        this.autoSave = new AddonModQuizAutoSave(
            this.element,
            'addon-mod_quiz-player-form',
            '#addon-mod_quiz-connection-error-button',
            this.siteId,
        );
        this.autoSave.onError().subscribe(hasError => (this.autoSaveError = hasError));
        window.addEventListener('beforeunload', this.keepTab);
        await this.start();
    }

    ngOnDestroy(): void {
        this.close();
        this.endAlarm.off();
        this.timerAlarm.off();
        window.removeEventListener('beforeunload', this.keepTab);
    }

    ionViewDidEnter(): void {
        if (this.isShown) {
            return;
        }

        // The learner was in another tab of the menu, and the attempt has gone on since.
        this.isShown = true;
        this.quizDataLoaded = false;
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
        if (this.forceLeave || !this.questions.length || this.showSummary) {
            return true;
        }
        if (!CoreSites.isLoggedIn() || !CoreSites.isCurrentSite(this.siteId)) {
            // Whoever has to sign in again finds the answers on the device.
            await this.autoSave.keepNow();

            return true;
        }

        try {
            await this.whileSending(() => this.processAttempt(false, false));
        } catch {
            await CoreDomUtils.showConfirm(Translate.instant('addon.mod_quiz.confirmleavequizonerror'));
            CoreForms.triggerFormCancelledEvent(this.getForm(), this.siteId);
        }

        return true;
    }

    protected async start(): Promise<void> {
        const { visit } = this;

        this.loaded = false;
        this.loadFailed = false;
        try {
            if (!this.quizDataLoaded) {
                await this.fetchData();
                this.quizDataLoaded = true;
            }
            await this.startOrContinueAttempt();
        } catch (error) {
            if (visit === this.visit) {
                this.loadFailed = !CoreDomUtils.isCanceledError(error);
                void CoreDomUtils.showErrorModalDefault(error, 'addon.mod_quiz.errorgetquiz', true);
            }
        }
        this.loaded ||= visit === this.visit;
    }

    protected async openNavigation(): Promise<void> {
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
                summaryShown: this.showSummary,
                currentPage: this.attempt?.currentpage,
                isReview: false,
                canJump: !this.isSequential && (!this.showSummary || this.canReturn),
            },
        });

        if (choice) {
            void this.changePage(choice.page, true, choice.slot);
        }
    }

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

    protected async behaviourButtonClicked({ name, value }: QuestionBehaviourButton): Promise<void> {
        const { quiz, attempt } = this;
        if (
            !quiz ||
            !attempt ||
            !(await promiseWorks(CoreDomUtils.showConfirm(Translate.instant('core.areyousure'))))
        ) {
            return;
        }

        try {
            await this.whileSending(async () => {
                await this.autoSave.sendPage(quiz, this.questions, async typed => {
                    const answers = { ...(await this.prepareAnswers(typed, false)), [name]: value };
                    const { preflightData, siteId } = this;

                    await AddonModQuiz.processAttempt(
                        quiz,
                        attempt,
                        answers,
                        preflightData,
                        false,
                        false,
                        false,
                        siteId,
                    );
                });
                await this.forgetSentPage(attempt.id);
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
        const question = this.unansweredCount ? 'confirmhandinunanswered' : 'confirmhandin';
        await CoreDomUtils.showConfirm(
            Translate.instant(`addon.mod_quiz.${question}`, { $a: this.unansweredCount }),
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
        if (this.timeUpCalled || this.forceLeave || !this.attempt || !this.isShown) {
            return;
        }

        this.timeUpCalled = true;
        await ignoreErrors(this.changingPage);
        if (this.offline || this.siteClock.isSure || !(await ignoreErrors(this.hasTimeLeft(), false))) {
            await this.handIn(true);
        }
    }

    // Loading.

    private async fetchData(): Promise<void> {
        const { siteId } = this;
        const quiz = await this.whileOpen(AddonModQuiz.getQuiz(this.courseId, this.cmId, { siteId }));

        // Nothing is sent beside what the learner does here.
        CoreSync.blockOperation(QUIZ_COMPONENT, quiz.id, undefined, siteId);
        this.quiz = quiz;
        await this.whileOpen(AddonModQuizSync.waitForSync(quiz.id, siteId));

        this.isSequential = AddonModQuiz.isNavigationSequential(quiz);
        this.offline =
            AddonModQuiz.isQuizOffline(quiz) ||
            (await this.whileOpen(AddonModQuiz.isLastAttemptOfflineUnfinished(quiz, siteId)));
        this.readableTimeLimit = quiz.timelimit ? CoreTime.formatTime(quiz.timelimit) : undefined;

        const [accessInfo, attempts] = await this.whileOpen(
            Promise.all([
                AddonModQuiz.getQuizAccessInformation(quiz.id, this.readOptions),
                AddonModQuiz.getUserAttempts(quiz.id, this.readOptions),
            ]),
        );
        const lastAttempt = attempts.at(-1);

        this.quizAccessInfo = accessInfo;
        this.lastAttempt =
            lastAttempt &&
            (await this.whileOpen(
                AddonModQuizHelper.setAttemptCalculatedData(quiz, lastAttempt, false, undefined, true, siteId),
            ));
        this.newAttempt = !lastAttempt || AddonModQuiz.isAttemptFinished(lastAttempt.state);
    }

    private async startOrContinueAttempt(): Promise<void> {
        const { quiz, quizAccessInfo } = this;
        if (!quiz || !quizAccessInfo) {
            return;
        }

        const attempt = await this.whileOpen(
            AddonModQuizHelper.getAndCheckPreflightData(
                quiz,
                quizAccessInfo,
                this.preflightData,
                this.newAttempt ? undefined : this.lastAttempt,
                this.offline,
                false,
                'addon.mod_quiz.startattempt',
                this.siteId,
            ),
        );
        if (this.newAttempt && !this.offline && attempt.timestart) {
            this.siteClock.set(attempt.timestart);
        }
        this.attemptAccessInfo = await this.whileOpen(
            AddonModQuiz.getAttemptAccessInformation(quiz.id, attempt.id, this.readOptions),
        );
        // Also when something fails from here on: the next try goes on with it.
        this.attempt = this.lastAttempt = attempt;
        if (this.newAttempt) {
            this.newAttempt = false;
            void ignoreErrors(AddonModQuiz.invalidateUserAttemptsForUser(quiz.id, this.siteId));
        }
        this.pageCount = AddonModQuiz.getPagesFromLayout(attempt.layout).length;
        if (!this.offline) {
            await this.sendTypedAnswers(quiz, attempt);
        }
        await this.loadNavigation();

        if (attempt.state === QUIZ_ATTEMPT_STATES.OVERDUE || attempt.finishedOffline) {
            await this.loadSummary();
        } else {
            await this.loadPage(attempt.currentpage ?? 0);
        }
    }

    /** What was typed when the app ended or the connection was lost goes first, so that the pages have it. */
    private async sendTypedAnswers(quiz: QuizRecord, attempt: QuizAttempt): Promise<void> {
        const warnings = await this.whileOpen(
            AddonModQuizSync.sendTypedAnswers(quiz, attempt, this.preflightData, this.siteId),
        );

        if (warnings.length) {
            void CoreDomUtils.showAlert(undefined, CoreTextUtils.buildMessage(warnings));
        }
    }

    private async loadPage(page: number, options = this.readOptions): Promise<void> {
        const { quiz, attempt } = this;
        if (!quiz || !attempt) {
            return;
        }

        if (this.isSequential) {
            await this.logViewPage(page);
        }
        const data = await this.whileOpen(AddonModQuiz.getAttemptData(attempt.id, page, this.preflightData, options));

        for (const question of data.questions) {
            question.readableMark = AddonModQuizHelper.getQuestionMarkFromHtml(question.html);
            CoreQuestionHelper.extractQuestionInfoBox(question, '.info');
            if (AddonModQuiz.isQuestionBlocked(question)) {
                question.type = 'description';
            }
        }

        this.autoSave.leavePage();
        this.attempt = { ...data.attempt, currentpage: page };
        this.questions = data.questions;
        this.nextPage = data.nextpage;
        this.previousPage = this.isSequential ? -1 : page - 1;
        this.showSummary = false;

        if (!this.isSequential) {
            void this.logViewPage(page);
        }
        this.initTimer();
        void this.watchAnswers();
    }

    private async loadSummary(): Promise<void> {
        const { quiz, attempt } = this;
        if (!quiz || !attempt) {
            return;
        }

        const questions = await this.readSummary();

        this.autoSave.leavePage();
        this.navigation = this.summaryQuestions = questions;
        this.reloadNavigation = false;
        this.unansweredCount = questions.filter(isUnanswered).length;
        this.showSummary = true;
        this.canReturn = attempt.state === QUIZ_ATTEMPT_STATES.IN_PROGRESS && !attempt.finishedOffline;
        this.preventSubmitMessages = AddonModQuiz.getPreventSubmitMessages(questions);
        this.dueDateWarning = AddonModQuiz.getAttemptDueDateWarning(quiz, attempt);
        void this.logViewSummary();
    }

    private async loadNavigation(): Promise<void> {
        if (this.attempt) {
            this.navigation = await this.readSummary();
        }
    }

    private async readSummary(): Promise<AttemptQuestion[]> {
        const questions = await this.whileOpen(
            AddonModQuiz.getAttemptSummary(this.attempt!.id, this.preflightData, {
                ...this.readOptions,
                loadLocal: this.offline,
            }),
        );

        for (const question of questions) {
            question.stateClass = CoreQuestionHelper.getQuestionStateClass(question.state ?? '');
        }

        return questions;
    }

    /** Resolves with nothing when the site doesn't list it any more. */
    private async refreshAttempt(): Promise<QuizAttempt | undefined> {
        const { quiz, attempt } = this;
        if (!quiz || !attempt) {
            return undefined;
        }

        const attempts = await AddonModQuiz.getUserAttempts(quiz.id, this.readOptions);
        const found = attempts.find(({ id }) => id === attempt.id);
        if (found) {
            this.attempt = { ...found, currentpage: attempt.currentpage };
        }

        return found;
    }

    /** Decides whether the time left is shown, and finds out again when that may change. */
    private initTimer(): void {
        const { quizAccessInfo, attempt, attemptAccessInfo } = this;
        const siteEndTime = attemptAccessInfo?.endtime ?? 0;
        const endTime = this.siteClock.toDeviceTime(siteEndTime);

        this.endTime = undefined;
        this.endAlarm.set();
        this.timerAlarm.set();
        if (!quizAccessInfo || !attempt || siteEndTime <= 0) {
            return;
        }

        if (AddonModQuiz.shouldShowTimeLeft(quizAccessInfo.activerulenames, attempt, endTime)) {
            this.endTime = endTime;
            this.endAlarm.set(endTime * 1000);
        } else {
            const begin = (endTime - AddonModQuizProvider.QUIZ_SHOW_TIME_BEFORE_DEADLINE + 1) * 1000;
            this.timerAlarm.set(begin > Date.now() ? begin : undefined);
        }
    }

    // Changing pages.

    private async performChangePage(page: number, fromModal: boolean, slot?: number): Promise<void> {
        const { attempt } = this;
        const isSummary = page === SUMMARY;
        if (!attempt || (!isSummary && (attempt.state === QUIZ_ATTEMPT_STATES.OVERDUE || attempt.finishedOffline))) {
            return;
        }

        const isCurrent = page === attempt.currentpage && !this.showSummary;
        if (isCurrent && slot !== undefined) {
            return this.scrollToQuestion(slot);
        }
        if (isCurrent || (isSummary && this.showSummary) || (fromModal && this.isSequential && !isSummary)) {
            return;
        }

        await this.whileSending(async () => {
            if (this.showSummary || (await this.savePage())) {
                await this.showPage(page);
            }
        });
        if (slot !== undefined) {
            await this.scrollToQuestion(slot);
        }
    }

    private async showPage(page: number): Promise<void> {
        const { visit } = this;

        try {
            await (page === SUMMARY ? this.loadSummary() : this.loadPage(page));
            void this.content?.scrollToTop();
        } catch (error) {
            if (visit !== this.visit) {
                return;
            }
            if (this.isSequential && !this.offline && page !== SUMMARY) {
                // The site has the answers of the old page, and may take no others: it has to say where the learner is.
                this.autoSave.leavePage();
                this.questions = [];
                this.quizDataLoaded = false;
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
        const scroll = await this.content?.getScrollElement();
        const position = scroll?.scrollTop;

        await this.loadPage(this.attempt?.currentpage ?? 0, {
            ...this.readOptions,
            readingStrategy: ReadingStrategy.ONLY_NETWORK,
        });
        if (position) {
            await wait(50);
            await this.content?.scrollToPoint(0, position);
        }
    }

    private async scrollToQuestion(slot: number): Promise<void> {
        await nextTick();
        await CoreDirectivesRegistry.waitDirectivesReady(this.element, 'core-question');
        await CoreDom.scrollToElement(this.element, `#addon-mod_quiz-question-${slot}`);
    }

    // Saving.

    private async watchAnswers(): Promise<void> {
        const { questions, quiz, attempt } = this;

        await nextTick();
        await Promise.race([
            CoreDirectivesRegistry.waitDirectivesReady(this.element, 'core-question'),
            wait(LONGEST_DRAWING),
        ]);
        // Their last fields are drawn.
        await nextTick();
        if (questions === this.questions && !this.showSummary && this.isShown && quiz && attempt) {
            this.autoSave.startCheckChangesProcess({
                quiz,
                attempt,
                questions,
                preflightData: this.preflightData,
                offline: this.offline,
                fixSequenceChecks: () => this.fixSequenceChecks(),
            });
        }
    }

    /** Sends the page on the screen. On the summary there is none. */
    private async processAttempt(userFinish: boolean, timeUp: boolean, retrying = false): Promise<void> {
        const { quiz, attempt, questions } = this;
        if (!quiz || !attempt) {
            return;
        }

        try {
            await this.autoSave.sendPage(quiz, this.questions, async typed => {
                const answers = this.showSummary ? {} : await this.prepareAnswers(typed, this.offline);
                await AddonModQuiz.processAttempt(
                    quiz,
                    attempt,
                    answers,
                    this.preflightData,
                    userFinish,
                    timeUp,
                    this.offline,
                    this.siteId,
                );
            });
        } catch (error) {
            if (!isOutOfSequence(error) || !(await promiseWorks(this.fixSequenceChecks())) || retrying) {
                throw error;
            }

            return this.processAttempt(userFinish, timeUp, true);
        }

        const form = this.getForm();
        if (form) {
            CoreForms.triggerFormSubmittedEvent(form, !this.offline, this.siteId);
        }
        await CoreQuestionHelper.clearTmpData(questions, QUIZ_COMPONENT, quiz.coursemodule);
    }

    /** Answers of an attempt that is made on the device, which the site has for once. */
    private async forgetSentPage(attemptId: number): Promise<void> {
        if (this.offline) {
            await Promise.all(
                this.questions.map(({ slot }) =>
                    AddonModQuizOffline.removeQuestionAndAnswers(attemptId, slot, this.siteId),
                ),
            );
        }
    }

    private prepareAnswers(answers: QuestionAnswersMap, offline: boolean): Promise<QuestionAnswersMap> {
        return CoreQuestionHelper.prepareAnswers(
            this.questions,
            answers,
            offline,
            QUIZ_COMPONENT,
            this.quiz!.coursemodule,
            this.siteId,
        );
    }

    private async fixSequenceChecks(): Promise<void> {
        const { attempt } = this;
        if (!attempt) {
            return;
        }

        const { questions } = await AddonModQuiz.getAttemptData(
            attempt.id,
            attempt.currentpage ?? 0,
            this.preflightData,
            this.readOptions,
        );
        const checks: Record<number, QuestionHiddenInput> = {};
        for (const { slot, html } of questions) {
            const check = CoreQuestionHelper.getQuestionSequenceCheckFromHtml(html);
            if (check) {
                checks[slot] = check;
            }
        }

        this.questionComponents.forEach(({ host }) => host?.updateSequenceCheck(checks));
    }

    /** What the site can't take now waits on the device, and the learner is done all the same. */
    private async handIn(isTimeUp: boolean): Promise<void> {
        const { quiz, attempt, offline, siteId } = this;
        if (!quiz || !attempt) {
            return;
        }

        try {
            const outcome = await this.whileSending(() =>
                handIn({
                    quiz,
                    attempt,
                    offline,
                    isTimeUp,
                    siteId,
                    send: () => this.processAttempt(!isTimeUp || offline, isTimeUp),
                    refresh: () => this.refreshAttempt(),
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

    /** Sends the page, and finds out by that what time it is on the site. An attempt can't be taken back once it is handed in. */
    private async hasTimeLeft(): Promise<boolean> {
        const attempt = await this.whileSending(async () => {
            await this.processAttempt(false, false);
            await ignoreErrors(this.fixSequenceChecks());

            return this.refreshAttempt();
        });
        if (attempt?.state !== QUIZ_ATTEMPT_STATES.IN_PROGRESS || !attempt.timemodified) {
            return false;
        }

        this.siteClock.set(attempt.timemodified);
        const endTime = this.siteClock.toDeviceTime(this.attemptAccessInfo?.endtime ?? 0);
        if (endTime * 1000 <= Date.now()) {
            return false;
        }

        this.timeUpCalled = false;
        this.initTimer();

        return true;
    }

    private askAgain(): void {
        this.timeUpCalled = false;
        this.endAlarm.set(Date.now() + ASK_AGAIN);
    }

    private async leaveFinished(synced: boolean, isTimeUp: boolean): Promise<void> {
        const { quiz, lastAttempt } = this;

        this.forceLeave = true;
        await ignoreErrors(AddonModQuiz.invalidateAllQuizData(quiz!.id, this.courseId, lastAttempt!.id, this.siteId));
        CoreEvents.trigger(
            AddonModQuizProvider.ATTEMPT_FINISHED_EVENT,
            { quizId: quiz!.id, attemptId: lastAttempt!.id, synced },
            this.siteId,
        );
        if (isTimeUp) {
            const key = synced ? 'timeuphandedin' : 'timeupkept';
            void CoreDomUtils.showAlert(undefined, Translate.instant(`addon.mod_quiz.${key}`));
        } else {
            void CoreDomUtils.showToast(`addon.mod_quiz.${synced ? 'handedin' : 'handedinoffline'}`, true);
        }
        if (!this.isShown) {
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
        if (!this.isShown) {
            return;
        }

        this.isShown = false;
        this.visit++;
        this.questions = [];
        this.endAlarm.set();
        this.timerAlarm.set();
        this.autoSave?.leavePage();
        this.autoSave?.hideAutoSaveError();
        if (this.quiz) {
            CoreSync.unblockOperation(QUIZ_COMPONENT, this.quiz.id, undefined, this.siteId);
            if (!this.offline) {
                // After the end of an exam, the site takes answers only for a moment.
                CoreOutboxJob.sendSoon();
            }
        }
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

    /** Rejects when the screen was left meanwhile. */
    private async whileOpen<T>(promise: Promise<T>): Promise<T> {
        const { visit } = this;
        const value = await promise;
        if (visit !== this.visit) {
            throw new CoreCanceledError();
        }

        return value;
    }

    private getForm(): ElementRef<HTMLElement> | undefined {
        const form = this.autoSave.getForm();

        return form ? new ElementRef<HTMLElement>(form) : undefined;
    }

    private async logViewPage(page: number): Promise<void> {
        const { quiz, attempt, preflightData, offline, siteId } = this;
        if (!quiz || !attempt) {
            return;
        }

        await ignoreErrors(
            this.isSequential && offline
                ? // The site shows no page before the newest view: it hears of them with the answers.
                  AddonModQuizOffline.setAttemptCurrentPage(attempt.id, page, siteId)
                : AddonModQuiz.logViewAttempt(attempt.id, page, preflightData, offline, siteId),
        );
        logAttemptView(quiz, attempt, 'attempt', page);
    }

    private async logViewSummary(): Promise<void> {
        const { quiz, attempt, preflightData, siteId } = this;
        if (quiz && attempt) {
            await ignoreErrors(AddonModQuiz.logViewAttemptSummary(attempt.id, preflightData, quiz.id, siteId));
            logAttemptView(quiz, attempt, 'summary');
        }
    }
}

/** @param sitePage The page of the site that shows the same. */
function logAttemptView(quiz: QuizRecord, { id }: QuizAttempt, sitePage: 'attempt' | 'summary', page?: number): void {
    void CoreAnalytics.logEvent({
        type: CoreAnalyticsEventType.VIEW_ITEM,
        ws: `mod_quiz_view_attempt${sitePage === 'summary' ? '_summary' : ''}`,
        name: quiz.name,
        data: { id, quizid: quiz.id, ...(page !== undefined && { page }), category: 'quiz' },
        url: `/mod/quiz/${sitePage}.php?attempt=${id}&cmid=${quiz.coursemodule}${page ? `&page=${page}` : ''}`,
    });
}

/** Descriptions have no number, and nothing to answer. */
function isUnanswered({ number, state }: AttemptQuestion): boolean {
    return !!number && (state === QUESTION_STATES.TODO || state === QUESTION_STATES.INVALID);
}
