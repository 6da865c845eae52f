import { Injectable } from '@angular/core';
import type { Routes } from '@angular/router';
import type { CoreSite } from '@core/classes/site/site';
import type { SiteIdentityProvider, SitePublicConfig } from '@core/classes/site/types';
import type { ConfiguredSite } from '@core/constants';
import type { NavigationOptions } from '@core/services/navigator';
import { isSiteUrlAllowed } from '@core/services/site-gate';
import { getFixedSites } from '@core/services/sites/fixed-sites';
import type { SiteRedirectData, SiteSummary } from '@core/services/sites/types';
import type { CoreURLSchemesSignIn, SSOReturnData } from '@core/services/urlschemes/sign-in';
import { CoreLogger } from '@core/singletons/logger';
import { makeSingleton } from '@core/singletons/singletons';
import { CoreFeatures } from '@core/utils/feature';
import { ignoreErrors } from '@core/utils/promises';
import * as accounts from './login-helper/accounts';
import * as appNotices from './login-helper/app-notices';
import * as browserSignIn from './login-helper/browser-sign-in';
import { BrowserVisits } from './login-helper/browser-visits';
import * as exceededAttempts from './login-helper/exceeded-attempts';
import * as forms from './login-helper/forms';
import * as passwordReset from './login-helper/password-reset';
import * as qrCode from './login-helper/qr-code';
import * as session from './login-helper/session';
import * as siteFeatures from './login-helper/site-features';
import { RequiredPages } from './login-helper/required-pages';
import * as sitePolicy from './login-helper/site-policy';
import * as sites from './login-helper/sites';
import * as tokenErrors from './login-helper/token-errors';
import {
    type FieldErrorMessages,
    type GroupedAccounts,
    LOGIN_METHODS,
    type LoginMethod,
    type Message,
    type PageRoute,
    type PasswordResetAnswer,
    type PasswordResets,
    type SignupField,
    type SignupFieldCategory,
} from './login-helper/types';

/** What all pages for signing in share: which sites there are, the ways in, and what to do when a site refuses. */
@Injectable({ providedIn: 'root' })
export class CoreLoginHelperProvider implements CoreURLSchemesSignIn {
    /** The app's setting that holds 1 once the user has seen the introduction. */
    static readonly ONBOARDING_DONE = 'onboarding_done';
    /** Shows where a site has its QR code. */
    static readonly FAQ_QRCODE_IMAGE_HTML = qrCode.IMAGE_HTML;

    private readonly logger = CoreLogger.getInstance('CoreLoginHelper');
    private readonly browserVisits = new BrowserVisits();
    private readonly requiredPages = new RequiredPages();

    // The sites that people may use.

    /** The sites that the app is made for; none when people may sign in anywhere. */
    getAvailableSites(): Promise<ConfiguredSite[]> {
        return getFixedSites();
    }

    async isSingleFixedSite(): Promise<boolean> {
        return (await this.getAvailableSites()).length === 1;
    }

    /** @param checkSiteFinder Whether to ask the site finder, where the app allows only the sites that it knows. */
    isSiteUrlAllowed(siteUrl: string, checkSiteFinder = true): Promise<boolean> {
        return isSiteUrlAllowed(siteUrl, checkSiteFinder);
    }

    /** Signs out first when somebody is signed in. */
    goToAddSite(setRoot = false, showKeyboard = false): Promise<void> {
        return sites.goToAddSite(setRoot, showKeyboard);
    }

    /** The page where somebody without an account on the device begins. */
    getAddSiteRouteInfo(showKeyboard?: boolean): Promise<PageRoute> {
        return sites.getAddSiteRouteInfo(showKeyboard);
    }

    /** The page above those for adding an account, when they were opened by their address. The first one has none. */
    getBackPath(): Promise<string | undefined> {
        return sites.getBackPath();
    }

    /** For old callers: others use `CoreNavigator.navigateToSiteHome`. */
    goToSiteInitialPage(
        _: unknown,
        page?: string,
        params?: Record<string, unknown>,
        options?: NavigationOptions,
        url?: string,
    ): Promise<boolean> {
        return sites.goToSiteInitialPage(page, params, options, url);
    }

    async getReconnectRouteModule(): Promise<Routes> {
        return (await import('../pages/reconnect/reconnect.routes')).CoreLoginReconnectLazyModule;
    }

    async getCredentialsRouteModule(): Promise<Routes> {
        return (await import('../pages/credentials/credentials.routes')).CoreLoginCredentialsLazyModule;
    }

    // What a site offers to those who sign in.

    /** Names of the features that a site has switched off, separated by commas. */
    getDisabledFeatures(config?: SitePublicConfig): string {
        return siteFeatures.getDisabledFeatures(config);
    }

    /** @param disabledFeatures The list of `getDisabledFeatures`, for callers that ask often. */
    isFeatureDisabled(name: string, config?: SitePublicConfig, disabledFeatures?: string): boolean {
        return siteFeatures.isFeatureDisabled(name, config, disabledFeatures);
    }

    isEmailSignupDisabled(config?: SitePublicConfig, disabledFeatures?: string): boolean {
        return siteFeatures.isFeatureDisabled('CoreLoginEmailSignup', config, disabledFeatures);
    }

    isForgottenPasswordDisabled(config?: SitePublicConfig, disabledFeatures?: string): boolean {
        return siteFeatures.isFeatureDisabled('NoDelegate_ForgottenPassword', config, disabledFeatures);
    }

    /** The other accounts that people can sign in with, such as one of their school. */
    getValidIdentityProviders(siteConfig?: SitePublicConfig, disabledFeatures?: string): SiteIdentityProvider[] {
        return siteFeatures.getValidIdentityProviders(siteConfig, disabledFeatures);
    }

    getLogoUrl(config: SitePublicConfig): string | undefined {
        return siteFeatures.getLogoUrl(config);
    }

    /** Ways to sign in that features of the app add, whatever the site is. */
    async getLoginMethods(): Promise<LoginMethod[]> {
        await ignoreErrors(CoreFeatures.register());

        return CoreFeatures.getProvided(LOGIN_METHODS);
    }

    /** The one to use without asking. */
    async getDefaultLoginMethod(): Promise<LoginMethod | null> {
        return (await this.getLoginMethods()).find(({ isDefault }) => isDefault) ?? null;
    }

    // The session.

    /** Language key. Some sites end the session when the user leaves the account, others keep it. */
    getLogoutLabel(site?: CoreSite): string {
        return session.getLogoutLabel(site);
    }

    /** When the current session has ended, asks the user to sign in again, and to go on from there. */
    isSiteLoggedOut(redirectData?: SiteRedirectData): boolean {
        return session.isSiteLoggedOut(redirectData);
    }

    /** Leaves the account of a user who was asked to sign in again and didn't. */
    checkLogout(): void {
        session.checkLogout();
    }

    // Stored accounts.

    getAccountsList(currentSiteId?: string): Promise<GroupedAccounts> {
        return accounts.getAccountsList(currentSiteId);
    }

    /** Deletes the account from the device, and from the list. */
    deleteAccountFromList(accountsList: GroupedAccounts, site: SiteSummary): Promise<void> {
        return accounts.deleteAccountFromList(accountsList, site);
    }

    // Signing in on the site's own pages, in a browser.

    isSSOLoginNeeded(typeOfLogin: number): boolean {
        return browserSignIn.isSSOLoginNeeded(typeOfLogin);
    }

    /** Whether that browser opens inside of the app. */
    isSSOEmbeddedBrowser(typeOfLogin: number): boolean {
        return browserSignIn.isSSOEmbeddedBrowser(typeOfLogin);
    }

    /** Whether the user is asked before the browser opens. */
    shouldShowSSOConfirm(typeOfLogin: number): boolean {
        return browserSignIn.shouldShowSSOConfirm(typeOfLogin);
    }

    /** The address to open. The app keeps what it needs to recognise the answer. */
    prepareForSSOLogin(
        siteUrl: string,
        service?: string,
        launchUrl?: string,
        redirectData?: SiteRedirectData,
        urlParams?: Record<string, unknown>,
    ): string {
        return browserSignIn.prepareLaunch(siteUrl, service, launchUrl, redirectData, urlParams).url;
    }

    /** Resolves when the browser is open, or the user doesn't want it. */
    confirmAndOpenBrowserForSSOLogin(
        siteUrl: string,
        typeOfLogin: number,
        service?: string,
        launchUrl?: string,
        redirectData?: SiteRedirectData,
    ): Promise<void> {
        return browserSignIn.confirmAndOpenBrowserForSSOLogin(siteUrl, typeOfLogin, service, launchUrl, redirectData);
    }

    openBrowserForSSOLogin(
        siteUrl: string,
        typeOfLogin: number,
        service?: string,
        launchUrl?: string,
        redirectData?: SiteRedirectData,
    ): void {
        browserSignIn.openBrowserForSSOLogin(siteUrl, typeOfLogin, service, launchUrl, redirectData);
    }

    /** False when the provider has no usable address. */
    openBrowserForOAuthLogin(
        siteUrl: string,
        provider?: SiteIdentityProvider,
        launchUrl?: string,
        redirectData?: SiteRedirectData,
    ): boolean {
        return browserSignIn.openBrowserForOAuthLogin(siteUrl, provider, launchUrl, redirectData);
    }

    /** Reads what the browser has brought. Rejects unless the app has asked for it, and each answer counts once. */
    validateBrowserSSOLogin(payload: string): Promise<SSOReturnData> {
        return browserSignIn.validateBrowserSSOLogin(payload, this.logger);
    }

    /** The identity provider that the user signed in with. */
    getOAuthIdFromParams(ssoUrlParams?: Record<string, unknown>): string | undefined {
        return browserSignIn.getOAuthIdFromParams(ssoUrlParams);
    }

    // Things to do on the site's own pages, in a browser.

    /** Resolves when the user is back from the browser. */
    waitForBrowser(): Promise<void> {
        return this.browserVisits.waitForBrowser();
    }

    /** Called when the user is back. */
    stopWaitingForBrowser(): void {
        this.browserVisits.stopWaitingForBrowser();
    }

    /**
     * Opens a page of the current site for the user to change something there. Resolves when the user is back.
     *
     * @param path From the site's address on.
     * @param alertMessage Language key of what to tell the user first.
     * @param invalidateCache The change can concern everything that the site has answered.
     */
    openInAppForEdit(siteId: string, path: string, alertMessage?: string, invalidateCache = false): Promise<void> {
        return this.browserVisits.openInAppForEdit(siteId, path, alertMessage, invalidateCache);
    }

    // What keeps people from signing in.

    /** Tells the user why the site gives no token, and offers what helps. */
    treatUserTokenError(siteUrl: string, error: unknown, username?: string, password?: string): void {
        tokenErrors.treatUserTokenError(siteUrl, error, username, password);
    }

    openChangePassword(siteUrl: string, message: string): Promise<void> {
        return tokenErrors.openChangePassword(siteUrl, message);
    }

    /** Never fails. */
    showNotConfirmedModal(siteUrl: string, email?: string, username?: string, password?: string): Promise<void> {
        return tokenErrors.showNotConfirmedModal(siteUrl, email, username, password);
    }

    /** Whether the site can send the message again by which people confirm their address. */
    canResendEmail(siteUrl: string): Promise<boolean> {
        return tokenErrors.canResendEmail(siteUrl);
    }

    /** Wrong name or password. */
    showInvalidLoginModal(error: unknown): void {
        tokenErrors.showInvalidLoginModal(error);
    }

    /** The site wants the usual edition of the app. */
    showOrvelaAppNoticeModal(message: string): void {
        appNotices.showOrvelaAppNoticeModal(message);
    }

    /** The site wants the enterprise edition of the app. */
    showOstraneNoticeModal(message: string): void {
        appNotices.showOstraneNoticeModal(message);
    }

    /** What to show after too many attempts; null when nothing helps. A click on the link means a forgotten password. */
    buildExceededAttemptsHTML(canContactSupport: boolean, canRecoverPassword: boolean): Message | null {
        return exceededAttempts.buildExceededAttemptsHTML(canContactSupport, canRecoverPassword);
    }

    // What a site wants of those who are signed in. Both only for the current site.

    passwordChangeForced(siteId?: string): Promise<void> {
        return this.requiredPages.open('/login/changepassword', siteId);
    }

    sitePolicyNotAgreed(siteId?: string): void {
        void this.requiredPages.open('/login/sitepolicy', siteId);
    }

    /** The address of the policy. Rejects when there is none. */
    getSitePolicy(siteId?: string): Promise<string> {
        return sitePolicy.getSitePolicy(siteId);
    }

    acceptSitePolicy(siteId?: string): Promise<void> {
        return sitePolicy.acceptSitePolicy(siteId);
    }

    // Forgotten passwords.

    /** Opens the page for it: the app's own where the site allows, else the site's. */
    forgottenPasswordClicked(siteUrl: string, username: string, siteConfig?: SitePublicConfig): Promise<void> {
        return passwordReset.forgottenPasswordClicked(siteUrl, username, siteConfig);
    }

    /** Whether the site takes such requests from the app. */
    canRequestPasswordReset(siteUrl: string): Promise<boolean> {
        return passwordReset.canRequestPasswordReset(siteUrl);
    }

    requestPasswordReset(siteUrl: string, username?: string, email?: string): Promise<PasswordResetAnswer> {
        return passwordReset.requestPasswordReset(siteUrl, username, email);
    }

    openForgottenPassword(siteUrl: string): void {
        passwordReset.openForgottenPassword(siteUrl);
    }

    /** Remembers that the user has just asked for a new password. */
    passwordResetRequested(siteUrl: string): Promise<void> {
        return passwordReset.passwordResetRequested(siteUrl);
    }

    /** Within the last hour. */
    wasPasswordResetRequestedRecently(siteUrl: string): Promise<boolean> {
        return passwordReset.wasPasswordResetRequestedRecently(siteUrl);
    }

    /** Forgets requests of more than an hour ago. */
    cleanUpPasswordResets(): Promise<void> {
        return passwordReset.cleanUpPasswordResets();
    }

    getPasswordResets(): Promise<PasswordResets> {
        return passwordReset.getPasswordResets();
    }

    // Forms. Arguments are language keys.

    getErrorMessages(
        requiredMsg?: string,
        emailMsg?: string,
        patternMsg?: string,
        urlMsg?: string,
        minlengthMsg?: string,
        maxlengthMsg?: string,
        minMsg?: string,
        maxMsg?: string,
    ): FieldErrorMessages {
        return forms.getErrorMessages({
            required: requiredMsg,
            requiredTrue: requiredMsg,
            email: emailMsg,
            pattern: patternMsg,
            url: urlMsg,
            minlength: minlengthMsg,
            maxlength: maxlengthMsg,
            min: minMsg,
            max: maxMsg,
        });
    }

    /** The fields of a site that people fill in when they sign up, by category. */
    formatProfileFieldsForSignup<Field extends SignupField>(profileFields?: Field[]): SignupFieldCategory<Field>[] {
        return forms.formatProfileFieldsForSignup(profileFields);
    }

    // QR codes.

    /** Whether the page for the site's address offers to scan one. */
    displayQRInSiteScreen(): boolean {
        return qrCode.displayQRInSiteScreen();
    }

    /** Whether the page for name and password offers it. */
    displayQRInCredentialsScreen(qrCodeType?: number | string): Promise<boolean> {
        return qrCode.displayQRInCredentialsScreen(qrCodeType);
    }

    /** Tells where to find the code. Rejects when the user doesn't go on. */
    showScanQRInstructions(): Promise<void> {
        return qrCode.showScanQRInstructions();
    }

    /** Signs in with a code. Failures are told to the user. */
    scanQR(): Promise<void> {
        return qrCode.scanQR();
    }
}

export const CoreLoginHelper = makeSingleton(CoreLoginHelperProvider);
