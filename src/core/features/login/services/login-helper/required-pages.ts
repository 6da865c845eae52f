import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import type { SiteRedirectData } from '@core/services/sites/types';
import { ignoreErrors } from '@core/utils/promises';
import { getCurrentPage } from './redirect';

/** Leads the user to what the site wants done before it answers again, and tells that page where to go on. */
export class RequiredPages {
    private readonly opening = new Set<string>();

    /** Does nothing for another account than the current one: many calls can be refused together. */
    async open(path: string, siteId = CoreSites.getCurrentSiteId()): Promise<void> {
        if (!CoreSites.isCurrentSite(siteId) || CoreNavigator.isCurrent(path) || this.opening.has(path)) {
            return;
        }

        this.opening.add(path);

        try {
            await CoreNavigator.navigate(path, { params: { siteId, ...getCurrentPage(siteId) }, reset: true });
        } finally {
            this.opening.delete(path);
        }
    }
}

/** Goes on to where the user was, once the site answers again. It can have kept its settings from a new user until now. */
export async function leaveRequiredPage(siteId: string, redirectData?: SiteRedirectData): Promise<void> {
    await ignoreErrors(CoreSites.updateSiteInfo(siteId));
    await CoreNavigator.navigateToSiteHome({ siteId, params: redirectData });
}
