/*
 * Shows a book's chapters as slides and keeps the rest of the page in step with the slide in view.
 * fetchContent reads the book and its files and returns a function that puts them on the page.
 * That function has showChapters fill the manager's source, and starts a download that fills it
 * again when done. A newly selected slide is reported through the manager's listener to
 * onChapterViewed, which updates the navigation bar, reads the chapters around it, stores the
 * place and logs the view.
 */
import { Component, inject, type OnDestroy, ViewChild } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { CoreSwipeSlidesItemsManager } from '@core/classes/items-management/swipe-slides-items-manager';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { CoreNoticeComponent } from '@core/components/notice/notice';
import { CoreNavBarButtonsComponent } from '@core/components/navbar-buttons/navbar-buttons';
import { CoreNavigationBarComponent, type NavigationBarItem } from '@core/components/navigation-bar/navigation-bar';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreSwipeSlidesComponent, type SwipeSlidesOptions } from '@core/components/swipe-slides/swipe-slides';
import { CoreCollapsibleFooterDirective } from '@core/directives/collapsible-footer';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import {
    CoreCourseModuleMainResourceComponent,
    type ShowContent,
} from '@core/features/course/classes/main-resource-component';
import { CoreCourseTocPanelComponent } from '@core/features/course/components/table-of-contents/toc-panel';
import { CoreTagListComponent } from '@core/features/tag/components/tag-list/tag-list';
import { CoreCourse } from '@core/features/course/services/course';
import { CoreDomUtils } from '@core/services/utils/dom';
import { BookNavStyle } from '@core/site-protocol/book';
import { ignoreErrors } from '@core/utils/promises';
import { AddonModBook, type BookRecord } from '../../services/book';
import { type BookChapterEntry, getTocList } from '../../services/book-contents';
import { getTocEntries } from '../../services/toc-entries';
import { AddonModBookSlidesItemsManagerSource, type ChapterSlide } from './chapter-slides';

type ChapterManager = CoreSwipeSlidesItemsManager<ChapterSlide, AddonModBookSlidesItemsManagerSource>;

/** Shows the chapters of a book one at a time, and remembers where the user is. */
@Component({
    selector: 'addon-mod-book-contents',
    imports: [
        BASIC_PARTS,
        CoreCollapsibleFooterDirective,
        CoreEmptyBoxComponent,
        CoreFormatTextDirective,
        CoreLoadingComponent,
        CoreNoticeComponent,
        CoreNavBarButtonsComponent,
        CoreNavigationBarComponent,
        CoreSwipeSlidesComponent,
        CoreTagListComponent,
    ],
    templateUrl: './contents.html',
    styleUrl: './contents.scss',
})
export class AddonModBookContentsComponent extends CoreCourseModuleMainResourceComponent implements OnDestroy {
    protected override readonly service = AddonModBook;

    /** Only the last chapter can complete the book. */
    protected override logsView = false;
    protected displayNavBar = false;
    protected navigationItems: NavigationBarItem<BookChapterEntry>[] = [];
    protected readonly slidesOpts: SwipeSlidesOptions = { autoHeight: true, scrollOnChange: 'top' };
    protected manager?: ChapterManager;

    @ViewChild(CoreSwipeSlidesComponent) protected slides?: CoreSwipeSlidesComponent<ChapterSlide>;

    /**
     * A missing parameter gives 0 and a text that is no number gives NaN. Both become undefined
     * here, so that the chapter viewed last can take over in fetchContent.
     */
    private readonly linkedChapterId =
        Number(inject(ActivatedRoute).snapshot.queryParamMap.get('chapterId')) || undefined;
    /**
     * Empty until the first content is shown. Views of chapters are ignored as long as it is.
     */
    private book?: BookRecord;

    override ngOnDestroy(): void {
        super.ngOnDestroy();
        this.manager?.destroy();
    }

    protected async changeChapter(id?: number): Promise<void> {
        // Without an id, as when the table of contents closes with no choice, the slides stay
        // where they are.
        if (id) {
            await this.slides?.slideToItem({ id });
        }
    }

    protected async showToc(): Promise<void> {
        const id = await CoreDomUtils.openSideModal<number>({
            component: CoreCourseTocPanelComponent,
            componentProps: {
                title: 'addon.mod_book.toc',
                entries: getTocEntries(this.manager?.getSource().chapters ?? [], this.book?.numbering),
                selected: this.manager?.getSelectedItem()?.id,
            },
        });

        await this.changeChapter(id);
    }

    protected override async fetchContent(refresh = false): Promise<ShowContent> {
        const [book, contents] = await Promise.all([
            AddonModBook.getActivity(this.courseId, this.module.id),
            CoreCourse.getModuleContents(this.module),
        ]);
        // The chapter of a link goes before the stored one. If the stored one can't be read, the
        // book still opens, just without a chapter chosen beforehand.
        const chapterId = this.linkedChapterId ?? (await ignoreErrors(AddonModBook.getLastChapterViewed(book.id)));

        // The page changes only when this function is called, so a failed read above leaves what
        // is shown untouched.
        return () => {
            // Has to be set before the slides are filled, because onChapterViewed gives up without
            // a book.
            this.book = book;
            // A single chapter leaves nowhere to go, so there is no bar then, whatever the book's
            // style.
            this.displayNavBar = book.navstyle !== BookNavStyle.TOC_ONLY && getTocList(contents).length > 1;
            // Made once and kept on a refresh: its source holds the texts already read, which stay
            // visible until they are replaced. The chapter id therefore matters only the first
            // time.
            this.manager ??= this.createManager(chapterId);
            void this.showChapters(this.manager);
            // Not waited for, so the chapters can be used while files still arrive. If the
            // download fails, the error is dropped and the second filling in download() doesn't
            // take place.
            void ignoreErrors(this.download(this.manager, refresh));
            this.dataRetrieved.emit(book);
        };
    }

    private createManager(chapterId?: number): ChapterManager {
        const source = new AddonModBookSlidesItemsManagerSource(this.module.id, chapterId);
        const manager: ChapterManager = new CoreSwipeSlidesItemsManager(source);

        // The selection can also become empty, and that is no view of a chapter.
        manager.addListener({ onSelectedItemUpdated: slide => slide && void this.onChapterViewed(slide.id) });

        return manager;
    }

    /** A long book takes its time. It is read meanwhile. */
    private async download(manager: ChapterManager, refresh: boolean): Promise<void> {
        this.showDownload(await this.downloadResourceIfNeeded(refresh));
        // The device may have had an older edition.
        await this.showChapters(manager);
    }

    private async showChapters(manager: ChapterManager): Promise<void> {
        // Taken before the source is filled, to learn whether a chapter was in view already. If
        // none was, the listener does the work once a slide is selected. If one was, the same
        // chapter may stay selected without any report, so the bar and the texts around it are
        // renewed below.
        const selected = manager.getSelectedItem();

        await manager.getSource().setContents(this.module.contents);
        if (selected) {
            this.showPlace(selected.id);
            await manager.getSource().readAround(selected.id);
        }
    }

    private showPlace(chapterId: number): void {
        // Built anew each time, so that exactly the chapter in view is marked as current. An id
        // that isn't in the list leaves no item marked.
        this.navigationItems = (this.manager?.getSource().chapters ?? []).map(chapter => ({
            item: chapter,
            title: chapter.title,
            current: chapter.id === chapterId,
            enabled: true,
        }));
    }

    private async onChapterViewed(chapterId: number): Promise<void> {
        // Held in constants, so the steps after the wait use the same book and manager as those
        // before it.
        const { book, manager } = this;
        if (!book || !manager) {
            return;
        }

        this.showPlace(chapterId);
        // Reading the texts and storing the place go on by themselves. Only the logging is waited
        // for, so that the site has been told of the view before completion is checked; its
        // failure stops neither the event nor that check.
        void manager.getSource().readAround(chapterId);
        void ignoreErrors(AddonModBook.storeLastChapterViewed(book.id, chapterId, this.courseId));
        await ignoreErrors(AddonModBook.logChapterView(book.id, chapterId));

        this.analyticsLogEvent('mod_book_view_book', { data: { chapterid: chapterId } });
        // With chapters 4, 7 and 9 in reading order, only a view of 9 leads to the check. Chapters
        // needn't have been viewed in turn: going straight to 9 is enough to get here. An empty
        // list gives undefined, which matches no id.
        if (manager.getSource().chapters.at(-1)?.id === chapterId) {
            this.checkCompletion();
        }
    }
}
