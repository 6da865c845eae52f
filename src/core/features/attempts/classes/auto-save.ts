import { BehaviorSubject, type Observable } from 'rxjs';
import { NgZone } from '@core/singletons/angular';
import { CoreLogger } from '@core/singletons/logger';
import { isRefusedBySite } from '@core/utils/site-refusals';
import { CoreConnectionNotice } from '../components/connection-notice/connection-notice';

/** Milliseconds until the initial answers are read a second time, because editors change their fields as they open. */
const BASELINE_DELAY = 2500;

/** Milliseconds without input after which the answers are stored on the device. */
const IDLE_DELAY = 1000;

/** A snapshot of the answers on a page. */
export interface AnswersOfPage {
    equals(other?: this): boolean;
}

/** The page of an attempt that is on the screen. */
export interface SavedPage {
    /** Whether this is an offline attempt, whose answers are only stored on the device for now. */
    offline: boolean;

    /** Milliseconds between two saves on the site; 0 for none. */
    period: number;

    /** Whether the attempt ends too soon for another auto-save. Finishing it sends the remaining answers. */
    isNearEnd?(): boolean;

    /** Called when the site refuses an auto-save. Not called for connection errors. */
    refused?(error: unknown): void;
}

/**
 * Saves answers while the learner works. They are stored on the device a moment after each change, because the app can
 * be killed at any time, and sent to the site periodically. Subclasses define how answers are read, stored and sent.
 */
export abstract class CoreAttemptAutoSave<Page extends SavedPage, Answers extends AnswersOfPage> {
    static readonly CHECK_CHANGES_INTERVAL = 5000;

    /** False if the latest answers could not be stored on the device, as when its storage is full. */
    isKept = true;

    protected page?: Page;

    /** The answers that the site has. For an offline attempt, the answers that are stored on the device. */
    protected previousAnswers?: Answers;
    protected keptAnswers?: Answers;
    protected readonly logger = CoreLogger.getInstance('CoreAttemptAutoSave');

    /** Chains the writes to the device, so that older answers never overwrite newer ones. */
    private keeping: Promise<unknown> = Promise.resolve();
    private isPaused = false;

    /** Whether the learner has typed or tapped on the page. */
    private isTouched = false;
    private readonly errors = new BehaviorSubject(false);
    private idleTimeout?: ReturnType<typeof setTimeout>;
    private loadPreviousAnswersTimeout?: ReturnType<typeof setTimeout>;
    private checkChangesInterval?: ReturnType<typeof setInterval>;
    private autoSaveTimeout?: ReturnType<typeof setTimeout>;
    private autoSaveTime = 0;
    private listening?: AbortController;

    /**
     * @param element The screen's element. Look for forms only inside it: screens that were left stay in the document,
     * with forms of the same name.
     * @param notice Shown when an auto-save fails. Only needed if unfinished answers are sent to the site.
     */
    constructor(
        protected readonly element: HTMLElement,
        private readonly notice?: CoreConnectionNotice,
    ) {
        for (const event of ['beforeinput', 'keydown', 'pointerdown']) {
            element.addEventListener(event, () => this.touch(), { capture: true });
        }
    }

    /** Reads the current answers from the page. */
    protected abstract read(page: Page): Answers;

    /** Stores answers on the device. */
    protected abstract store(page: Page, answers: Answers): Promise<void>;

    /**
     * Sends answers to the site. Rejects if the site hasn't accepted them.
     *
     * @param isNewest Call it right before the request, after any uploads. If it resolves with false, send nothing.
     */
    protected abstract send(page: Page, answers: Answers, isNewest: () => Promise<boolean>): Promise<void>;

    /** Warns the learner that answers could not be stored on the device, and that no auto-save will send them. */
    protected abstract tellKeepingFailed(error: unknown): void;

    /** Whether the page has answers that the site lacks or, for an offline attempt, that the device lacks. */
    get hasUnsavedAnswers(): boolean {
        return !!this.page && !this.read(this.page).equals(this.previousAnswers);
    }

    /** Emits true while auto-saves are failing. */
    onError(): Observable<boolean> {
        return this.errors;
    }

    /**
     * Starts watching a page. Its current answers count as saved, unless the learner has already touched the page while
     * it was rendered.
     */
    startCheckChangesProcess(page: Page): void {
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
            }, BASELINE_DELAY);
            this.checkChangesInterval = setInterval(
                () => this.checkUnlessInert(),
                CoreAttemptAutoSave.CHECK_CHANGES_INTERVAL,
            );
            // Browsers delay the timers of a hidden tab, and may close it without warning.
            document.addEventListener('visibilitychange', () => this.visibilityChanged(), { signal });
            window.addEventListener('pagehide', () => this.checkUnlessInert(), { signal });
        });
    }

    stopCheckChangesProcess(): void {
        clearTimeout(this.loadPreviousAnswersTimeout);
        clearInterval(this.checkChangesInterval);
        this.listening?.abort();
    }

    /** Stores changed answers on the device, and schedules an auto-save to the site. */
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
        if (!page?.period || this.autoSaveTimeout || page.isNearEnd?.()) {
            return;
        }

        this.autoSaveTime = performance.now() + page.period;
        this.autoSaveTimeout = NgZone.runOutsideAngular(() => setTimeout(() => void this.save(page), page.period));
    }

    cancelAutoSave(): void {
        clearTimeout(this.autoSaveTimeout);
        this.autoSaveTimeout = undefined;
    }

    /** Stores the current answers on the device, and resolves when that has finished. */
    async keepNow(): Promise<void> {
        this.checkChanges();
        await this.keeping;
    }

    /** Stops watching the page, which is no longer on the screen. */
    leavePage(): void {
        clearTimeout(this.idleTimeout);
        this.stopCheckChangesProcess();
        this.cancelAutoSave();
        this.page = undefined;
        this.previousAnswers = this.keptAnswers = undefined;
        this.isTouched = false;
        this.isKept = true;
    }

    /** @param event The tap to show the notice at. Without it, the notice is shown at its button. */
    async showAutoSaveError(event?: Event): Promise<void> {
        await this.notice?.show(this.element, this.isKept, event);
    }

    hideAutoSaveError(): void {
        this.errors.next(false);
        this.notice?.hide();
    }

    /** Runs the screen's own request for the page, and pauses auto-saving so that older answers can't overwrite it. */
    protected async sendAlone(readPage: () => Answers, send: (answers: Answers) => Promise<void>): Promise<void> {
        if (this.page && !this.page.offline) {
            // Store the answers and their files first: the site's upload area lasts only as long as this page.
            await this.keepNow();
        }

        this.isPaused = true;
        try {
            await this.keeping;
            const answers = readPage();
            await send(answers);

            this.previousAnswers = this.keptAnswers = answers;
            this.cancelAutoSave();
            this.hideAutoSaveError();
        } finally {
            this.isPaused = false;
        }
    }

    private touch(): void {
        this.isTouched = true;
        clearTimeout(this.idleTimeout);
        this.idleTimeout = NgZone.runOutsideAngular(() => setTimeout(() => this.checkUnlessInert(), IDLE_DELAY));
    }

    /**
     * Skips the check while the screen sends the page and loads the next one. The learner can't type then, and the form
     * has already released its files, which would look like a change.
     */
    private checkUnlessInert(): void {
        if (!this.element.inert) {
            this.checkChanges();
        }
    }

    /** Sends the answers as soon as the app is hidden: the device may sleep until the site no longer accepts them. */
    private visibilityChanged(): void {
        const { page, element } = this;

        this.checkUnlessInert();
        if (document.hidden && !element.inert && page?.period && !page.offline && this.hasUnsavedAnswers) {
            void this.save(page);
        }
    }

    private keep(page: Page, answers: Answers): Promise<void> {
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

    private keepingFailed(page: Page, answers: Answers, error: unknown): void {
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
        // With auto-save, no warning is needed: the answers reach the site soon, or the connection notice appears.
        if (wasKept && (page.offline || !page.period)) {
            this.tellKeepingFailed(error);
        }
    }

    private async save(page: Page): Promise<void> {
        this.cancelAutoSave();
        if (this.page !== page || this.isPaused) {
            return;
        }

        const answers = this.read(page);
        let isOld = false;
        const isNewest = async (): Promise<boolean> => {
            await this.keeping;
            // Don't send outdated answers: saving them would overwrite the newer ones that are stored on the device.
            isOld = this.page !== page || this.isPaused || !this.read(page).equals(answers);

            return !isOld;
        };

        try {
            await this.send(page, answers, isNewest);
            if (isOld) {
                return await this.save(page);
            }
        } catch (error) {
            if (this.page === page) {
                this.logger.warn('Error auto-saving data.', error);
                this.saveFailed(page, error);
            }

            return;
        }

        if (this.page === page) {
            this.previousAnswers = answers;
            NgZone.run(() => this.hideAutoSaveError());
        }
    }

    private saveFailed(page: Page, error: unknown): void {
        if (page.refused && isRefusedBySite(error)) {
            NgZone.run(() => page.refused!(error));
        } else if (!this.errors.value) {
            NgZone.run(() => this.errors.next(true));
            // Wait until the button that the notice points at is rendered.
            setTimeout(() => void NgZone.run(() => this.page && this.showAutoSaveError()));
        }
        this.setAutoSaveTimer();
    }
}
