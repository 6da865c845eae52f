/*
 * Shows how much space each account takes, with the sum, and lets the user free it. A loader reads
 * the accounts and their usage together and gets back a function that puts the result on the page.
 * Later changes work on the entries already shown: deleting replaces the usage of one, and an
 * event about an updated site renews its name and other details.
 */
import { Component, type OnDestroy, type OnInit } from '@angular/core';
import { CoreLoader, type ShowContent } from '@core/classes/loader/loader';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreLoginSiteNameComponent } from '@core/features/login/components/site-name/site-name';
import { CoreBytesToSizePipe } from '@core/pipes/bytes-to-size';
import { CoreSites } from '@core/services/sites';
import type { SiteSummary } from '@core/services/sites/types';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { ignoreErrors } from '@core/utils/promises';
import { CoreSettingsAccountsComponent } from '../../components/accounts/accounts';
import { CoreSettingsHelper, type SiteSpaceUsage } from '../../services/settings-helper';

/** What an account takes stays unknown while it can't be opened. */
type SiteWithUsage = SiteSummary & { usage?: SiteSpaceUsage };

/** How much of the device each account takes, and the way to get it back. */
@Component({
    selector: 'page-core-app-settings-space-usage',
    imports: [CoreBytesToSizePipe, CoreLoginSiteNameComponent, CoreSettingsAccountsComponent, LIST_PARTS, PAGE_PARTS],
    templateUrl: './space-usage.html',
})
export class CoreSettingsSpaceUsagePage implements OnInit, OnDestroy {
    protected sites: SiteWithUsage[] = [];
    protected readonly loader = new CoreLoader({ read: () => this.readUsage() });
    private changes?: ListenerHandle;

    /**
     * Worked out from the list at each reading, so it follows a deletion by itself. An unknown
     * usage counts as 0: 2048 and unknown make 2048.
     */
    protected get total(): number {
        return this.sites.reduce((sum, { usage }) => sum + (usage?.spaceUsage ?? 0), 0);
    }

    ngOnInit(): void {
        this.changes = CoreEvents.on(CoreEvents.SITE_UPDATED, ({ siteId }) => this.updateName(siteId));
    }

    ngOnDestroy(): void {
        this.changes?.off();
    }

    protected async deleteStorage(site: SiteWithUsage): Promise<void> {
        try {
            // The address stands in when the account has no name. What the call returns becomes
            // the new usage. On an error the old figure stays.
            site.usage = await CoreSettingsHelper.deleteSiteStorage(site.siteName || site.siteUrl, site.id);
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
        }
    }

    private async readUsage(): Promise<ShowContent> {
        const summaries = await CoreSites.getSites();
        // All accounts are measured at the same time. The error of one is caught for itself, or it
        // would make the whole list fail.
        const sites = await Promise.all(
            summaries.map(async site => ({
                ...site,
                usage: await ignoreErrors(CoreSettingsHelper.getSiteSpaceUsage(site.id)),
            })),
        );

        // The list on screen changes only when the loader calls this, not while the reading goes
        // on.
        return () => (this.sites = sites);
    }

    private async updateName(siteId?: string): Promise<void> {
        const shown = this.sites.find(({ id }) => id === siteId);
        if (shown && siteId) {
            // Copies into the entry on screen instead of replacing it, so its usage is kept
            // without measuring again. If the account is not found, there is nothing to copy and
            // the entry stays as it is.
            Object.assign(shown, (await CoreSites.getSites([siteId]))[0]);
        }
    }
}
