/*
 * Turns chapters into entries for the table of contents, by the book's numbering style.
 */
import type { TocEntry } from '@core/features/course/components/table-of-contents/table-of-contents';
import { BookNumbering } from '@core/site-protocol/book';
import type { BookChapterEntry } from './book-contents';

/** The chapters as the book wants them listed. */
export function getTocEntries(
    chapters: readonly BookChapterEntry[],
    numbering: BookNumbering = BookNumbering.NUMBERS,
): TocEntry<number>[] {
    // A chapter "1.2." of level 1 keeps both with NUMBERS, gets a bullet with BULLETS, and with
    // NONE has level 0 and no mark.
    return chapters.map(({ id, title, level, indexNumber, hidden }) => ({
        id,
        title,
        level: numbering === BookNumbering.NONE ? 0 : level,
        mark: numbering === BookNumbering.NUMBERS ? indexNumber : numbering === BookNumbering.BULLETS ? '•' : undefined,
        isHidden: hidden,
    }));
}
