import type { ZipProgress } from '@core/native/zip';

// Paths are arrays of segments, relative to the root of the origin private file system.

/** Writes content into an existing file. */
export interface WriteTask {
    path: string[];
    content: Blob;
    /** How many bytes of the file to keep before the new content. Defaults to all of them, which appends. */
    keep?: number;
}

export interface DownloadTask {
    url: string;
    headers: Record<string, string>;
    /** The HTTP cache modes to try, in order, until a request gets a response. */
    caches: RequestCache[];
    /** The file to create or replace. Its folder must exist. */
    path: string[];
    /** How many bytes may arrive. */
    maxSize?: number;
}

export interface DownloadResult {
    contentType?: string;
    /** Set if more than `maxSize` arrived. */
    isTooLarge?: boolean;
    /**
     * Set if the download failed. A status of 0 means that the site couldn't be reached, or that the connection broke.
     */
    failure?: { status: number; statusText: string; text: string };
}

export type DownloadProgress = Pick<ProgressEvent, 'lengthComputable' | 'loaded' | 'total'>;

/** Unpacks an archive into an existing folder. */
export interface UnzipTask {
    archive: File;
    folder: string[];
}

export type UnzipProgress = ZipProgress;
