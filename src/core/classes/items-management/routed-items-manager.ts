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
    private shownRoute: ActivatedRouteSnapshot | null = null;
    private readonly stopListening: () => void;

    constructor(source: Source) {
        super(source);

        CoreRoutedItemsManagerSourcesTracker.addReference(source, this);
        this.stopListening = source.addListener({ onItemsUpdated: () => this.findShownItem() });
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

    /** Loads all pages again that are there. */
    renew(): Promise<void> {
        return this.getSource().renew();
    }

    reset(): void {
        this.getSource().reset();
    }

    override destroy(): void {
        super.destroy();
        this.stopListening();
        CoreRoutedItemsManagerSourcesTracker.removeReference(this.getSource(), this);
    }

    /** The list's own route while it is open. */
    protected abstract getCurrentPageRoute(): ActivatedRoute | null;

    /** @returns False when the item is open already. */
    protected async navigateToItem(
        item: Item,
        options: Pick<NavigationOptions, 'reset' | 'replace'> = {},
    ): Promise<boolean> {
        this.getSource().opened = item;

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
        this.shownRoute = route;
        this.setSelectedItem(this.getItemOfRoute(route));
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

    private getItemOfRoute(route: ActivatedRouteSnapshot | null): Item | null {
        const source = this.getSource();
        const path = route && this.getSelectedItemPathFromRoute(route);
        const shown = path === null ? [] : this.items.filter(item => source.getItemPath(item) === path);

        return shown.find(item => item === source.opened) ?? shown.at(0) ?? null;
    }

    /** Loaded anew, an item is another record; and the one that is shown can come with a later page. */
    private findShownItem(): void {
        const item = this.getItemOfRoute(this.shownRoute);

        if (this.shownRoute && item !== this.getSelectedItem()) {
            this.setSelectedItem(item);
        }
    }

    private async navigateBelowPage(path: string, options: NavigationOptions): Promise<boolean> {
        const route = this.getCurrentPageRoute();
        if (!route || (options.replace && !CoreNavigator.isStaying(route))) {
            return false;
        }

        const pagePath = CoreNavigator.getRouteFullPath(route.snapshot);
        const target = path ? `${pagePath}/${path}` : pagePath;

        return !CoreNavigator.isCurrent(target) && CoreNavigator.navigate(target, options);
    }
}
