import { Component, type OnInit } from '@angular/core';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreSites } from '@core/services/sites';
import type { SiteSummary } from '@core/services/sites/types';
import { CoreDomUtils } from '@core/services/utils/dom';
import { getPlainName } from '@core/services/utils/text/plain-name';
import { CoreSettingsSyncAccountComponent } from '../../components/sync-account/sync-account';

/** Synchronises the accounts of the device when the user asks for it. */
@Component({
    selector: 'page-core-settings-synchronization',
    imports: [CoreEmptyBoxComponent, CoreLoadingComponent, CoreSettingsSyncAccountComponent, LIST_PARTS, PAGE_PARTS],
    templateUrl: './synchronization.html',
})
export class CoreSettingsSynchronizationPage implements OnInit {
    protected sites: SiteSummary[] = [];
    protected loaded = false;

    async ngOnInit(): Promise<void> {
        try {
            const sites = await CoreSites.getSites();
            this.sites = await Promise.all(
                sites.map(async site => ({ ...site, siteName: await getPlainName(site.siteName) })),
            );
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
        }

        this.loaded = true;
    }
}
