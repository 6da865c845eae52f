/*
 * Lists a book's chapters in a modal and hands the choice back to whoever opened it. The entries
 * are built once from the inputs, and the modal then ends with a chapter id from loadChapter or
 * with nothing from closeModal.
 */
import { Component, Input, type OnInit } from '@angular/core';
import { PAGE_PARTS } from '@core/components/parts';
import {
    CoreCourseTableOfContentsComponent,
    type TocEntry,
} from '@core/features/course/components/table-of-contents/table-of-contents';
import { ModalController } from '@core/singletons/ionic';
import type { BookRecord } from '../../services/book';
import type { BookChapterEntry } from '../../services/book-contents';
import { getTocEntries } from '../../services/toc-entries';

/** The panel with a book's chapters. Closes with the id of the chosen one. */
@Component({
    selector: 'addon-mod-book-toc',
    imports: [CoreCourseTableOfContentsComponent, PAGE_PARTS],
    templateUrl: './toc.html',
})
export class AddonModBookTocComponent implements OnInit {
    @Input() chapters: BookChapterEntry[] = [];

    /** The chapter that is being read. */
    @Input() selected?: number;
    @Input() book?: BookRecord;

    protected entries: TocEntry<number>[] = [];

    ngOnInit(): void {
        // Inputs are set by now, but a later change of them doesn't rebuild the list. Without a
        // book, numbering is undefined and getTocEntries falls back to numbers.
        this.entries = getTocEntries(this.chapters, this.book?.numbering);
    }

    async loadChapter(id: number): Promise<void> {
        await ModalController.dismiss(id);
    }

    async closeModal(): Promise<void> {
        await ModalController.dismiss();
    }
}
