import { CoreError } from '@core/classes/errors/error';
import { CoreNetworkError } from '@core/classes/errors/networkerror';
import { FileTransfer, FileTransferError } from '@core/native/file-transfer';
import type { FileEntry } from '@core/native/file-system';
import type { FileComponentLink, FilepoolFileRow } from '@core/services/database/filepool';
import { CoreFile, CoreFileProvider } from '@core/services/file';
import { CoreFileHelper } from '@core/services/file-helper';
import { CoreNetwork } from '@core/services/network';
import { CorePluginFileDelegate } from '@core/services/plugin-file-delegate';
import { CoreSites } from '@core/services/sites';
import { isDiskFull } from '@core/services/utils/dom/errors';
import { CoreMimetypeUtils } from '@core/services/utils/mimetype';
import { withoutCredentials } from '@core/services/utils/url/file-scripts';
import { CorePath } from '@core/singletons/path';
import { Translate } from '@core/singletons/translate';
import { CoreUrl } from '@core/singletons/url';
import { checkDownloadedFile } from './answers';
import { FileActionKind, notifyFileAction } from './events';
import { getFileIdByUrl, getRevisionFromUrl } from './file-ids';
import { createComponentLinks, type FilepoolLinks } from './links';
import { findMediaType } from './media-types';
import type { FilepoolPaths } from './paths';
import { getUnaskedLimit } from './size-limits';
import type { FilepoolTables } from './tables';

/** Gets the transfer's progress, and what a file's handler reports while it works on the downloaded file. */
export type FilepoolOnProgress = (event: Partial<ProgressEvent> & { message?: string; calculating?: boolean }) => void;

export interface FilepoolFileOptions {
    isexternalfile?: boolean;
    repositorytype?: string;
    /** The file is for an element that shows pictures, films or sounds. If it is anything else, it isn't stored. */
    isMedia?: boolean;
    /** Nobody has asked for the file, so the transfer ends as soon as more arrives than may be downloaded without asking. */
    isUnasked?: boolean;
}

export interface DownloadSteps {
    /** Called when the whole file has come, though it may still have to be written. A second call tells nothing new. */
    onArrived?(): void;
    /** Called when the file is in its place, before it is recorded. */
    onStored?(): void;
    /** Finds out who needs the file by the time that it has come, in place of `links`. Rejects when nobody does. */
    findLinks?(): Promise<FileComponentLink[]>;
}

interface DownloadRequest extends DownloadSteps {
    siteId: string;
    fileId: string;
    url: string;
    revision: number;
    timemodified: number;
    filePath?: string | null;
    isExternalFile: boolean;
    isMedia?: boolean;
    isUnasked?: boolean;
    links: FileComponentLink[];
    onProgress?: FilepoolOnProgress;
}

let lastTemporaryId = 0;

/** Brings files into the pool. */
export class FilepoolDownloads {
    /** Direct downloads that are running, by account and download key. */
    readonly filePromises: Record<string, Record<string, Promise<string> | undefined>> = {};

    /** Addresses whose files were too large or no media. Each display of a text would transfer them again. */
    private readonly refused = new Set<string>();

    constructor(
        private readonly tables: FilepoolTables,
        private readonly paths: FilepoolPaths,
        private readonly links: FilepoolLinks,
    ) {}

    /** Downloads a file now, unless the pool has a current copy. Resolves with the copy's local address. */
    async downloadUrl(
        siteId: string,
        fileUrl: string,
        ignoreStale = false,
        component?: string,
        componentId?: string | number,
        timemodified = 0,
        onProgress?: FilepoolOnProgress,
        filePath?: string,
        options: FilepoolFileOptions = {},
        revision?: number,
    ): Promise<string> {
        this.paths.checkFileSystem();

        const file = await this.paths.fixPluginfileURL(siteId, fileUrl, timemodified);
        const url = CoreFileHelper.getFileUrl(file);
        const fileId = getFileIdByUrl(url);
        const fileRevision = revision ?? getRevisionFromUrl(url);
        const fileTime = file.timemodified ?? timemodified;
        const links = createComponentLinks(component, componentId);

        const row = await this.paths.findFile(siteId, fileId);
        if (row && isCopyWanted(ignoreStale ? { ...row, stale: 0 } : row, fileRevision, fileTime, filePath)) {
            const internalUrl = await this.paths.findCopy(row);
            if (internalUrl) {
                await this.links.addFileLinks(siteId, fileId, links);

                return internalUrl;
            }
        }

        const key = getFileDownloadId(url, await this.paths.getDownloadPath(siteId, fileId, url, filePath));
        const running = (this.filePromises[siteId] ??= {});
        const joined = running[key];
        const download = (running[key] ??= this.download({
            siteId,
            fileId,
            url,
            revision: fileRevision,
            timemodified: fileTime,
            filePath,
            isExternalFile: !!options.isexternalfile,
            isMedia: options.isMedia,
            isUnasked: options.isUnasked,
            links,
            onProgress,
        }).finally(() => delete running[key]));
        notifyFileAction(siteId, { fileId, action: FileActionKind.DOWNLOADING }, links);

        try {
            const internalUrl = await download;
            if (joined) {
                await this.links.addFileLinks(siteId, fileId, links);
            }
            notifyFileAction(siteId, { fileId, action: FileActionKind.DOWNLOAD, success: true }, links);

            return internalUrl;
        } catch (error) {
            notifyFileAction(siteId, { fileId, action: FileActionKind.DOWNLOAD, success: false }, links);

            throw error instanceof FileTransferError ? createDownloadError() : error;
        }
    }

    /**
     * Transfers a file and records it; events are up to the caller. The file is written under a name of its own
     * first, so that a broken transfer leaves the older copy whole and two transfers never write one file.
     */
    async download(request: DownloadRequest): Promise<string> {
        const { siteId, fileId, url, isMedia, isUnasked, onProgress } = request;
        if (isUnasked && this.refused.has(url)) {
            throw createDownloadError();
        }

        const temporaryPath = `${CoreFileProvider.TMPFOLDER}/filepool-${Date.now()}-${++lastTemporaryId}`;

        try {
            const target = CorePath.concatenatePaths(await CoreFile.getBasePathToDownload(), temporaryPath);
            const { entry: temporaryFile, contentType } = await transferFile(
                url,
                target,
                event => {
                    onProgress?.(event);
                    if (event.lengthComputable && event.loaded === event.total) {
                        request.onArrived?.();
                    }
                },
                isUnasked ? getUnaskedLimit() : undefined,
            );
            request.onArrived?.();
            await checkDownloadedFile(temporaryFile, url, contentType);
            const mediaType = isMedia ? await findMediaType(await temporaryFile.file()) : undefined;
            if (isMedia && !mediaType) {
                this.refused.add(url);
                throw createDownloadError();
            }

            return await this.tables.changeFile(siteId, fileId, async () => {
                // Fails if the account has been removed meanwhile, with its folder.
                await CoreSites.getSite(siteId);
                const links = (await request.findLinks?.()) ?? request.links;
                const path = await this.paths.getDownloadPath(
                    siteId,
                    fileId,
                    url,
                    request.filePath,
                    mediaType ?? contentType,
                    isMedia,
                );
                // The folder is missing only the first time.
                const entry = (await CoreFile.moveFile(temporaryPath, path, true).catch(() =>
                    CoreFile.moveFile(temporaryPath, path),
                )) as FileEntry;
                const publicUrl = withoutCredentials(url);
                await CorePluginFileDelegate.treatDownloadedFile(publicUrl, entry, siteId, onProgress);
                request.onStored?.();
                // Asked for together, they wait for the disk once.
                await Promise.all([
                    this.tables.filesTables[siteId].insert({
                        fileId,
                        url: publicUrl,
                        revision: request.revision,
                        timemodified: request.timemodified,
                        stale: 0,
                        isexternalfile: request.isExternalFile ? 1 : 0,
                        path,
                        extension: CoreMimetypeUtils.getFileExtension(path) ?? '',
                    }),
                    this.links.addFileLinks(siteId, fileId, links),
                ]);

                return entry.toURL();
            });
        } catch (error) {
            await CoreFile.removeFile(temporaryPath).catch(() => undefined);
            if (error instanceof FileTransferError && error.code === FileTransferError.SIZE_ERR) {
                this.refused.add(url);
                throw createDownloadError();
            }

            const isFull = isDiskFull(error);
            throw isFull || !error
                ? new CoreError(Translate.instant(isFull ? 'core.errordiskfull' : 'core.errordownloading'))
                : error;
        }
    }

    isRunning(siteId: string, url: string, path: string): boolean {
        return getFileDownloadId(url, path) in (this.filePromises[siteId] ?? {});
    }
}

async function transferFile(
    url: string,
    target: string,
    onProgress: (event: ProgressEvent) => void,
    maxSize?: number,
): Promise<{ entry: FileEntry; contentType?: string }> {
    const transfer = FileTransfer.create();
    transfer.onProgress(onProgress);
    // Without a connection some transfers hang for minutes before they fail.
    const connection = CoreNetwork.onChange().subscribe(() => {
        if (!CoreNetwork.isOnline()) {
            transfer.abort();
        }
    });

    try {
        const entry = await transfer.download(url, target, true, { maxSize });

        return { entry, contentType: transfer.contentType };
    } finally {
        connection.unsubscribe();
    }
}

/** Whether a stored copy is older than what is asked for. */
export function isFileOutdated(row: FilepoolFileRow, revision = 0, timemodified = 0): boolean {
    return !!row.stale || revision > (row.revision ?? 0) || timemodified > (row.timemodified ?? 0);
}

/** Whether a stored copy is what is asked for: current, and in the folder that needs it, if one does. */
export function isCopyWanted(row: FilepoolFileRow, revision: number, timemodified: number, filePath?: string): boolean {
    return !isFileOutdated(row, revision, timemodified) && (!filePath || filePath === row.path);
}

/** What people read when a transfer has failed, which itself speaks of statuses only. */
export function createDownloadError(): CoreError {
    return CoreNetwork.isOnline() ? new CoreError(Translate.instant('core.errordownloading')) : new CoreNetworkError();
}

/** Names a direct download: the same address and target are one download. */
export function getFileDownloadId(fileUrl: string, filePath: string): string {
    return `${CoreUrl.removeUrlAnchor(fileUrl)}###${filePath}`;
}
