import { makeSingleton } from '@core/singletons/singletons';
import type { FileEntry } from './file-system';

/** Why a transfer failed. */
export class FileTransferError {
    static readonly FILE_NOT_FOUND_ERR = 1;
    static readonly INVALID_URL_ERR = 2;
    static readonly CONNECTION_ERR = 3;
    static readonly ABORT_ERR = 4;
    static readonly NOT_MODIFIED_ERR = 5;
    /** More has arrived than `maxSize` allows. */
    static readonly SIZE_ERR = 6;

    constructor(
        /** One of the codes above, or -1 for a failed request or status. */
        public code: number,
        public source: string,
        public target: string,
        /** 0 when no answer came. */

        public http_status: number,
        /** The parsed answer, or its status text. */
        public body: unknown,
        public exception: string,
    ) {}
}

export interface FileTransferOptions {
    headers?: Record<string, string>;
    /** The largest download, in bytes as they arrive. Servers can promise less than they send. */
    maxSize?: number;
}

export interface FileUploadOptions extends FileTransferOptions {
    /** Name of the form field that carries the file: "file" unless given. */
    fileKey?: string;
    fileName?: string;
    mimeType?: string;
    httpMethod?: 'POST' | 'PUT';
    params?: Record<string, string>;
}

export interface FileUploadResult {
    bytesSent: number;
    responseCode: number;
    response: string;
    headers: Record<string, string>;
}

/** One download or upload. */
export interface FileTransferObject {
    /** What the site says to have sent with the latest download, such as "image/png", where the platform tells. */
    readonly contentType?: string;

    download(
        source: string,
        target: string,
        trustAllHosts?: boolean,
        options?: FileTransferOptions,
    ): Promise<FileEntry>;
    upload(
        fileUrl: string,
        url: string,
        options?: FileUploadOptions,
        trustAllHosts?: boolean,
    ): Promise<FileUploadResult>;
    abort(): void;

    /** The listener replaces any earlier one. */
    onProgress(listener: (event: ProgressEvent) => void): void;
}

/** Moves files between the device and the network. */
export abstract class CoreFileTransfer {
    abstract create(): FileTransferObject;
}

export const FileTransfer = makeSingleton(CoreFileTransfer);
