import { Component, type OnDestroy, type OnInit, ViewChild } from '@angular/core';
import { NavigationEnd, type Params } from '@angular/router';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonTabBar } from '@ionic/angular/ion-tab-bar';
import { IonTabButton } from '@ionic/angular/ion-tab-button';
import { IonTabs } from '@ionic/angular/ion-tabs';
import { TranslatePipe } from '@ngx-translate/core';
import { filter } from 'rxjs';
import { CoreFaIconDirective } from '@core/directives/fa-icon';
import { CoreNavigator, type NavigationOptions } from '@core/services/navigator';
import { CorePlatform } from '@core/services/platform';
import { CoreSites } from '@core/services/sites';
import { CoreUtils } from '@core/services/utils/utils';
import { Router } from '@core/singletons/angular';
import { CoreDom } from '@core/singletons/dom';
import { CoreEvents } from '@core/singletons/events';
import { CoreLogger } from '@core/singletons/logger';
import { CoreMainMenuRoleTab } from '../../classes/menu-role-tab';
import { CoreMainMenu, CoreMainMenuProvider } from '../../services/mainmenu';
import { CoreMainMenuDelegate, type MainMenuHandlerToDisplay } from '../../services/mainmenu-delegate';

interface BackButtonEvent extends Event {
    detail: { register(priority: number, handler: (processNextHandler: () => void) => void): void };
}

/** How long the bar takes to come and go. */
const ANIMATION_DURATION = 220;

/** After the app's own way back through pages, before the handler that closes the app. */
const BACK_BUTTON_PRIORITY = -10;

/** The bar of tabs around all that a signed-in user sees. Each tab keeps its own pages. */
@Component({
    selector: 'page-core-mainmenu',
    imports: [CoreFaIconDirective, IonBadge, IonIcon, IonLabel, IonTabBar, IonTabButton, IonTabs, TranslatePipe],
    templateUrl: './menu.html',
    styleUrl: './menu.scss',
})
export class CoreMainMenuPage implements OnInit, OnDestroy {
    @ViewChild(IonTabs) mainTabs?: IonTabs;

    tabs: MainMenuHandlerToDisplay[] = [];
    allHandlers?: MainMenuHandlerToDisplay[];
    loaded = false;
    showTabs = false;
    tabsPlacement: 'bottom' | 'side' = 'bottom';
    isMainScreen = false;
    moreBadge = false;
    visibility: 'visible' | 'hidden' | '' = 'hidden';
    selectHistory: string[] = [];
    selectedTab?: string;
    firstSelectedTab?: string;

    readonly morePageName = CoreMainMenuProvider.MORE_PAGE_NAME;
    readonly tabAction = new CoreMainMenuRoleTab(this);

    protected urlToOpen?: string;
    protected redirectPath?: string;
    protected redirectOptions?: NavigationOptions;
    protected readonly logger = CoreLogger.getInstance('CoreMainMenuPage');
    private readonly endings: (() => void)[] = [];
    private isLanding = false;

    constructor() {
        const navigations = Router.events
            .pipe(filter(event => event instanceof NavigationEnd))
            .subscribe(() => this.updateScreen());

        this.endings.push(() => navigations.unsubscribe());
    }

    ngOnInit(): void {
        this.showTabs = true;
        this.urlToOpen = CoreNavigator.getRouteParam('urlToOpen');
        this.redirectPath = CoreNavigator.getRouteParam('redirectPath');
        this.redirectOptions = CoreNavigator.getRouteParam('redirectOptions');
        this.updateScreen();

        const handlers = CoreMainMenuDelegate.getHandlersObservable().subscribe(handlers => {
            const previous = this.allHandlers;

            this.allHandlers = handlers;
            void this.updateHandlers(previous);
        });
        const badges = CoreEvents.on<string, { siteId?: string }>(
            CoreMainMenuProvider.MAIN_MENU_HANDLER_BADGE_UPDATED,
            ({ siteId }) => {
                if (siteId === CoreSites.getCurrentSiteId()) {
                    this.updateMoreBadge();
                }
            },
        );
        const resizes = CoreDom.onWindowResize(() => void this.updateHandlers());
        const backButtonClicked = (event: Event) => this.backButtonClicked(event as BackButtonEvent);

        document.addEventListener('ionBackButton', backButtonClicked);
        this.endings.push(
            () => handlers.unsubscribe(),
            () => badges.off(),
            () => resizes.off(),
            () => document.removeEventListener('ionBackButton', backButtonClicked),
        );

        if (CorePlatform.isIOS()) {
            // The window's size is told before the keyboard moves, and not again afterwards.
            const keyboard = CoreEvents.on(CoreEvents.KEYBOARD_CHANGE, height => {
                if (height === 0) {
                    void this.updateHandlers();
                    setTimeout(() => void this.updateHandlers(), 250);
                }
            });

            this.endings.push(() => keyboard.off());
        }

        CoreEvents.trigger(CoreEvents.MAIN_HOME_LOADED);
    }

    ngOnDestroy(): void {
        this.endings.forEach(end => end());
    }

    tabChanged({ tab }: { tab: string }): void {
        this.selectedTab = tab;
        this.firstSelectedTab ??= tab;
        this.selectHistory.push(tab);
    }

    /** @param previousHandlers What the menu offered before its list changed. */
    async updateHandlers(previousHandlers?: MainMenuHandlerToDisplay[]): Promise<void> {
        const { allHandlers } = this;
        if (!allHandlers) {
            return;
        }

        this.tabsPlacement = CoreMainMenu.getTabPlacement();
        this.updateVisibility();

        // The bar keeps the buttons of tabs that it had.
        this.tabs = CoreMainMenu.getTabsOfBar(allHandlers)
            .map(handler => {
                const tab = this.tabs.find(({ page }) => page === handler.page) ?? handler;

                for (const record of [tab, handler]) {
                    record.hide = false;
                    record.id ??= `core-mainmenu-${CoreUtils.getUniqueId('CoreMainMenuPage')}`;
                }

                return tab;
            })
            .sort((a, b) => (b.priority ?? 0) - (a.priority ?? 0));
        this.updateMoreBadge();

        const removedPages = (previousHandlers ?? [])
            .map(({ page }) => page)
            .filter(page => !allHandlers.some(handler => handler.page === page));
        const currentTab = CoreNavigator.getCurrentMainMenuTab();

        this.loaded = CoreMainMenuDelegate.areHandlersLoaded();
        if (this.loaded && (!currentTab || removedPages.includes(currentTab))) {
            await this.openFirstTab();
        }
    }

    updateMoreBadge(): void {
        if (this.allHandlers) {
            const tabs = CoreMainMenu.getTabsOfBar(this.allHandlers);

            this.moreBadge = this.allHandlers.some(handler => !tabs.includes(handler) && !!handler.badge);
        }
    }

    updateVisibility(): void {
        const visibility = this.tabsPlacement === 'side' ? '' : this.isMainScreen ? 'visible' : 'hidden';

        if (visibility !== this.visibility) {
            this.visibility = visibility;
            void this.notifyVisibilityUpdated();
        }
    }

    async notifyVisibilityUpdated(): Promise<void> {
        await CoreUtils.nextTick();
        await CoreUtils.wait(ANIMATION_DURATION);
        await CoreUtils.nextTick();
        CoreEvents.trigger(CoreMainMenuProvider.MAIN_MENU_VISIBILITY_UPDATED);
    }

    /** Takes the user back through the tabs, from the first page of one. */
    backButtonClicked(event: BackButtonEvent): void {
        event.detail.register(BACK_BUTTON_PRIORITY, async processNextHandler => {
            if (!(await this.currentRouteIsMainMenuRoot())) {
                return;
            }

            const { selectedTab, firstSelectedTab, selectHistory } = this;

            if (selectHistory.length > 1) {
                const previousTab = selectHistory[selectHistory.length - 2];

                this.selectHistory = selectHistory.filter(tab => tab !== selectedTab && tab !== previousTab);
                await this.mainTabs?.select(previousTab);
            } else if (firstSelectedTab && selectedTab !== firstSelectedTab) {
                this.selectHistory = [];
                await this.mainTabs?.select(firstSelectedTab);
            } else {
                processNextHandler();
            }
        });
    }

    async currentRouteIsMainMenuRoot(): Promise<boolean> {
        const mainMenuTabRoot = CoreNavigator.getCurrentMainMenuTab();

        return !!mainMenuTabRoot && !!CoreNavigator.getCurrentRoute({ routeData: { mainMenuTabRoot } });
    }

    protected updateScreen(): void {
        this.isMainScreen = !this.mainTabs?.outlet?.canGoBack();
        this.updateVisibility();
    }

    /** Opens the first tab by its address, which hands it what the user wanted to see. */
    protected async openFirstTab(): Promise<void> {
        if (this.isLanding) {
            return;
        }

        this.isLanding = true;
        try {
            await CoreUtils.nextTick();

            const [tab] = this.tabs;
            const page = tab?.page ?? this.morePageName;
            const params: Params = {
                urlToOpen: this.urlToOpen,
                redirectPath: this.redirectPath,
                redirectOptions: this.redirectOptions,
                ...tab?.pageParams,
            };

            this.logger.debug(`Select first tab: ${page}.`);
            if (await CoreNavigator.navigateToSitePath(page, { preferCurrentTab: false, replace: true, params })) {
                this.urlToOpen = undefined;
                this.redirectPath = undefined;
                this.redirectOptions = undefined;
            }
        } finally {
            this.isLanding = false;
        }
    }
}
