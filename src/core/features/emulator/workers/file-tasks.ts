import type { ZipProgress } from '@core/native/zip';

// Paths begin at the root of the storage of the app's origin, and each of their parts is one item.

/** Puts something into a file that exists. */
export interface WriteTask {
    path: string[];
    content: Blob;
    /** How much of the file stays before the content, in bytes: all of it unless given. */
    keep?: number;
}

export interface DownloadTask {
    url: string;
    headers: Record<string, string>;
    /** How the browser's own store may serve, at the first try and at the next ones. */
    caches: RequestCache[];
    /** The folder exists, the file is made or replaced. */
    path: string[];
}

export interface DownloadResult {
    contentType?: string;
    /** Why there is no file. A status of 0 means that the site couldn't be reached, or that the connection broke. */
    failure?: { status: number; statusText: string; text: string };
}

export type DownloadProgress = Pick<ProgressEvent, 'lengthComputable' | 'loaded' | 'total'>;

/** Unpacks an archive in a folder that exists. */
export interface UnzipTask {
    archive: File;
    folder: string[];
}

export type UnzipProgress = ZipProgress;
