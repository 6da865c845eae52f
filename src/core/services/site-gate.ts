import { CoreErrorWithOptions } from '@core/classes/errors/errorwithoptions';
import { CoreConstants } from '@core/constants';
import { Translate } from '@core/singletons/translate';
import { CoreUrl } from '@core/singletons/url';
import { parseSiteAddress, toSiteUrl } from '@core/utils/web-address';
import { CoreSites } from './sites';
import { CoreSitesFactory } from './sites-factory';
import { getFixedSites, requiresHttps } from './sites/fixed-sites';
import { CoreDomUtils } from './utils/dom';
import { CoreTextUtils } from './utils/text';
import { getPlainName } from './utils/text/plain-name';

/**
 * The gate for every way to a site that begins outside of the app's own screens: links in texts, codes, addresses of the
 * app. Anybody can write those. Each function rejects when the way ends here, with a silent error if that was the user's wish.
 */

/** Sites that the user has named, or agreed to, since the app started. */
const agreedSites = new Set<string>();

/** The user has typed or chosen the site, or has answered for it. */
export function agreeToSite(siteUrl: string): void {
    agreedSites.add(getShownAddress(siteUrl));
}

/** Whether the app is for a site. Rejects when only the site finder knows it, and can't be asked. */
export async function isSiteUrlAllowed(siteUrl: string, checkSiteFinder = true): Promise<boolean> {
    const { multisitesdisplay, onlyallowlistedsites } = CoreConstants.CONFIG;
    const isListed = multisitesdisplay === 'sitefinder' && onlyallowlistedsites;
    const fixedSites = await getFixedSites();
    // Another port of the same host can be somebody else's.
    const isSite = ({ url }: { url: string }): boolean =>
        CoreUrl.sameDomainAndPath(url, siteUrl) && parseSiteAddress(url)?.port === parseSiteAddress(siteUrl)?.port;

    if (fixedSites.length) {
        return fixedSites.some(isSite);
    }
    if (!isListed || !checkSiteFinder) {
        return true;
    }

    // "https://school.org/" is found by "school".
    const search = siteUrl.replace(/^https?:\/\//i, '').replace(/\.\w{2,3}\/?$/, '');

    return (await CoreSites.findSites(search)).some(isSite);
}

/** Rejects unless a password or a token may be sent to the address. */
async function checkAddress(siteUrl: string): Promise<void> {
    const url = parseSiteAddress(siteUrl);

    if (!url || (url.protocol === 'http:' && (await requiresHttps(siteUrl))) || !(await isSiteUrlAllowed(siteUrl))) {
        throw new CoreErrorWithOptions(Translate.instant('core.login.sitenotallowed'));
    }
}

/**
 * Before the app offers to sign in to a site, or to sign up.
 *
 * @param leaves Whether the user leaves an account for it.
 */
export async function enterSite(siteUrl: string, leaves = false): Promise<void> {
    await checkAddress(siteUrl);

    const isKnown = async (): Promise<boolean> =>
        agreedSites.has(getShownAddress(siteUrl)) ||
        (await getFixedSites()).length > 0 ||
        !!(await CoreSites.getSiteByUrl(siteUrl));

    if (leaves || !(await isKnown())) {
        // The name that the page shows is the site's own choice. Only its address tells whose it is.
        await CoreDomUtils.showConfirm(
            Translate.instant('core.contentlinks.confirmnewsite', { site: escapeName(getShownAddress(siteUrl)) }),
        );
        agreeToSite(siteUrl);
    }
}

/** Before a link opens in an account that isn't the current one. */
export async function enterAccount(siteId: string): Promise<void> {
    if (!CoreSites.isLoggedIn() || CoreSites.isCurrentSite(siteId)) {
        return;
    }

    const site = await CoreSites.getSite(siteId);

    await CoreDomUtils.showConfirm(
        Translate.instant('core.contentlinks.confirmurlothersite', {
            name: escapeName(site.getInfo()?.fullname ?? ''),
            site: escapeName(await getSiteName(site.getURL(), site.getInfo()?.sitename)),
        }),
    );
}

/** Before somebody is signed in with a token that the app hasn't asked for: it can be anybody's. */
export async function acceptToken(siteUrl: string, token: string): Promise<void> {
    await checkAddress(siteUrl);

    const { fullname, username } = await CoreSitesFactory.makeSite(undefined, siteUrl, token).fetchSiteInfo();

    await CoreDomUtils.showConfirm(
        Translate.instant('core.contentlinks.confirmtoken', {
            name: escapeName(fullname || username),
            site: escapeName(getShownAddress(siteUrl)),
        }),
        undefined,
        Translate.instant('core.login.login'),
    );
    agreeToSite(siteUrl);
}

function getShownAddress(siteUrl: string): string {
    return CoreUrl.removeProtocol(toSiteUrl(siteUrl) ?? siteUrl);
}

async function getSiteName(siteUrl: string, name?: string): Promise<string> {
    return (await getPlainName(name)) || getShownAddress(siteUrl);
}

function escapeName(text: string): string {
    return CoreTextUtils.escapeHTML(text, false);
}
