import { Injectable } from '@angular/core';
import { CoreCanceledError } from '@core/classes/errors/cancelederror';
import { CoreError } from '@core/classes/errors/error';
import { CoreConstants } from '@core/constants';
import { CoreLogger } from '@core/singletons/logger';
import { CoreObject } from '@core/singletons/object';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { getErrorMessageFromError } from '@core/utils/error-texts';
import { CoreFeatures } from '@core/utils/feature';
import { isWebServiceError } from '@core/utils/site-refusals';
import { CoreApp, type SiteRedirectData } from './app';
import { CoreNavigator } from './navigator';
import { acceptToken, enterAccount, enterSite } from './site-gate';
import { CoreSites } from './sites';
import type { SiteCheckResult } from './sites/types';
import { CoreURLSchemesSignIn } from './urlschemes/sign-in';
import { CoreDomUtils } from './utils/dom';
import { decodeOrKeep } from './utils/text/plain';
import { CoreUrlUtils } from './utils/url';

/** What an address of the app's scheme asks for. */
export interface CustomURLSchemeData extends SiteRedirectData {
    /** With its protocol once the site is known. */
    siteUrl: string;
    username?: string;
    token?: string;
    privateToken?: string;
    /** A page of the site. */
    redirect?: string;
    /** The address carried a token. */
    isAuthenticationURL?: boolean;
    /** The token comes from a sign-in in the browser. */
    isSSOToken?: boolean;
    /** The parameters that the browser was opened with. */
    ssoUrlParams?: Record<string, unknown>;
}

/** The text of the error for a token that is being dealt with already. */
const DUPLICATED = 'Duplicated';

/** An address of the app's scheme could not be dealt with. */
export class CoreCustomURLSchemesHandleError extends CoreError {
    override name = 'CoreCustomURLSchemesHandleError';

    constructor(
        public error: unknown = null,
        /** What the address asked for, as far as it was read. */
        public data?: CustomURLSchemeData,
    ) {
        super(getErrorMessageFromError(error));
    }
}

const SignIn = makeSingleton(CoreURLSchemesSignIn);

/**
 * Acts on addresses of the app's own scheme. With "app" for the scheme, they are:
 *
 * - "app://user@school.example?token=…&privateToken=…&redirect=…": a site, all but its address optional;
 * - "app://link=https://user@school.example/course/view.php?id=2": a site or a page of it;
 * - "app://token=…": what a sign-in in the browser brings back.
 */
@Injectable({ providedIn: 'root' })
export class CoreCustomURLSchemesProvider {
    private readonly logger = CoreLogger.getInstance('CoreCustomURLSchemesProvider');

    isCustomURL(url: string): boolean {
        return startsWith(url, getScheme());
    }

    /** Resolves when the user is where the address leads. Rejects with a `CoreCustomURLSchemesHandleError` only. */
    async handleCustomURL(url: string): Promise<void> {
        let data: CustomURLSchemeData | undefined;

        try {
            data = await this.readURL(url);

            if (data.isAuthenticationURL) {
                await this.goToNewSite(data);
            } else {
                await this.goToSite(data);
            }
        } catch (error) {
            throw error instanceof CoreCustomURLSchemesHandleError
                ? error
                : new CoreCustomURLSchemesHandleError(error, data);
        }
    }

    /** Tells the user about a failure, where there is something to tell. */
    treatHandleCustomURLError({ error, data }: CoreCustomURLSchemesHandleError): void {
        if (error === DUPLICATED) {
            return;
        }

        if (data?.isSSOToken && isWebServiceError(error)) {
            SignIn.treatUserTokenError(data.siteUrl, error);
            void CoreSites.logout();
        } else {
            void CoreDomUtils.showErrorModalDefault(error, Translate.instant('core.login.invalidsite'));
        }
    }

    // The three forms.

    protected async getCustomURLData(url: string): Promise<CustomURLSchemeData> {
        if (!this.isCustomURL(url)) {
            throw new CoreCustomURLSchemesHandleError();
        }

        this.logger.debug(`Treating custom URL scheme: ${withoutTokens(url)}`);

        const { username, address } = takeUsername(this.removeCustomURLScheme(url));
        const { token, privateToken, redirect } = CoreUrlUtils.extractUrlParams(address);
        let siteUrl = CoreUrlUtils.removeUrlParams(address);

        if (!/https?:\/\//.test(siteUrl)) {
            const [siteId] = await CoreSites.getSiteIdsFromUrl(withProtocol(siteUrl), true, username);
            siteUrl = siteId ? (await CoreSites.getSite(siteId)).getURL() : siteUrl;
        }

        return { siteUrl, username, token, privateToken, redirect, isAuthenticationURL: !!token };
    }

    protected async getCustomURLLinkData(url: string): Promise<CustomURLSchemeData> {
        if (!this.isCustomURLLink(url)) {
            throw new CoreCustomURLSchemesHandleError();
        }

        this.logger.debug(`Treating custom URL scheme with link param: ${withoutTokens(url)}`);

        const { username, address } = takeUsername(this.removeCustomURLLinkScheme(url));
        const { site, siteIds } = await CoreSites.isStoredRootURL(address, username);

        if (site) {
            return { siteUrl: site.getURL(), username };
        }
        if (siteIds.length) {
            return { siteUrl: (await CoreSites.getSite(siteIds[0])).getURL(), username, redirect: address };
        }

        const { CoreContentLinksDelegate } = await import('@core/features/contentlinks/services/contentlinks-delegate');
        await CoreFeatures.register();
        const siteUrl = CoreContentLinksDelegate.getSiteUrl(address);

        return siteUrl ? { siteUrl, username, redirect: address } : { siteUrl: address, username };
    }

    /** Marks the sign-in as under way: the caller ends that. */
    protected async getCustomURLTokenData(url: string): Promise<CustomURLSchemeData> {
        if (!this.isCustomURLToken(url)) {
            throw new CoreCustomURLSchemesHandleError();
        }
        if (CoreApp.isSSOAuthenticationOngoing()) {
            throw new CoreCustomURLSchemesHandleError(DUPLICATED);
        }

        CoreApp.startSSOAuthentication();
        this.logger.debug('App launched by URL with an SSO');

        try {
            // Some devices add these to an address.
            const encoded = this.removeCustomURLTokenScheme(url).replace(/\/?#?\/?$/, '');
            const data = await SignIn.validateBrowserSSOLogin(this.decode(encoded));

            return { ...data, isSSOToken: true, isAuthenticationURL: true };
        } catch (error) {
            CoreApp.finishSSOAuthentication();

            throw error;
        }
    }

    protected isCustomURLLink(url: string): boolean {
        return startsWith(url, `${getScheme()}link=`);
    }

    protected isCustomURLToken(url: string): boolean {
        return startsWith(url, `${getScheme()}token=`);
    }

    protected removeCustomURLScheme(url: string): string {
        return url.slice(getScheme().length);
    }

    protected removeCustomURLLinkScheme(url: string): string {
        return this.removeCustomURLScheme(url).slice('link='.length);
    }

    protected removeCustomURLTokenScheme(url: string): string {
        return this.removeCustomURLScheme(url).slice('token='.length);
    }

    private readURL(url: string): Promise<CustomURLSchemeData> {
        if (this.isCustomURLLink(url)) {
            return this.getCustomURLLinkData(url);
        }

        return this.isCustomURLToken(url) ? this.getCustomURLTokenData(url) : this.getCustomURLData(url);
    }

    private decode(encoded: string): string {
        try {
            return atob(encoded);
        } catch (error) {
            this.logger.error('Error decoding parameter received for login SSO', error);

            throw new CoreCustomURLSchemesHandleError();
        }
    }

    // Sites.

    /** Signs in with the token, and goes where the address leads. */
    private async goToNewSite(data: CustomURLSchemeData): Promise<void> {
        const modal = await CoreDomUtils.showModalLoading();
        let siteId: string | undefined;

        try {
            siteId = await this.createSiteIfNeeded(data);
        } finally {
            void modal.dismiss();

            if (data.isSSOToken) {
                CoreApp.finishSSOAuthentication();
            }
        }

        const { redirectPath, redirectOptions, urlToOpen, redirect } = data;

        await CoreNavigator.navigateToSiteHome({
            siteId,
            params: CoreObject.withoutEmpty({ redirectPath, redirectOptions, urlToOpen: urlToOpen || redirect }),
        });
    }

    protected async createSiteIfNeeded(data: CustomURLSchemeData): Promise<string | undefined> {
        const { token, privateToken, isSSOToken = false, ssoUrlParams } = data;

        if (!token) {
            return undefined;
        }

        const currentSite = CoreSites.getCurrentSite();

        if (currentSite?.getToken() === token && !currentSite.isLoggedOut()) {
            return currentSite.getId();
        }

        if (!CoreUrlUtils.isHttpURL(data.siteUrl)) {
            const { siteUrl, config } = await CoreSites.checkSite(data.siteUrl);
            data.siteUrl = siteUrl;
            await CoreSites.checkApplication(config);
        }
        // The app has asked for those of a sign-in in the browser.
        if (!isSSOToken) {
            await acceptToken(data.siteUrl, token);
        } else if (CoreSites.isLoggedIn() && !(await CoreNavigator.leaveMainMenu())) {
            throw new CoreCanceledError();
        }

        return CoreSites.newSite(
            data.siteUrl,
            token,
            privateToken,
            // Where the app starts anew for another account, the way to the page leads there: this one would forget the page.
            isSSOToken && !CoreSites.restartsAfterLogout,
            ssoUrlParams && SignIn.getOAuthIdFromParams(ssoUrlParams),
        );
    }

    /** Opens an account that the app has, or leads the user to sign in. */
    private async goToSite(data: CustomURLSchemeData): Promise<void> {
        const [siteId] = await CoreSites.getSiteIdsFromUrl(withProtocol(data.siteUrl), true, data.username);

        if (siteId) {
            return this.openStoredSite(siteId, data);
        }

        // Old links say "http". The check begins with "https" anyway, and its result passes the gate again.
        await enterSite(data.siteUrl.replace(/^http:/i, 'https:'), CoreSites.isLoggedIn());

        const modal = await CoreDomUtils.showModalLoading();
        let check: SiteCheckResult;

        try {
            check = await CoreSites.checkSite(data.siteUrl);
            await CoreSites.checkApplication(check.config);
        } finally {
            void modal.dismiss();
        }

        await this.goToAddSite(data, check);
    }

    private async openStoredSite(siteId: string, { redirect, username }: CustomURLSchemeData): Promise<void> {
        const { CoreContentLinksHelper } = await import('@core/features/contentlinks/services/contentlinks-helper');

        if (redirect && (await CoreContentLinksHelper.handleLink(redirect, username))) {
            return;
        }

        if (!CoreSites.isCurrentSite(siteId) || !CoreSites.isLoggedIn()) {
            await enterAccount(siteId);
            await CoreNavigator.navigateToSiteHome({
                siteId,
                params: CoreObject.withoutEmpty({ urlToOpen: redirect }),
            });
        } else if (redirect) {
            await CoreSites.getRequiredCurrentSite().openInBrowserWithAutoLogin(redirect);
        } else {
            await CoreNavigator.navigateToSiteHome();
        }
    }

    /** Leads the user to sign in to a site: on the app's own page, or in a browser. */
    protected async goToAddSite(data: CustomURLSchemeData, check: SiteCheckResult): Promise<void> {
        const { siteUrl, code, service, config } = check;
        const isBrowserNeeded = SignIn.isSSOLoginNeeded(code);
        const params = { siteUrl, username: data.username, urlToOpen: data.redirect, siteConfig: config };

        // The site can have another address than the link has told.
        await enterSite(siteUrl);

        const isLeaving = CoreSites.isLoggedIn() && !isBrowserNeeded;

        if (isLeaving && !(await CoreNavigator.leaveMainMenu())) {
            return;
        }

        const isRestarting =
            isLeaving &&
            (await CoreSites.logoutForRedirect(CoreConstants.NO_SITE_ID, {
                redirectPath: '/login/credentials',
                redirectOptions: { params },
            }));

        if (isRestarting) {
            return;
        }

        if (isBrowserNeeded) {
            const redirectData = CoreObject.withoutEmpty({ urlToOpen: data.redirect });

            void SignIn.confirmAndOpenBrowserForSSOLogin(siteUrl, code, service, config.launchurl, redirectData);
        } else {
            await CoreNavigator.navigateToLoginCredentials(params);
        }
    }
}

export const CoreCustomURLSchemes = makeSingleton(CoreCustomURLSchemesProvider);

function getScheme(): string {
    return `${CoreConstants.CONFIG.customurlscheme}://`;
}

/** Browsers and devices write schemes in lower case, whatever was typed. */
function startsWith(url: string, start: string): boolean {
    return url.slice(0, start.length).toLowerCase() === start.toLowerCase();
}

/** Takes "user" out of "https://user@school.example". */
function takeUsername(url: string): { username?: string; address: string } {
    const username = CoreUrlUtils.getUsernameFromUrl(url);

    return username
        ? { username: decodeOrKeep(username, decodeURIComponent), address: url.replace(`${username}@`, () => '') }
        : { address: url };
}

/** Without a protocol, an address would be taken for a page of the current site. */
function withProtocol(url: string): string {
    return CoreUrlUtils.isHttpURL(url) ? url : `https://${url}`;
}

function withoutTokens(url: string): string {
    return url.replace(/(token=)[^&#]*/gi, '$1');
}
