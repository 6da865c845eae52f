import type { Type } from '@angular/core';
import { ActivatedRoute, type ActivatedRouteSnapshot } from '@angular/router';
import type { Subscription } from 'rxjs';
import type { CoreSplitViewComponent } from '@core/components/split-view/split-view';
import { CoreNavigator } from '@core/services/navigator';
import { CorePlatform } from '@core/services/platform';
import { CoreScreen } from '@core/services/screen';
import { CoreDom } from '@core/singletons/dom';
import { CoreTime } from '@core/singletons/time';
import { ignoreErrors } from '@core/utils/promises';
import { debounce } from '@core/utils/timing';
import { CoreRoutedItemsManager } from './routed-items-manager';
import type { CoreRoutedItemsManagerSource } from './routed-items-manager-source';

const SCROLL_DELAY = 300;

/**
 * The manager of a list screen. On tablets the selected item is open beside the list, which marks it with
 * `aria-current="page"`; on phones it opens as a page of its own.
 *
 *     await this.items.load();
 *     await this.items.start(this.splitView);
 */
export class CoreListItemsManager<
    Item = unknown,
    Source extends CoreRoutedItemsManagerSource<Item> = CoreRoutedItemsManagerSource<Item>,
> extends CoreRoutedItemsManager<Item, Source> {
    protected splitView?: CoreSplitViewComponent;
    protected splitViewOutletSubscription?: Subscription;
    private readonly finishSuccessfulFetch = CoreTime.once(() => ignoreErrors(this.logActivity()));

    /** @param pageRouteLocator The list's own route, or the component of the page that the list is in. */
    constructor(
        source: Source,
        protected readonly pageRouteLocator: Type<unknown> | ActivatedRoute,
    ) {
        super(source);

        const scroll = debounce(() => this.scrollToCurrentElement(), SCROLL_DELAY);
        let shownPath = '';
        this.addListener({
            onSelectedItemUpdated: item => {
                // A list that is read again has another record of the same item, and nobody loses their place for that.
                const path = item ? source.getItemPath(item) : shownPath;
                if (path !== shownPath) {
                    shownPath = path;
                    scroll();
                }
            },
        });
    }

    /** Follows what is open beside the list. Screens call it after the first load. */
    async start(splitView?: CoreSplitViewComponent): Promise<void> {
        if (splitView) {
            this.watchSplitViewOutlet(splitView);
        } else {
            this.updateSelectedItem();
        }
    }

    override async load(): Promise<void> {
        await super.load();
        this.finishSuccessfulFetch();
    }

    override async reload(): Promise<void> {
        await super.reload();
        this.finishSuccessfulFetch();
    }

    override async renew(): Promise<void> {
        await super.renew();
        this.finishSuccessfulFetch();
    }

    override destroy(): void {
        super.destroy();
        this.splitViewOutletSubscription?.unsubscribe();
    }

    /** Opens an item, or the list alone. @param replace The way back leaves out what is open now. */
    async select(item: Item | null, replace = false): Promise<void> {
        const options = { reset: this.resetNavigation(), ...(replace && { replace }) };

        await (item === null ? this.navigateToIndex(options) : this.navigateToItem(item, options));
    }

    protected watchSplitViewOutlet(splitView: CoreSplitViewComponent): void {
        this.splitView = splitView;
        this.splitViewOutletSubscription = splitView.outletRouteObservable.subscribe(route =>
            this.updateSelectedItem(this.getPageRouteFromSplitViewOutlet(route)),
        );
        this.updateSelectedItem(this.getPageRouteFromSplitViewOutlet(splitView.outletRoute));
    }

    protected override updateSelectedItem(route: ActivatedRouteSnapshot | null = null): void {
        super.updateSelectedItem(route);

        // A page that is no item of the list, such as a form, stays.
        if (CoreScreen.isTablet && !route && !this.getSelectedItem() && this.splitView && !this.splitView.isNested) {
            void this.select(this.getDefaultItem(), true);
        }
    }

    /** The item that opens beside the list when there is none. */
    protected getDefaultItem(): Item | null {
        return this.items[0] ?? null;
    }

    /** Whether an item takes the place of those opened before. */
    protected resetNavigation(): boolean {
        return CoreScreen.isTablet && !!this.splitView && !this.splitView.isNested;
    }

    /** Tells the site that the user has seen the list. Runs once, after the first load that works. */
    protected async logActivity(): Promise<void> {
        // Lists that the site wants to know about do it.
    }

    protected getPageRouteFromSplitViewOutlet(route: ActivatedRouteSnapshot | null): ActivatedRouteSnapshot | null {
        return route;
    }

    protected async scrollToCurrentElement(): Promise<void> {
        if (CoreScreen.isMobile) {
            return;
        }

        const container = this.splitView?.nativeElement;
        const current = (container ?? document).querySelector('[aria-current="page"]');

        if (current && !CoreDom.isElementInViewport(current, 1, container)) {
            current.scrollIntoView({
                behavior: CorePlatform.prefersReducedMotion() ? 'instant' : 'smooth',
                block: 'nearest',
            });
        }
    }

    protected override getCurrentPageRoute(): ActivatedRoute | null {
        if (this.pageRouteLocator instanceof ActivatedRoute) {
            return CoreNavigator.isRouteActive(this.pageRouteLocator) ? this.pageRouteLocator : null;
        }

        return CoreNavigator.getCurrentRoute({ pageComponent: this.pageRouteLocator });
    }

    /** A test for the list's own route. */
    protected buildRouteMatcher(): (route: ActivatedRouteSnapshot) => boolean {
        const locator = this.pageRouteLocator;

        if (locator instanceof ActivatedRoute) {
            const path = CoreNavigator.getRouteFullPath(locator.snapshot);

            return route => CoreNavigator.getRouteFullPath(route) === path;
        }

        return route => route.component === locator;
    }
}
