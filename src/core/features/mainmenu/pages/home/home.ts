import { Component, type OnDestroy, type OnInit } from '@angular/core';
import { Subscription } from 'rxjs';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreTabsOutletComponent, type RoutedTabItem } from '@core/components/tabs-outlet/tabs-outlet';
import { CoreLoginSiteNameComponent } from '@core/features/login/components/site-name/site-name';
import { untilSitePluginsLoaded } from '@core/features/siteplugins/loading';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { CoreMainMenuDeepLinkManager } from '../../classes/deep-link-manager';
import { CoreMainMenuUserButtonComponent } from '../../components/user-menu-button/user-menu-button';
import { CoreMainMenuHomeHandlerService } from '../../services/handlers/home';
import { CoreMainMenuHomeDelegate } from '../../services/home-delegate';

const HOME = `/main/${CoreMainMenuHomeHandlerService.PAGE_NAME}`;

/** The first tab of the main menu. What is in it, in tabs of its own, comes from other features. */
@Component({
    selector: 'page-core-mainmenu-home',
    imports: [
        CoreEmptyBoxComponent,
        CoreLoginSiteNameComponent,
        CoreMainMenuUserButtonComponent,
        CoreTabsOutletComponent,
        PAGE_PARTS,
    ],
    templateUrl: './home.html',
})
export class CoreMainMenuHomePage implements OnInit, OnDestroy {
    protected siteName = '';
    protected tabs: RoutedTabItem[] = [];
    protected loaded = false;

    /** Its page goes on top of the first tab: before that one is open, it would take the page's place. */
    protected readonly deepLink = new CoreMainMenuDeepLinkManager();
    private readonly handlers = new Subscription();
    private updates?: ListenerHandle;

    async ngOnInit(): Promise<void> {
        this.updates = CoreEvents.on(
            CoreEvents.SITE_UPDATED,
            () => void this.loadSiteName(),
            CoreSites.getCurrentSiteId(),
        );
        void this.loadSiteName();

        if (CoreNavigator.getCurrentPath().startsWith(`${HOME}/siteplugins/`)) {
            // After a reload in the tab of a plug-in, the first tab would open in its place, because it is known earlier.
            await untilSitePluginsLoaded();
            await CoreMainMenuHomeDelegate.updateHandlers();
        }
        const tabs = CoreMainMenuHomeDelegate.getHandlersObservable().subscribe(handlers => {
            // Tabs that stay keep their record, and with it their page. The handlers' own records are not for changing.
            this.tabs = handlers.map(handler => {
                const page = `${HOME}/${handler.page}`;
                const tab = this.tabs.find(tab => tab.page === page);

                return tab ?? { ...handler, page };
            });
            const isFirst = !this.loaded;
            this.loaded = CoreMainMenuHomeDelegate.areHandlersLoaded();

            if (isFirst && this.loaded && !this.tabs.length) {
                // The menu has no tab for this page then, but its address can still be opened.
                void CoreNavigator.navigate('/main', { replace: true });
            }
        });
        this.handlers.add(tabs);
    }

    ngOnDestroy(): void {
        this.handlers.unsubscribe();
        this.updates?.off();
    }

    private async loadSiteName(): Promise<void> {
        this.siteName = (await CoreSites.getCurrentSite()?.getSiteName()) ?? '';
    }
}
