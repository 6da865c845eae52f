import { CoreSwipeSlidesItemsManagerSource } from './swipe-slides-items-manager-source';

/** An item that is shown at once and filled later. */
export interface SwipeSlidesDynamicItem {
    loaded?: boolean;

    /** Its data must be fetched again when it is shown next. */
    dirty?: boolean;

    /**
     * Its data couldn't be fetched the last time. `loadItemData` rejects then, or sets this if there is something to show all
     * the same.
     */
    failed?: boolean;
}

/** Makes the items around the one that is shown, such as the months of a calendar, and fetches the data of each. */
export abstract class CoreSwipeSlidesDynamicItemsManagerSource<
    Item extends SwipeSlidesDynamicItem,
> extends CoreSwipeSlidesItemsManagerSource<Item> {
    private readonly loadings = new Map<string | number, Promise<void>>();

    constructor(protected override readonly initialItem: Item) {
        super(initialItem);
    }

    /** Makes the list around an item, the initial one unless given, and fetches its data. */
    override async load(currentItem?: Item | null): Promise<void> {
        const item = currentItem ?? this.initialItem;
        const known = this.getItem(this.getItemId(item));

        if (!known) {
            this.setItems([await this.loadItemData(item, true)]);
        }

        await this.loadItem(item);
    }

    /** Resolves when the item is in the list, between its neighbours, with its data. */
    async loadItem(item: Item): Promise<void> {
        const id = this.getItemId(item);

        await this.addWithNeighbours(item);

        const loading = this.loadings.get(id) ?? this.fetch(id);
        this.loadings.set(id, loading);
        try {
            await loading;
        } finally {
            this.loadings.delete(id);
        }

        // Something has changed since its data was asked for.
        if (this.getItem(id)?.dirty) {
            await this.loadItem(item);
        }
    }

    markAllItemsDirty(): void {
        this.items?.forEach(item => (item.dirty = true));
    }

    markAllItemsUnloaded(): void {
        this.items?.forEach(item => Object.assign(item, { loaded: false, dirty: true }));
    }

    protected override async loadItems(): Promise<Item[]> {
        return this.items ?? [];
    }

    /** @param preload Fetches nothing: the item shows that it is loading. */
    protected abstract loadItemData(item: Item, preload?: boolean): Promise<Item>;

    protected abstract getPreviousItem(item: Item): Item | null;
    protected abstract getNextItem(item: Item): Item | null;

    private async fetch(id: string | number): Promise<void> {
        const item = this.getItem(id);

        if (!item || (item.loaded && !item.dirty)) {
            return;
        }

        item.dirty = false;
        try {
            const data = await this.loadItemData(item);
            // The record stays the same: screens hold it.
            const failed = !!data.failed;
            Object.assign(item, data, { loaded: !failed, dirty: item.dirty, failed });
        } catch (error) {
            Object.assign(item, { dirty: true, failed: true });
            throw error;
        } finally {
            this.notifyItemsUpdated();
        }
    }

    /** Jumps far away begin a new list: it has no gaps. */
    private async addWithNeighbours(item: Item): Promise<void> {
        const preload = async (wanted: Item | null): Promise<Item[]> =>
            wanted ? [await this.loadItemData(wanted, true)] : [];
        let items = this.items ?? [];
        let position = this.getItemIndex(item);

        if (position < 0) {
            items = await preload(item);
            position = 0;
        }

        const before = position === 0 ? await preload(this.getPreviousItem(items[0])) : [];
        const after = position === items.length - 1 ? await preload(this.getNextItem(items[position])) : [];

        if (before.length || after.length || items !== this.items) {
            this.setItems([...before, ...items, ...after]);
        }
    }
}
