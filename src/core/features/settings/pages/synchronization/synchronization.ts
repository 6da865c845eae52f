/*
 * Lists the accounts that can be synchronised and holds the choice to do so only on Wi-Fi. A
 * loader reads both together and puts them on the page in one step. Changing the choice shows it,
 * stores it and then starts the handlers that depend on the network.
 */
import { Component } from '@angular/core';
import { CoreLoader, type ShowContent } from '@core/classes/loader/loader';
import { FORM_PARTS, LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreConstants } from '@core/constants';
import { CoreConfig } from '@core/services/config';
import { CoreCronDelegate } from '@core/services/cron';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import type { SiteSummary } from '@core/services/sites/types';
import { CoreDomUtils } from '@core/services/utils/dom';
import { getPlainName } from '@core/services/utils/text/plain-name';
import { CoreSettingsAccountsComponent } from '../../components/accounts/accounts';
import { CoreSettingsSyncAccountComponent } from '../../components/sync-account/sync-account';

/** Synchronises the accounts of the device when the user asks for it. */
@Component({
    selector: 'page-core-settings-synchronization',
    imports: [CoreSettingsAccountsComponent, CoreSettingsSyncAccountComponent, FORM_PARTS, LIST_PARTS, PAGE_PARTS],
    templateUrl: './synchronization.html',
})
export class CoreSettingsSynchronizationPage {
    protected sites: SiteSummary[] = [];
    /**
     * Asked once when the page is made and not renewed while it is open.
     */
    protected readonly canChooseWifi = CoreNetwork.canTellKind();
    protected isOnlyOnWifi = false;
    protected readonly loader = new CoreLoader({ read: () => this.readSites() });

    protected async setOnlyOnWifi(isOnlyOnWifi: boolean): Promise<void> {
        this.isOnlyOnWifi = isOnlyOnWifi;

        try {
            await CoreConfig.set(CoreConstants.SETTINGS_SYNC_ONLY_ON_WIFI, isOnlyOnWifi ? 1 : 0);
            // Comes after the write, so the choice is already stored when the handlers start. If
            // the write fails they are not started, and the user sees the error.
            CoreCronDelegate.startNetworkHandlers();
        } catch (error) {
            await CoreDomUtils.showErrorModal(error);
        }
    }

    private async readSites(): Promise<ShowContent> {
        const summaries = await CoreSites.getSites();
        // Puts a plain name into a copy of each summary and leaves the summaries themselves
        // unchanged.
        const sites = await Promise.all(
            summaries.map(async site => ({ ...site, siteName: await getPlainName(site.siteName) })),
        );

        // While nothing is stored the value is 0, so Wi-Fi is not required.
        const isOnlyOnWifi = !!(await CoreConfig.get(CoreConstants.SETTINGS_SYNC_ONLY_ON_WIFI, 0));

        // The names in this object have to match the fields of the page, because they are copied
        // by name.
        return () => Object.assign(this, { sites, isOnlyOnWifi });
    }
}
