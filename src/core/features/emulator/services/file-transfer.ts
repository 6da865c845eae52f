import { Injectable } from '@angular/core';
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
import { NgZone } from '@core/singletons/angular';

/** Moves files between the browser's file system and the network. */
@Injectable({ providedIn: 'root' })
export class FileTransferMock extends CoreFileTransfer {
    create(): FileTransferObject {
        return new FileTransferObjectMock();
    }
}

/** One transfer, by the browser's own requests. */
export class FileTransferObjectMock implements FileTransferObject {
    protected xhr?: XMLHttpRequest;
    protected source = '';
    protected target = '';
    protected reject?: (error: unknown) => void;
    protected progressListener?: (event: ProgressEvent) => void;

    abort(): void {
        if (!this.xhr) {
            return;
        }

        this.xhr.abort();
        this.reject?.(new FileTransferError(FileTransferError.ABORT_ERR, this.source, this.target, 0, '', ''));
    }

    onProgress(listener: (event: ProgressEvent) => void): void {
        this.progressListener = event => NgZone.run(() => listener(event));
    }

    async download(
        source: string,
        target: string,
        trustAllHosts?: boolean,
        options?: FileTransferOptions,
    ): Promise<FileEntry> {
        const { url, headers } = this.withoutCredentials(source, options?.headers);

        return this.transfer(source, target, async xhr => {
            xhr.open('GET', url, true);
            xhr.responseType = 'blob';
            xhr.onprogress = event => this.progressListener?.(event);

            const response = await this.send(xhr, headers, url, target);
            if (!response) {
                throw undefined;
            }

            const path = target.replace(CoreFile.getBasePathInstant(), '').replaceAll('%20', ' ');

            return CoreFile.writeFile(path, response as Blob);
        });
    }

    async upload(fileUrl: string, url: string, options: FileUploadOptions = {}): Promise<FileUploadResult> {
        const entry = await CoreFile.getExternalFile(fileUrl);
        const file = await entry.file();
        const { url: target, headers } = this.withoutCredentials(url, options.headers);

        const form = new FormData();
        for (const [name, value] of Object.entries(options.params ?? {})) {
            form.append(name, value);
        }
        const content = options.mimeType ? file.slice(0, file.size, options.mimeType) : file;
        form.append(options.fileKey ?? 'file', content, options.fileName ?? file.name);

        return this.transfer(fileUrl, url, async xhr => {
            xhr.open(options.httpMethod ?? 'POST', target, true);
            xhr.responseType = 'text';
            xhr.upload.onprogress = event => this.progressListener?.(event);

            const response = await this.send(xhr, headers, fileUrl, target, form);

            return {
                bytesSent: file.size,
                responseCode: xhr.status,
                response: String(response ?? ''),
                headers: this.getHeadersAsObject(xhr),
            };
        });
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

        return {
            url: url.replace(`${this.getUrlCredentials(url)}@`, ''),
            headers: { ...headers, [header.name]: header.value },
        };
    }

    /** Remembers the transfer for `abort`, which ends it also while its file is being written. */
    private transfer<T>(source: string, target: string, run: (xhr: XMLHttpRequest) => Promise<T>): Promise<T> {
        const xhr = new XMLHttpRequest();
        this.xhr = xhr;
        this.source = source;
        this.target = target;

        return new Promise<T>((resolve, reject) => {
            this.reject = reject;
            run(xhr).then(resolve, reject);
        });
    }

    private send(
        xhr: XMLHttpRequest,
        headers: Record<string, string>,
        source: string,
        target: string,
        body?: FormData,
    ): Promise<unknown> {
        for (const [name, value] of Object.entries(headers)) {
            // Browsers refuse this one.
            if (name.toLowerCase() !== 'user-agent') {
                xhr.setRequestHeader(name, value);
            }
        }

        return new Promise((resolve, reject) => {
            const fail = (answer: unknown) =>
                reject(new FileTransferError(-1, source, target, xhr.status, answer || xhr.statusText, ''));

            xhr.onerror = () => fail('');
            xhr.ontimeout = () => fail('');
            xhr.onload = async () => {
                if (xhr.status >= 200 && xhr.status < 300) {
                    resolve(xhr.response);
                } else {
                    fail(await this.parseResponse(xhr.response));
                }
            };
            xhr.send(body);
        });
    }
}
