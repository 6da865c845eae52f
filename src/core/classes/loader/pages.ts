import { readPages } from '@core/classes/items-management/read-pages';
import type { LoadedItemsPage } from '@core/classes/items-management/routed-items-manager-source';
import type { PagedList, ShowContent } from './loader';

/** A list that loads in pages, for a `CoreLoader`. Where its items open as routes, a `CoreListItemsManager` takes its place. */
export class CorePages<Item, Choice extends object = object> implements PagedList<Choice> {
    items: Item[] = [];

    /** Whether the last page is there. */
    completed = true;
    private pagesLoaded = 0;

    /**
     * @param readPage Reads a page of what the user has chosen, and is given the items before it. They begin at 0.
     * @param getId What came since the last page has moved some of its items to the next: by this they are known.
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

    /** @param shown The list whose place this one takes. */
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
