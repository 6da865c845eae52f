/*
 * Turns requests for files into stored copies, queue entries or direct downloads. A request for an
 * address first looks for a copy in the pool; without a current one, the file is handed to the
 * queue in the background, after a check of its size if the caller wants one. Lists go through the
 * queue or a runner of their own, and a package wraps such a list in changes of its status. Known
 * sizes and running packages stay in the instance, where later calls find them.
 */
import { CoreError } from '@core/classes/errors/error';
import { CoreConstants } from '@core/constants';
import { CoreFile } from '@core/services/file';
import { CoreFileHelper, type RemoteFileInfo } from '@core/services/file-helper';
import { CoreNetwork } from '@core/services/network';
import { CoreWS } from '@core/services/ws';
import { NgZone } from '@core/singletons/angular';
import { CorePath } from '@core/singletons/path';
import { Translate } from '@core/singletons/translate';
import { allPromises, ignoreErrors } from '@core/utils/promises';
import { CoreQueueRunner } from '@core/utils/queue-runner';
import { isSafeRelativePath } from '@core/utils/safe-path';
import { type FilepoolDownloads, type FilepoolFileOptions, isFileOutdated } from './downloads';
import { fixComponentId, getFileIdByUrl, getRevisionFromUrl } from './file-ids';
import { getPackageId, type FilepoolPackages } from './packages';
import type { FilepoolPaths } from './paths';
import type { FilepoolQueue } from './queue';
import { shouldDownload } from './size-limits';

/** A text with hundreds of pictures asks for all their sizes at once. The page must still answer the finger. */
const PARALLEL_SIZE_QUESTIONS = 5;

/** Browsers refuse requests when a thousand others wait already. Some packages have more files. */
const PARALLEL_DOWNLOADS = 50;

/** The forms in which the app asks for files: by size, as lists, as packages, and as addresses to show. */
export class FilepoolRequests {
    /**
     * Sizes in bytes by address. Only sizes above zero get in, so a file whose size is unknown is
     * asked about again the next time.
     */
    private readonly sizeCache: Record<string, number> = {};
    private readonly sizeQuestions = new CoreQueueRunner(PARALLEL_SIZE_QUESTIONS);
    private readonly packagesPromises: Record<string, Record<string, Promise<void>>> = {};

    constructor(
        private readonly paths: FilepoolPaths,
        private readonly queue: FilepoolQueue,
        private readonly downloads: FilepoolDownloads,
        private readonly packages: FilepoolPackages,
    ) {}

    /**
     * With `checkSize` the download counts as one that nobody asked for: it ends quietly here if
     * the file is too large, and rejects if the size is not known yet and the device is offline.
     * Without it, the file goes to the queue whatever its size.
     */
    async addToQueueIfNeeded(
        siteId: string,
        fileUrl: string,
        component?: string,
        componentId?: string | number,
        timemodified = 0,
        checkSize = true,
        downloadUnknown?: boolean,
        options: FilepoolFileOptions = {},
        revision?: number,
    ): Promise<void> {
        if (checkSize && !(await this.isSizeAllowed(fileUrl, !!downloadUnknown))) {
            return;
        }

        await this.queue.addToQueueByUrl(
            siteId,
            fileUrl,
            component,
            componentId,
            timemodified,
            undefined,
            undefined,
            0,
            { ...options, isUnasked: checkSize },
            revision,
            true,
        );
    }

    /** Brings all files into the pool, through the queue or at once. Waits for every file, also after a failure. */
    async downloadOrPrefetchFiles(
        siteId: string,
        files: RemoteFileInfo[],
        prefetch: boolean,
        ignoreStale = false,
        component?: string,
        componentId?: string | number,
        dirPath?: string,
    ): Promise<void> {
        // The limit holds for one call: two lists at once can have 100 downloads running together.
        const runner = new CoreQueueRunner(PARALLEL_DOWNLOADS);
        // As the function is asynchronous, an invalid path rejects only the promise of its own
        // file, and the others go on.
        const requests = files.map(async (file, index) => {
            const url = CoreFileHelper.getFileUrl(file);
            const path = dirPath ? getPathInFolder(dirPath, file) : undefined;
            const options: FilepoolFileOptions = {
                ...('isexternalfile' in file ? { isexternalfile: file.isexternalfile } : undefined),
                ...('repositorytype' in file ? { repositorytype: file.repositorytype } : undefined),
            };

            if (prefetch) {
                await this.queue.addToQueueByUrl(
                    siteId,
                    url,
                    component,
                    componentId,
                    file.timemodified,
                    path,
                    undefined,
                    0,
                    options,
                );
            } else {
                await runner.run(String(index), () =>
                    // Each file takes dozens of steps, after which the whole page would be looked at for changes.
                    NgZone.runOutsideAngular(() =>
                        this.downloads.downloadUrl(
                            siteId,
                            url,
                            ignoreStale,
                            component,
                            componentId,
                            file.timemodified,
                            undefined,
                            path,
                            options,
                        ),
                    ),
                );
            }
        });

        await allPromises(requests);
    }

    /** Downloads files as one package, whose status follows. A package has one download at a time. */
    downloadOrPrefetchPackage(
        siteId: string,
        files: RemoteFileInfo[],
        prefetch: boolean,
        component: string,
        componentId?: string | number,
        extra?: string,
        dirPath?: string,
    ): Promise<void> {
        const running = (this.packagesPromises[siteId] ??= {});
        const packageId = getPackageId(component, fixComponentId(componentId));

        // A second call for the same package joins the running download; its own files,
        // `prefetch`, `extra` and folder are not looked at. The promise kept is the one after
        // `finally`, so the entry is gone before those who wait go on, and a retry after a failure
        // starts a new download.
        running[packageId] ??= this.downloadPackage(siteId, component, componentId, extra, () =>
            this.downloadOrPrefetchFiles(siteId, files, prefetch, false, component, componentId, dirPath),
        ).finally(() => delete running[packageId]);

        return running[packageId];
    }

    /**
     * Gives the promise to wait for, or undefined if the package is not being downloaded; it
     * starts nothing. The id must be made as in `downloadOrPrefetchPackage`, with
     * `fixComponentId`, or the entry would not be found.
     */
    getPackageDownloadPromise(
        siteId: string,
        component: string,
        componentId?: string | number,
    ): Promise<void> | undefined {
        return this.packagesPromises[siteId]?.[getPackageId(component, fixComponentId(componentId))];
    }

    /** The address to show or open: the stored copy's, or the site's while the file is fetched in the background. */
    async getFileUrlByUrl(
        siteId: string,
        fileUrl: string,
        mode: 'url' | 'src',
        component?: string,
        componentId?: string | number,
        timemodified = 0,
        checkSize = true,
        downloadUnknown = false,
        options: RemoteFileInfo & FilepoolFileOptions = {},
        revision?: number,
    ): Promise<string> {
        const file = await this.paths.fixPluginfileURL(siteId, fileUrl, timemodified, false);
        const fileTime = file.timemodified ?? timemodified;
        const fileRevision = revision ?? getRevisionFromUrl(CoreFileHelper.getFileUrl(file));
        const row = CoreFile.isAvailable()
            ? await this.paths.findFile(siteId, getFileIdByUrl(CoreFileHelper.getFileUrl(file)))
            : undefined;
        const isCurrent = !!row && !isFileOutdated(row, fileRevision, fileTime);
        // Also looked for when the record is outdated, as an old copy can still be shown offline.
        const copy = row && (await this.paths.findCopy(row));
        const localUrl = copy && mode === 'src' ? CoreFile.convertFileSrc(copy) : copy;

        // A current record is not enough: if its copy is gone, the file is requested again below.
        if (localUrl && isCurrent) {
            return localUrl;
        }

        const url = CoreFileHelper.getFileUrl(await this.paths.fixPluginfileURL(siteId, fileUrl, timemodified));
        // Not awaited, so that the address does not have to wait for the size or the queue. A
        // failure must not reach whoever only wants to show the file.
        this.addToQueueIfNeeded(
            siteId,
            url,
            component,
            componentId,
            fileTime,
            checkSize,
            downloadUnknown,
            {
                isexternalfile: options.isexternalfile,
                repositorytype: options.repositorytype,
                isMedia: options.isMedia ?? mode === 'src',
            },
            revision,
        ).catch(() => undefined);

        // An outdated copy is given only offline; online, the site's address leads to the newer
        // file. Without a copy it is the site's address in both cases.
        return localUrl && !CoreNetwork.isOnline() ? localUrl : url;
    }

    private async downloadPackage(
        siteId: string,
        component: string,
        componentId: string | number | undefined,
        extra: string | undefined,
        downloadFiles: () => Promise<void>,
    ): Promise<void> {
        // Outside of the `try`: if this fails, no download has begun and no earlier status is put
        // back.
        await this.packages.storePackageStatus(siteId, CoreConstants.DOWNLOADING, component, componentId);

        try {
            await downloadFiles();
            await this.packages.storePackageStatus(siteId, CoreConstants.DOWNLOADED, component, componentId, extra);
        } catch (error) {
            // There is none if everything was deleted meanwhile.
            await ignoreErrors(this.packages.setPackagePreviousStatus(siteId, component, componentId));

            // Whoever shares the promise gets the error of the download, not one from putting the
            // status back.
            throw error;
        }
    }

    private async isSizeAllowed(fileUrl: string, downloadUnknown: boolean): Promise<boolean> {
        let size = this.sizeCache[fileUrl];

        if (!size) {
            if (!CoreNetwork.isOnline()) {
                throw new CoreError(Translate.instant('core.cannotconnect'));
            }

            size = await this.sizeQuestions.run(fileUrl, () => CoreWS.getRemoteFileSize(fileUrl));
        }

        // Zero counts as unknown too, so such a file is taken only over Wi-Fi and if the caller
        // accepts unknown sizes.
        if (size <= 0) {
            return downloadUnknown && CoreNetwork.isWifi();
        }

        this.sizeCache[fileUrl] = size;

        // Compared anew each time, since the connection can change: a file of 5 MB is within the
        // 20 MB allowed on Wi-Fi but over the 2 MB allowed elsewhere, even if its size comes from
        // the cache.
        return shouldDownload(size);
    }
}

/** Folder and name come from the site, so they must not lead out of the package's folder. */
function getPathInFolder(dirPath: string, { filepath, filename = '' }: RemoteFileInfo): string {
    // The path `/img/` with the name `a.png` gives `img/a.png`, and the path `/` gives just
    // `a.png`. The first slash goes because the result is relative to `dirPath`.
    const path = `${filepath && filepath !== '/' ? filepath.substring(1) : ''}${filename}`;
    if (path && !isSafeRelativePath(path)) {
        throw new CoreError(`Invalid file path: ${path}`);
    }

    return CorePath.concatenatePaths(dirPath, path);
}
