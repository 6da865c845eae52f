import { CoreErrorWithOptions } from '@core/classes/errors/errorwithoptions';
import { type ConfiguredSite, CoreConstants } from '@core/constants';
import { CoreConfig } from '@core/services/config';
import { Translate } from '@core/singletons/translate';
import { CoreUrl } from '@core/singletons/url';

/** The app's setting that holds 1 while the user wants to see staging sites. */
export const STAGING_SITES_SETTING = 'stagingSites';

/** The sites that the app's configuration restricts it to; none when people may sign in anywhere. */
export async function getFixedSites(): Promise<ConfiguredSite[]> {
    const withStaging = Number(await CoreConfig.get(STAGING_SITES_SETTING, 0)) === 1;

    return CoreConstants.CONFIG.sites.filter(site => withStaging || !site.staging);
}

export async function isAllowedByFixedSites(siteUrl: string): Promise<boolean> {
    const sites = await getFixedSites();

    return !sites.length || sites.some(site => CoreUrl.sameDomainAndPath(siteUrl, site.url));
}

/** Whether the app's configuration names the site with "https": then it is never asked without encryption. */
export async function requiresHttps(siteUrl: string): Promise<boolean> {
    const sites = (await getFixedSites()).filter(({ url }) => CoreUrl.sameDomainAndPath(siteUrl, url));

    return sites.length > 0 && sites.every(({ url }) => /^https:/i.test(url));
}

/** Rejects for sites that the app isn't for, before they get a password or an account here. */
export async function refuseOtherSites(siteUrl: string): Promise<void> {
    if (!(await isAllowedByFixedSites(siteUrl))) {
        throw new CoreErrorWithOptions(Translate.instant('core.login.sitenotallowed'));
    }
}
