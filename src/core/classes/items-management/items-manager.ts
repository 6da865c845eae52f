import type { CoreItemsManagerSource } from './items-manager-source';

export interface ItemsManagerListener<Item> {
    onSelectedItemUpdated?(item: Item | null): void;
}

/** A screen's view of a collection: which of its items is selected. */
export abstract class CoreItemsManager<
    Item = unknown,
    Source extends CoreItemsManagerSource<Item> = CoreItemsManagerSource<Item>,
> {
    private selectedItem: Item | null = null;
    private listeners: ItemsManagerListener<Item>[] = [];

    constructor(private readonly source: Source) {}

    getSource(): Source {
        return this.source;
    }

    getSelectedItem(): Item | null {
        return this.selectedItem;
    }

    setSelectedItem(item: Item | null): void {
        this.selectedItem = item;
        [...this.listeners].forEach(listener => listener.onSelectedItemUpdated?.(item));
    }

    /** Gives what ends the listening. */
    addListener(listener: ItemsManagerListener<Item>): () => void {
        this.listeners.push(listener);

        return () => {
            this.listeners = this.listeners.filter(other => other !== listener);
        };
    }

    /** Screens call it when they are closed. */
    destroy(): void {
        // Subclasses end what they follow.
    }
}
