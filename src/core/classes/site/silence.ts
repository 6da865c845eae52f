import { NgZone } from '@core/singletons/angular';
import { isWebServiceError } from '@core/utils/site-refusals';

/** Milliseconds after which a call without an answer raises the question whether the site is there at all. */
const DOUBT = 1_000;

/** How long the site may take to show that it is. */
const QUESTION_TIME = 1_500;

/** How long it counts as silent, unless it says something. */
const MEMORY = 60_000;

/** What fails sooner has met a network that works, or none at all. */
const QUICK = 4_000;

/** After so long a stored answer serves in place of the site's. */
const PATIENCE = 3_000;
const LITTLE_PATIENCE = 500;

/** When the stored answer is known to be wrong, and the site is there but slow. */
const GREAT_PATIENCE = 20_000;

/**
 * Notices that a site has stopped answering, long before its calls time out. One slow function says nothing about the site:
 * it is silent only when it doesn't answer the question whether it is there either.
 */
export class SiteSilence {
    private lastWord = -Infinity;
    private silentAt = -Infinity;
    private question?: Promise<boolean>;

    /** @param knock Settles when the site gives any sign of itself. */
    constructor(private readonly knock: () => Promise<unknown>) {}

    async watch<T>(call: Promise<T>): Promise<T> {
        const start = Date.now();
        void this.doubt(call);

        try {
            const answer = await call;
            this.hear();

            return answer;
        } catch (error) {
            if (isWebServiceError(error) || Date.now() - start < QUICK) {
                this.hear();
            }

            throw error;
        }
    }

    /** Whether the site was asked not long ago, and has not answered. */
    isSilent(): boolean {
        return Date.now() - this.silentAt < MEMORY;
    }

    /** Whether the site shows within a moment that it is there. */
    async isThere(milliseconds = QUESTION_TIME): Promise<boolean> {
        this.question ??= this.ask().finally(() => (this.question = undefined));

        return Promise.race([this.question, this.pause(milliseconds).then(() => false)]);
    }

    /**
     * Waits for a call as long as makes sense for somebody who has a stored answer.
     *
     * @param isWrong Whether the stored answer is known to be wrong.
     * @returns Whether it should serve now.
     */
    async isInVain(call: Promise<unknown>, isWrong: boolean): Promise<boolean> {
        const start = Date.now();
        const hasEnded = await this.endsWithin(call, this.isSilent() ? LITTLE_PATIENCE : PATIENCE);

        if (hasEnded || !isWrong) {
            return !hasEnded;
        }

        while (!this.isSilent() && Date.now() - start < GREAT_PATIENCE) {
            if (await this.endsWithin(call, LITTLE_PATIENCE)) {
                return false;
            }
        }

        return true;
    }

    /** Nothing on the screen changes with it. */
    pause(milliseconds: number): Promise<void> {
        return NgZone.runOutsideAngular(() => new Promise(resolve => setTimeout(resolve, milliseconds)));
    }

    private async doubt(call: Promise<unknown>): Promise<void> {
        for (let pause = DOUBT; !(await this.endsWithin(call, pause)); pause *= 2) {
            await this.isThere();
        }
    }

    private async ask(): Promise<boolean> {
        const start = Date.now();
        const isAnswered = await this.endsWithin(this.knock(), QUESTION_TIME);

        if (isAnswered || this.lastWord >= start) {
            this.hear();

            return true;
        }

        this.silentAt = Date.now();

        return false;
    }

    private hear(): void {
        this.lastWord = Date.now();
        this.silentAt = -Infinity;
    }

    private endsWithin(call: Promise<unknown>, milliseconds: number): Promise<boolean> {
        const end = call.then(
            () => true,
            () => true,
        );

        return Promise.race([end, this.pause(milliseconds).then(() => false)]);
    }
}
