/*
 * Downloads run in a worker and uploads through an XMLHttpRequest in the page, each behind a small
 * object that can be aborted. Both move a user name and password from the address into a header,
 * then hand their work to `transfer`, which stores the stop function and the promise's reject for
 * `abort`. A `Patience` timer runs beside the work and rejects it when nothing moves. The fields
 * hold one transfer at a time, so a second one on the same object takes the place of the first for
 * `abort`.
 */
import { Injectable, NgZone as NgZoneService } from '@angular/core';
import type { FileEntry } from '@core/native/file-system';
import {
    CoreFileTransfer,
    FileTransferError,
    type FileTransferObject,
    type FileTransferOptions,
    type FileUploadOptions,
    type FileUploadResult,
} from '@core/native/file-transfer';
import { CoreFile } from '@core/services/file';
import { CoreTextUtils } from '@core/services/utils/text';
import { withoutCredentials as withoutKey } from '@core/services/utils/url/file-scripts';
import { NgZone } from '@core/singletons/angular';
import { type BrowserDirectoryEntry, withFileErrors } from '../classes/file-entries';
import { findPath } from '../classes/file-writer';
import { WorkerClient } from '../classes/worker-client';
import type { DownloadProgress, DownloadResult, DownloadTask } from '../workers/file-tasks';

/** Moves files between the browser's file system and the network. */
@Injectable({ providedIn: 'root' })
export class FileTransferMock extends CoreFileTransfer {
    create(): FileTransferObject {
        return new FileTransferObjectMock();
    }
}

/** Files that come fast would keep the page from everything else. */
const worker = new WorkerClient<DownloadTask, DownloadResult, DownloadProgress>(
    () => new Worker(new URL('../workers/download.worker', import.meta.url), { type: 'module' }),
);

/** Milliseconds after which a transfer that doesn't move has failed, and those that a site has to fetch or store a file. */
const STANDSTILL = 60_000;
/**
 * Downloads begin with these five minutes and drop to one minute at the first progress. Uploads go
 * the other way: one minute while bytes leave, five once the last has gone.
 */
const SITE_TIME = 300_000;

/** A line that is dead without a word would keep a transfer for ever. */
class Patience {
    private timer?: ReturnType<typeof setTimeout>;

    constructor(private readonly giveUp: () => void) {}

    /** Begins anew with each sign of life. */
    wait(time: number): void {
        // Without this the earlier timer would still fire, and end a transfer that has long moved
        // on.
        this.end();
        this.timer = setTimeout(this.giveUp, time);
    }

    /**
     * May come before any `wait`, or twice, since clearing an undefined or spent timer does
     * nothing.
     */
    end(): void {
        clearTimeout(this.timer);
    }
}

/** One transfer, by the browser's own requests. */
export class FileTransferObjectMock implements FileTransferObject {
    /**
     * Set by a download that succeeded; an upload leaves it as it is.
     */
    contentType?: string;

    protected stop?: () => void;
    protected source = '';
    protected target = '';
    protected reject?: (error: unknown) => void;
    protected progressListener?: (event: ProgressEvent) => void;

    abort(): void {
        if (!this.stop) {
            return;
        }

        this.stop();
        // Rejected by hand because an aborted request fires neither `onload` nor `onerror`, so an
        // upload would stay pending. Once the transfer has settled, this has no effect.
        this.reject?.(new FileTransferError(FileTransferError.ABORT_ERR, this.source, this.target, 0, '', ''));
    }

    onProgress(listener: (event: ProgressEvent) => void): void {
        // Nothing has to be drawn for files that come in the background.
        this.progressListener = NgZoneService.isInAngularZone() ? event => NgZone.run(() => listener(event)) : listener;
    }

    async download(
        source: string,
        target: string,
        trustAllHosts?: boolean,
        options?: FileTransferOptions,
    ): Promise<FileEntry> {
        const { url, headers } = this.withoutCredentials(source, options?.headers);
        const controller = new AbortController();

        const run = async (): Promise<FileEntry> => {
            const { directory } = CoreFile.getFileAndDirectoryFromPath(target);
            const folder = (await CoreFile.createDir(directory)) as BrowserDirectoryEntry;
            const { name } = CoreFile.getFileAndDirectoryFromPath(CoreFile.removeBasePath(target));
            // `PICTURE` looks for the ending at the end or before a question mark: `a.png?rev=2`
            // gets two cache modes, `a.pdf` just `no-store`. The worker finds the place by names,
            // those of the folder first and the file's last.
            const task: DownloadTask = {
                url,
                headers: getAllowedHeaders(headers),
                // A picture that the browser has just shown needn't come again, if the site confirms that it is the newest
                // version. Sites may allow it to be shown, but not that answer to be read.
                caches: PICTURE.test(url) ? ['no-cache', 'no-store'] : ['no-store'],
                path: [...(await findPath(folder.handle)), name],
                maxSize: options?.maxSize,
            };
            // Silence is told with status 0 and code -1, a file that is too large with 200 and its
            // own code.
            const fail = (status: number, body: unknown, code = -1) =>
                new FileTransferError(code, withoutKey(url), target, status, body, '');
            // Rejects at once instead of waiting for what the worker makes of the abort. Whatever
            // `run` brings later is ignored.
            const patience = new Patience(() => {
                controller.abort();
                this.reject?.(fail(0, ''));
            });
            const onProgress = (progress: DownloadProgress): void => {
                patience.wait(STANDSTILL);
                // Read at each event, so a listener may also be set after the transfer has begun.
                this.progressListener?.(new ProgressEvent('progress', progress));
            };
            patience.wait(SITE_TIME);
            // `finally` ends the timer after a failure too; otherwise it would still fire when the
            // transfer is long over.
            const { contentType, failure, isTooLarge } = await withFileErrors(() =>
                worker.run(task, onProgress, controller.signal),
            ).finally(() => patience.end());

            if (isTooLarge) {
                throw fail(200, '', FileTransferError.SIZE_ERR);
            }
            if (failure) {
                const { status, statusText, text } = failure;
                // An answer without a usable JSON value, such as an empty one, gives way to the
                // status text.
                const body = CoreTextUtils.parseJSON<unknown>(text, '') || statusText;
                throw fail(status, body);
            }
            this.contentType = contentType;

            return CoreFile.getFile(target);
        };

        // Nothing is awaited before this, so `abort` works from the moment `download` is called.
        return this.transfer(withoutKey(source), target, () => controller.abort(), run);
    }

    async upload(fileUrl: string, url: string, options: FileUploadOptions = {}): Promise<FileUploadResult> {
        const entry = await CoreFile.getExternalFile(fileUrl);
        const file = await entry.file();
        const { url: target, headers } = this.withoutCredentials(url, options.headers);

        // The browser reads the file from the disk while it sends it.
        const form = new FormData();
        for (const [name, value] of Object.entries(options.params ?? {})) {
            form.append(name, value);
        }
        // Slicing over the whole length gives the same bytes under another type. The result is a
        // Blob without a name, so the name is passed on its own below.
        const content = options.mimeType ? file.slice(0, file.size, options.mimeType) : file;
        form.append(options.fileKey ?? 'file', content, options.fileName ?? file.name);

        // Only these requests tell how much has been sent.
        const xhr = new XMLHttpRequest();

        return this.transfer(
            fileUrl,
            url,
            () => xhr.abort(),
            async () => {
                // Headers can be set only on an opened request, so this comes before `send`.
                xhr.open(options.httpMethod ?? 'POST', target, true);
                xhr.responseType = 'text';

                await this.send(xhr, headers, fileUrl, target, form);

                // `bytesSent` counts the file alone, without the form's other fields.
                return {
                    bytesSent: file.size,
                    responseCode: xhr.status,
                    response: String(xhr.response ?? ''),
                    headers: this.getHeadersAsObject(xhr),
                };
            },
        );
    }

    /** The user name and password written into an address. */
    protected getUrlCredentials(url: string): string | undefined {
        return /^https?:\/\/([^:@/]+(?::[^@/]*)?)@/.exec(url)?.[1];
    }

    protected getBasicAuthHeader(url: string): { name: string; value: string } | undefined {
        const credentials = this.getUrlCredentials(url);

        return credentials ? { name: 'Authorization', value: `Basic ${btoa(credentials)}` } : undefined;
    }

    protected getHeadersAsObject(xhr: XMLHttpRequest): Record<string, string> {
        // Lines end in CR LF, so a CR is left over, which `trim` takes off. The first colon
        // divides: `date: 10:20` gives `date` and `10:20`. The empty last line has none and drops
        // out.
        const lines = xhr.getAllResponseHeaders().split('\n');

        return Object.fromEntries(
            lines
                .filter(line => line.includes(':'))
                .map(line => [line.substring(0, line.indexOf(':')), line.substring(line.indexOf(':') + 1).trim()]),
        );
    }

    /** The answer's JSON value, or an empty text. */
    protected async parseResponse(response?: Blob | ArrayBuffer | string | null): Promise<unknown> {
        if (!response) {
            return '';
        }

        const text = typeof response === 'string' ? response : await new Response(response).text();

        return CoreTextUtils.parseJSON<unknown>(text, '');
    }

    private withoutCredentials(
        url: string,
        headers: Record<string, string> = {},
    ): {
        url: string;
        headers: Record<string, string>;
    } {
        const header = this.getBasicAuthHeader(url);
        if (!header) {
            return { url, headers };
        }

        // The first match is the part before the host, as no @ can stand earlier. The header wins
        // over an `Authorization` entry in the same spelling, and the caller's object stays
        // unchanged.
        return {
            url: url.replace(`${this.getUrlCredentials(url)}@`, ''),
            headers: { ...headers, [header.name]: header.value },
        };
    }

    /** Remembers the transfer for `abort`, which ends it also while its file is being written. */
    private transfer<T>(source: string, target: string, stop: () => void, run: () => Promise<T>): Promise<T> {
        // Set before `run` starts, so that `abort` finds this transfer and not the last one.
        this.stop = stop;
        this.source = source;
        this.target = target;

        return new Promise<T>((resolve, reject) => {
            this.reject = reject;
            // The first outcome counts: once `abort` or a timer has rejected, a result from `run`
            // changes nothing.
            run().then(resolve, reject);
        });
    }

    private send(
        xhr: XMLHttpRequest,
        headers: Record<string, string>,
        source: string,
        target: string,
        body: FormData,
    ): Promise<void> {
        for (const [name, value] of Object.entries(getAllowedHeaders(headers))) {
            xhr.setRequestHeader(name, value);
        }

        return new Promise((resolve, reject) => {
            const fail = (answer: unknown) =>
                reject(new FileTransferError(-1, source, target, xhr.status, answer || xhr.statusText, ''));

            const patience = new Patience(() => {
                // Failing comes first, as aborting sets `xhr.status` back to 0 and the error would
                // lose it.
                fail('');
                xhr.abort();
            });
            // Fires after success, error and abort alike, so no timer outlives the request.
            xhr.onloadend = () => patience.end();
            xhr.upload.onprogress = event => {
                patience.wait(STANDSTILL);
                this.progressListener?.(event);
            };
            xhr.upload.onload = () => patience.wait(SITE_TIME);
            patience.wait(STANDSTILL);

            xhr.onerror = () => fail('');
            xhr.ontimeout = () => fail('');
            xhr.onload = async () => {
                if (xhr.status >= 200 && xhr.status < 300) {
                    resolve();
                } else {
                    fail(await this.parseResponse(xhr.response as string));
                }
            };
            // Comes last, because the browser looks for upload listeners when it begins to send.
            xhr.send(body);
        });
    }
}

/** Other files would only take the browser's room a second time. */
const PICTURE = /\.(jpe?g|png|gif|svg|webp)(\?|$)/i;

/** Browsers refuse to send another name for themselves. */
function getAllowedHeaders(headers: Record<string, string>): Record<string, string> {
    // Names are compared in lower case, so `User-Agent` and `user-agent` both drop out.
    return Object.fromEntries(Object.entries(headers).filter(([name]) => name.toLowerCase() !== 'user-agent'));
}
