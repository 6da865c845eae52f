import { Component } from '@angular/core';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';

/** Leads to the site's form, because the site needs to know more of the user before it answers. */
@Component({
    selector: 'page-core-user-complete-profile',
    imports: [CoreEmptyBoxComponent, PAGE_PARTS],
    templateUrl: './complete-profile.html',
    styles: `
        div {
            display: flex;
            flex-direction: column;
            gap: var(--core-space-1);
            width: min(100%, 20rem);
        }
    `,
})
export class CoreUserCompleteProfilePage {
    private readonly siteId = CoreNavigator.getRouteParam('siteId') ?? CoreSites.getCurrentSiteId();

    async openForm(): Promise<void> {
        try {
            const site = await CoreSites.getSite(this.siteId);

            await site.openInBrowserWithAutoLogin(`${site.getURL()}/user/edit.php`, undefined, {
                showBrowserWarning: false,
            });
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
        }
    }

    /** The site says again when something is still missing. */
    async goOn(): Promise<void> {
        await CoreNavigator.navigateToSiteHome({ siteId: this.siteId });
    }

    async leave(): Promise<void> {
        await CoreSites.logout();
    }
}
