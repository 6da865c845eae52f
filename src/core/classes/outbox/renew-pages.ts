import { ignoreErrors } from '@core/utils/promises';
import { ReadingStrategy } from '../site/types';

/** The number of requests that fit into one batch. */
const PAGES_PER_BATCH = 10;

/**
 * Refreshes the cached pages of a list. New items push older ones onto later pages, so if the last cached page is full,
 * the page after it is read too. A list that was completely cached then stays complete.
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

        pages.push(...(await Promise.all(Array.from({ length: PAGES_PER_BATCH }, read))));
    }

    const next = pages.indexOf(undefined);
    if (pages[next - 1]) {
        await readPage(next);
    }
}
