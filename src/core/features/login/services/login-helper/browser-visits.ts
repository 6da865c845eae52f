/*
 * Opens a page of the current site with automatic login and holds the caller until
 * `stopWaitingForBrowser` is called, then triggers COMPLETE_REQUIRED_PROFILE_DATA_FINISHED with
 * the path. The alert flag covers the opening and the promise covers the wait after it; while
 * either is set, `openInAppForEdit` returns without doing anything.
 */
import { CoreSites } from '@core/services/sites';
import { CoreEvents } from '@core/singletons/events';
import { CorePath } from '@core/singletons/path';
import { Translate } from '@core/singletons/translate';
import { CorePromisedValue } from '@core/utils/promised-value';
import { ignoreErrors } from '@core/utils/promises';

/** Sends the user to pages of the site, one at a time, and waits for the return. */
export class BrowserVisits {
    private isOpenEditAlertShown = false;
    private waitingForBrowser?: CorePromisedValue<void>;

    async waitForBrowser(): Promise<void> {
        this.waitingForBrowser ??= new CorePromisedValue<void>();

        await this.waitingForBrowser;
    }

    stopWaitingForBrowser(): void {
        // Callers that wait share one promise, so this releases them together. Clearing the field
        // gives the next wait a new promise; a resolved one would end it at once.
        this.waitingForBrowser?.resolve();
        this.waitingForBrowser = undefined;
    }

    async openInAppForEdit(
        siteId: string,
        path: string,
        alertMessage: string | undefined,
        invalidateCache: boolean,
    ): Promise<void> {
        const site = CoreSites.getCurrentSite();

        if (!siteId || siteId !== site?.getId() || this.isOpenEditAlertShown || this.waitingForBrowser) {
            return;
        }

        this.isOpenEditAlertShown = true;

        if (invalidateCache) {
            void ignoreErrors(site.invalidateWsCache());
        }

        try {
            await site.openInAppWithAutoLogin(
                CorePath.concatenatePaths(site.getURL(), path),
                undefined,
                alertMessage && `${Translate.instant(alertMessage)}<br>${Translate.instant('core.redirectingtosite')}`,
            );
        } finally {
            this.isOpenEditAlertShown = false;
        }

        // Creates the promise in the same turn in which the flag is reset, so no second call gets
        // in between. If the opening fails, neither the wait nor the event follows.
        await this.waitForBrowser();

        CoreEvents.trigger(CoreEvents.COMPLETE_REQUIRED_PROFILE_DATA_FINISHED, { path }, siteId);
    }
}
