import { Injectable } from '@angular/core';
import { CoreDelegate, type DelegateHandler } from '@core/classes/delegate';
import { CoreConstants } from '@core/constants';
import type { FileEntry } from '@core/native/file-system';
import { makeSingleton } from '@core/singletons/singletons';
import { CoreFileHelper, type RemoteFileInfo } from './file-helper';
import { CoreFilepool } from './filepool';
import type { FilepoolOnProgress } from './filepool/downloads';
import { CoreSites } from './sites';

/** Treats the files of one component in its own way. */
export interface PluginFileHandler extends DelegateHandler {
    /** As written in the addresses of the component's files, such as "mod_folder". */
    component: string;

    /** Finds the revision in an address of the file area `args[2]`; its first group is the number. */
    getComponentRevisionRegExp?(args: string[]): RegExp | undefined;

    /** Takes the place of what the pattern matches, with 0 as revision. */
    getComponentRevisionReplace?(args: string[]): string;

    /** Whether the handler answers for the file in everything but revisions. */
    shouldHandleFile?(file: RemoteFileInfo): boolean;
    isFileDownloadable?(file: RemoteFileInfo, siteId?: string): Promise<PluginFileDownloadableResult>;

    /** The file to download instead. */
    getDownloadableFile?(file: RemoteFileInfo, siteId?: string): Promise<RemoteFileInfo | undefined>;

    /** Nothing when the size can't be told. */
    getFileSize?(file: RemoteFileInfo, siteId?: string): Promise<number | undefined>;

    /** Addresses of further files that the text needs. */
    getDownloadableFilesFromHTML?(container: HTMLElement): string[];
    treatDownloadedFile?(
        fileUrl: string,
        file: FileEntry,
        siteId?: string,
        onProgress?: FilepoolOnProgress,
    ): Promise<void>;
    fileDeleted?(fileUrl: string, path: string, siteId?: string): Promise<void>;
}

export interface PluginFileDownloadableResult {
    downloadable: boolean;
    reason?: string;
}

export interface DownloadSizeInfo {
    /** Bytes. */
    size: number;

    /** False when the size of some file is unknown, so that there is more. */
    total: boolean;
}

/** Asks the component that owns a file how it is to be named, downloaded and measured. */
@Injectable({ providedIn: 'root' })
export class CorePluginFileDelegateService extends CoreDelegate<PluginFileHandler> {
    protected override readonly handlerNameProperty = 'component';

    constructor() {
        super('CorePluginFileDelegate');
    }

    getHandlerForFile(file: RemoteFileInfo): PluginFileHandler | undefined {
        return Object.values(this.enabledHandlers).find(handler => handler.shouldHandleFile?.(file));
    }

    // Revisions. Where they stand in an address doesn't depend on the current site, and files are also fetched for others.

    getComponentRevisionRegExp(args: string[]): RegExp | undefined {
        return this.getHandler(args[1])?.getComponentRevisionRegExp?.(args);
    }

    removeRevisionFromUrl(url: string, args: string[]): string {
        const handler = this.getHandler(args[1]);
        const pattern = handler?.getComponentRevisionRegExp?.(args);
        const replacement = handler?.getComponentRevisionReplace?.(args);

        return pattern && replacement !== undefined ? url.replace(pattern, replacement) : url;
    }

    // Downloads.

    async isFileDownloadable(file: RemoteFileInfo, siteId?: string): Promise<PluginFileDownloadableResult> {
        return (await this.getHandlerForFile(file)?.isFileDownloadable?.(file, siteId)) ?? { downloadable: true };
    }

    /** Rejects with the handler's reason when the file can't be downloaded. */
    async getDownloadableFile(file: RemoteFileInfo, siteId?: string): Promise<RemoteFileInfo> {
        return this.getHandlerDownloadableFile(file, this.getHandlerForFile(file), siteId);
    }

    async getHandlerDownloadableFile(
        file: RemoteFileInfo,
        handler?: PluginFileHandler,
        siteId?: string,
    ): Promise<RemoteFileInfo> {
        const { downloadable, reason } = await this.isFileDownloadable(file, siteId);
        if (!downloadable) {
            throw reason;
        }

        return (await handler?.getDownloadableFile?.(file, siteId)) ?? file;
    }

    getDownloadableFilesFromHTML(container: HTMLElement): string[] {
        return Object.values(this.enabledHandlers).flatMap(
            handler => handler.getDownloadableFilesFromHTML?.(container) ?? [],
        );
    }

    async treatDownloadedFile(
        fileUrl: string,
        file: FileEntry,
        siteId?: string,
        onProgress?: FilepoolOnProgress,
    ): Promise<void> {
        await this.getHandlerForFile({ fileurl: fileUrl })?.treatDownloadedFile?.(fileUrl, file, siteId, onProgress);
    }

    async fileDeleted(fileUrl: string, path: string, siteId?: string): Promise<void> {
        await this.getHandlerForFile({ fileurl: fileUrl })?.fileDeleted?.(fileUrl, path, siteId);
    }

    // Sizes.

    /** 0 for a file that can't be downloaded, nothing when the size can't be told. */
    async getFileSize(file: RemoteFileInfo, siteId?: string): Promise<number | undefined> {
        if (!(await this.isFileDownloadable(file, siteId)).downloadable) {
            return 0;
        }

        const handler = this.getHandlerForFile(file);
        const downloadableFile = await this.getHandlerDownloadableFile(file, handler, siteId);

        if (handler?.getFileSize) {
            try {
                return await handler.getFileSize(downloadableFile, siteId);
            } catch {
                // The site's own record may tell.
            }
        }

        return downloadableFile.filesize ?? 0;
    }

    async getFilesSize(files: RemoteFileInfo[], siteId?: string): Promise<DownloadSizeInfo> {
        const sizes = await Promise.all(files.map(file => this.getFileSize(file, siteId)));

        return {
            size: sizes.reduce<number>((sum, size) => sum + (size ?? 0), 0),
            total: sizes.every(size => size !== undefined),
        };
    }

    /** The size of those files that are not on the device yet. */
    async getFilesDownloadSize(
        files: RemoteFileInfo[],
        siteId = CoreSites.getCurrentSiteId(),
    ): Promise<DownloadSizeInfo> {
        const states = await Promise.all(
            files.map(file =>
                CoreFilepool.getFileStateByUrl(siteId, CoreFileHelper.getFileUrl(file), file.timemodified),
            ),
        );
        const missing = files.filter(
            (_, index) =>
                states[index] !== CoreConstants.DOWNLOADED && states[index] !== CoreConstants.NOT_DOWNLOADABLE,
        );

        return this.getFilesSize(missing, siteId);
    }
}

export const CorePluginFileDelegate = makeSingleton(CorePluginFileDelegateService);
