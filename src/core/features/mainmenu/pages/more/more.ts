/*
 * Lists the main menu entries that have no tab, together with the custom links of the site and the
 * configuration. Which entries those are is worked out again when the delegate reports a change or
 * the window is resized, because the window's size decides how many tabs fit. Custom links are
 * read once, as the page opens.
 */
import { Component, type OnDestroy, type OnInit } from '@angular/core';
import type { Subscription } from 'rxjs';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreContentLinksHelper } from '@core/features/contentlinks/services/contentlinks-helper';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDom } from '@core/singletons/dom';
import type { ListenerHandle } from '@core/singletons/events';
import { ignoreErrors } from '@core/utils/promises';
import { CoreMainMenuDeepLinkManager } from '../../classes/deep-link-manager';
import { CoreMainMenuUserButtonComponent } from '../../components/user-menu-button/user-menu-button';
import { CoreMainMenu, type CustomMenuItem } from '../../services/mainmenu';
import { CoreMainMenuDelegate, type MainMenuHandlerToDisplay } from '../../services/mainmenu-delegate';

/** What the main menu offers and has no room for on its bar. */
@Component({
    selector: 'page-core-mainmenu-more',
    imports: [CoreMainMenuUserButtonComponent, LIST_PARTS, PAGE_PARTS],
    templateUrl: './more.html',
})
export class CoreMainMenuMorePage implements OnInit, OnDestroy {
    protected handlers: MainMenuHandlerToDisplay[] = [];
    protected customItems: CustomMenuItem[] = [];

    private readonly deepLink = new CoreMainMenuDeepLinkManager();
    private changes?: Subscription;
    private resizes?: ListenerHandle;

    async ngOnInit(): Promise<void> {
        this.changes = CoreMainMenuDelegate.getHandlersObservable().subscribe(() => this.updateHandlers());
        this.resizes = CoreDom.onWindowResize(() => this.updateHandlers());
        this.deepLink.treatLink();
        // Comes last because it waits: the subscription and the resize listener already exist by
        // then, so ngOnDestroy can release them even if the page closes meanwhile. A failed read
        // leaves an empty list.
        this.customItems = (await ignoreErrors(CoreMainMenu.getCustomMenuItems())) ?? [];
    }

    ngOnDestroy(): void {
        this.changes?.unsubscribe();
        this.resizes?.off();
    }

    protected async openHandler({ page, pageParams }: MainMenuHandlerToDisplay): Promise<void> {
        await CoreNavigator.navigateToSitePath(page, { params: pageParams });
    }

    protected async openItem({ url, type, label }: CustomMenuItem): Promise<void> {
        const site = CoreSites.getRequiredCurrentSite();

        switch (type) {
            case 'browser':
                return void site.openInBrowserWithAutoLogin(url);
            case 'inappbrowser':
                return void site.openInAppWithAutoLogin(url);
            case 'embedded':
                return void CoreNavigator.navigateToSitePath('viewer/iframe', { params: { title: label, url } });
            // Takes "app", a missing type and any unknown one. The app's own link handling goes
            // first; the browser opens only when that resolves to false.
            default:
                if (!(await CoreContentLinksHelper.handleLink(url))) {
                    void site.openInBrowserWithAutoLogin(url);
                }
        }
    }

    protected async openSettings(): Promise<void> {
        await CoreNavigator.navigate('/settings');
    }

    private updateHandlers(): void {
        const handlers = CoreMainMenuDelegate.getHandlers();
        const tabs = CoreMainMenu.getTabsOfBar(handlers);

        // Compares by identity, which works because getTabsOfBar returns objects out of the very
        // array it is given. On a phone 360 pixels wide, floor(360 / 72) - 1 gives 4 tabs, so 2 of
        // 6 ordinary entries stay here.
        this.handlers = handlers.filter(handler => !tabs.includes(handler));
    }
}
