/*
 * Selecting a slide makes the source fetch its data and add its neighbours to the list, and the
 * selection itself doesn't wait for that.
 */
import { ignoreErrors } from '@core/utils/promises';
import type {
    CoreSwipeSlidesDynamicItemsManagerSource,
    SwipeSlidesDynamicItem,
} from './swipe-slides-dynamic-items-manager-source';
import { CoreSwipeSlidesItemsManager } from './swipe-slides-items-manager';

/** Has the data of an item fetched when it is shown. */
export class CoreSwipeSlidesDynamicItemsManager<
    Item extends SwipeSlidesDynamicItem,
    Source extends CoreSwipeSlidesDynamicItemsManagerSource<Item> = CoreSwipeSlidesDynamicItemsManagerSource<Item>,
> extends CoreSwipeSlidesItemsManager<Item, Source> {
    override setSelectedItem(item: Item | null): void {
        super.setSelectedItem(item);

        if (item) {
            // If the item's data can't be fetched, the source marks it failed and dirty, so
            // selecting it again fetches again.
            void ignoreErrors(this.getSource().loadItem(item));
        }
    }
}
