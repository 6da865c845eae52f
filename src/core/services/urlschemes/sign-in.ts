import type { SiteRedirectData } from '@core/services/app';

/** What a sign-in in the browser has brought. */
export interface SSOReturnData extends SiteRedirectData {
    siteUrl: string;
    token: string;
    privateToken?: string;
    /** The parameters that the browser was opened with. */
    ssoUrlParams?: Record<string, unknown>;
}

/** What the app's own addresses ask of the sign-in, which provides it. */
export abstract class CoreURLSchemesSignIn {
    /** Whether people sign in to a site of this kind in a browser. */
    abstract isSSOLoginNeeded(typeOfLogin: number): boolean;

    /** Opens the browser, unless the user declines. */
    abstract confirmAndOpenBrowserForSSOLogin(
        siteUrl: string,
        typeOfLogin: number,
        service?: string,
        launchUrl?: string,
        redirectData?: SiteRedirectData,
    ): Promise<void>;

    /** Rejects when the app hasn't asked the site for this token. */
    abstract validateBrowserSSOLogin(payload: string): Promise<SSOReturnData>;

    /** The identity provider that the user chose, if any. */
    abstract getOAuthIdFromParams(parameters?: Record<string, unknown>): string | number | undefined;

    /** Tells the user why the site refuses to give or take a token, and what to do. */
    abstract treatUserTokenError(siteUrl: string, error: unknown, username?: string, password?: string): void;
}
