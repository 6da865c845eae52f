import { CoreItemsManagerSource } from './items-manager-source';

/** Owns a collection whose items are shown one at a time, such as the chapters of a book. */
export abstract class CoreSwipeSlidesItemsManagerSource<Item = unknown> extends CoreItemsManagerSource<Item> {
    constructor(protected readonly initialItem?: Item) {
        super();
    }

    async load(_currentItem?: Item | null): Promise<void> {
        this.setItems(await this.loadItems());
    }

    abstract getItemId(item: Item): string | number;

    /** -1 when there is none. */
    getItemIndexById(id: string | number): number {
        return this.items?.findIndex(item => this.getItemId(item) === id) ?? -1;
    }

    /** An item can be named by any record that has its id. */
    getItemIndex(item: Item): number {
        return this.getItemIndexById(this.getItemId(item));
    }

    getItem(id: string | number): Item | null {
        return this.items?.[this.getItemIndexById(id)] ?? null;
    }

    getInitialItemIndex(): number {
        return this.initialItem === undefined ? 0 : this.getItemIndex(this.initialItem);
    }

    protected abstract loadItems(): Promise<Item[]>;
}
