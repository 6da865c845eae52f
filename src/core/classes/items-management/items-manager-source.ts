import { CorePromisedValue } from '@core/utils/promised-value';

export interface ItemsSourceListener<Item> {
    onItemsUpdated?(items: Item[]): void;
    onReset?(): void;
}

/** Owns the items of a collection. Several screens can show the same one. */
export abstract class CoreItemsManagerSource<Item = unknown> {
    protected items: Item[] | null = null;
    protected dirty = false;
    private readonly loaded = new CorePromisedValue<void>();
    private listeners: ItemsSourceListener<Item>[] = [];

    /** Stays true after a reset. */
    isLoaded(): boolean {
        return this.loaded.isResolved();
    }

    async waitForLoaded(): Promise<void> {
        await this.loaded;
    }

    setLoaded(): void {
        this.loaded.resolve();
    }

    /** Has the next load begin with the first page again. */
    setDirty(dirty: boolean): void {
        this.dirty = dirty;
    }

    getItems(): Item[] | null {
        return this.items;
    }

    reset(): void {
        this.items = null;
        this.dirty = false;
        [...this.listeners].forEach(listener => listener.onReset?.());
    }

    /** Gives what ends the listening. */
    addListener(listener: ItemsSourceListener<Item>): () => void {
        this.listeners.push(listener);

        return () => this.removeListener(listener);
    }

    removeListener(listener: ItemsSourceListener<Item>): void {
        const index = this.listeners.indexOf(listener);
        this.listeners = this.listeners.filter((_, position) => position !== index);
    }

    setItems(items: Item[]): void {
        this.items = items;
        this.setLoaded();
        this.notifyItemsUpdated();
    }

    notifyItemsUpdated(): void {
        [...this.listeners].forEach(listener => listener.onItemsUpdated?.(this.items ?? []));
    }
}
