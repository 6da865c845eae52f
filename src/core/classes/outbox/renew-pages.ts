import { ignoreErrors } from '@core/utils/promises';
import { ReadingStrategy } from '../site/types';

/** As many as travel in one request. */
const PAGES = 10;

/**
 * Reads the first pages of a list at once, as far as the device has them. What is new has moved the others on, so the next page
 * comes as well: a list that was whole stays whole.
 *
 * @param readPage Resolves with whether the page is full.
 */
export async function renewPages(
    readPage: (page: number, readingStrategy?: ReadingStrategy) => Promise<boolean>,
): Promise<void> {
    const pages = await Promise.all(
        Array.from({ length: PAGES }, (_, page) => ignoreErrors(readPage(page, ReadingStrategy.RENEW))),
    );
    const next = pages.indexOf(undefined);

    if (pages[next - 1]) {
        await readPage(next);
    }
}
