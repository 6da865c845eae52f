import { type AfterViewInit, Component, inject, type OnDestroy, type OnInit, ViewChild } from '@angular/core';
import { NavigationEnd, type Params } from '@angular/router';
import { IonRouterOutlet } from '@ionic/angular/ion-router-outlet';
import { IonTabBar } from '@ionic/angular/ion-tab-bar';
import { IonTabButton } from '@ionic/angular/ion-tab-button';
import { IonTabs } from '@ionic/angular/ion-tabs';
import { filter } from 'rxjs';
import { BASIC_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreNavigator, type NavigationOptions } from '@core/services/navigator';
import { CorePlatform } from '@core/services/platform';
import { CoreSites } from '@core/services/sites';
import { Router } from '@core/singletons/angular';
import { CoreDom } from '@core/singletons/dom';
import { CoreEvents } from '@core/singletons/events';
import { NavController } from '@core/singletons/ionic';
import { CoreLogger } from '@core/singletons/logger';
import { BackPriority } from '@core/utils/back-button';
import { nextTick, wait } from '@core/utils/timing';
import { getUniqueId } from '@core/utils/values';
import { CoreMainMenuDeepLinkManager } from '../../classes/deep-link-manager';
import { CoreMainMenuRoleTab } from '../../classes/menu-role-tab';
import { CoreMainMenu, CoreMainMenuProvider } from '../../services/mainmenu';
import { CoreMainMenuDelegate, type MainMenuHandlerToDisplay } from '../../services/mainmenu-delegate';

interface BackButtonEvent extends Event {
    detail: { register(priority: number, handler: (processNextHandler: () => void) => void): void };
}

/** How long the bar takes to come and go. */
const ANIMATION_DURATION = 220;

/** Courses and activities have bars of their own, and one is enough, however somebody got there. */
const PAGE_WITH_OWN_BAR = /^\/main\/[^/]+\/(course|mod_\w+|siteplugins\/module)\//;

/** The bar of tabs around all that a signed-in user sees. Each tab keeps its own pages. */
@Component({
    selector: 'page-core-mainmenu',
    imports: [BASIC_PARTS, IonTabBar, IonTabButton, IonTabs, LIST_PARTS],
    templateUrl: './menu.html',
    styleUrl: './menu.scss',
})
export class CoreMainMenuPage implements AfterViewInit, OnInit, OnDestroy {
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

    protected readonly logger = CoreLogger.getInstance('CoreMainMenuPage');
    private readonly endings: (() => void)[] = [];
    private readonly outlet = inject(IonRouterOutlet, { optional: true });
    /** Another account has a menu of its own, and this one goes as soon as that one comes. */
    private readonly siteId = CoreSites.getCurrentSiteId();
    private isOpeningTab = false;
    /** The tab that was open when the site took it away. */
    private removedTab?: string;

    constructor() {
        const navigations = Router.events.pipe(filter(event => event instanceof NavigationEnd)).subscribe(() => {
            this.updateScreen();
            void this.openTabIfNeeded();
        });

        this.endings.push(() => navigations.unsubscribe());
    }

    ngOnInit(): void {
        this.showTabs = true;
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

    ngAfterViewInit(): void {
        const { outlet } = this.mainTabs!;

        // Nothing is behind the first page of a tab, also when a link on a page that was opened by its address leads there.
        const pages = outlet.stackWillChange.subscribe(({ enteringView }) => {
            if (outlet.activatedRouteData['mainMenuTabRoot'] === enteringView.stackId) {
                NavController.setDirection('back');
            }
        });

        this.endings.push(() => pages.unsubscribe());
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
                    record.id ??= `core-mainmenu-${getUniqueId('CoreMainMenuPage')}`;
                }

                return tab;
            })
            .sort((a, b) => (b.priority ?? 0) - (a.priority ?? 0));
        this.updateMoreBadge();

        const currentTab = CoreNavigator.getCurrentMainMenuTab() ?? this.selectedTab;
        if (previousHandlers?.some(({ page }) => page === currentTab)) {
            this.removedTab = this.hasTab(currentTab) ? undefined : currentTab;
        }

        this.loaded = CoreMainMenuDelegate.areHandlersLoaded();
        await this.openTabIfNeeded();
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
        await nextTick();
        await wait(ANIMATION_DURATION);
        await nextTick();
        CoreEvents.trigger(CoreMainMenuProvider.MAIN_MENU_VISIBILITY_UPDATED);
    }

    /** Takes the user back through the tabs, from the first page of one. */
    backButtonClicked(event: BackButtonEvent): void {
        event.detail.register(BackPriority.MAIN_MENU_TAB, async processNextHandler => {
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
        this.isMainScreen =
            !this.mainTabs?.outlet?.canGoBack() && !PAGE_WITH_OWN_BAR.test(CoreNavigator.getCurrentPath());
        this.updateVisibility();
    }

    /** Does nothing while another page covers the menu, such as the settings. */
    protected async openTabIfNeeded(): Promise<void> {
        const isWithoutTab = CoreNavigator.isCurrent('/main');
        const isTabRemoved = !!this.removedTab && CoreNavigator.getCurrentMainMenuTab() === this.removedTab;

        if (!this.loaded || this.isOpeningTab || !this.isShown() || !(isWithoutTab || isTabRemoved)) {
            return;
        }

        this.isOpeningTab = true;
        try {
            await nextTick();
            await (isWithoutTab && this.hasTab(this.selectedTab) ? this.returnToTab() : this.openFirstTab());
        } finally {
            this.isOpeningTab = false;
        }
    }

    /** Opens the first tab by its address, which hands it what the user wanted to see. */
    private async openFirstTab(): Promise<void> {
        const tab = this.tabs.find(({ page }) => page === CoreNavigator.getLandingTabPage()) ?? this.tabs[0];
        const page = tab?.page ?? this.morePageName;
        // Only the menu's own address tells it. Later on, nobody wants to be taken there again.
        const redirect: Params = CoreNavigator.isCurrent('/main')
            ? {
                  urlToOpen: CoreNavigator.getRouteParam('urlToOpen'),
                  redirectPath: CoreNavigator.getRouteParam('redirectPath'),
                  redirectOptions: CoreNavigator.getRouteObjectParam<NavigationOptions>('redirectOptions'),
              }
            : {};

        this.logger.debug(`Select first tab: ${page}.`);
        await CoreNavigator.navigateToSitePath(page, {
            preferCurrentTab: false,
            replace: true,
            params: { ...redirect, ...tab?.pageParams },
        });
    }

    /** The first pages of tabs that are open already don't look again for what the user wants to see. */
    private async returnToTab(): Promise<void> {
        const deepLink = new CoreMainMenuDeepLinkManager();

        if (await CoreNavigator.navigate(`/main/${this.selectedTab}`, { replace: true, animated: false })) {
            deepLink.treatLink();
        }
    }

    /** After a restart of the menu, the one before lives on for a moment. */
    private isShown(): boolean {
        return CoreSites.isCurrentSite(this.siteId) && !!this.outlet?.isActivated && this.outlet.component === this;
    }

    private hasTab(name?: string): boolean {
        return name === this.morePageName || !!this.allHandlers?.some(({ page }) => page === name);
    }
}
