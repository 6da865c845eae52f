import { readPages } from '@core/classes/items-management/read-pages';
import type { LoadedItemsPage } from '@core/classes/items-management/routed-items-manager-source';
import type { PagedList, ShowContent } from './loader';

/** A paged list for a `CoreLoader`. Lists whose items open as routes use `CoreListItemsManager` instead. */
export class CorePages<Item, Choice extends object = object> implements PagedList<Choice> {
    items: Item[] = [];

    /** Whether the last page is loaded. */
    completed = true;
    private pagesLoaded = 0;

    /**
     * @param readPage Reads one page, counted from 0, for the user's selection. Also receives the items of the pages
     * before.
     * @param getId Identifies items, to drop duplicates: new items on the site push older ones onto the next page.
     */
    constructor(
        private readonly readPage: (page: number, choice: Choice, before: Item[]) => Promise<LoadedItemsPage<Item>>,
        private readonly getId: (item: Item) => unknown = item => item,
    ) {}

    load(choice: Choice): Promise<ShowContent> {
        return this.read(choice, this.pagesLoaded);
    }

    reload(choice: Choice): Promise<ShowContent> {
        return this.read(choice);
    }

    /** Reads as many pages as `shown` has loaded. Pass another list if this one replaces it. */
    renew(choice: Choice, shown: CorePages<Item, Choice> = this): Promise<ShowContent> {
        return this.read(choice, 0, shown.pagesLoaded);
    }

    private async read(choice: Choice, first = 0, count = 1): Promise<ShowContent> {
        const { items, hasMoreItems, pagesLoaded } = await readPages(
            first,
            count,
            first ? this.items : [],
            (page, before) => this.readPage(page, choice, before),
        );

        return () => {
            const known = first ? this.items : [];

            this.items = [...new Map([...known, ...items].map(item => [this.getId(item), item])).values()];
            this.completed = !hasMoreItems;
            this.pagesLoaded = pagesLoaded;
        };
    }
}
