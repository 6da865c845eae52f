import type { Observable } from 'rxjs';
import { CoreInternalError } from '@core/classes/errors/internalerror';
import { ReadingStrategy } from '@core/classes/site/types';
import { CorePromisedValue } from '@core/utils/promised-value';

type HasChanged<T> = (previous: T, next: T) => boolean | Promise<boolean>;

/** One load of a page, or of something in it. */
export class PageLoadWatcher {
    /** @param changed Runs when the site has something newer than what is shown. */
    constructor(
        private readonly isFirstLoad: boolean,
        private readonly changed: () => void,
    ) {}

    /** How the requests of this load read the site. */
    getReadingStrategy(): ReadingStrategy | undefined {
        return this.isFirstLoad ? ReadingStrategy.STALE_WHILE_REVALIDATE : undefined;
    }

    /**
     * Gives the first answer of a request, and goes on listening for a newer one.
     *
     * @param hasChanged Whether the user would see a difference. By default, any difference counts.
     */
    watchRequest<T>(request: Observable<T>, hasChanged: HasChanged<T> = differs): Promise<T> {
        const first = new CorePromisedValue<T>();
        let shown: { value: T } | undefined;

        request.subscribe({
            next: async value => {
                if (!shown) {
                    shown = { value };
                    first.resolve(value);
                } else if (await hasChanged(shown.value, value)) {
                    this.changed();
                }
            },
            error: error => first.reject(error),
            complete: () => first.reject(new CoreInternalError('The request gave no answer')),
        });

        return Promise.resolve(first);
    }
}

function differs(previous: unknown, next: unknown): boolean {
    return JSON.stringify(previous) !== JSON.stringify(next);
}
