import type { Params } from '@angular/router';
import { CoreUtils } from '@core/services/utils/utils';
import { CoreItemsManagerSource } from './items-manager-source';

export interface LoadedItemsPage<Item> {
    items: Item[];
    hasMoreItems?: boolean;
}

const PAGE_LENGTH = 20;

/** Owns a list that loads in pages, and whose items open as routes. */
export abstract class CoreRoutedItemsManagerSource<Item = unknown> extends CoreItemsManagerSource<Item> {
    private pagesLoaded = 0;
    private hasMoreItems = true;
    private loading?: Promise<void>;

    /** Screens whose sources have the same id share one. The arguments are those of the constructor. */
    static getSourceId(...args: unknown[]): string {
        return JSON.stringify(args);
    }

    /** Whether the last page is there. */
    isCompleted(): boolean {
        return !this.hasMoreItems;
    }

    getPagesLoaded(): number {
        return this.pagesLoaded;
    }

    /** Loads the next page: the first one when nothing is loaded, or the source is dirty. */
    load(): Promise<void> {
        return this.loading ?? this.start(this.loadNextPage());
    }

    /** Replaces the items by those of the first page, newly loaded. */
    reload(): Promise<void> {
        const previous = this.loading;

        return this.start(
            (async () => {
                await CoreUtils.ignoreErrors(previous);
                this.dirty = true;
                await this.loadNextPage();
            })(),
        );
    }

    override reset(): void {
        this.pagesLoaded = 0;
        this.hasMoreItems = true;
        super.reset();
    }

    /** Where the item opens, below the list's own route. Without a slash in front. */
    abstract getItemPath(item: Item): string;

    getItemQueryParams(_item: Item): Params {
        return {};
    }

    getPageLength(): number {
        return PAGE_LENGTH;
    }

    /** Receives the whole list after every page. */
    protected override setItems(items: Item[], hasMoreItems = false): void {
        this.hasMoreItems = hasMoreItems;
        super.setItems(items);
    }

    /** @param page Begins at 0. */
    protected abstract loadPageItems(page: number): Promise<LoadedItemsPage<Item>>;

    private async start(load: Promise<void>): Promise<void> {
        this.loading = load;
        try {
            await load;
        } finally {
            if (this.loading === load) {
                this.loading = undefined;
            }
        }
    }

    private async loadNextPage(): Promise<void> {
        const page = this.dirty ? 0 : this.pagesLoaded;
        const { items, hasMoreItems } = await this.loadPageItems(page);

        this.dirty = false;
        this.pagesLoaded = page + 1;
        this.setItems(page ? [...(this.items ?? []), ...items] : items, hasMoreItems);
    }
}
