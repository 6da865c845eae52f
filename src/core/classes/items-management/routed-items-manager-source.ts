import type { Params } from '@angular/router';
import { ignoreErrors } from '@core/utils/promises';
import { CoreItemsManagerSource } from './items-manager-source';
import { readPages } from './read-pages';

export interface LoadedItemsPage<Item> {
    items: Item[];
    hasMoreItems?: boolean;
}

const PAGE_LENGTH = 20;

/** Owns a list that loads in pages, and whose items open as routes. */
export abstract class CoreRoutedItemsManagerSource<Item = unknown> extends CoreItemsManagerSource<Item> {
    /** What somebody has opened last. It can stand in several places of the list, each time with the same path. */
    opened?: Item;

    private pagesLoaded = 0;
    private hasMoreItems = true;

    /** The newest load. Older ones wait for it, and leave the items alone. */
    private loading?: Promise<void>;
    private request?: Promise<unknown>;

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
        return this.loading && !this.dirty ? this.loading : this.start();
    }

    /** Replaces the items by those of the first page, newly loaded. */
    reload(): Promise<void> {
        this.dirty = true;

        return this.start();
    }

    /** As `reload`, but with as many pages as are loaded: whoever has scrolled down stays there. */
    renew(): Promise<void> {
        return this.start(true);
    }

    override reset(): void {
        this.pagesLoaded = 0;
        this.hasMoreItems = true;
        this.loading = undefined;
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
    override setItems(items: Item[], hasMoreItems = false): void {
        this.hasMoreItems = hasMoreItems;
        super.setItems(items);
    }

    /** @param page Begins at 0. @param before The items of the pages before it. */
    protected abstract loadPageItems(page: number, before: Item[]): Promise<LoadedItemsPage<Item>>;

    private start(isRenewal = false): Promise<void> {
        const load: Promise<void> = this.loadPages(() => this.loading === load, isRenewal);
        this.loading = load;

        return load;
    }

    private async loadPages(isNewest: () => boolean, isRenewal: boolean): Promise<void> {
        // Equal requests share an answer, and the one on its way may lack what is new.
        await ignoreErrors(this.request);
        if (!isNewest()) {
            return this.loading;
        }

        const wasDirty = this.dirty;
        const first = wasDirty || isRenewal ? 0 : this.pagesLoaded;
        const count = wasDirty || !isRenewal ? 1 : this.pagesLoaded;
        const getBefore = (): Item[] => (first && this.items) || [];
        this.dirty = false;

        try {
            const request = readPages(first, count, getBefore(), (page, before) => this.loadPageItems(page, before));
            this.request = request;
            const { items, hasMoreItems, pagesLoaded } = await request;

            if (isNewest()) {
                this.pagesLoaded = pagesLoaded;
                this.setItems([...getBefore(), ...items], hasMoreItems);
            }
        } catch (error) {
            if (isNewest()) {
                this.dirty ||= wasDirty;
                throw error;
            }
        } finally {
            if (isNewest()) {
                this.loading = undefined;
            }
        }

        return this.loading;
    }
}
