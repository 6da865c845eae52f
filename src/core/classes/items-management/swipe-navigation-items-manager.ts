/*
 * Tracks which item of the list the open screen shows, and replaces that screen by the one of the
 * next or previous item. After start, each finished navigation that leaves the recorded route
 * active selects the item whose path ends the route's path. Swiping searches the loaded items from
 * that selection and may load one more page. Before start there is no route, so swiping gives
 * false.
 */
import { type ActivatedRoute, NavigationEnd } from '@angular/router';
import { filter, type Subscription } from 'rxjs';
import { CoreNavigator } from '@core/services/navigator';
import { Router } from '@core/singletons/angular';
import { CoreRoutedItemsManager } from './routed-items-manager';
import type { CoreRoutedItemsManagerSource } from './routed-items-manager-source';

/** Lets the screen of an item lead to its neighbours in the list, by swiping. */
export class CoreSwipeNavigationItemsManager<
    Item = unknown,
    Source extends CoreRoutedItemsManagerSource<Item> = CoreRoutedItemsManagerSource<Item>,
> extends CoreRoutedItemsManager<Item, Source> {
    private navigations?: Subscription;
    private route?: ActivatedRoute;

    /** Follows the route from now on. */
    async start(): Promise<void> {
        this.route = CoreNavigator.getCurrentRoute() ?? undefined;
        // Angular can keep the same route object when only its parameters change, so the selection
        // is read again after each navigation. A repeated start adds no second subscription.
        this.navigations ??= Router.events
            .pipe(filter(event => event instanceof NavigationEnd))
            .subscribe(() => this.followRoute());
        this.followRoute();
    }

    override destroy(): void {
        super.destroy();
        this.navigations?.unsubscribe();
    }

    /** Whether there is an item in that direction, as far as the list is loaded. */
    hasNeighbour(step: 1 | -1): boolean {
        return !!this.findNeighbour(step);
    }

    navigateToNextItem(): Promise<boolean> {
        return this.navigateToNeighbour(1);
    }

    navigateToPreviousItem(): Promise<boolean> {
        return this.navigateToNeighbour(-1);
    }

    /** A title for the selected item, where the list knows one. */
    getPageTitle(): string | undefined {
        return undefined;
    }

    /** Whether swiping passes over the item. */
    protected skipItemInSwipe(_item: Item): boolean {
        return false;
    }

    protected override getCurrentPageRoute(): ActivatedRoute | null {
        return this.route && CoreNavigator.isRouteActive(this.route) ? this.route : null;
    }

    private followRoute(): void {
        const route = this.getCurrentPageRoute();
        if (route) {
            this.updateSelectedItem(route.snapshot);
        }
    }

    private findNeighbour(step: 1 | -1): Item | undefined {
        const selected = this.getSelectedItem();
        if (selected === null) {
            return undefined;
        }

        const source = this.getSource();
        const path = source.getItemPath(selected);
        const position = this.items.indexOf(selected);
        const candidates = step > 0 ? this.items.slice(position + 1) : this.items.slice(0, position).reverse();

        // The same item can stand in several places, and its path is open already. In A, B, B, C
        // with the first B selected, forward gives C and back gives A.
        return candidates.find(item => source.getItemPath(item) !== path && !this.skipItemInSwipe(item));
    }

    private async navigateToNeighbour(step: 1 | -1): Promise<boolean> {
        // Pages are added at the end, so only a forward swipe can need one. A failed load rejects
        // the swipe.
        if (step > 0 && !this.findNeighbour(step) && this.getSelectedItem() !== null && !this.completed) {
            await this.load();
        }

        // Read after the wait, since loading can put new records in the list and the user may have
        // left the page.
        const [route, current, neighbour] = [
            this.getCurrentPageRoute(),
            this.getSelectedItem(),
            this.findNeighbour(step),
        ];
        if (!route || current === null || !neighbour) {
            return false;
        }

        const source = this.getSource();
        const path = CoreNavigator.getRouteFullPath(route.snapshot);
        // With the path course/5/item/7 and the item path item/7, this leaves course/5/ with its
        // slash.
        const listPath = path.slice(0, -source.getItemPath(current).length);

        // Set before navigating: among items that share this path, the selection prefers the
        // opened one.
        source.opened = neighbour;

        return CoreNavigator.navigate(listPath + source.getItemPath(neighbour), {
            params: source.getItemQueryParams(neighbour),
            animationDirection: step > 0 ? 'forward' : 'back',
            replace: true,
        });
    }
}
