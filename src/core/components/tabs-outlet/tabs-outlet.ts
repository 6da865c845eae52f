import { Component, inject, Input, type OnDestroy, ViewChild } from '@angular/core';
import { ActivatedRoute, NavigationCancel, NavigationEnd, NavigationError, type Params, Router } from '@angular/router';
import { IonRouterOutlet } from '@ionic/angular/ion-router-outlet';
import { CoreTabsBaseComponent, type TabItem } from '@core/classes/tabs';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { CoreNavBarButtonsComponent } from '@core/components/navbar-buttons/navbar-buttons';
import { CoreTabsBarComponent, type TabLayout } from '@core/components/tabs/tabs-bar';
import { CoreNavigator } from '@core/services/navigator';
import { isBeingLeft } from '@core/services/navigator/first-part';
import { CoreDirectivesRegistry } from '@core/singletons/directives-registry';
import { CoreDom } from '@core/singletons/dom';
import { getUniqueId } from '@core/utils/values';

export interface RoutedTabItem extends TabItem {
    /** Path of its page: from the page that holds the tabs on, or from the root when it begins with "/". */
    page: string;
    pageParams?: Params;
}

type PageView = NonNullable<IonRouterOutlet['activatedView']>;

/**
 * Shows one of several pages inside a page, and a bar to choose from them. Each is a route below that of the page around:
 *
 *     <ion-header>…</ion-header>
 *     <core-tabs-outlet [tabs]="tabs" [hideUntil]="loaded" />
 */
@Component({
    selector: 'core-tabs-outlet',
    imports: [CoreLoadingComponent, CoreTabsBarComponent, IonRouterOutlet],
    template: `
        <core-loading [hideUntil]="hideUntil">
            @if (!hideTabs) {
                <core-tabs-bar [tabs]="getEnabledTabs()" [selected]="selected" [action]="tabAction" [layout]="layout" />
            }
            <div class="core-tabs-pages">
                <ion-router-outlet tabs="true" (stackDidChange)="pageShown($event.enteringView)" />
            </div>
        </core-loading>
    `,
    styles: `
        :host {
            display: flex;
            flex: 1;
            flex-direction: column;
            height: 100%;
            min-height: 0;
        }

        core-loading {
            display: contents;
        }

        .core-tabs-pages {
            position: relative;
            flex: 1;
        }
    `,
})
export class CoreTabsOutletComponent<T extends RoutedTabItem = RoutedTabItem>
    extends CoreTabsBaseComponent<T>
    implements OnDestroy
{
    @Input() override tabs: T[] = [];
    @Input() layout: TabLayout = 'icon-hide';

    @ViewChild(IonRouterOutlet, { static: true }) protected outlet!: IonRouterOutlet;

    private readonly route = inject(ActivatedRoute);
    private readonly router = inject(Router);
    private readonly navigations = this.router.events.subscribe(event => {
        if (event instanceof NavigationEnd) {
            void this.returnToTab();
        } else if (event instanceof NavigationCancel || event instanceof NavigationError) {
            // The page may have stayed without a tab.
            void this.init();
        }
    });
    private activePage?: HTMLElement;
    /** The page inside that was open when the page around was left. */
    private leftPage?: HTMLElement;

    override ngAfterContentChecked(): void {
        this.tabs.forEach(tab => this.initTab(tab));
        super.ngAfterContentChecked();
    }

    override ngOnDestroy(): void {
        super.ngOnDestroy();
        this.navigations.unsubscribe();
    }

    getOutlet(): IonRouterOutlet {
        return this.outlet;
    }

    override async selectByIndex(index: number, event?: Event): Promise<void> {
        try {
            await super.selectByIndex(index, event);
        } finally {
            // A tab that failed to open leaves the page without one.
            await this.returnToTab();
        }
    }

    /** The first tab doesn't call back somebody who is on the way to another page, as after a tap on a notification. */
    protected override async init(): Promise<void> {
        const paths = this.tabs.map(tab => this.getPath(tab));
        if (!isBeingLeft(this.getOwnPath(), paths)) {
            await super.init();
        }
    }

    protected initTab(tab: T): void {
        tab.id ??= `core-tab-outlet-${getUniqueId('CoreTabsOutletComponent')}`;
        tab.enabled ??= true;
    }

    protected override async loadTab(tab: T): Promise<boolean> {
        const path = this.getPath(tab);
        if (this.selected === undefined && CoreNavigator.getCurrentPath().startsWith(`${path}/`)) {
            // The address is that of a page inside of the tab's.
            return true;
        }

        const isShown = await CoreNavigator.navigate(path, {
            params: tab.pageParams,
            animated: false,
            // On the way back nobody wants to see the page without a tab.
            replace: this.selected === undefined || !this.outlet.isActivated,
        });

        // The router refuses to go where it is already, such as after a reload.
        return isShown || CoreNavigator.isCurrent(path);
    }

    protected override calculateInitialTab(): T | undefined {
        const currentPath = `${CoreNavigator.getCurrentPath()}/`;

        return (
            this.tabs.find(tab => tab.enabled && currentPath.startsWith(`${this.getPath(tab)}/`)) ??
            super.calculateInitialTab()
        );
    }

    /** Follows navigations that reach a tab from elsewhere. */
    protected pageShown(view: PageView): void {
        this.activePage = view.element;
        // Another one may have been opened since.
        if (!this.isCurrentView || view !== this.outlet.activatedView) {
            return;
        }

        const path = decodeURIComponent(view.url);
        const tab = this.tabs.find(tab => this.getPath(tab) === path);
        if (tab && tab.id !== this.selected) {
            this.tabSelected(tab);
        } else if (tab) {
            this.markPanel(tab);
        }

        this.showHideNavBarButtons(view.element);
    }

    protected override tabSelected(tab: T): void {
        super.tabSelected(tab);
        this.markPanel(tab);
    }

    /** After a reload, the page is there before the tabs are known. */
    private markPanel({ id = '' }: T): void {
        if (this.activePage) {
            this.activePage.id ||= id;
            this.activePage.role = 'tabpanel';
            this.activePage.setAttribute('aria-labelledby', `${id}-tab`);
        }
    }

    /** Only the open page's buttons are in the header. */
    protected showHideNavBarButtons(activePage: HTMLElement): void {
        for (const element of this.outlet.nativeEl.querySelectorAll<HTMLElement>('core-navbar-buttons')) {
            CoreDirectivesRegistry.resolve(element, CoreNavBarButtonsComponent)?.forceHide(
                CoreDom.closestPage(element) !== activePage,
            );
        }
    }

    /** Ionic tells pages inside nothing when the page around them comes back. */
    protected override async pageEntered(): Promise<void> {
        await this.returnToTab();

        const view = this.outlet.activatedView;
        if (view && this.isCurrentView) {
            this.pageShown(view);
            if (view.element === this.leftPage) {
                view.element.dispatchEvent(new CustomEvent('ionViewDidEnter'));
            }
        }
    }

    protected override pageLeft(): void {
        this.leftPage = this.activePage;
        this.leftPage?.dispatchEvent(new CustomEvent('ionViewDidLeave'));
    }

    /**
     * The main menu remembers only the page around: its address leads to no tab, though one is still on the screen. A link can
     * have opened another tab meanwhile.
     */
    private async returnToTab(): Promise<void> {
        const tab = this.loadingTab === undefined && this.tabs.find(({ id }) => id === this.selected);

        if (tab && this.isCurrentView && !this.outlet.isActivated && CoreNavigator.isCurrent(this.getOwnPath())) {
            await this.loadTab(tab);
        }
    }

    private getOwnPath(): string {
        return CoreNavigator.getRouteFullPath(this.route.snapshot);
    }

    private getPath({ page }: T): string {
        return page.startsWith('/') ? page : `${this.getOwnPath()}/${page}`;
    }
}
