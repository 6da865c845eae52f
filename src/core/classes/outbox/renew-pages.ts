/** As many as travel in one request. */
const PAGES = 10;

/** Reads the first pages of a list at once, as far as the device has them: what is new has moved the others on. */
export async function renewPages(readPage: (page: number) => Promise<unknown>): Promise<void> {
    await Promise.allSettled(Array.from({ length: PAGES }, (_, page) => readPage(page)));
}
