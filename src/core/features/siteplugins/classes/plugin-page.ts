import { Directive, type DoCheck, type OnDestroy } from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import type { CanLeave } from '@core/guards/can-leave';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreLogger } from '@core/singletons/logger';
import { Translate } from '@core/singletons/translate';

/** What a page holds of a plug-in. */
interface PluginScreen {
    callComponentFunction(name: string, params?: unknown[], callWhenCreated?: boolean): unknown;
    refreshContent(showSpinner: boolean): Promise<void>;
}

/** Base of pages that a plug-in fills: its script hears of what happens to the page, and can refuse to let the user leave. */
@Directive()
export abstract class CoreSitePluginsPage implements CanLeave, DoCheck, OnDestroy {
    abstract content?: PluginScreen;

    /** What happened before there was a screen to tell. */
    private readonly untold: string[] = [];
    private readonly logger = CoreLogger.getInstance('CoreSitePluginsPage');

    ngDoCheck(): void {
        if (this.content && this.untold.length) {
            this.untold.splice(0).forEach(event => this.tell(event));
        }
    }

    ionViewWillEnter(): void {
        this.tell('ionViewWillEnter');
    }

    ionViewDidEnter(): void {
        this.tell('ionViewDidEnter');
    }

    ionViewWillLeave(): void {
        this.tell('ionViewWillLeave');
    }

    ionViewDidLeave(): void {
        this.tell('ionViewDidLeave');
    }

    /** Ionic's outlet for Angular doesn't fire `ionViewWillUnload`. */
    ngOnDestroy(): void {
        try {
            this.content?.callComponentFunction('ionViewWillUnload', [], false);
        } catch (error) {
            this.logger.error('Error in ionViewWillUnload of a site plugin', error);
        }
    }

    /** While nothing is there yet, nothing can be lost: nobody waits for a slow site to get back. */
    async canLeave(): Promise<boolean> {
        try {
            return !!((await this.content?.callComponentFunction('canLeave', [], false)) ?? true);
        } catch (error) {
            if (!(error instanceof Error) || error instanceof CoreError) {
                throw error;
            }

            // A mistake in the script. Nobody knows what it would have said.
            this.logger.error('Error in canLeave of a site plugin', error);
            await CoreDomUtils.showConfirm(Translate.instant('core.confirmcanceledit'));

            return true;
        }
    }

    /** The user has pulled to refresh. */
    protected async refreshData(refresher: HTMLIonRefresherElement): Promise<void> {
        try {
            await this.content?.refreshContent(false);
        } finally {
            await refresher.complete();
        }
    }

    private tell(event: string): void {
        if (this.content) {
            this.content.callComponentFunction(event);
        } else {
            this.untold.push(event);
        }
    }
}
