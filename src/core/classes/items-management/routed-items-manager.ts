import type { ActivatedRoute, ActivatedRouteSnapshot } from '@angular/router';
import { CoreNavigator, type NavigationOptions } from '@core/services/navigator';
import { CoreItemsManager } from './items-manager';
import type { CoreRoutedItemsManagerSource } from './routed-items-manager-source';
import { CoreRoutedItemsManagerSourcesTracker } from './routed-items-manager-sources-tracker';

/** A screen's view of a list whose items open as routes. */
export abstract class CoreRoutedItemsManager<
    Item = unknown,
    Source extends CoreRoutedItemsManagerSource<Item> = CoreRoutedItemsManagerSource<Item>,
> extends CoreItemsManager<Item, Source> {
    constructor(source: Source) {
        super(source);

        CoreRoutedItemsManagerSourcesTracker.addReference(source, this);
    }

    get items(): Item[] {
        return this.getSource().getItems() ?? [];
    }

    get loaded(): boolean {
        return this.getSource().isLoaded();
    }

    /** Whether there is no further page. */
    get completed(): boolean {
        return this.getSource().isCompleted();
    }

    /** Loads the next page. */
    load(): Promise<void> {
        return this.getSource().load();
    }

    /** Loads the list again from its first page on. */
    reload(): Promise<void> {
        return this.getSource().reload();
    }

    reset(): void {
        this.getSource().reset();
    }

    override destroy(): void {
        super.destroy();
        CoreRoutedItemsManagerSourcesTracker.removeReference(this.getSource(), this);
    }

    /** The list's own route while it is open. */
    protected abstract getCurrentPageRoute(): ActivatedRoute | null;

    /** @returns False when the item is open already. */
    protected async navigateToItem(item: Item, options: Pick<NavigationOptions, 'reset'> = {}): Promise<boolean> {
        return this.navigateBelowPage(this.getSource().getItemPath(item), {
            ...options,
            params: this.getSource().getItemQueryParams(item),
        });
    }

    /** Goes back to the list alone. */
    protected async navigateToIndex(options: Pick<NavigationOptions, 'reset'> = {}): Promise<boolean> {
        return this.navigateBelowPage('', options);
    }

    protected updateSelectedItem(route: ActivatedRouteSnapshot | null = null): void {
        const path = route && this.getSelectedItemPathFromRoute(route);

        this.setSelectedItem(
            (path !== null && this.items.find(item => this.getSource().getItemPath(item) === path)) || null,
        );
    }

    /** The path of the item that a route shows, as the source gives it. */
    protected getSelectedItemPathFromRoute(route: ActivatedRouteSnapshot): string | null {
        const fullPath = CoreNavigator.getRouteFullPath(route);
        const paths = this.items.map(item => this.getSource().getItemPath(item));

        return (
            paths
                .filter(path => path && fullPath.endsWith(`/${path}`))
                .sort((a, b) => b.length - a.length)
                .at(0) ?? null
        );
    }

    private async navigateBelowPage(path: string, options: NavigationOptions): Promise<boolean> {
        const route = this.getCurrentPageRoute();
        if (!route) {
            return false;
        }

        const pagePath = CoreNavigator.getRouteFullPath(route.snapshot);
        const target = path ? `${pagePath}/${path}` : pagePath;

        return !CoreNavigator.isCurrent(target) && CoreNavigator.navigate(target, options);
    }
}
