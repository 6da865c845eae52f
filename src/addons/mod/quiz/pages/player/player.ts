/*
 * Runs an attempt from opening the quiz to handing it in. The start fetches the quiz, begins or
 * continues the attempt and shows a page or the summary; from then on the timer and the auto save
 * run beside the learner. Changing pages, question buttons and handing in all send the answers on
 * the screen through processAttempt. The shared state is the played attempt, which is closed when
 * the screen is left and replaced when it is seen again. Code that waits therefore keeps its own
 * reference to it and checks afterwards whether it is closed.
 */
import {
    Component,
    ElementRef,
    type OnDestroy,
    type OnInit,
    type QueryList,
    ViewChild,
    ViewChildren,
} from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import type { Subscription } from 'rxjs';
import { CoreCanceledError } from '@core/classes/errors/cancelederror';
import { CoreNetworkError } from '@core/classes/errors/networkerror';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadErrorComponent } from '@core/components/load-error/load-error';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreTimerComponent } from '@core/components/timer/timer';
import { CoreAttemptPage } from '@core/features/attempts/classes/attempt-page';
import { CoreAttemptTimer, type TimedAttempt } from '@core/features/attempts/classes/timer';
import { CoreQuestion } from '@core/features/question/services/question';
import { CoreQuestionHelper } from '@core/features/question/services/question-helper';
import type { AttemptQuestion, QuestionBehaviourButton } from '@core/features/question/services/types';
import { CoreNavigator } from '@core/services/navigator';
import { getUserChoice } from '@core/services/navigator/choice';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { QUIZ_ATTEMPT_STATES, QUIZ_PAGE_LEFT_ERROR, QUIZ_PASSWORD_ERROR } from '@core/site-protocol/quiz';
import { CoreDirectivesRegistry } from '@core/singletons/directives-registry';
import { CoreEvents } from '@core/singletons/events';
import { CoreForms } from '@core/singletons/forms';
import { CoreTime } from '@core/singletons/time';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors, promiseWorks } from '@core/utils/promises';
import { followParams } from '@core/utils/routes';
import { getSiteClock } from '@core/utils/site-clock';
import { isRefusedBySite } from '@core/utils/site-refusals';
import { nextTick, wait } from '@core/utils/timing';
import { type AttemptSummary, summarize } from '../../classes/attempt-summary';
import { AddonModQuizAutoSave, isOutOfSequence } from '../../classes/auto-save';
import { handIn, HandInOutcome } from '../../classes/hand-in';
import { type BegunAttempt, type OpenedQuiz, PlayedAttempt } from '../../classes/played-attempt';
import { scrollToQuestion } from '../../classes/scroll-to-question';
import { AddonModQuizHeaderComponent } from '../../components/header/header';
import {
    AddonModQuizNavigationModalComponent,
    type QuizNavigationChoice,
} from '../../components/navigation-modal/navigation-modal';
import { AddonModQuizQuestionComponent } from '../../components/question/question';
import { AddonModQuizSummaryComponent } from '../../components/summary/summary';
import { QUIZ_COMPONENT } from '../../component';
import { AddonModQuiz, AddonModQuizProvider } from '../../services/quiz';
import { AddonModQuizHelper } from '../../services/quiz-helper';
import type { QuizAttempt, QuizStartChoice } from '../../services/types';
import { logViewPage, logViewSummary } from './views';

/** In place of a page: the list of all questions, from which the attempt is handed in. */
const SUMMARY = -1;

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
export class AddonModQuizPlayerPage extends CoreAttemptPage implements TimedAttempt, OnInit, OnDestroy {
    @ViewChild(IonContent) protected content?: IonContent;
    @ViewChildren(AddonModQuizQuestionComponent)
    protected questionComponents!: QueryList<AddonModQuizQuestionComponent>;

    protected courseId = 0;
    protected cmId = 0;
    protected loaded = false;
    /** Why there is nothing to show. */
    protected failure = '';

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

    /**
     * The page hands itself to the timer as the timed attempt: isOver, warnOfClockJump and end
     * below are its side of that contract.
     */
    protected readonly timer = new CoreAttemptTimer(getSiteClock(CoreSites.getCurrentSite()?.getURL() ?? ''), this);
    protected readableTimeLimit?: string;
    protected autoSaveError = false;

    /**
     * Set in ngOnInit once the route's parameters are known. It stays undefined if one is missing,
     * which is why close() asks for it with a question mark.
     */
    private autoSave!: AddonModQuizAutoSave;

    /** The attempt after which the learner wants a new one: 0 for none. */
    private wantedAfter?: number;

    private links?: Subscription;

    /** What is played, once it is known where the learner stands. */
    private opened?: OpenedQuiz;

    /** The list of questions is older than the newest answers. */
    private reloadNavigation = false;
    private changingPage?: Promise<void>;

    /** What is played, for what can be done only with an attempt. */
    private get begun(): BegunAttempt {
        const { played } = this;
        // Before an attempt has begun this counts as cancelled and not as failed, so start() shows
        // no failure text for it.
        if (!played.hasBegun()) {
            throw new CoreCanceledError();
        }

        return played;
    }

    protected get siteId(): string {
        return this.played.siteId;
    }

    protected get isAnswerable(): boolean {
        return this.questions.length > 0 && !this.summary;
    }

    protected get hasUnsentAnswers(): boolean {
        return this.autoSave.hasUnsavedAnswers;
    }

    protected get leaveQuestion(): string {
        // An attempt that is made on the device has nowhere else to go.
        const isKept = this.autoSave.isKept && !this.played.offline;

        return `addon.mod_quiz.${isKept ? 'confirmleavequizonerror' : 'confirmleavefull'}`;
    }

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

        // Subscribed before start() runs, because that compares wantedAfter with the last attempt.
        // The value can also change later, while the page stays alive.
        this.links = followParams(this.route).subscribe(
            params => (this.wantedAfter = getUserChoice<QuizStartChoice>({ params })?.after),
        );
        this.played = new PlayedAttempt(this.courseId, this.cmId, siteId);
        this.autoSave = new AddonModQuizAutoSave(
            this.element,
            'addon-mod_quiz-player-form',
            '#addon-mod_quiz-connection-error-button',
            siteId,
        );
        this.autoSave.onError().subscribe(hasError => (this.autoSaveError = hasError));
        await this.start();
    }

    ngOnDestroy(): void {
        // The screen has usually been left before, and close() does nothing the second time.
        this.close();
        this.links?.unsubscribe();
        this.timer.destroy();
    }

    ionViewDidEnter(): void {
        // The learner was in another tab of the menu, and the attempt has gone on since.
        if (this.played.isClosed) {
            this.reopen();
        }
    }

    ionViewDidLeave(): void {
        this.close();
    }

    /** @param mayBegin Whether the learner wants a new attempt, should there be none to go on with. */
    protected async start(mayBegin = false): Promise<void> {
        // Kept for the whole run, because reopen() may put another object into the field during a
        // wait. The checks below have to ask the one that this run began with.
        const { played } = this;

        this.loaded = false;
        this.failure = '';
        try {
            // What was fetched once is used again when start() is called another time, for
            // instance with mayBegin. Whoever needs fresh data sets opened to undefined first.
            const opened = (this.opened ??= await played.fetchData());
            // An attempt that can go on does so without asking. A new one needs a wish: with 41 as
            // the last attempt, a wantedAfter of 41 begins one, while 40 is an outdated wish and
            // does not. Without earlier attempts the wish is 0. An undefined wantedAfter matches
            // nothing, since the right side is a number.
            if (!opened.newAttempt || mayBegin || this.wantedAfter === (opened.lastAttempt?.id ?? 0)) {
                await this.startOrContinueAttempt(opened);
            }
        } catch (error) {
            if (!played.isClosed && !CoreDomUtils.isCanceledError(error)) {
                this.failure = CoreDomUtils.getFailureText(error, 'addon.mod_quiz.errorgetquiz');
            }
        }
        // A run whose attempt was closed meanwhile must not end the loading state of the run that
        // replaced it.
        this.loaded ||= !played.isClosed;
    }

    protected readonly openNavigation = async (): Promise<void> => {
        if (this.reloadNavigation) {
            const modal = await CoreDomUtils.showModalLoading();
            // If the list can't be read again, the panel still opens with the former one.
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

        // A panel that is closed without a choice gives nothing, and the page stays.
        if (choice) {
            void this.changePage(choice.page, true, choice.slot);
        }
    };

    protected readonly openQuestion = ({ page, slot }: AttemptQuestion): Promise<void> =>
        this.changePage(page, false, slot);

    /** @param page -1 for the summary. */
    protected async changePage(page: number, fromModal = false, slot?: number): Promise<void> {
        // The promise serves as a lock: a second call while a change is running is dropped, not
        // queued. It is also what isOver() and end() wait for, so that the clock doesn't send
        // answers in the middle of a change.
        if (this.changingPage) {
            return;
        }

        this.changingPage = this.performChangePage(page, fromModal, slot);
        try {
            await this.changingPage;
        } finally {
            // Released after a failure as well, or no page could be opened any more.
            this.changingPage = undefined;
        }
    }

    protected async behaviourButtonClicked(button: QuestionBehaviourButton): Promise<void> {
        // Both are taken before the question to the learner, so that what follows concerns the
        // page on which the button was tapped.
        const { begun: played, questions } = this;
        if (!(await promiseWorks(CoreDomUtils.showConfirm(Translate.instant('core.areyousure'))))) {
            return;
        }

        try {
            await this.whileSending(async () => {
                try {
                    await this.autoSave.sendPage(played.quiz, questions, typed =>
                        played.processButton(questions, typed, button),
                    );
                } catch (error) {
                    // Where the question has gone on, the site has done it, and only its reply got lost.
                    const changed = await ignoreErrors(this.fixSequenceChecks(), [] as number[]);
                    // The name of the button contains the slot of its question. If that slot is
                    // not among the changed ones, the site has not acted on the button, and the
                    // first error counts.
                    if (!changed.includes(CoreQuestion.getQuestionSlotFromName(button.name))) {
                        throw error;
                    }
                    // A plain save without the button, as its action is done already. The sequence
                    // checks on the page were brought up to date by fixSequenceChecks just before.
                    await this.processAttempt(false, false);
                }
                // The questions are left to the site before the page is read again, and the list
                // of questions is marked as old because the action may have changed a state.
                await played.leaveToSite(questions);
                this.reloadNavigation = true;
                await this.reloadPage();
            });
        } catch (error) {
            await this.showFailure(error, 'addon.mod_quiz.erroraction');
        }
    }

    protected showAutoSaveError(event?: Event): void {
        void this.autoSave.showAutoSaveError(event);
    }

    protected async finishAttempt(): Promise<void> {
        const { unansweredCount = 0 } = this.summary ?? {};
        const question = unansweredCount ? 'confirmhandinunanswered' : 'confirmhandin';
        // If the learner declines, this rejects and nothing below is reached.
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

    // The clock.

    /** An attempt can't be taken back once it is handed in. So the site has the last word, and gets the answers first. */
    async isOver(): Promise<boolean> {
        const { clock } = this.timer;
        // Device time from before anything is sent. The clock gets it together with the site's
        // time to compare the two.
        const sentAt = Date.now();

        // A page change that fails tells the learner by itself; here it only has to be finished.
        await ignoreErrors(this.changingPage);
        try {
            const attempt = await this.sendAndRefresh();
            // Also true when the site no longer gives the attempt at all. An overdue attempt
            // counts as over too, though its summary can still be shown.
            if (attempt?.state !== QUIZ_ATTEMPT_STATES.IN_PROGRESS) {
                return true;
            }
            if (attempt.timemodified && !clock.isSure) {
                // The site counts in seconds and the clock in milliseconds: 1000 becomes 1000000.
                // A clock that is sure already needs no further hint.
                clock.hear(attempt.timemodified * 1000, sentAt);
            }

            return false;
        } catch (error) {
            // A refusal is an answer: the site takes nothing more for this attempt. Other errors,
            // such as a missing network, say nothing about its end and go on to the caller.
            if (isRefusedBySite(error)) {
                return true;
            }

            throw error;
        }
    }

    warnOfClockJump(): void {
        void CoreDomUtils.showAlert(undefined, Translate.instant('addon.mod_quiz.timedoubted'));
    }

    async end(): Promise<boolean> {
        await ignoreErrors(this.changingPage);

        // Nothing is left to hand in when the learner is leaving already or the screen is closed.
        // The order matters: handIn() needs a begun attempt and runs only if both are false.
        return this.forceLeave || this.played.isClosed || this.handIn(true);
    }

    // Loading.

    private reopen(): void {
        const { siteId, preflightData } = this.played;

        // What was entered for the quiz's rules is carried over to the new object. The old one has
        // to be closed by then, as both callers see to, or its pending work would go on beside the
        // new start.
        this.played = new PlayedAttempt(this.courseId, this.cmId, siteId, preflightData);
        // Makes start() fetch the quiz again, since the attempt may have moved on elsewhere.
        this.opened = undefined;
        this.forceLeave = false;
        void this.start();
    }

    private async startOrContinueAttempt(opened: OpenedQuiz): Promise<void> {
        const { timelimit } = opened.quiz;

        this.readableTimeLimit = timelimit ? CoreTime.formatTime(timelimit) : undefined;
        // Has to come first, because everything after it uses the begun attempt. If it fails,
        // wantedAfter is still set and another try begins the attempt without a new wish.
        const attempt = await opened.startOrContinueAttempt();
        // A teacher may delete it while the learner is elsewhere, which is no wish for another one.
        this.wantedAfter = undefined;
        this.pageCount = AddonModQuiz.getPagesFromLayout(attempt.layout).length;

        // Sent before the list and the page are read, so that both are requested after these
        // answers have gone out.
        const warnings = await this.begun.sendTypedAnswers();
        if (warnings.length) {
            void CoreDomUtils.showAlert(undefined, CoreTextUtils.buildMessage(warnings));
        }
        await this.loadNavigation();

        // Such an attempt has only its summary left. performChangePage refuses its pages by the
        // same condition.
        if (attempt.state === QUIZ_ATTEMPT_STATES.OVERDUE || attempt.finishedOffline) {
            await this.loadSummary();
        } else {
            await this.loadPage(attempt.currentpage ?? 0);
        }
    }

    private async loadPage(page: number, options = this.played.readOptions): Promise<void> {
        const played = this.begun;
        const { isSequential } = played;

        // In a sequential quiz the view is logged and waited for before the page is read, so an
        // error there would stop the page. Otherwise logging comes after the page is in place and
        // holds nothing up.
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

        // Until here the old page stayed on the screen and was watched, so a failed read loses
        // nothing. The watching has to stop before the questions are replaced.
        this.autoSave.leavePage();
        // The page that was asked for is noted as the current one, whatever the reply says. Later
        // comparisons and reloads rely on it.
        played.attempt = { ...attempt, currentpage: page };
        this.questions = questions;
        this.nextPage = nextpage;
        // Page 3 leads back to 2, and page 0 gives -1, the same value as in a sequential quiz,
        // where there is no way back.
        this.previousPage = isSequential ? -1 : page - 1;
        this.summary = undefined;

        if (!isSequential) {
            void logViewPage(played, page);
        }
        this.watchTime();
        // Not awaited: it waits for the questions to be drawn, which can take up to
        // LONGEST_DRAWING and must not delay the page change.
        void this.watchAnswers();
    }

    private watchTime(): void {
        const { attempt, attemptAccessInfo, quizAccessInfo } = this.begun;
        // Without access information the end is 0. handIn() calls this again after it has read new
        // times.
        const { endtime = 0 } = attemptAccessInfo ?? {};

        this.timer.watch(endtime, () =>
            AddonModQuiz.shouldShowTimeLeft(quizAccessInfo?.activerulenames, attempt, endtime),
        );
    }

    private async loadSummary(): Promise<void> {
        const played = this.begun;
        const questions = await played.readSummary();
        // The last step that may fail. No field has changed up to here, so after an error the
        // learner still sees what was there before.
        await played.whileOpen(AddonModQuiz.findUnsupportedQuestions(questions.map(({ type }) => type)));

        this.autoSave.leavePage();
        // The summary and the panel show the same fresh list, so the panel needs no reload of its
        // own. The questions of the page stay in their field; whoever sends or watches answers
        // checks for the summary first.
        this.navigation = questions;
        this.reloadNavigation = false;
        this.summary = summarize(played.quiz, played.attempt, questions);
        void logViewSummary(played);
    }

    private async loadNavigation(): Promise<void> {
        this.navigation = await this.begun.readSummary();
    }

    // Changing pages.

    private async performChangePage(page: number, fromModal: boolean, slot?: number): Promise<void> {
        const { attempt, isSequential } = this.played;
        const isSummary = page === SUMMARY;
        if (!attempt || (!isSummary && (attempt.state === QUIZ_ATTEMPT_STATES.OVERDUE || attempt.finishedOffline))) {
            return;
        }

        const isCurrent = page === attempt.currentpage && !this.summary;
        // With page 2 on the screen, a question on page 2 is only scrolled to, and nothing is
        // saved or loaded. From the summary page 2 is not current, so it is read again even though
        // currentpage is still 2.
        if (isCurrent && slot !== undefined) {
            void scrollToQuestion(this.element, slot);

            return;
        }
        // Nothing happens for what is shown already. In a sequential quiz the panel leads only to
        // the summary, even if a page was chosen there.
        if (isCurrent || (isSummary && this.summary) || (fromModal && isSequential && !isSummary)) {
            return;
        }

        const { summary, questions } = this;
        await this.whileSending(async () => {
            // The summary has no answers to send. From a page the learner moves on only after its
            // answers are saved; savePage() has told them the reason otherwise.
            if (this.summary || (await this.savePage())) {
                await this.showPage(page);
            }
        });
        // Loading puts a new array or a new summary into the field, so comparing the references
        // tells whether anything changed. After a failure that left the page alone, the focus
        // stays where it was.
        if (summary !== this.summary || questions !== this.questions) {
            await this.focusHeading('.core-quiz-page h2');
        }
        // Where the page could not be changed, the question never comes. Nothing else waits for it.
        if (slot !== undefined && !this.summary && this.questions.some(question => question.slot === slot)) {
            void scrollToQuestion(this.element, slot);
        }
    }

    private async showPage(page: number): Promise<void> {
        const { played } = this;

        try {
            await (page === SUMMARY ? this.loadSummary() : this.loadPage(page));
            void this.content?.scrollToTop();
        } catch (error) {
            // The screen was left meanwhile, and nobody is there to read an error.
            if (played.isClosed) {
                return;
            }
            if (played.isSequential && !played.offline && page !== SUMMARY) {
                // The site has the answers of the old page, and may take no others: it has to say where the learner is.
                this.autoSave.leavePage();
                this.questions = [];
                // Together with the failure text this leaves an empty page, from which the next
                // start() fetches everything anew.
                this.opened = undefined;
                this.failure = CoreDomUtils.getFailureText(error, 'addon.mod_quiz.errorgetquestions');

                return;
            }
            await this.tellFailure(error, 'addon.mod_quiz.errorgetquestions');
        }
    }

    private async savePage(): Promise<boolean> {
        try {
            await this.processAttempt(false, false);
            // The answers just sent can change the states in the panel's list, so it is read again
            // when the panel is next opened.
            this.reloadNavigation = true;

            return true;
        } catch (error) {
            await this.showFailure(error, 'addon.mod_quiz.errorsaveattempt');

            return false;
        }
    }

    /** Reads the page again that the site has changed. */
    private async reloadPage(): Promise<void> {
        const { attempt, readOptions } = this.played;
        // The position is noted before loading, because the new questions are drawn from scratch.
        // At the very top there is nothing to restore.
        const scroll = await this.content?.getScrollElement();
        const position = scroll?.scrollTop;

        await this.loadPage(attempt?.currentpage ?? 0, {
            ...readOptions,
            readingStrategy: ReadingStrategy.ONLY_NETWORK,
        });
        if (position) {
            await this.untilDrawn();
            await this.content?.scrollToPoint(0, position);
        }
    }

    /** Waits for the questions and their fields. */
    private async untilDrawn(): Promise<void> {
        await nextTick();
        // A question that never reports ready must not block the caller, so the wait ends after
        // LONGEST_DRAWING at the latest.
        await Promise.race([
            CoreDirectivesRegistry.waitDirectivesReady(this.element, 'core-question'),
            wait(LONGEST_DRAWING),
        ]);
        await nextTick();
    }

    // Saving.

    private async watchAnswers(): Promise<void> {
        const { questions, begun: played } = this;

        await this.untilDrawn();
        // Another page, the summary or a closed screen may have come during the wait. The array is
        // compared by reference, so even the same page read again counts as another one, and its
        // own call does the watching.
        if (questions === this.questions && !this.summary && !played.isClosed) {
            const { quiz, attempt, preflightData, offline } = played;

            // The period is given in seconds and used in milliseconds: 60 becomes 60000, and a
            // missing one 0. Errors of followEnd() are dropped, as the auto save runs without
            // anyone waiting for it.
            this.autoSave.startCheckChangesProcess({
                quiz,
                attempt,
                questions,
                preflightData,
                offline,
                period: (quiz.autosaveperiod ?? 0) * 1000,
                isNearEnd: () => AddonModQuiz.isAttemptTimeNearlyOver(played.quiz, attempt),
                fixSequenceChecks: async () => void (await this.fixSequenceChecks()),
                refused: () => void ignoreErrors(this.followEnd()),
            });
        }
    }

    /** Sends the page on the screen. On the summary there is none. */
    private async processAttempt(userFinish: boolean, timeUp: boolean, retrying = false): Promise<void> {
        const played = this.begun;
        const { quiz } = played;
        // On the summary the list is empty, but the call still goes out, so that the wish to
        // finish reaches the attempt.
        const questions = this.summary ? [] : this.questions;

        try {
            await this.autoSave.sendPage(quiz, questions, typed =>
                played.processAttempt(questions, typed, userFinish, timeUp),
            );
        } catch (error) {
            // One more try is made if the sequence checks were out of date and could be renewed.
            // In the second round they are renewed as well, but the error is thrown, which keeps
            // this from repeating without end.
            if (!isOutOfSequence(error) || !(await promiseWorks(this.fixSequenceChecks())) || retrying) {
                throw error;
            }

            return this.processAttempt(userFinish, timeUp, true);
        }

        // Reached only after the answers were taken. Temporary data of the questions is cleared
        // last, so a failed try still has it.
        const form = this.getForm();
        if (form) {
            CoreForms.triggerFormSubmittedEvent(new ElementRef(form), !played.offline, played.siteId);
        }
        await CoreQuestionHelper.clearTmpData(questions, QUIZ_COMPONENT, quiz.coursemodule);
    }

    protected sendAnswers(): Promise<void> {
        return this.processAttempt(false, false).catch(async error => {
            if (isRefusedBySite(error)) {
                await ignoreErrors(this.followEnd());
            }

            // Thrown on even if the attempt turned out to be over: the caller must know that the
            // answers were not taken.
            throw error;
        });
    }

    protected keepAnswers(): Promise<void> {
        return this.autoSave.keepNow();
    }

    /** Resolves with the slots of questions that have gone on since the page was read. */
    private async fixSequenceChecks(): Promise<number[]> {
        const checks = await this.begun.readSequenceChecks();
        const hosts = this.questionComponents.map(({ host }) => host);
        // Compared before the fields are updated below, or nothing would differ any more. If the
        // field of slot 4 holds 2 and the site says 3, the result contains 4. Slots of other pages
        // have no component here and are left out.
        const changed = Object.keys(checks)
            .map(Number)
            .filter(slot =>
                hosts.some(host => host?.question?.slot === slot && host.seqCheck.value !== checks[slot]?.value),
            );

        // The auto save learns which questions the site has moved on before their fields get the
        // new checks.
        this.autoSave.leaveToSite(changed);
        hosts.forEach(host => host?.updateSequenceCheck(checks));

        return changed;
    }

    // The end.

    /**
     * What the site can't take now waits on the device, and the learner is done all the same. Resolves with whether the attempt
     * is at its end.
     */
    private async handIn(isTimeUp: boolean): Promise<boolean> {
        // The same object is used to the end, even if the learner leaves and another attempt takes
        // its place in the field.
        const played = this.begun;
        const { offline, siteId } = played;

        try {
            const outcome = await this.whileSending(() =>
                handIn({
                    quiz: played.quiz,
                    attempt: played.attempt,
                    offline,
                    isTimeUp,
                    siteId,
                    // The learner's own wish sends true and false. When the time is up, an attempt
                    // with the site sends false and true, while one on the device sends true for
                    // both.
                    send: () => this.processAttempt(!isTimeUp || offline, isTimeUp),
                    refresh: () => played.refreshAttempt(),
                }),
            );

            // The attempt goes on, so the page is made ready for more answers: new sequence
            // checks, and a clock set to the end time just read. The false tells the timer's end()
            // that it isn't over.
            if (outcome === HandInOutcome.OPEN) {
                await ignoreErrors(this.fixSequenceChecks());
                // A teacher may have given more of it.
                if (await promiseWorks(played.readTimes())) {
                    this.watchTime();
                }

                return false;
            }
            if (outcome === HandInOutcome.OVERDUE) {
                await this.showOverdue();
            } else {
                const isDone = outcome === HandInOutcome.DONE;
                // Only an end by the clock needs an explanation. For what the learner wanted, no
                // alert is passed, and leaveFinished() shows a short toast.
                const alert = isTimeUp ? (isDone ? 'timeuphandedin' : 'timeupkept') : undefined;
                await this.leaveFinished(played, isDone, alert);
            }

            return true;
        } catch (error) {
            await this.tellFailure(error, 'addon.mod_quiz.errorsaveattempt');

            return false;
        }
    }

    /** Resolves with whether the attempt has turned out to be over, on another device or by the time. The learner knows then. */
    private async followEnd(): Promise<boolean> {
        const played = this.begun;
        if (this.forceLeave || played.offline) {
            // On the device there is no other side to ask. If the learner is leaving already, the
            // end is known and must not be told twice.
            return this.forceLeave;
        }

        const attempt = await played.refreshAttempt();
        if (attempt?.state === QUIZ_ATTEMPT_STATES.OVERDUE) {
            await this.showOverdue();
        } else if (!attempt || AddonModQuiz.isAttemptFinished(attempt.state)) {
            await this.leaveFinished(played, true, 'attemptover');
        } else {
            return false;
        }

        return true;
    }

    private async showOverdue(): Promise<void> {
        // Loaded first, so that the message appears over the summary and not over a page that
        // can't be answered any more.
        await this.loadSummary();
        void CoreDomUtils.showAlert(undefined, Translate.instant('addon.mod_quiz.timeupoverdue'));
    }

    private async showFailure(error: unknown, defaultText: string): Promise<void> {
        // Only a refusal makes it worth asking whether the attempt is over. If it is, followEnd()
        // has told the learner already. If even that question fails, the original error is shown.
        if (!isRefusedBySite(error) || !(await ignoreErrors(this.followEnd(), false))) {
            await this.tellFailure(error, defaultText);
        }
    }

    /**
     * Where the teacher has set a password since, the learner is asked for it, and goes on at the same page. Who has left a page
     * for good on another device goes on where they are there.
     */
    private async tellFailure(error: unknown, defaultText: string): Promise<void> {
        const { errorcode = '' } = (error ?? {}) as { errorcode?: string };
        const canGoOn = [QUIZ_PASSWORD_ERROR, QUIZ_PAGE_LEFT_ERROR].includes(errorcode) && !this.played.offline;
        if (canGoOn) {
            // The answers have to be stored before close() empties the page below.
            await this.keepAnswers();
        }
        // Starting again would lose what was typed if it could not be kept, so then the error is
        // shown and the page stays. The same goes for a screen that was left during the wait.
        if (!canGoOn || this.played.isClosed || !this.autoSave.isKept) {
            void CoreDomUtils.showErrorModalDefault(error, defaultText, true);

            return;
        }

        this.close();
        this.reopen();
    }

    /** What the site notes for the attempt tells what time it is there. */
    private async sendAndRefresh(): Promise<QuizAttempt | undefined> {
        const played = this.begun;
        // Without the site there is no state to report, and an error keeps the caller from taking
        // this for an answer.
        if (played.offline || !CoreNetwork.isOnline()) {
            throw new CoreNetworkError();
        }

        return this.whileSending(async () => {
            // The answers go first, so that the refreshed attempt already includes them. Renewing
            // the checks may fail without harm to the result.
            await this.processAttempt(false, false);
            await ignoreErrors(this.fixSequenceChecks());

            return played.refreshAttempt();
        });
    }

    /** @param alert What the learner has to read, if it isn't what they wanted. */
    private async leaveFinished(
        { quiz, attempt, siteId }: BegunAttempt,
        synced: boolean,
        alert?: string,
    ): Promise<void> {
        // The learner may have gone elsewhere meanwhile, come back, and begun another one.
        const isShown = (): boolean => !this.played.isClosed && this.played.attempt?.id === attempt.id;

        // Set before the first wait, because finishAttempt() and end() look at it and would hand
        // in a second time. If the attempt is no longer on the screen, a value set earlier stays.
        this.forceLeave ||= isShown();
        await ignoreErrors(AddonModQuiz.invalidateAllQuizData(quiz.id, this.courseId, attempt.id, siteId));
        // Sent even if the learner is elsewhere by now, since other screens may show this attempt.
        // The site's id goes along because the current site may be another one.
        CoreEvents.trigger(
            AddonModQuizProvider.ATTEMPT_FINISHED_EVENT,
            { quizId: quiz.id, attemptId: attempt.id, synced },
            siteId,
        );
        if (synced) {
            CoreEvents.trigger(CoreEvents.ACTIVITY_DATA_SENT, { module: 'quiz' });
        }
        if (alert) {
            void CoreDomUtils.showAlert(undefined, Translate.instant(`addon.mod_quiz.${alert}`));
        } else {
            void CoreDomUtils.showToast(`addon.mod_quiz.${synced ? 'handedin' : 'handedinoffline'}`, true);
        }
        // Asked again after the wait: whoever has left or begun another attempt is not pulled away
        // from there.
        if (isShown()) {
            await this.returnTo(`mod_quiz/${this.courseId}/${this.cmId}`);
        }
    }

    // The rest.

    /** Nothing of the screen goes on when it isn't seen. */
    private close(): void {
        // Leaving the screen and destroying it both lead here, so a second call has to be
        // harmless.
        if (this.played.isClosed) {
            return;
        }

        // Closed before anything is cleared, so that work still waiting finds it closed and leaves
        // the fields alone.
        this.played.close();
        this.questions = this.navigation = [];
        this.summary = undefined;
        this.timer.stop();
        this.autoSave?.leavePage();
        this.autoSave?.hideAutoSaveError();
    }

    protected getForm(): HTMLElement | null {
        return this.autoSave.getForm();
    }
}
