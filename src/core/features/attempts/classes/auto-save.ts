import { BehaviorSubject, type Observable } from 'rxjs';
import { NgZone } from '@core/singletons/angular';
import { CoreLogger } from '@core/singletons/logger';
import { isRefusedBySite } from '@core/utils/site-refusals';
import { CoreConnectionNotice } from '../components/connection-notice/connection-notice';

/** Editors write into their fields while they open. Milliseconds. */
const FIRST_CHECK = 2500;

/** Who stops for that long has his answers kept at once. Milliseconds. */
const PAUSE = 1000;

/** What stands on a page at one moment. */
export interface AnswersOfPage {
    equals(other?: this): boolean;
}

/** The page of an attempt that is on the screen. */
export interface SavedPage {
    /** Whether the attempt is made on the device. */
    offline: boolean;

    /** Milliseconds between two saves on the site; 0 for none. */
    period: number;

    /** Whether it is too late for another save: the end sends the rest. */
    isNearEnd?(): boolean;

    /** The site takes no more answers in passing, though it can be reached. */
    refused?(error: unknown): void;
}

/**
 * Saves what is typed while the learner works: on the device a moment later, because the app's process may end at any
 * moment, and on the site from time to time. A kind of attempt says how its pages are read, kept and sent.
 */
export abstract class CoreAttemptAutoSave<Page extends SavedPage, Answers extends AnswersOfPage> {
    static readonly CHECK_CHANGES_INTERVAL = 5000;

    /** False when the device had no room for what was typed last. */
    isKept = true;

    protected page?: Page;

    /** What the site has. Of an attempt that is made on the device: what the device has. */
    protected previousAnswers?: Answers;
    protected keptAnswers?: Answers;
    protected readonly logger = CoreLogger.getInstance('CoreAttemptAutoSave');

    /** One after the other, so that nothing old replaces something newer. */
    private keeping: Promise<unknown> = Promise.resolve();
    private isPaused = false;

    /** Whether somebody has done something on the page. */
    private isTouched = false;
    private readonly errors = new BehaviorSubject(false);
    private pause?: ReturnType<typeof setTimeout>;
    private loadPreviousAnswersTimeout?: ReturnType<typeof setTimeout>;
    private checkChangesInterval?: ReturnType<typeof setInterval>;
    private autoSaveTimeout?: ReturnType<typeof setTimeout>;
    private autoSaveTime = 0;
    private listening?: AbortController;

    /**
     * @param element The screen. Pages that were left stay in the document, with forms of the same name.
     * @param notice For attempts whose half-written answers go to the site.
     */
    constructor(
        protected readonly element: HTMLElement,
        private readonly notice?: CoreConnectionNotice,
    ) {
        for (const event of ['beforeinput', 'keydown', 'pointerdown']) {
            element.addEventListener(event, () => this.touch(), { capture: true });
        }
    }

    /** What stands on the page now. */
    protected abstract read(page: Page): Answers;

    /** Puts answers on the device. */
    protected abstract store(page: Page, answers: Answers): Promise<void>;

    /**
     * Sends answers. Rejects when the site doesn't have them.
     *
     * @param isNewest To be asked last, when files have taken their time. Where it resolves with false, nothing may be sent.
     */
    protected abstract send(page: Page, answers: Answers, isNewest: () => Promise<boolean>): Promise<void>;

    /** Tells the learner when an answer is neither on the device nor soon on the site. */
    protected abstract tellKeepingFailed(error: unknown): void;

    /** Whether leaving now would cost answers, or keep them from the site. */
    get hasUnsavedAnswers(): boolean {
        return !!this.page && !this.read(this.page).equals(this.previousAnswers);
    }

    /** True while answers don't reach the site. */
    onError(): Observable<boolean> {
        return this.errors;
    }

    /** Begins with the answers that stand on the page now, unless some were typed while it was drawn: these are new. */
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
            }, FIRST_CHECK);
            this.checkChangesInterval = setInterval(() => this.look(), CoreAttemptAutoSave.CHECK_CHANGES_INTERVAL);
            // Hidden pages are closed without a word, and their timers are late.
            document.addEventListener('visibilitychange', () => this.visibilityChanged(), { signal });
            window.addEventListener('pagehide', () => this.look(), { signal });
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

    /** Resolves when the device has what stands on the page. */
    async keepNow(): Promise<void> {
        this.checkChanges();
        await this.keeping;
    }

    /** The page is no longer on the screen: nothing more is read from it. */
    leavePage(): void {
        clearTimeout(this.pause);
        this.stopCheckChangesProcess();
        this.cancelAutoSave();
        this.page = undefined;
        this.previousAnswers = this.keptAnswers = undefined;
        this.isTouched = false;
        this.isKept = true;
    }

    /** @param event Where the learner has tapped. Without one the notice stands at its button. */
    async showAutoSaveError(event?: Event): Promise<void> {
        await this.notice?.show(this.element, this.isKept, event);
    }

    hideAutoSaveError(): void {
        this.errors.next(false);
        this.notice?.hide();
    }

    /** Lets the screen send the page by itself. Nothing older is kept or sent beside it. */
    protected async sendAlone(readPage: () => Answers, send: (answers: Answers) => Promise<void>): Promise<void> {
        if (this.page && !this.page.offline) {
            // Files too: the site's own place for them goes with the page.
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
        clearTimeout(this.pause);
        this.pause = NgZone.runOutsideAngular(() => setTimeout(() => this.look(), PAUSE));
    }

    /**
     * While the screen sends the page and reads the next one, nobody can write. The form has let go of its files by then, which
     * is no change.
     */
    private look(): void {
        if (!this.element.inert) {
            this.checkChanges();
        }
    }

    /** A lid that is closed may stay so until the time is up, when the site takes no more answers. */
    private visibilityChanged(): void {
        const { page, element } = this;

        this.look();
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
        // Others reach the site soon, or a notice tells that they don't.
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
            // What is older than the page must not replace on the device what was kept since.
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
            // Its button has to be there.
            setTimeout(() => void NgZone.run(() => this.page && this.showAutoSaveError()));
        }
        this.setAutoSaveTimer();
    }
}
