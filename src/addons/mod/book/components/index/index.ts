/*
 * Shows a book's front page and leads from there to the reader. fetchContent reads the module's
 * files and the book's record, turns the files into a chapter list, and returns a function that
 * fills the fields in one go. That function also keeps the record, which ionViewDidEnter needs to
 * look up the last chapter again after a visit to the reader.
 */
import { Component } from '@angular/core';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { BASIC_PARTS } from '@core/components/parts';
import {
    CoreCourseModuleMainResourceComponent,
    type ShowContent,
} from '@core/features/course/classes/main-resource-component';
import { CoreCourseModuleInfoComponent } from '@core/features/course/components/module-info/module-info';
import {
    CoreCourseTableOfContentsComponent,
    type TocEntry,
} from '@core/features/course/components/table-of-contents/table-of-contents';
import { CoreCourse } from '@core/features/course/services/course';
import { AddonModBook, type BookRecord } from '../../services/book';
import { getTocList } from '../../services/book-contents';
import { getTocEntries } from '../../services/toc-entries';

/** The cover of a book: what it is about, its chapters, and the way back to where the user stopped. */
@Component({
    selector: 'addon-mod-book-index',
    imports: [
        BASIC_PARTS,
        CoreCourseModuleInfoComponent,
        CoreCourseTableOfContentsComponent,
        CoreEmptyBoxComponent,
        CoreLoadingComponent,
    ],
    templateUrl: './index.html',
    styleUrl: './index.scss',
})
export class AddonModBookIndexComponent extends CoreCourseModuleMainResourceComponent {
    protected override readonly service = AddonModBook;

    /** Read through to its end, a book is complete: the reader looks after that. */
    protected override readonly checkCompletionAfterLog = false;
    protected chapters: TocEntry<number>[] = [];

    /** Where the user stopped. */
    protected lastChapterId?: number;
    private book?: BookRecord;

    /** Back from the reader. */
    override async ionViewDidEnter(): Promise<void> {
        super.ionViewDidEnter();
        // Before the first content has been shown there is no record, and fetchContent sets the
        // chapter itself. On a later entry the reader may have stored another chapter, so it is
        // asked for again.
        if (this.book) {
            this.lastChapterId = await AddonModBook.getLastChapterViewed(this.book.id);
        }
    }

    protected async openBook(chapterId?: number): Promise<void> {
        await this.openPage('contents', { module: this.module, chapterId });
    }

    protected override async fetchContent(refresh = false): Promise<ShowContent> {
        const [contents, book] = await Promise.all([
            CoreCourse.getModuleContents(this.module, undefined, undefined, false, refresh),
            AddonModBook.getActivity(this.courseId, this.module.id),
        ]);
        const chapters = getTocList(contents);
        // The chapter is stored under the book's own id, not the module's, so this read has to
        // wait for the record.
        const lastChapterId = await AddonModBook.getLastChapterViewed(book.id);

        // No field changes until this function runs, so a read that fails above leaves the former
        // chapters as they were.
        return () => {
            this.book = book;
            this.description = book.intro;
            this.chapters = getTocEntries(chapters, book.numbering);
            // It may be gone from the book.
            this.lastChapterId = chapters.some(({ id }) => id === lastChapterId) ? lastChapterId : undefined;
            this.dataRetrieved.emit(book);
        };
    }
}
