import { Component, type OnDestroy, type OnInit } from '@angular/core';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreLoginSiteNameComponent } from '@core/features/login/components/site-name/site-name';
import { CoreBytesToSizePipe } from '@core/pipes/bytes-to-size';
import { CoreSites } from '@core/services/sites';
import type { SiteSummary } from '@core/services/sites/types';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { CoreSettingsHelper, type SiteSpaceUsage } from '../../services/settings-helper';

type SiteWithUsage = SiteSummary & { usage: SiteSpaceUsage };

/** How much of the device each account takes, and the way to get it back. */
@Component({
    selector: 'page-core-app-settings-space-usage',
    imports: [
        CoreBytesToSizePipe,
        CoreEmptyBoxComponent,
        CoreLoadingComponent,
        CoreLoginSiteNameComponent,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './space-usage.html',
})
export class CoreSettingsSpaceUsagePage implements OnInit, OnDestroy {
    protected sites: SiteWithUsage[] = [];
    protected loaded = false;
    private changes?: ListenerHandle;

    protected get total(): number {
        return this.sites.reduce((sum, { usage }) => sum + usage.spaceUsage, 0);
    }

    async ngOnInit(): Promise<void> {
        this.changes = CoreEvents.on(CoreEvents.SITE_UPDATED, ({ siteId }) => this.updateName(siteId));

        try {
            const sites = await CoreSites.getSites();
            this.sites = await Promise.all(
                sites.map(async site => ({ ...site, usage: await CoreSettingsHelper.getSiteSpaceUsage(site.id) })),
            );
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
        }

        this.loaded = true;
    }

    ngOnDestroy(): void {
        this.changes?.off();
    }

    protected async deleteStorage(site: SiteWithUsage): Promise<void> {
        try {
            site.usage = await CoreSettingsHelper.deleteSiteStorage(site.siteName || site.siteUrl, site.id);
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
        }
    }

    private async updateName(siteId?: string): Promise<void> {
        const shown = this.sites.find(({ id }) => id === siteId);
        if (shown && siteId) {
            Object.assign(shown, (await CoreSites.getSites([siteId]))[0]);
        }
    }
}
