import type { CoreSite } from '@core/classes/site/site';
import { CoreSites } from '@core/services/sites';

/** Old sites don't tell, and let everybody have some. */
export function ownsFiles(site?: CoreSite): boolean {
    return !!site && site.getInfo()?.usercanmanageownfiles !== false;
}

/** Whether people see files of their own. */
export function arePrivateFilesEnabled(site = CoreSites.getCurrentSite()): boolean {
    return ownsFiles(site) && !site?.isFeatureDisabled('AddonPrivateFilesPrivateFiles');
}

export function areSiteFilesEnabled(site = CoreSites.getCurrentSite()): boolean {
    return !!site && !site.isFeatureDisabled('AddonPrivateFilesSiteFiles');
}
