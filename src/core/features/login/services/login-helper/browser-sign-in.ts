/*
 * Signs people in on a site's own pages and checks the answer that comes back. A launch builds the
 * address with a fresh passport and stores the launch data, then opens a browser inside of the app
 * or the system's. Validation reads that data again, deletes it and compares the signature before
 * it hands out the token. There is one storage key for the data, so a new launch replaces the one
 * before, whose answer then no longer matches.
 */
import { Md5 } from 'ts-md5';
import { CoreError } from '@core/classes/errors/error';
import type { SiteIdentityProvider } from '@core/classes/site/types';
import { CoreConstants } from '@core/constants';
import { CoreApp } from '@core/services/app';
import { CoreConfig } from '@core/services/config';
import { CorePlatform } from '@core/services/platform';
import type { SiteRedirectData } from '@core/services/sites/types';
import type { SSOReturnData } from '@core/services/urlschemes/sign-in';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreUrlUtils } from '@core/services/utils/url';
import { CoreUtils } from '@core/services/utils/utils';
import { NgZone } from '@core/singletons/angular';
import { CoreEvents } from '@core/singletons/events';
import type { CoreLogger } from '@core/singletons/logger';
import { CorePath } from '@core/singletons/path';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { isFalseOrZero } from '@core/utils/values';
import { askForReturnAddress } from './return-address';
import { checkLogout } from './session';

/** What the app must know again when the browser brings a token. */
interface LaunchData extends SiteRedirectData {
    siteUrl: string;
    /** A secret of this sign-in. The site signs its answer with it. */
    passport: number;
    /**
     * Kept so that the identity provider can still be told from the answer, through its oauthsso
     * entry.
     */
    ssoUrlParams?: Record<string, unknown>;
}

export interface Launch {
    /** Where the user signs in. */
    url: string;
    /** The same without the passport, to show and to log. */
    shownUrl: string;
    /** Resolves when the app will know the answer, even after it was closed. */
    stored: Promise<unknown>;
}

export function isSSOLoginNeeded(typeOfLogin: number): boolean {
    // Number lets a type that arrives as a string of digits match too.
    return Number(typeOfLogin) === CoreConstants.LOGIN_SSO_CODE || isSSOEmbeddedBrowser(typeOfLogin);
}

export function isSSOEmbeddedBrowser(typeOfLogin: number): boolean {
    return Number(typeOfLogin) === CoreConstants.LOGIN_SSO_INAPP_CODE;
}

/** A browser inside of the app needs no question: the user doesn't leave. */
export function shouldShowSSOConfirm(typeOfLogin: number): boolean {
    return !isSSOEmbeddedBrowser(typeOfLogin) && isFalseOrZero(CoreConstants.CONFIG.skipssoconfirmation);
}

export function prepareLaunch(
    siteUrl: string,
    service?: string,
    launchUrl?: string,
    redirectData: SiteRedirectData = {},
    urlParams: Record<string, unknown> = {},
): Launch {
    const { wsservice, customurlscheme } = CoreConstants.CONFIG;
    const shownUrl = launchUrl || CorePath.concatenatePaths(siteUrl, 'admin/tool/mobile/launch.php');
    const passport = createPassport();
    // Only plain values can go into the address: { oauthsso: 3, other: null } gives "&oauthsso=3".
    // The stored data keeps the parameters unfiltered.
    const extra = Object.entries(urlParams)
        .filter(([, value]) => value !== undefined && value !== null && typeof value !== 'object')
        .map(([name, value]) => `&${name}=${value}`)
        .join('');
    const { redirectPath, redirectOptions, urlToOpen } = redirectData;
    // The passport is stored as the same number that goes into the address. JSON gives it back
    // unchanged, so its text is the same again when the signature is computed.
    const data: LaunchData = {
        siteUrl,
        passport,
        redirectPath,
        redirectOptions,
        urlToOpen,
        ssoUrlParams: urlParams,
    };

    return {
        url: `${shownUrl}?service=${service || wsservice}&passport=${passport}&urlscheme=${customurlscheme}${extra}`,
        shownUrl,
        stored: ignoreErrors(CoreConfig.set(CoreConstants.LOGIN_LAUNCH_DATA, JSON.stringify(data))),
    };
}

export async function confirmAndOpenBrowserForSSOLogin(
    siteUrl: string,
    typeOfLogin: number,
    service?: string,
    launchUrl?: string,
    redirectData?: SiteRedirectData,
): Promise<void> {
    if (shouldShowSSOConfirm(typeOfLogin)) {
        try {
            // Rejects when the user declines. That counts as a normal end here, and nothing has
            // been prepared or stored yet.
            await CoreDomUtils.showConfirm(Translate.instant('core.login.logininsiterequired'));
        } catch {
            return;
        }
    }

    openBrowserForSSOLogin(siteUrl, typeOfLogin, service, launchUrl, redirectData);
}

export function openBrowserForSSOLogin(
    siteUrl: string,
    typeOfLogin: number,
    service?: string,
    launchUrl?: string,
    redirectData?: SiteRedirectData,
): void {
    const launch = prepareLaunch(siteUrl, service, launchUrl, redirectData);

    if (isSSOEmbeddedBrowser(typeOfLogin)) {
        openEmbeddedBrowser(launch);
    } else {
        openSystemBrowser(launch);
    }
}

export function openBrowserForOAuthLogin(
    siteUrl: string,
    provider?: SiteIdentityProvider,
    launchUrl?: string,
    redirectData?: SiteRedirectData,
): boolean {
    // Without a provider, an address or an id in it, this ends before a launch is prepared, so the
    // stored data of an earlier launch stays.
    const id = provider?.url && CoreUrlUtils.extractUrlParams(provider.url).id;

    if (!id) {
        return false;
    }

    // Always the system's browser: the user may be signed in to the provider there.
    openSystemBrowser(prepareLaunch(siteUrl, undefined, launchUrl, redirectData, { oauthsso: id }));

    return true;
}

export async function validateBrowserSSOLogin(payload: string, logger: CoreLogger): Promise<SSOReturnData> {
    // The parts come in a fixed order. With only two of them, the private token is undefined.
    const [signature, token, privateToken] = payload.split(':::');
    const json = await CoreConfig.get(CoreConstants.LOGIN_LAUNCH_DATA, '');
    const data = CoreTextUtils.parseJSON<LaunchData | null>(json, null);

    if (!data) {
        throw new CoreError('No launch data stored.');
    }

    // Each launch brings one answer at most, even a wrong one.
    await CoreConfig.delete(CoreConstants.LOGIN_LAUNCH_DATA);

    // Takes the passport out, so that callers don't get it with the rest of the launch data.
    const { passport, ...launch } = data;
    // Some sites sign with the other form of their address.
    const siteUrl = [launch.siteUrl, swapProtocol(launch.siteUrl)].find(
        url => Md5.hashStr(`${url}${passport}`) === signature,
    );

    if (!siteUrl) {
        logger.debug('The signature of a sign-in in the browser is wrong');

        throw new CoreError(Translate.instant('core.unexpectederror'));
    }

    logger.debug('Signature validated');

    // The address that matched comes after the stored data and so replaces the stored form of it.
    return { ...launch, siteUrl, token, privateToken };
}

export function getOAuthIdFromParams(ssoUrlParams?: Record<string, unknown>): string | undefined {
    return ssoUrlParams?.oauthsso === undefined ? undefined : String(ssoUrlParams.oauthsso);
}

/** At least 0 and below 1000, with all the digits that a number has. */
function createPassport(): number {
    // All 32 bits of the first number and the upper 21 of the second make a whole number of 53
    // bits, the most that a double holds exactly. Divided by 2 ** 53 it stays below 1. With high
    // at 2 ** 31 and low at 0, the result is 0.5 * 1000 = 500.
    const [high, low] = crypto.getRandomValues(new Uint32Array(2));

    return ((high * 2 ** 21 + (low >>> 11)) / 2 ** 53) * 1000;
}

function swapProtocol(url: string): string {
    // Swaps in both directions, as either form may be the stored one.
    return url.includes('https://') ? url.replace('https://', 'http://') : url.replace('http://', 'https://');
}

function openEmbeddedBrowser({ url, shownUrl }: Launch): void {
    const browser = CoreUtils.openInApp(url, {
        clearsessioncache: 'yes',
        closebuttoncaption: Translate.instant('core.login.cancel'),
        originalUrl: shownUrl,
    });
    // The page doesn't close by itself after a sign-in, so the event does it. The listener is
    // removed on exit, or a later sign-in would try to close a browser that is already gone.
    const login = CoreEvents.once(CoreEvents.LOGIN, () => browser.close());

    browser.on('exit').subscribe(() => {
        login.off();

        if (CorePlatform.isMobile()) {
            // Events of the browser can arrive outside of Angular's zone, where changes to the
            // page would not be noticed.
            NgZone.run(() => checkLogout());
        }
    });

    void askForReturnAddress();
}

function openSystemBrowser({ url, shownUrl, stored }: Launch): void {
    void CoreUtils.openInBrowser(url, { showBrowserWarning: false, originalUrl: shownUrl });
    // Waits for the launch data to be written: once the app is closed, the answer can only be
    // checked against what was stored.
    void stored.then(() => CoreApp.closeApp());
    void askForReturnAddress();
}
