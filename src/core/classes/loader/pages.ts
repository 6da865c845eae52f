import type { LoadedItemsPage } from '@core/classes/items-management/routed-items-manager-source';
import type { PagedList, ShowContent } from './loader';

/** A list that loads in pages, for a `CoreLoader`. Where its items open as routes, a `CoreListItemsManager` takes its place. */
export class CorePages<Item, Choice extends object = object> implements PagedList<Choice> {
    items: Item[] = [];

    /** Whether the last page is there. */
    completed = true;
    private pagesLoaded = 0;

    /**
     * @param readPage Reads a page of what the user has chosen. They begin at 0.
     * @param getId What came since the last page has moved some of its items to the next: by this they are known.
     */
    constructor(
        private readonly readPage: (page: number, choice: Choice) => Promise<LoadedItemsPage<Item>>,
        private readonly getId: (item: Item) => unknown = item => item,
    ) {}

    load(choice: Choice): Promise<ShowContent> {
        return this.read(this.pagesLoaded, choice);
    }

    reload(choice: Choice): Promise<ShowContent> {
        return this.read(0, choice);
    }

    private async read(page: number, choice: Choice): Promise<ShowContent> {
        const { items, hasMoreItems } = await this.readPage(page, choice);

        return () => {
            const known = new Set(page ? this.items.map(this.getId) : []);

            this.items = [...(page ? this.items : []), ...items.filter(item => !known.has(this.getId(item)))];
            this.completed = !hasMoreItems;
            this.pagesLoaded = page + 1;
        };
    }
}
