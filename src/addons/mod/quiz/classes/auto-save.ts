import { BehaviorSubject, type Observable } from 'rxjs';
import { CoreQuestionHelper } from '@core/features/question/services/question-helper';
import type { AttemptQuestion, QuestionAnswersMap } from '@core/features/question/services/types';
import { CoreDomUtils } from '@core/services/utils/dom';
import { QUESTION_OUT_OF_SEQUENCE } from '@core/site-protocol/question';
import { NgZone } from '@core/singletons/angular';
import { PopoverController } from '@core/singletons/ionic';
import { CoreLogger } from '@core/singletons/logger';
import { ignoreErrors, promiseWorks } from '@core/utils/promises';
import type { SiteClock } from '@core/utils/site-clock';
import { AddonModQuizConnectionErrorComponent } from '../components/connection-error/connection-error';
import { QUIZ_COMPONENT } from '../component';
import { AddonModQuiz } from '../services/quiz';
import { AddonModQuizOffline } from '../services/quiz-offline';
import type { QuizAttempt, QuizPreflightData, QuizRecord } from '../services/types';
import { PageAnswers } from './page-answers';

/** Editors write into their fields while they open. Milliseconds. */
const FIRST_CHECK = 2500;

const NOTICE_ID = 'addon-mod_quiz-connection-error-notice';

/** The page of an attempt that is on the screen. */
export interface AnsweredPage {
    quiz: QuizRecord;
    attempt: QuizAttempt;
    preflightData: QuizPreflightData;

    /** Whether the attempt is made on the device. */
    offline: boolean;
    questions: AttemptQuestion[];
    clock: SiteClock;

    /** Gives the questions the sequence checks that the site has now. */
    fixSequenceChecks(): Promise<void>;
}

/**
 * Saves what is typed while the learner works: on the device some seconds later, because the app's process may end at any
 * moment, and on the site as often as the quiz says.
 */
export class AddonModQuizAutoSave {
    static readonly CHECK_CHANGES_INTERVAL = 5000;

    /** False when the device had no room for what was typed last. */
    isKept = true;

    private readonly errors = new BehaviorSubject(false);
    private readonly logger = CoreLogger.getInstance('AddonModQuizAutoSave');
    private page?: AnsweredPage;

    /** What the site has. Of an attempt that is made on the device: what the device has. */
    private previousAnswers?: PageAnswers;
    private keptAnswers?: PageAnswers;

    /** One after the other, so that nothing old replaces something newer. */
    private keeping: Promise<unknown> = Promise.resolve();
    private isPaused = false;

    /** Whether somebody has done something on the page. */
    private isTouched = false;

    /**
     * Questions that got an answer on another device since the page was read, by slot, and what stands here. The site keeps its
     * answer until somebody changes this one.
     */
    private answeredElsewhere: ReadonlyMap<number, string> = new Map();

    private loadPreviousAnswersTimeout?: ReturnType<typeof setTimeout>;
    private checkChangesInterval?: ReturnType<typeof setInterval>;
    private autoSaveTimeout?: ReturnType<typeof setTimeout>;
    private autoSaveTime = 0;
    private listening?: AbortController;
    private popoverShown = false;

    /** @param element The screen. Pages that were left stay in the document, with forms of the same name. */
    constructor(
        private readonly element: HTMLElement,
        private readonly formName: string,
        private readonly buttonSelector: string,
        private readonly siteId: string,
    ) {
        for (const event of ['beforeinput', 'keydown', 'pointerdown']) {
            element.addEventListener(event, () => (this.isTouched = true), { capture: true });
        }
    }

    /** Whether leaving now would cost answers, or keep them from the site. */
    get hasUnsavedAnswers(): boolean {
        return !!this.page && !this.read(this.page).equals(this.previousAnswers);
    }

    /** True while answers don't reach the site. */
    onError(): Observable<boolean> {
        return this.errors;
    }

    getForm(): HTMLFormElement | null {
        return this.element.querySelector<HTMLFormElement>(`form[name="${this.formName}"]`);
    }

    getAnswers(): QuestionAnswersMap {
        return CoreQuestionHelper.getAnswersFromForm(this.getForm());
    }

    /** Begins with the answers that stand on the page now, unless some were typed while it was drawn: these are new. */
    startCheckChangesProcess(page: AnsweredPage): void {
        this.stopCheckChangesProcess();
        this.page = page;
        this.previousAnswers = this.keptAnswers = this.isTouched ? undefined : this.read(page);
        this.listening = new AbortController();
        const { signal } = this.listening;

        NgZone.runOutsideAngular(() => {
            this.loadPreviousAnswersTimeout = setTimeout(() => {
                if (!this.isTouched) {
                    this.previousAnswers = this.keptAnswers = this.read(page);
                }
            }, FIRST_CHECK);
            this.checkChangesInterval = setInterval(
                () => this.checkChanges(),
                AddonModQuizAutoSave.CHECK_CHANGES_INTERVAL,
            );
            // Hidden pages are closed without a word, and their timers are late.
            document.addEventListener('visibilitychange', () => this.visibilityChanged(), { signal });
            window.addEventListener('pagehide', () => this.checkChanges(), { signal });
        });
    }

    stopCheckChangesProcess(): void {
        clearTimeout(this.loadPreviousAnswersTimeout);
        clearInterval(this.checkChangesInterval);
        this.listening?.abort();
    }

    /** Keeps on the device what is new, and plans to send it. */
    checkChanges(): void {
        const { page } = this;
        if (!page || this.isPaused) {
            return;
        }

        const answers = this.read(page);
        if (!answers.equals(this.keptAnswers)) {
            void this.keep(page, answers);
        }
        if (this.autoSaveTimeout && performance.now() >= this.autoSaveTime) {
            void this.save(page);
        } else if (!page.offline && !answers.equals(this.previousAnswers)) {
            this.setAutoSaveTimer();
        }
    }

    setAutoSaveTimer(): void {
        const { page } = this;
        const period = (page?.quiz.autosaveperiod ?? 0) * 1000;
        if (!page || !period || this.autoSaveTimeout) {
            return;
        }
        if (AddonModQuiz.isAttemptTimeNearlyOver(page.quiz, page.attempt, page.clock.now())) {
            return;
        }

        this.autoSaveTime = performance.now() + period;
        this.autoSaveTimeout = NgZone.runOutsideAngular(() => setTimeout(() => void this.save(page), period));
    }

    cancelAutoSave(): void {
        clearTimeout(this.autoSaveTimeout);
        this.autoSaveTimeout = undefined;
    }

    /** Resolves when the device has what stands on the page. */
    async keepNow(): Promise<void> {
        this.checkChanges();
        await this.keeping;
    }

    /** Lets the screen send the page by itself. Nothing older is kept or sent beside it. */
    async sendPage(
        quiz: QuizRecord,
        questions: AttemptQuestion[],
        send: (answers: QuestionAnswersMap) => Promise<void>,
    ): Promise<void> {
        if (this.page && !this.page.offline) {
            // Files too: the site's own place for them goes with the page.
            await this.keepNow();
        }

        this.isPaused = true;
        try {
            await this.keeping;
            const answers = this.read({ quiz, questions });
            await send({ ...answers.fields });

            this.previousAnswers = this.keptAnswers = answers;
            this.cancelAutoSave();
            this.hideAutoSaveError();
        } finally {
            this.isPaused = false;
        }
    }

    /** The page is no longer on the screen: nothing more is read from it. */
    leavePage(): void {
        this.stopCheckChangesProcess();
        this.cancelAutoSave();
        this.page = undefined;
        this.previousAnswers = this.keptAnswers = undefined;
        this.isTouched = false;
        this.isKept = true;
        this.answeredElsewhere = new Map();
    }

    /** @param slots Those of questions on which the site has newer answers than the page. */
    leaveToSite(slots: readonly number[]): void {
        const { page, previousAnswers } = this;
        if (!page || !previousAnswers) {
            return;
        }

        this.answeredElsewhere = new Map([
            ...this.answeredElsewhere,
            ...this.read(page).findSame(slots, previousAnswers),
        ]);
        this.previousAnswers = previousAnswers.without(this.answeredElsewhere);
        this.keptAnswers = this.keptAnswers?.without(this.answeredElsewhere);
    }

    /** @param event Where the learner has tapped. Without one the notice stands at its button. */
    async showAutoSaveError(event?: Event): Promise<void> {
        const target = this.element.querySelector(this.buttonSelector);
        if (this.popoverShown || (!event && !target)) {
            return;
        }

        this.popoverShown = true;
        if (!event) {
            keepFocus();
        }
        try {
            await CoreDomUtils.openPopover({
                id: NOTICE_ID,
                component: AddonModQuizConnectionErrorComponent,
                componentProps: { isKept: this.isKept },
                event: event ?? ({ target } as unknown as Event),
                keyboardClose: false,
                focusTrap: false,
                showBackdrop: false,
            });
        } finally {
            this.popoverShown = false;
        }
    }

    hideAutoSaveError(): void {
        this.errors.next(false);
        if (this.popoverShown) {
            void ignoreErrors(PopoverController.dismiss(undefined, undefined, NOTICE_ID));
        }
    }

    /** A lid that is closed may stay so until the time is up, when the site takes no more answers. */
    private visibilityChanged(): void {
        const { page } = this;

        this.checkChanges();
        if (document.hidden && page?.quiz.autosaveperiod && !page.offline && this.hasUnsavedAnswers) {
            void this.save(page);
        }
    }

    private read({ quiz, questions }: Pick<AnsweredPage, 'quiz' | 'questions'>): PageAnswers {
        return PageAnswers.read(this.getForm(), quiz, questions).without(this.answeredElsewhere);
    }

    private keep(page: AnsweredPage, answers: PageAnswers): Promise<void> {
        this.keptAnswers = answers;
        const keeping = this.keeping.then(async () => {
            try {
                await this.store(page, answers);
                this.isKept = true;
                if (page.offline && this.page === page) {
                    this.previousAnswers = answers;
                }
            } catch (error) {
                this.keepingFailed(page, answers, error);
            }
        });
        this.keeping = keeping;

        return keeping;
    }

    private async store({ quiz, attempt, preflightData, offline, questions }: AnsweredPage, answers: PageAnswers) {
        // What the site has already isn't ours to send later: it may have changed on another device by then.
        const waiting = offline ? answers : answers.getChanges(this.previousAnswers);
        const prepared = await CoreQuestionHelper.prepareAnswers(
            questions.filter(question => waiting.has(question)),
            { ...waiting.fields },
            true,
            QUIZ_COMPONENT,
            quiz.coursemodule,
            this.siteId,
        );

        if (offline) {
            await AddonModQuiz.saveAttempt(quiz, attempt, prepared, preflightData, true, this.siteId);
        } else {
            await AddonModQuizOffline.keepTypedAnswers(quiz, attempt, prepared, undefined, this.siteId);
        }
    }

    private keepingFailed(page: AnsweredPage, answers: PageAnswers, error: unknown): void {
        this.logger.warn('The answers could not be kept on the device.', error);
        if (this.page !== page) {
            return;
        }

        // The next check tries again.
        if (this.keptAnswers === answers) {
            this.keptAnswers = undefined;
        }

        const wasKept = this.isKept;
        this.isKept = false;
        // Others reach the site soon, or a notice tells that they don't.
        if (wasKept && (page.offline || !page.quiz.autosaveperiod)) {
            void CoreDomUtils.showErrorModalDefault(error, 'addon.mod_quiz.errorsaveattempt', true);
        }
    }

    private async save(page: AnsweredPage, isRetry = false): Promise<void> {
        const { quiz, attempt, preflightData, questions } = page;
        this.cancelAutoSave();
        if (this.page !== page || this.isPaused) {
            return;
        }

        const answers = this.read(page);
        try {
            const prepared = await CoreQuestionHelper.prepareAnswers(
                questions,
                { ...answers.fields },
                false,
                QUIZ_COMPONENT,
                quiz.coursemodule,
                this.siteId,
            );
            await this.keeping;
            // Files take their time. What is older than the page must not replace on the device what was kept since.
            if (this.page !== page || this.isPaused || !this.read(page).equals(answers)) {
                return await this.save(page, isRetry);
            }
            await AddonModQuiz.saveAttempt(quiz, attempt, prepared, preflightData, false, this.siteId);
        } catch (error) {
            if (this.page !== page) {
                return;
            }
            if (!isRetry && isOutOfSequence(error) && (await promiseWorks(page.fixSequenceChecks()))) {
                return this.save(page, true);
            }

            this.logger.warn('Error auto-saving data.', error);
            this.saveFailed();

            return;
        }

        if (this.page === page) {
            this.previousAnswers = answers;
            NgZone.run(() => this.hideAutoSaveError());
        }
    }

    private saveFailed(): void {
        if (!this.errors.value) {
            NgZone.run(() => this.errors.next(true));
            // Its button has to be there.
            setTimeout(() => void NgZone.run(() => this.page && this.showAutoSaveError()));
        }
        this.setAutoSaveTimer();
    }
}

/** The next popover takes the focus away before it is there. Whoever is typing has to go on without losing a letter. */
function keepFocus(): void {
    const focused = document.activeElement as HTMLElement | null;

    document.addEventListener('ionPopoverWillPresent', () => focused?.focus({ preventScroll: true }), { once: true });
}

export function isOutOfSequence(error: unknown): boolean {
    return (error as { errorcode?: string } | undefined)?.errorcode === QUESTION_OUT_OF_SEQUENCE;
}
