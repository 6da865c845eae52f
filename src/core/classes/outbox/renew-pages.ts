import { ignoreErrors } from '@core/utils/promises';
import { ReadingStrategy } from '../site/types';

/** As many as travel in one request. */
const PAGES = 10;

/**
 * Reads the pages of a list again that the device has. What is new has moved the others on, so the next page comes as well: a
 * list that was whole stays whole.
 *
 * @param readPage Resolves with whether the page is full.
 */
export async function renewPages(
    readPage: (page: number, readingStrategy?: ReadingStrategy) => Promise<boolean>,
): Promise<void> {
    const pages: (boolean | undefined)[] = [];
    while (!pages.includes(undefined)) {
        const first = pages.length;
        const read = (_: unknown, index: number): Promise<boolean | undefined> =>
            ignoreErrors(readPage(first + index, ReadingStrategy.RENEW));

        pages.push(...(await Promise.all(Array.from({ length: PAGES }, read))));
    }

    const next = pages.indexOf(undefined);
    if (pages[next - 1]) {
        await readPage(next);
    }
}
