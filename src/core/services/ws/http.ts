import { HttpErrorResponse, HttpHeaders, type HttpResponse } from '@angular/common/http';
import { lastValueFrom, timeout } from 'rxjs';
import { CoreNativeToAngularHttpResponse } from '@core/classes/native-to-angular-http';
import { NativeHttp, type NativeHttpResponse } from '@core/native/http';
import { CoreNetwork } from '@core/services/network';
import { CorePlatform } from '@core/services/platform';
import { Http, NgZone } from '@core/singletons/angular';
import { toFormFields } from './parameters';
import type { HttpCallOptions, HttpCallResponse } from './types';

const TIMEOUT = 30000;
const TIMEOUT_LIMITED_NETWORK = 60000;

export function getRequestTimeout(): number {
    return CoreNetwork.isNetworkAccessLimited() ? TIMEOUT_LIMITED_NETWORK : TIMEOUT;
}

/** Rejects with an `HttpErrorResponse` on an error status, an unreadable body or no answer, with a `TimeoutError` after a long silence. */
export function sendHTTPRequest<T>(url: string, options: HttpCallOptions): Promise<HttpCallResponse<T>> {
    return CorePlatform.isMobile() ? sendNatively(url, options) : sendFromBrowser(url, options);
}

/**
 * Resolves as soon as anything comes back from a site, be it a failure: only a dead network says nothing. What is asked for
 * is the smallest thing that sites have, and needs none of their functions.
 */
export async function ping(siteUrl: string): Promise<void> {
    const request: RequestInit = { method: 'HEAD', mode: 'no-cors', cache: 'no-store', credentials: 'omit' };

    // The plain address is one that others like to answer in the site's place, such as caches and drivers of browsers.
    await fetch(`${siteUrl}/favicon.ico?${Date.now()}`, request).catch(() => undefined);
}

/** The body of a request as text, with the header that names its form. */
function writeBody(options: HttpCallOptions): { body?: string; headers: Record<string, string> } {
    if (options.method !== 'post') {
        return { headers: {} };
    }
    if (options.serializer === 'json') {
        return { body: JSON.stringify(options.data), headers: { 'Content-Type': 'application/json' } };
    }

    return {
        body: new URLSearchParams(toFormFields(options.data ?? {})).toString(),
        headers: { 'Content-Type': 'application/x-www-form-urlencoded' },
    };
}

async function sendFromBrowser<T>(url: string, options: HttpCallOptions): Promise<HttpCallResponse<T>> {
    const { body, headers } = writeBody(options);
    const responseType = options.responseType ?? 'json';
    const events = Http.request(options.method.toUpperCase(), url, {
        body,
        headers,
        // The framework types each response type apart.
        responseType: responseType as 'json',
        observe: 'events',
        reportProgress: true,
    }).pipe(timeout(getRequestTimeout()));

    // Long answers take minutes on a slow connection. Each part that arrives is an event, for which nothing is drawn.
    return NgZone.runOutsideAngular(() => lastValueFrom(events)) as Promise<HttpResponse<T>>;
}

async function sendNatively<T>(url: string, options: HttpCallOptions): Promise<HttpCallResponse<T>> {
    const { body, headers } = writeBody(options);

    try {
        const response = await NativeHttp.sendRequest(url, {
            method: options.method,
            body,
            headers,
            responseType: options.responseType ?? 'json',
            timeout: getRequestTimeout(),
        });

        return new CoreNativeToAngularHttpResponse<T>(response);
    } catch (error) {
        const response = error as NativeHttpResponse;

        throw new HttpErrorResponse({
            error: response.data,
            headers: new HttpHeaders(response.headers),
            status: Math.max(response.status ?? 0, 0),
            url: response.url ?? url,
        });
    }
}
