import { Injectable } from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import type { DownloadStatus } from '@core/constants';
import { CoreLogger } from '@core/singletons/logger';
import { makeSingleton } from '@core/singletons/singletons';
import {
    FILE_IS_UNKNOWN,
    type FileComponentLink,
    type FilepoolFileRow,
    type FilepoolLinkRow,
    type FilepoolQueueEntry,
    type PackageStatusRow,
} from './database/filepool';
import type { RemoteFileInfo } from './file-helper';
import {
    FilepoolDownloads,
    type FilepoolFileOptions,
    type FilepoolOnProgress,
    getFileDownloadId,
    isFileOutdated,
} from './filepool/downloads';
import {
    type FileActionEventData,
    FileActionKind,
    getFileEventName,
    isFileEventDownloadedOrDeleted,
    notifyFileAction,
    notifyFileActionToComponents,
} from './filepool/events';
import * as ids from './filepool/file-ids';
import { extractDownloadableFilesFromHtml, treatCSSCode } from './filepool/html';
import { FilepoolLinks } from './filepool/links';
import { determinePackagesStatus, FilepoolPackages, getPackageDirNameByUrl, getPackageId } from './filepool/packages';
import { FilepoolPaths, FOLDER } from './filepool/paths';
import * as queue from './filepool/queue';
import { FilepoolRemoval } from './filepool/removal';
import { FilepoolRequests } from './filepool/requests';
import { DOWNLOAD_THRESHOLD, shouldDownload, WIFI_DOWNLOAD_THRESHOLD } from './filepool/size-limits';
import { FilepoolStates } from './filepool/states';
import { FilepoolTables } from './filepool/tables';
import { CoreMimetypeUtils } from './utils/mimetype';
import { CoreUtils, type OpenFileOptions } from './utils/utils';

/**
 * Keeps the site's files on the device: each one once, under a name made from its address, whoever uses it.
 *
 * A file is asked for with `addToQueueByUrl` (in the background) or `downloadUrl` (now); components that use it are linked
 * to it and told of every change. Whole activities are packages, whose status is kept apart from their files.
 */
@Injectable({ providedIn: 'root' })
export class CoreFilepoolProvider {
    static readonly QUEUE_PROCESS_INTERVAL = queue.QUEUE_PROCESS_INTERVAL;
    static readonly FOLDER = FOLDER;
    static readonly WIFI_DOWNLOAD_THRESHOLD = WIFI_DOWNLOAD_THRESHOLD;
    static readonly DOWNLOAD_THRESHOLD = DOWNLOAD_THRESHOLD;
    static readonly QUEUE_RUNNING = queue.QUEUE_RUNNING;
    static readonly QUEUE_PAUSED = queue.QUEUE_PAUSED;
    static readonly ERR_QUEUE_IS_EMPTY = queue.ERR_QUEUE_IS_EMPTY;
    static readonly ERR_FS_OR_NETWORK_UNAVAILABLE = queue.ERR_FS_OR_NETWORK_UNAVAILABLE;
    static readonly ERR_QUEUE_ON_PAUSE = queue.ERR_QUEUE_ON_PAUSE;
    static readonly FILE_IS_UNKNOWN_SQL = FILE_IS_UNKNOWN.sql;
    static readonly FILE_IS_UNKNOWN_JS = FILE_IS_UNKNOWN.js;

    private readonly tables = new FilepoolTables();
    private readonly paths = new FilepoolPaths(this.tables);
    private readonly links = new FilepoolLinks(this.tables, this.paths);
    private readonly downloads = new FilepoolDownloads(this.tables, this.paths, this.links);
    private readonly queue = new queue.FilepoolQueue(
        this.tables,
        this.paths,
        this.links,
        this.downloads,
        CoreLogger.getInstance('CoreFilepoolProvider'),
    );
    private readonly states = new FilepoolStates(this.paths, this.queue, this.downloads);
    private readonly packages = new FilepoolPackages(this.tables, this.paths);
    private readonly removal = new FilepoolRemoval(this.tables, this.paths, this.links, this.packages);
    private readonly requests = new FilepoolRequests(this.paths, this.queue, this.downloads, this.packages);

    // Start.

    initializeDatabase(): Promise<void> {
        return this.tables.initializeDatabase();
    }

    /** Goes on with the files that still waited when the app was closed. */
    initialize(): void {
        this.queue.initialize();
    }

    // Names and paths.

    getFileIdByUrl(fileUrl: string): string {
        return ids.getFileIdByUrl(fileUrl);
    }

    guessFilenameFromUrl(fileUrl: string): string {
        return ids.guessFilenameFromUrl(fileUrl);
    }

    addHashToFilename(url: string, filename: string): string {
        return ids.addHashToFilename(url, filename);
    }

    getPluginFileArgs(url: string): string[] | undefined {
        return ids.getPluginFileArgs(url);
    }

    getRevisionFromUrl(url: string): number {
        return ids.getRevisionFromUrl(url);
    }

    getRevisionFromFileList(files: RemoteFileInfo[]): number {
        return ids.getRevisionFromFileList(files);
    }

    removeRevisionFromUrl(url: string): string {
        return ids.removeRevisionFromUrl(url);
    }

    fixComponentId(componentId?: string | number | null): string | number {
        return ids.fixComponentId(componentId);
    }

    /** Rejects when a handler says that the file can't be downloaded. */
    fixPluginfileURL(siteId: string, fileUrl: string, timemodified?: number): Promise<RemoteFileInfo> {
        return this.paths.fixPluginfileURL(siteId, fileUrl, timemodified);
    }

    getFilepoolFolderPath(siteId: string): string {
        return this.paths.getFilepoolFolderPath(siteId);
    }

    getFilePath(siteId: string, fileId: string, extension?: string): Promise<string> {
        return this.paths.getFilePath(siteId, fileId, extension);
    }

    getFilePathByUrl(siteId: string, fileUrl: string): Promise<string> {
        return this.paths.getFilePathByUrl(siteId, fileUrl);
    }

    /** Rejects when the pool doesn't have the file. */
    hasFileInPool(siteId: string, fileId: string): Promise<FilepoolFileRow> {
        return this.paths.hasFileInPool(siteId, fileId);
    }

    /** The stored file's address, to read it or to open it in another app. */
    getInternalUrlById(siteId: string, fileId: string): Promise<string> {
        return this.paths.getInternalUrlById(siteId, fileId);
    }

    /** The stored file's address for images, media and frames. */
    getInternalSrcById(siteId: string, fileId: string): Promise<string> {
        return this.paths.getInternalSrcById(siteId, fileId);
    }

    getInternalUrlByUrl(siteId: string, fileUrl: string): Promise<string> {
        return this.paths.getInternalUrlByUrl(siteId, fileUrl);
    }

    getInternalUrlByPath(filePath: string): Promise<string> {
        return this.paths.getInternalUrlByPath(filePath);
    }

    /** The address of a stored file if it came from the account's own site: texts there can embed files of anybody. */
    findCopyFromSite(siteId: string, localUrl: string): Promise<string | undefined> {
        return this.paths.findCopyFromSite(siteId, localUrl);
    }

    getDirectoryUrlByUrl(siteId: string, fileUrl: string): Promise<string> {
        return this.paths.getDirectoryUrlByUrl(siteId, fileUrl);
    }

    /** Brings a row of the pool's first version into today's form. */
    fillExtensionInFile(entry: FilepoolFileRow, siteId: string): Promise<void> {
        return this.paths.fillExtensionInFile(entry, siteId);
    }

    // States.

    isFileOutdated(row: FilepoolFileRow, revision?: number, timemodified?: number): boolean {
        return isFileOutdated(row, revision, timemodified);
    }

    getFileStateByUrl(
        siteId: string,
        fileUrl: string,
        timemodified?: number,
        filePath?: string,
        revision?: number,
    ): Promise<DownloadStatus> {
        return this.states.getFileStateByUrl(siteId, fileUrl, timemodified, filePath, revision);
    }

    isFileDownloadable(
        siteId: string,
        fileUrl: string,
        timemodified?: number,
        filePath?: string,
        revision?: number,
    ): Promise<boolean> {
        return this.states.isFileDownloadable(siteId, fileUrl, timemodified, filePath, revision);
    }

    /** Whether the file waits in the queue. */
    isFileDownloadingByUrl(siteId: string, fileUrl: string): Promise<boolean> {
        return this.states.isFileDownloadingByUrl(siteId, fileUrl);
    }

    // Downloads.

    /** Starts the queue when it can run and does not. */
    checkQueueProcessing(): void {
        this.queue.checkQueueProcessing();
    }

    /** One round of the queue. */
    processQueue(): Promise<void> {
        return this.queue.processQueue();
    }

    /** Rejects with `ERR_QUEUE_IS_EMPTY` when no file waits. */
    processImportantQueueItem(): Promise<void> {
        return this.queue.processImportantQueueItem();
    }

    processQueueItem(item: FilepoolQueueEntry): Promise<void> {
        return this.queue.processQueueItem(item);
    }

    /** Puts a file in the queue, whatever the pool has. Resolves when it has been downloaded. */
    addToQueue(
        siteId: string,
        fileId: string,
        url: string,
        priority: number,
        revision: number,
        timemodified: number,
        filePath?: string,
        onProgress?: FilepoolOnProgress,
        options?: FilepoolFileOptions,
        link?: FileComponentLink,
    ): Promise<void> {
        return this.queue.addToQueue(
            siteId,
            fileId,
            url,
            priority,
            revision,
            timemodified,
            filePath,
            onProgress,
            options,
            link,
        );
    }

    /** Rejects when the file does not wait. */
    hasFileInQueue(siteId: string, fileId: string): Promise<FilepoolQueueEntry> {
        return this.queue.hasFileInQueue(siteId, fileId);
    }

    /** What the requesters of a waiting file wait on; made when there is none, unless told otherwise. */
    getQueueDeferred(
        siteId: string,
        fileId: string,
        create?: boolean,
        onProgress?: FilepoolOnProgress,
    ): queue.QueueDeferred | undefined {
        return this.queue.getQueueDeferred(siteId, fileId, create, onProgress);
    }

    getQueuePromise(
        siteId: string,
        fileId: string,
        create?: boolean,
        onProgress?: FilepoolOnProgress,
    ): Promise<void> | undefined {
        return this.queue.getQueueDeferred(siteId, fileId, create, onProgress);
    }

    /** Tells the requesters of a file how its download ended. */
    treatQueueDeferred(siteId: string, fileId: string, resolve: boolean, error?: string): void {
        this.queue.treatQueueDeferred(siteId, fileId, resolve, error);
    }

    /** Asks for a file unless the pool has a current copy. Resolves when the pool has it. */
    addToQueueByUrl(
        siteId: string,
        fileUrl: string,
        component?: string,
        componentId?: string | number,
        timemodified?: number,
        filePath?: string,
        onProgress?: FilepoolOnProgress,
        priority?: number,
        options?: FilepoolFileOptions,
        revision?: number,
        alreadyFixed?: boolean,
    ): Promise<void> {
        return this.queue.addToQueueByUrl(
            siteId,
            fileUrl,
            component,
            componentId,
            timemodified,
            filePath,
            onProgress,
            priority,
            options,
            revision,
            alreadyFixed,
        );
    }

    /** Downloads a file now unless the pool has a current copy. Resolves with the copy's local address. */
    downloadUrl(
        siteId: string,
        fileUrl: string,
        ignoreStale?: boolean,
        component?: string,
        componentId?: string | number,
        timemodified?: number,
        onProgress?: FilepoolOnProgress,
        filePath?: string,
        options?: FilepoolFileOptions,
        revision?: number,
    ): Promise<string> {
        return this.downloads.downloadUrl(
            siteId,
            fileUrl,
            ignoreStale,
            component,
            componentId,
            timemodified,
            onProgress,
            filePath,
            options,
            revision,
        );
    }

    getFileDownloadId(fileUrl: string, filePath: string): string {
        return getFileDownloadId(fileUrl, filePath);
    }

    /** Whether a file of this size, in bytes, may be downloaded without asking. */
    shouldDownload(size: number): boolean {
        return shouldDownload(size);
    }

    addToQueueIfNeeded(
        siteId: string,
        fileUrl: string,
        component?: string,
        componentId?: string | number,
        timemodified?: number,
        checkSize?: boolean,
        downloadUnknown?: boolean,
        options?: FilepoolFileOptions,
        revision?: number,
    ): Promise<void> {
        return this.requests.addToQueueIfNeeded(
            siteId,
            fileUrl,
            component,
            componentId,
            timemodified,
            checkSize,
            downloadUnknown,
            options,
            revision,
        );
    }

    downloadOrPrefetchFiles(
        siteId: string,
        files: RemoteFileInfo[],
        prefetch: boolean,
        ignoreStale?: boolean,
        component?: string,
        componentId?: string | number,
        dirPath?: string,
    ): Promise<void> {
        return this.requests.downloadOrPrefetchFiles(
            siteId,
            files,
            prefetch,
            ignoreStale,
            component,
            componentId,
            dirPath,
        );
    }

    addFilesToQueue(
        siteId: string,
        files: RemoteFileInfo[],
        component?: string,
        componentId?: string | number,
    ): Promise<void> {
        return this.requests.downloadOrPrefetchFiles(siteId, files, true, false, component, componentId);
    }

    /** The address to show in an image or medium: the stored copy's, or the site's while the file is fetched. */
    getSrcByUrl(
        siteId: string,
        fileUrl: string,
        component?: string,
        componentId?: string | number,
        timemodified?: number,
        checkSize?: boolean,
        downloadUnknown?: boolean,
        options?: RemoteFileInfo & FilepoolFileOptions,
        revision?: number,
    ): Promise<string> {
        return this.requests.getFileUrlByUrl(
            siteId,
            fileUrl,
            'src',
            component,
            componentId,
            timemodified,
            checkSize,
            downloadUnknown,
            options,
            revision,
        );
    }

    /** Like `getSrcByUrl`, to open the file. */
    getUrlByUrl(
        siteId: string,
        fileUrl: string,
        component?: string,
        componentId?: string | number,
        timemodified?: number,
        checkSize?: boolean,
        downloadUnknown?: boolean,
        options?: RemoteFileInfo & FilepoolFileOptions,
        revision?: number,
    ): Promise<string> {
        return this.requests.getFileUrlByUrl(
            siteId,
            fileUrl,
            'url',
            component,
            componentId,
            timemodified,
            checkSize,
            downloadUnknown,
            options,
            revision,
        );
    }

    /** Whether a file must be on the device before it is opened; large audio and video are played from the site. */
    async shouldDownloadFileBeforeOpen(url: string, size: number, options: OpenFileOptions = {}): Promise<boolean> {
        if (size >= 0 && size <= DOWNLOAD_THRESHOLD) {
            return true;
        }

        return (
            CoreUtils.shouldOpenWithDialog(options) ||
            !CoreMimetypeUtils.isStreamedMimetype(await CoreUtils.getMimeTypeFromUrl(url))
        );
    }

    /** @deprecated Use `shouldDownloadFileBeforeOpen`. */
    async shouldDownloadBeforeOpen(url: string, size: number): Promise<void> {
        const isSmall = size >= 0 && size <= DOWNLOAD_THRESHOLD;
        if (!isSmall && CoreMimetypeUtils.isStreamedMimetype(await CoreUtils.getMimeTypeFromUrl(url))) {
            throw new CoreError('File is audio or video.');
        }
    }

    // Files in texts and styles.

    extractDownloadableFilesFromHtml(html: string): string[] {
        return extractDownloadableFilesFromHtml(html);
    }

    extractDownloadableFilesFromHtmlAsFakeFileObjects(html: string): RemoteFileInfo[] {
        return extractDownloadableFilesFromHtml(html).map(fileurl => ({ fileurl }));
    }

    /** Downloads what a style sheet refers to. Resolves with the sheet that uses the copies. */
    treatCSSCode(
        siteId: string,
        fileUrl: string,
        cssCode: string,
        component?: string,
        componentId?: string | number,
        revision?: number,
    ): Promise<string> {
        return treatCSSCode(this.paths, this.downloads, siteId, fileUrl, cssCode, component, componentId, revision);
    }

    // Links to components.

    addFileLink(siteId: string, fileId: string, component: string, componentId?: string | number): Promise<void> {
        return this.links.addFileLink(siteId, fileId, component, componentId);
    }

    addFileLinkByUrl(siteId: string, fileUrl: string, component: string, componentId?: string | number): Promise<void> {
        return this.links.addFileLinkByUrl(siteId, fileUrl, component, componentId);
    }

    addFileLinks(siteId: string, fileId: string, links: FileComponentLink[]): Promise<void> {
        return this.links.addFileLinks(siteId, fileId, links);
    }

    getFileLinks(siteId: string, fileId: string): Promise<FilepoolLinkRow[]> {
        return this.links.getFileLinks(siteId, fileId);
    }

    getComponentFiles(
        siteId: string | undefined,
        component: string,
        componentId?: string | number,
    ): Promise<FilepoolLinkRow[]> {
        return this.links.getComponentFiles(siteId, component, componentId);
    }

    /** Rejects when the component has none. */
    componentHasFiles(siteId: string, component: string, componentId?: string | number): Promise<void> {
        return this.links.componentHasFiles(siteId, component, componentId);
    }

    getFilesByComponent(siteId: string, component: string, componentId?: string | number): Promise<FilepoolFileRow[]> {
        return this.links.getFilesByComponent(siteId, component, componentId);
    }

    getFilesSizeByComponent(siteId: string, component: string, componentId?: string | number): Promise<number> {
        return this.links.getFilesSizeByComponent(siteId, component, componentId);
    }

    // Events.

    getFileEventName(siteId: string, fileId: string): string {
        return getFileEventName(siteId, fileId);
    }

    async getFileEventNameByUrl(siteId: string, fileUrl: string): Promise<string> {
        return getFileEventName(siteId, await this.paths.getFileId(siteId, fileUrl));
    }

    isFileEventDownloadedOrDeleted(data: Pick<FileActionEventData, 'success'> & { action: string }): boolean {
        return isFileEventDownloadedOrDeleted(data);
    }

    notifyFileDownloading(siteId: string, fileId: string, links: FileComponentLink[]): void {
        notifyFileAction(siteId, { fileId, action: FileActionKind.DOWNLOADING }, links);
    }

    notifyFileDownloaded(siteId: string, fileId: string, links: FileComponentLink[]): void {
        notifyFileAction(siteId, { fileId, action: FileActionKind.DOWNLOAD, success: true }, links);
    }

    notifyFileDownloadError(siteId: string, fileId: string, links: FileComponentLink[]): void {
        notifyFileAction(siteId, { fileId, action: FileActionKind.DOWNLOAD, success: false }, links);
    }

    notifyFileDeleted(siteId: string, fileId: string, links: FileComponentLink[]): void {
        notifyFileAction(siteId, { fileId, action: FileActionKind.DELETED }, links);
    }

    notifyFileOutdated(siteId: string, fileId: string, links: FileComponentLink[]): void {
        notifyFileAction(siteId, { fileId, action: FileActionKind.OUTDATED }, links);
    }

    notifyFileActionToComponents(siteId: string, data: FileActionEventData, links: FileComponentLink[]): void {
        notifyFileActionToComponents(siteId, data, links);
    }

    // Removal and invalidation.

    removeFileById(siteId: string, fileId: string): Promise<void> {
        return this.removal.removeFileById(siteId, fileId);
    }

    removeFileByUrl(siteId: string, fileUrl: string): Promise<void> {
        return this.removal.removeFileByUrl(siteId, fileUrl);
    }

    /** Also those that still wait to be downloaded. */
    async removeFilesByComponent(siteId: string, component: string, componentId?: string | number): Promise<void> {
        await this.queue.removeLinks(siteId, component, componentId);
        await this.removal.removeFilesByComponent(siteId, component, componentId);
    }

    /** Forgets every file of an account whose folder is deleted, and those that still wait to be downloaded. */
    async clearFilepool(siteId: string): Promise<void> {
        await this.queue.clear(siteId);
        await this.removal.clearFilepool(siteId);
    }

    /** Has files downloaded again when they are needed next: unless told otherwise only those of unknown version. */
    invalidateAllFiles(siteId: string, onlyUnknown?: boolean): Promise<void> {
        return this.removal.invalidateAllFiles(siteId, onlyUnknown);
    }

    invalidateFileByUrl(siteId: string, fileUrl: string): Promise<void> {
        return this.removal.invalidateFileByUrl(siteId, fileUrl);
    }

    invalidateFilesByComponent(
        siteId: string | undefined,
        component: string,
        componentId?: string | number,
        onlyUnknown?: boolean,
    ): Promise<void> {
        return this.removal.invalidateFilesByComponent(siteId, component, componentId, onlyUnknown);
    }

    // Packages.

    getPackageId(component: string, componentId: string | number): string {
        return getPackageId(component, componentId);
    }

    storePackageStatus(
        siteId: string,
        status: string,
        component: string,
        componentId?: string | number,
        extra?: string,
    ): Promise<void> {
        return this.packages.storePackageStatus(siteId, status, component, componentId, extra);
    }

    /** Takes back a change, such as a download that failed. Resolves with the status now in force. */
    setPackagePreviousStatus(siteId: string, component: string, componentId?: string | number): Promise<string> {
        return this.packages.setPackagePreviousStatus(siteId, component, componentId);
    }

    /** Whether the account has a package of this status. */
    hasPackage(siteId: string, status: string): Promise<boolean> {
        return this.packages.hasPackage(siteId, status);
    }

    /** All that the account has downloaded, or begun to. */
    getStoredPackages(siteId: string): Promise<PackageStatusRow[]> {
        return this.packages.getStoredPackages(siteId);
    }

    getPackageStatus(siteId: string, component: string, componentId?: string | number): Promise<DownloadStatus> {
        return this.packages.getPackageStatus(siteId, component, componentId);
    }

    getPackagePreviousStatus(
        siteId: string,
        component: string,
        componentId?: string | number,
    ): Promise<DownloadStatus> {
        return this.packages.getPackagePreviousStatus(siteId, component, componentId);
    }

    getPackageData(siteId: string, component: string, componentId?: string | number): Promise<PackageStatusRow> {
        return this.packages.getPackageData(siteId, component, componentId);
    }

    async getPackageExtra(
        siteId: string,
        component: string,
        componentId?: string | number,
    ): Promise<string | undefined> {
        return (await this.packages.getPackageData(siteId, component, componentId)).extra ?? undefined;
    }

    /**
     * What changes on the site after this time makes the package outdated.
     *
     * @param downloadTime In seconds. Without it now, which is past data that the download itself has created on the site.
     */
    updatePackageDownloadTime(
        siteId: string,
        component: string,
        componentId?: string | number,
        downloadTime?: number,
    ): Promise<void> {
        return this.packages.updatePackageDownloadTime(siteId, component, componentId, downloadTime);
    }

    clearAllPackagesStatus(siteId: string): Promise<void> {
        return this.packages.clearAllPackagesStatus(siteId);
    }

    triggerPackageStatusChanged(
        siteId: string,
        status: string,
        component: string,
        componentId?: string | number,
    ): void {
        this.packages.triggerPackageStatusChanged(siteId, status, component, componentId);
    }

    /** Adds one package's status to the status of a group. */
    determinePackagesStatus(current: string | undefined, packageStatus: string): DownloadStatus {
        return determinePackagesStatus(current, packageStatus);
    }

    /** Downloads files as one package, whose status follows. */
    downloadOrPrefetchPackage(
        siteId: string,
        files: RemoteFileInfo[],
        prefetch: boolean,
        component: string,
        componentId?: string | number,
        extra?: string,
        dirPath?: string,
    ): Promise<void> {
        return this.requests.downloadOrPrefetchPackage(siteId, files, prefetch, component, componentId, extra, dirPath);
    }

    getPackageDownloadPromise(
        siteId: string,
        component: string,
        componentId?: string | number,
    ): Promise<void> | undefined {
        return this.requests.getPackageDownloadPromise(siteId, component, componentId);
    }

    getPackageDirNameByUrl(fileUrl: string): string {
        return getPackageDirNameByUrl(fileUrl);
    }

    /** The folder for a package's unpacked files, whether it exists or not. */
    getPackageDirPathByUrl(siteId: string, fileUrl: string): Promise<string> {
        return this.packages.getPackageDirPathByUrl(siteId, fileUrl);
    }

    /** Rejects when the package was never unpacked. */
    getPackageDirUrlByUrl(siteId: string, fileUrl: string): Promise<string> {
        return this.packages.getPackageDirUrlByUrl(siteId, fileUrl);
    }
}

export const CoreFilepool = makeSingleton(CoreFilepoolProvider);
