import { CoreSwipeSlidesItemsManagerSource } from '@core/classes/items-management/swipe-slides-items-manager-source';
import type { ModuleContentFile } from '@core/features/course/services/types';
import { CoreTag } from '@core/features/tag/services/tag';
import type { TagItem } from '@core/features/tag/services/types';
import { AddonModBook } from '../../services/book';
import { type BookChapterEntry, type BookContentsMap, getContentsMap, getTocList } from '../../services/book-contents';

export interface ChapterSlide {
    /** That of the chapter. */
    id: number;

    /** Missing until the chapter comes near. */
    html?: string;
    hasFailed?: boolean;
    tags?: TagItem[];
}

/** The chapters of a book, one a slide. Their texts are read when they come near. */
export class AddonModBookSlidesItemsManagerSource extends CoreSwipeSlidesItemsManagerSource<ChapterSlide> {
    chapters: BookChapterEntry[] = [];
    private contentsMap: BookContentsMap = {};

    constructor(
        private readonly moduleId: number,
        initialChapterId?: number,
    ) {
        super(initialChapterId ? { id: initialChapterId } : undefined);
    }

    override getItemId({ id }: ChapterSlide): number {
        return id;
    }

    /** What was read before is shown until it has been read anew. */
    async setContents(contents: ModuleContentFile[] = []): Promise<void> {
        this.chapters = getTocList(contents);
        this.contentsMap = getContentsMap(contents);
        await this.load();
    }

    /** Reads a chapter, and those that the user may swipe to. */
    async readAround(id: number): Promise<void> {
        const index = this.getItemIndexById(id);
        const slides = this.getItems() ?? [];

        await Promise.all([index, index + 1, index - 1].map(place => slides[place] && this.readChapter(slides[place])));
    }

    async readChapter(slide: ChapterSlide): Promise<void> {
        slide.hasFailed = false;
        try {
            slide.html = await AddonModBook.getChapterContent(this.contentsMap, slide.id, this.moduleId);
        } catch {
            slide.hasFailed = slide.html === undefined;
        }
    }

    protected override async loadItems(): Promise<ChapterSlide[]> {
        return this.chapters.map(({ id }) => ({
            id,
            html: this.getItem(id)?.html,
            tags: CoreTag.areTagsAvailableInSite() ? this.contentsMap[id]?.tags : undefined,
        }));
    }
}
