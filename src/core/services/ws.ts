import { Injectable } from '@angular/core';
import type { CoreHttpError } from '@core/classes/errors/httperror';
import { CoreInternalError } from '@core/classes/errors/internalerror';
import type { CoreSiteError, SiteErrorOptions } from '@core/classes/errors/siteerror';
import { CoreLogger } from '@core/singletons/logger';
import { makeSingleton } from '@core/singletons/singletons';
import { performAjax } from './ws/ajax';
import { createCannotConnectSiteError, createHttpError, throwOnFailedStatus } from './ws/errors';
import { getRequestTimeout, ping, sendHTTPRequest } from './ws/http';
import { convertValuesToString, type WSParameter, type WSParameters } from './ws/parameters';
import { RestClient } from './ws/rest';
import { SharedRequests } from './ws/shared-requests';
import { syncCall } from './ws/sync-call';
import type {
    HttpCallOptions,
    HttpCallResponse,
    WSCallSettings,
    WSStatusAnswer,
    WSUploadOptions,
    WSUploadResult,
} from './ws/types';
import { uploadFile } from './ws/upload';

/**
 * The client of a site's web services and of the files behind its addresses.
 * Only the site object sends calls with a token; it caches answers, this class doesn't.
 */
@Injectable({ providedIn: 'root' })
export class CoreWSProvider {
    protected logger = CoreLogger.getInstance('CoreWSProvider');
    protected rest = new RestClient(this.logger);
    protected sharedRequests = new SharedRequests(getRequestTimeout);
    protected mimeTypeCache: Record<string, string> = {};

    /** Calls a function with the user's token. The parameters must have been through `convertValuesToString`. */
    call<T = unknown>(method: string, data: object, preSets: WSCallSettings): Promise<T> {
        return this.rest.call(method, data, preSets);
    }

    /** Like `call`, but answers before it returns, and blocks the page meanwhile. */
    syncCall<T = unknown>(method: string, data: object, preSets: WSCallSettings): T {
        return syncCall(method, data, preSets);
    }

    /** Calls a function without a token. An identical call in flight is shared. */
    callAjax<T = unknown>(method: string, data: object, preSets: WSCallSettings): Promise<T> {
        const params = { methodname: method, args: data };

        return (
            this.sharedRequests.getPromiseHttp<T>('ajax', preSets.siteUrl, params) ??
            this.sharedRequests.setPromiseHttp(performAjax<T>(method, data, preSets), 'ajax', preSets.siteUrl, params)
        );
    }

    /**
     * Turns parameters into texts, keeping their nesting; missing values are left out.
     * Gives nothing when `stripUnicode` empties one of the texts.
     */
    convertValuesToString(data: unknown[], stripUnicode?: boolean): WSParameter[] | null;
    convertValuesToString(data?: object | null, stripUnicode?: boolean): WSParameters | null;
    convertValuesToString(data?: object | null, stripUnicode?: boolean): WSParameter[] | WSParameters | null {
        return convertValuesToString(data, stripUnicode);
    }

    /** Sends one request. Rejects with an `HttpErrorResponse` when it fails. */
    sendHTTPRequest<T = unknown>(url: string, options: HttpCallOptions): Promise<HttpCallResponse<T>> {
        return sendHTTPRequest(url, options);
    }

    /** Resolves as soon as anything comes back from a site, however slow its functions are. */
    ping(siteUrl: string): Promise<void> {
        return ping(siteUrl);
    }

    /** Milliseconds after which a request is given up when nothing of its answer arrives. */
    getRequestTimeout(): number {
        return getRequestTimeout();
    }

    /** Asks for the headers of an address. An identical request in flight is shared. */
    performHead(url: string): Promise<HttpCallResponse<string>> {
        return (
            this.sharedRequests.getPromiseHttp('head', url) ??
            this.sharedRequests.setPromiseHttp(
                sendHTTPRequest<string>(url, { method: 'head', responseType: 'text' }),
                'head',
                url,
            )
        );
    }

    /** The MIME type of a remote file, without parameters; an empty text when it can't be read. */
    async getRemoteFileMimeType(url: string, ignoreCache?: boolean): Promise<string> {
        if (this.mimeTypeCache[url] && !ignoreCache) {
            return this.mimeTypeCache[url];
        }

        try {
            const response = await this.performHead(url);
            const mimeType = response.headers.get('Content-Type')?.split(';')[0] ?? '';

            return (this.mimeTypeCache[url] = mimeType);
        } catch {
            return '';
        }
    }

    /** The size of a remote file in bytes; -1 when it can't be read. */
    async getRemoteFileSize(url: string): Promise<number> {
        try {
            const response = await this.performHead(url);

            return parseInt(response.headers.get('Content-Length') ?? '', 10) || -1;
        } catch {
            return -1;
        }
    }

    async getText(url: string): Promise<string> {
        const { body } = await sendHTTPRequest(url, { method: 'get', responseType: 'text' });

        if (typeof body !== 'string') {
            throw new CoreInternalError('Error reading content');
        }

        return body;
    }

    /** Whether an address answers with a status from 200 to 299. */
    async urlWorks(url: string): Promise<boolean> {
        try {
            const { status } = await this.performHead(url);

            return status >= 200 && status < 300;
        } catch {
            return false;
        }
    }

    /** Puts a file of the device into a file area of the user. Resolves with the site's record of it. */
    uploadFile(
        filePath: string,
        options: WSUploadOptions,
        preSets: WSCallSettings,
        onProgress?: (event: ProgressEvent) => void,
    ): Promise<WSUploadResult> {
        return uploadFile(filePath, options, preSets, onProgress);
    }

    /** The error for a failed HTTP exchange: `error` adds its own text to the message. */
    createHttpError(error: unknown, status?: number): CoreHttpError {
        return createHttpError(error, status);
    }

    /** The error for a site that can't be reached, with its support settings. */
    createCannotConnectSiteError(siteUrl: string, options?: SiteErrorOptions): Promise<CoreSiteError> {
        return createCannotConnectSiteError(siteUrl, options);
    }

    /** Fails with the first warning of an answer whose `status` reports failure, else with the default message. */
    throwOnFailedStatus(response: WSStatusAnswer, defaultMessage: string): void {
        throwOnFailedStatus(response, defaultMessage);
    }
}

export const CoreWS = makeSingleton(CoreWSProvider);
