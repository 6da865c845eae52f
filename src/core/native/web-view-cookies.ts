import { makeSingleton } from '@core/singletons/singletons';

/** The cookies of the phone's web view. */
export abstract class CoreWebViewCookies {
    abstract setCookie(cookie: { name: string; value: string; domain: string }): Promise<void>;
}

export const WebViewCookies = makeSingleton(CoreWebViewCookies);
