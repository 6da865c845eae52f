/*
 * Takes note that the caller opened a book or one of its chapters, and marks the module as viewed
 * once the last chapter is reached.
 */
import { books, getVisibleChapters } from '../content/activities/book';
import { getModuleFor } from '../kit/access';
import { getModuleId } from '../kit/activities';
import { markViewed } from '../kit/completion';
import { missingRecord } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { bool, int, warnings } from '../kit/types';

export default defineFunction({
    parameters: { bookid: int(), chapterid: int().default(0) },
    answer: { status: bool(), warnings: warnings() },
    run({ bookid, chapterid }, call) {
        const { site, user } = call;
        const module = getModuleFor(site, user, getModuleId('book', bookid));
        // Only visible chapters count: with 3, 5 and 8 visible, 8 completes the book.
        const chapters = getVisibleChapters(site.rows(books).get(bookid), call);

        // Chapter 0 means that none was named, so it passes without being looked up.
        if (chapterid && !chapters.some(({ id }) => id === chapterid)) {
            throw missingRecord('book_chapters');
        }
        // Whoever has seen the last chapter has seen the book.
        if (chapterid === chapters.at(-1)?.id) {
            markViewed(site, user, module);
        }

        return { status: true, warnings: [] };
    },
});
