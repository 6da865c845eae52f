import { Component, type OnDestroy, type OnInit } from '@angular/core';
import type { Subscription } from 'rxjs';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreTabsOutletComponent, type RoutedTabItem } from '@core/components/tabs-outlet/tabs-outlet';
import { CoreLoginSiteNameComponent } from '@core/features/login/components/site-name/site-name';
import { CoreSites } from '@core/services/sites';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { CoreMainMenuDeepLinkManager } from '../../classes/deep-link-manager';
import { CoreMainMenuUserButtonComponent } from '../../components/user-menu-button/user-menu-button';
import { CoreMainMenuHomeHandlerService } from '../../services/handlers/home';
import { CoreMainMenuHomeDelegate } from '../../services/home-delegate';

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
    private handlers?: Subscription;
    private updates?: ListenerHandle;

    ngOnInit(): void {
        this.updates = CoreEvents.on(
            CoreEvents.SITE_UPDATED,
            () => void this.loadSiteName(),
            CoreSites.getCurrentSiteId(),
        );
        this.handlers = CoreMainMenuHomeDelegate.getHandlersObservable().subscribe(handlers => {
            // Tabs that stay keep their record, and with it their page. The handlers' own records are not for changing.
            this.tabs = handlers.map(handler => {
                const page = `/main/${CoreMainMenuHomeHandlerService.PAGE_NAME}/${handler.page}`;
                const tab = this.tabs.find(tab => tab.page === page);

                return tab ?? { ...handler, page };
            });
            this.loaded = CoreMainMenuHomeDelegate.areHandlersLoaded();

            if (this.loaded && !this.tabs.length) {
                this.deepLink.treatLink();
            }
        });
        void this.loadSiteName();
    }

    ngOnDestroy(): void {
        this.handlers?.unsubscribe();
        this.updates?.off();
    }

    private async loadSiteName(): Promise<void> {
        this.siteName = (await CoreSites.getCurrentSite()?.getSiteName()) ?? '';
    }
}
