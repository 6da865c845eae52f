import { CoreWSError } from '@core/classes/errors/wserror';
import { isErrorAnswer } from '@core/services/ws/answers';
import { NgZone } from '@core/singletons/angular';

/** An answer of the site, which hands out a value of its own to each reader: readers change what they get. */
export class SiteAnswer {
    /** A refusal is stored like an answer when its reader wants that. */
    readonly error?: CoreWSError;

    /** For the first reader. */
    private original?: { value: unknown };

    constructor(
        private readonly json: string,
        value: unknown = JSON.parse(json),
    ) {
        this.original = { value };
        this.error = isErrorAnswer(value) ? new CoreWSError(value) : undefined;
    }

    async take<T>(): Promise<T> {
        const { original, error } = this;

        if (error) {
            throw error;
        }
        if (original) {
            this.original = undefined;

            return original.value as T;
        }

        await waitForTurn();

        return JSON.parse(this.json);
    }
}

/** Milliseconds of copying after which the page may do something else. A thousand readers can wait for one answer. */
const TURN = 10;

let turnEnd = 0;
/** Resolves when the page has done something else. Missing when nothing was copied since. */
let nextTurn: Promise<void> | undefined;

async function waitForTurn(): Promise<void> {
    while (nextTurn && performance.now() >= turnEnd) {
        await nextTurn;
    }

    if (!nextTurn) {
        turnEnd = performance.now() + TURN;
        nextTurn = NgZone.runOutsideAngular(
            () =>
                new Promise(resolve =>
                    setTimeout(() => {
                        nextTurn = undefined;
                        resolve();
                    }),
                ),
        );
    }
}
