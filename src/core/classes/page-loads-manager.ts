import { Injectable } from '@angular/core';
import { NavigationEnd } from '@angular/router';
import { filter, firstValueFrom, Subject } from 'rxjs';
import { CoreNavigator } from '@core/services/navigator';
import { CoreDomUtils } from '@core/services/utils/dom';
import { Router } from '@core/singletons/angular';
import { PageLoadWatcher } from './page-load-watcher';

/**
 * Lets a page and what is in it show stored data at once, and offers to show it anew when the site turns out to have
 * something else. Pages list it in their `providers`.
 */
@Injectable()
export class PageLoadsManager {
    /** Emits when the user wants to see the new data: the page loads its content again. */
    readonly onRefreshPage = new Subject<void>();

    private path?: string;
    private currentLoad = {};
    private isFirstLoad = true;

    startPageLoad(_page: unknown, isFirstLoad: boolean): PageLoadWatcher {
        this.path = CoreNavigator.getCurrentPath();
        this.currentLoad = {};
        this.isFirstLoad = isFirstLoad;

        return this.createWatcher();
    }

    startComponentLoad(_component: unknown): PageLoadWatcher {
        this.path ??= CoreNavigator.getCurrentPath();

        return this.createWatcher();
    }

    private createWatcher(): PageLoadWatcher {
        const load = this.currentLoad;

        return new PageLoadWatcher(this.isFirstLoad, () => void this.offerRefresh(load));
    }

    /** Once for a load, however many of its requests have news, and only where the user sees the page. */
    private async offerRefresh(load: object): Promise<void> {
        if (this.currentLoad !== load) {
            return;
        }

        this.currentLoad = {};
        if (!this.isPageShown()) {
            await firstValueFrom(
                Router.events.pipe(filter(event => event instanceof NavigationEnd && this.isPageShown())),
            );
        }

        const { CoreRefreshButtonModalComponent } =
            await import('@core/components/refresh-button-modal/refresh-button-modal');
        await CoreDomUtils.openModal({
            component: CoreRefreshButtonModalComponent,
            componentProps: { refresh: () => this.onRefreshPage.next() },
            cssClass: 'core-modal-no-background core-modal-fullscreen',
            closeOnNavigate: true,
        });
    }

    private isPageShown(): boolean {
        return this.path === undefined || CoreNavigator.isCurrent(this.path);
    }
}
