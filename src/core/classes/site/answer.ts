import { CoreWSError } from '@core/classes/errors/wserror';
import { isErrorAnswer } from '@core/services/ws/answers';
import { NgZone } from '@core/singletons/angular';

/** A response of the site. Each caller receives its own copy, because callers change responses in place. */
export class SiteAnswer {
    /** Set when the response is an error, which is cached for callers that use `cacheErrors`. */
    readonly error?: CoreWSError;
    readonly isList: boolean;
    /** A list or a record with nothing in it. */
    readonly isEmpty: boolean;

    /** The parsed response. The first caller takes it, which saves one copy. */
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

    isSameAs({ json }: SiteAnswer): boolean {
        return json === this.json;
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

        return copyInSlices(this.json);
    }
}

/** Milliseconds of copying after which the page gets a chance to run. One response can have a thousand callers. */
const TIME_SLICE = 10;

let sliceEnd = 0;
let lastCopy: Promise<unknown> = Promise.resolve();

function copyInSlices<T>(json: string): Promise<T> {
    const copy = lastCopy.then(async () => {
        if (performance.now() >= sliceEnd) {
            await NgZone.runOutsideAngular(() => new Promise(resolve => setTimeout(resolve)));
            sliceEnd = performance.now() + TIME_SLICE;
        }

        return JSON.parse(json);
    });
    lastCopy = copy;

    return copy;
}
