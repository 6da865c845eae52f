import { CoreWSError } from '@core/classes/errors/wserror';
import { isErrorAnswer } from '@core/services/ws/answers';
import { NgZone } from '@core/singletons/angular';

/** An answer of the site, which hands out a value of its own to each reader: readers change what they get. */
export class SiteAnswer {
    /** A refusal is stored like an answer when its reader wants that. */
    readonly error?: CoreWSError;
    readonly isList: boolean;
    /** A list or a record with nothing in it. */
    readonly isEmpty: boolean;

    /** For the first reader. */
    private original?: { value: unknown };

    constructor(
        private readonly json: string,
        value: unknown = JSON.parse(json),
    ) {
        this.original = { value };
        this.error = isErrorAnswer(value) ? new CoreWSError(value) : undefined;
        this.isList = Array.isArray(value);
        this.isEmpty = json === '[]' || json === '{}';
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

        return copyInTurn(this.json);
    }
}

/** Milliseconds of copying after which the page may do something else. A thousand readers can wait for one answer. */
const TURN = 10;

let turnEnd = 0;
let lastCopy: Promise<unknown> = Promise.resolve();

function copyInTurn<T>(json: string): Promise<T> {
    const copy = lastCopy.then(async () => {
        if (performance.now() >= turnEnd) {
            await NgZone.runOutsideAngular(() => new Promise(resolve => setTimeout(resolve)));
            turnEnd = performance.now() + TURN;
        }

        return JSON.parse(json);
    });
    lastCopy = copy;

    return copy;
}
