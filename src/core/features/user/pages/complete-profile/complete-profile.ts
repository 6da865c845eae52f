import { Component } from '@angular/core';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreLoginHelper } from '@core/features/login/services/login-helper';
import { getRedirectData } from '@core/features/login/services/login-helper/redirect';
import { leaveRequiredPage } from '@core/features/login/services/login-helper/required-pages';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { promiseWorks } from '@core/utils/promises';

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
    private readonly redirectData = getRedirectData();

    /** Goes on by itself when the user comes back from a complete form. */
    async openForm(): Promise<void> {
        await CoreLoginHelper.openInAppForEdit(this.siteId, '/user/edit.php', undefined, true);

        const site = await CoreSites.getSite(this.siteId);
        if (await promiseWorks(CoreSites.getSiteConfig(site))) {
            await this.goOn();
        }
    }

    /** The site says again when something is still missing. */
    async goOn(): Promise<void> {
        await leaveRequiredPage(this.siteId, this.redirectData);
    }

    async leave(): Promise<void> {
        await CoreSites.logout();
    }
}
