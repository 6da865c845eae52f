import { ignoreErrors } from '@core/utils/promises';
import { AddonModFeedbackOffline } from '../services/feedback-offline';
import type { FeedbackPageResponses } from '../services/types';

/** How long an answer may be on the screen only, in milliseconds. */
const SAVE_DELAY = 500;

/** Keeps the page that somebody is filling in, until it is handed over or given up. */
export class PageDraft {
    private timeout?: ReturnType<typeof setTimeout>;

    constructor(
        private readonly feedbackId: number,
        private readonly courseId: number,
        private readonly siteId: string,
        private readonly page: number,
        private readonly seen: string | null,
        private readonly read: () => FeedbackPageResponses,
        /** What was half-written already when the page was opened. */
        private readonly first?: FeedbackPageResponses,
    ) {}

    change(): void {
        // Not put off by the next letter: some people write without a pause.
        this.timeout ??= setTimeout(() => void this.save(), SAVE_DELAY);
    }

    async save(): Promise<void> {
        if (this.timeout) {
            this.stop();
            await this.store(this.read());
        }
    }

    /** What is on the screen goes another way. */
    stop(): void {
        clearTimeout(this.timeout);
        this.timeout = undefined;
    }

    /** Gives up what was changed on the page since it was opened. */
    async reset(): Promise<void> {
        this.stop();
        await (this.first
            ? this.store(this.first)
            : ignoreErrors(AddonModFeedbackOffline.deleteDraft(this.feedbackId, this.page, this.siteId)));
    }

    private async store(responses: FeedbackPageResponses): Promise<void> {
        await ignoreErrors(
            AddonModFeedbackOffline.saveDraft(
                this.feedbackId,
                this.page,
                responses,
                this.courseId,
                this.siteId,
                this.seen,
            ),
        );
    }
}
