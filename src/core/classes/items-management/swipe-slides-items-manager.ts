/*
 * Passes the question of an item's id on to the source, so that both agree on which records name
 * the same slide.
 */
import { CoreItemsManager } from './items-manager';
import type { CoreSwipeSlidesItemsManagerSource } from './swipe-slides-items-manager-source';

/** Knows which of the slides is shown. */
export class CoreSwipeSlidesItemsManager<
    Item = unknown,
    Source extends CoreSwipeSlidesItemsManagerSource<Item> = CoreSwipeSlidesItemsManagerSource<Item>,
> extends CoreItemsManager<Item, Source> {
    getItemId(item: Item): string | number {
        return this.getSource().getItemId(item);
    }
}
