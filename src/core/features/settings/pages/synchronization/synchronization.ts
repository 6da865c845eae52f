import { Component } from '@angular/core';
import { CoreLoader, type ShowContent } from '@core/classes/loader/loader';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreSites } from '@core/services/sites';
import type { SiteSummary } from '@core/services/sites/types';
import { getPlainName } from '@core/services/utils/text/plain-name';
import { CoreSettingsAccountsComponent } from '../../components/accounts/accounts';
import { CoreSettingsSyncAccountComponent } from '../../components/sync-account/sync-account';

/** Synchronises the accounts of the device when the user asks for it. */
@Component({
    selector: 'page-core-settings-synchronization',
    imports: [CoreSettingsAccountsComponent, CoreSettingsSyncAccountComponent, LIST_PARTS, PAGE_PARTS],
    templateUrl: './synchronization.html',
})
export class CoreSettingsSynchronizationPage {
    protected sites: SiteSummary[] = [];
    protected readonly loader = new CoreLoader({ read: () => this.readSites() });

    private async readSites(): Promise<ShowContent> {
        const summaries = await CoreSites.getSites();
        const sites = await Promise.all(
            summaries.map(async site => ({ ...site, siteName: await getPlainName(site.siteName) })),
        );

        return () => (this.sites = sites);
    }
}
