import { filter, firstValueFrom } from 'rxjs';
import { CoreCanceledError } from '@core/classes/errors/cancelederror';
import { CoreError } from '@core/classes/errors/error';
import { FileTransferError } from '@core/native/file-transfer';
import type { FileComponentLink, FilepoolQueueEntry, FilepoolQueueRow } from '@core/services/database/filepool';
import { CoreFile } from '@core/services/file';
import { CoreFileHelper } from '@core/services/file-helper';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { isForDevelopers } from '@core/services/utils/dom/errors';
import { CoreTextUtils } from '@core/services/utils/text';
import { withoutCredentials } from '@core/services/utils/url/file-scripts';
import { ApplicationInit, NgZone } from '@core/singletons/angular';
import type { CoreLogger } from '@core/singletons/logger';
import { CorePromisedValue } from '@core/utils/promised-value';
import { wait } from '@core/utils/timing';
import {
    createDownloadError,
    type DownloadSteps,
    type FilepoolDownloads,
    type FilepoolFileOptions,
    type FilepoolOnProgress,
    isCopyWanted,
} from './downloads';
import { FileActionKind, notifyFileAction } from './events';
import { fixComponentId, getFileIdByUrl, getRevisionFromUrl } from './file-ids';
import { createComponentLinks, type FilepoolLinks } from './links';
import type { FilepoolPaths } from './paths';
import type { FilepoolTables } from './tables';

export const QUEUE_PROCESS_INTERVAL = 0;
export const QUEUE_RUNNING = 'CoreFilepool:QUEUE_RUNNING';
export const QUEUE_PAUSED = 'CoreFilepool:QUEUE_PAUSED';
export const ERR_QUEUE_IS_EMPTY = 'CoreFilepoolError:ERR_QUEUE_IS_EMPTY';
export const ERR_FS_OR_NETWORK_UNAVAILABLE = 'CoreFilepoolError:ERR_FS_OR_NETWORK_UNAVAILABLE';
export const ERR_QUEUE_ON_PAUSE = 'CoreFilepoolError:ERR_QUEUE_ON_PAUSE';

/** What the requesters of a queued file wait on. */
export type QueueDeferred = CorePromisedValue<void> & { onProgress?: FilepoolOnProgress };

type QueueRequest = Pick<FilepoolQueueRow, 'url' | 'priority' | 'revision' | 'timemodified' | 'path'>;

/** Wrapped, so that waiting for the row doesn't wait for the download. */
interface AddedDownload {
    download: Promise<void>;
}

/** How long the first page has the app for itself before files of the last run follow, in milliseconds. */
const START_DELAY = 1000;

/** How many waiting files are read at once: while others are being recorded, each question has to wait. */
const READ_AHEAD = 20;

/** Browsers let the requests fail first and tell of the lost connection up to this much later, in milliseconds. */
const OFFLINE_NEWS_DELAY = 2000;

/**
 * How long whoever waits for a file isn't told that the connection was lost during its transfer, in milliseconds. Phones often
 * lose it for a moment.
 */
const RECONNECTION_TIME = 5000;

/** Downloads the waiting files of all accounts, one at a time, the most important first. */
export class FilepoolQueue {
    queueState = QUEUE_PAUSED;

    private readonly queueDeferreds: Record<string, Record<string, QueueDeferred | undefined>> = {};

    private isProcessing = false;

    /** Files that have arrived and are being recorded. */
    private readonly recording = new Set<string>();

    /** Resolves when the newest file is in its place. */
    private storing: Promise<void> = Promise.resolve();

    /** The next files, in their order. */
    private upcoming: FilepoolQueueRow[] = [];

    /** Set when somebody asked for the loop while a round ran: what the round found may be old by then. */
    private mustRunAgain = false;

    constructor(
        private readonly tables: FilepoolTables,
        private readonly paths: FilepoolPaths,
        private readonly links: FilepoolLinks,
        private readonly downloads: FilepoolDownloads,
        private readonly logger: CoreLogger,
    ) {}

    initialize(): void {
        ApplicationInit.whenDone(() => {
            setTimeout(() => this.checkQueueProcessing(), START_DELAY);

            CoreNetwork.onConnectShouldBeStable().subscribe(() => this.checkQueueProcessing());
        });
    }

    /** Starts the loop when it can run and does not. */
    checkQueueProcessing(): void {
        if (!this.canDownload()) {
            this.queueState = QUEUE_PAUSED;
        } else if (this.isProcessing) {
            this.mustRunAgain = true;
        } else if (this.queueState !== QUEUE_RUNNING) {
            this.queueState = QUEUE_RUNNING;
            // Each file takes dozens of steps, after which the whole page would be looked at for changes.
            void NgZone.runOutsideAngular(() => this.processQueue());
        }
    }

    async processQueue(): Promise<void> {
        if (this.isProcessing) {
            return;
        }

        this.isProcessing = true;
        this.mustRunAgain = false;
        try {
            if (this.queueState !== QUEUE_RUNNING) {
                throw ERR_QUEUE_ON_PAUSE;
            }
            if (!this.canDownload()) {
                throw ERR_FS_OR_NETWORK_UNAVAILABLE;
            }

            const arrival = new CorePromisedValue<void>();
            const item = this.processImportantQueueItem(() => arrival.resolve());
            item.catch(() => (this.queueState = QUEUE_PAUSED));
            await Promise.race([item, arrival]);
            setTimeout(() => this.processQueue(), QUEUE_PROCESS_INTERVAL);
        } catch (error) {
            if (error === ERR_FS_OR_NETWORK_UNAVAILABLE) {
                this.logger.debug('Filesystem or network unavailable, pausing queue processing.');
            } else if (error === ERR_QUEUE_IS_EMPTY) {
                this.logger.debug('Queue is empty, pausing queue processing.');
            }

            this.queueState = QUEUE_PAUSED;
            this.upcoming = [];
        } finally {
            this.isProcessing = false;
        }

        if (this.mustRunAgain) {
            this.checkQueueProcessing();
        }
    }

    /** @param onArrived Called when the next file can follow. */
    async processImportantQueueItem(onArrived?: () => void): Promise<void> {
        // A change of the queue puts a new list in its place.
        const { upcoming } = this;
        if (!upcoming.length) {
            const recording = new Set(this.recording);
            const rows = await this.tables.queueTable
                .getMany(undefined, {
                    sorting: [{ priority: 'desc' }, { added: 'asc' }],
                    limit: recording.size + READ_AHEAD,
                })
                .catch(() => []);
            upcoming.push(...rows.filter(row => !recording.has(getKey(row))));
        }

        const row = upcoming.shift();
        if (!row) {
            throw ERR_QUEUE_IS_EMPTY;
        }

        // While a file is being stored the next one comes, but no more, however slow the disk is.
        const { storing } = this;
        const stored = new CorePromisedValue<void>();
        this.storing = stored;

        try {
            await this.processQueueItem(withLinks(row), {
                onArrived: () => {
                    this.recording.add(getKey(row));
                    void storing.then(onArrived);
                },
                onStored: () => stored.resolve(),
            });
        } finally {
            stored.resolve();
            this.recording.delete(getKey(row));
        }
        await storing;

        // Somebody may have asked for it anew while it was passed over.
        this.checkQueueProcessing();
    }

    /**
     * Downloads one waiting file. A file that can't be had leaves the queue, so that it does not hold up the others; only a
     * lost network or file system keeps it, and pauses the loop.
     */
    async processQueueItem(item: FilepoolQueueEntry, steps?: DownloadSteps): Promise<void> {
        const { siteId, fileId } = item;
        let wasOffline = false;
        let isOfSite = true;
        const connection = CoreNetwork.onChange().subscribe(() => {
            wasOffline ||= !CoreNetwork.isOnline();
        });

        try {
            const site = await CoreSites.getSite(siteId);
            isOfSite = site.containsUrl(item.url);
            await this.downloads.download({
                siteId,
                fileId,
                url: await site.checkAndFixPluginfileURL(item.url),
                revision: item.revision,
                timemodified: item.timemodified,
                filePath: item.path,
                isExternalFile: !!item.isexternalfile,
                isMedia: !!item.ismedia,
                isUnasked: !!item.isunasked,
                links: item.linksUnserialized,
                findLinks: async () => {
                    const current = await this.hasFileInQueue(siteId, fileId).catch(() => {
                        throw new CoreCanceledError();
                    });

                    return current.linksUnserialized;
                },
                onProgress: event => {
                    const onProgress = this.getQueueDeferred(siteId, fileId, false)?.onProgress;
                    if (onProgress) {
                        NgZone.run(() => onProgress(event));
                    }
                },
                ...steps,
            });
        } catch (error) {
            if (error instanceof CoreCanceledError) {
                // It was taken back on its way, and everybody knows.
                return;
            }

            const isUnanswered = error instanceof FileTransferError && error.http_status < 400;
            // Others may well refuse to give their pictures to the app, and a text can have dozens.
            if (isUnanswered && isOfSite && !wasOffline && this.canDownload()) {
                await wait(OFFLINE_NEWS_DELAY);
            }
            if (!CoreNetwork.isOnline()) {
                await Promise.race([untilOnline(), wait(RECONNECTION_TIME)]);
            }

            if (!this.canDownload()) {
                this.announce(await this.hasFileInQueue(siteId, fileId).catch(() => item), false);

                throw ERR_FS_OR_NETWORK_UNAVAILABLE;
            }
            if (isUnanswered && wasOffline) {
                throw ERR_FS_OR_NETWORK_UNAVAILABLE;
            }

            this.logger.debug(`Download failed, dropping ${fileId} from the queue`, error);
            await this.finish(item, false, error);

            return;
        } finally {
            connection.unsubscribe();
        }

        await this.finish(item, true);
    }

    /** Puts a file in the queue. Resolves when it has been downloaded. */
    async addToQueue(
        siteId: string,
        fileId: string,
        url: string,
        priority: number,
        revision: number,
        timemodified: number,
        filePath?: string,
        onProgress?: FilepoolOnProgress,
        options: FilepoolFileOptions = {},
        link?: FileComponentLink,
    ): Promise<void> {
        const request = { url: withoutCredentials(url), priority, revision, timemodified, path: filePath ?? null };
        const { download } = await this.tables.changeFile(siteId, fileId, () =>
            this.insertRow(siteId, fileId, request, link ? [link] : [], onProgress, options),
        );

        return download;
    }

    /** Asks for a file, unless the pool has a current copy. Resolves when the pool has it. */
    async addToQueueByUrl(
        siteId: string,
        fileUrl: string,
        component?: string,
        componentId?: string | number,
        timemodified = 0,
        filePath?: string,
        onProgress?: FilepoolOnProgress,
        priority = 0,
        options: FilepoolFileOptions = {},
        revision?: number,
        alreadyFixed = false,
    ): Promise<void> {
        this.paths.checkFileSystem();

        const file = alreadyFixed
            ? { fileurl: fileUrl, timemodified }
            : await this.paths.fixPluginfileURL(siteId, fileUrl, timemodified);
        const url = CoreFileHelper.getFileUrl(file);
        const fileId = getFileIdByUrl(url);
        const links = createComponentLinks(component, componentId);
        const request: QueueRequest = {
            url: withoutCredentials(url),
            priority,
            revision: revision ?? getRevisionFromUrl(url),
            timemodified: file.timemodified ?? timemodified,
            path: filePath ?? null,
        };

        const added = await this.tables.changeFile(siteId, fileId, async () => {
            const queued = await this.hasFileInQueue(siteId, fileId).catch(() => undefined);
            if (queued) {
                return this.joinRow(queued, request, links, onProgress, options);
            }

            const row = await this.paths.findFile(siteId, fileId);
            const isCurrent = row && isCopyWanted(row, request.revision, request.timemodified, filePath);
            if (isCurrent && (await this.paths.findCopy(row))) {
                return this.links.addFileLinks(siteId, fileId, links);
            }

            return this.insertRow(siteId, fileId, request, links, onProgress, options);
        });

        await added?.download;
    }

    async hasFileInQueue(siteId: string, fileId: string): Promise<FilepoolQueueEntry> {
        const row = await this.tables.queueTable.getOneByPrimaryKey({ siteId, fileId }).catch(() => {
            throw new CoreError('File not found in queue.');
        });

        return withLinks(row);
    }

    getQueueDeferred(siteId: string, fileId: string, create?: true, onProgress?: FilepoolOnProgress): QueueDeferred;
    getQueueDeferred(
        siteId: string,
        fileId: string,
        create?: boolean,
        onProgress?: FilepoolOnProgress,
    ): QueueDeferred | undefined;
    getQueueDeferred(
        siteId: string,
        fileId: string,
        create = true,
        onProgress?: FilepoolOnProgress,
    ): QueueDeferred | undefined {
        let deferred = this.queueDeferreds[siteId]?.[fileId];
        if (!deferred && create) {
            deferred = new CorePromisedValue<void>();
            // Files asked for in the background have nobody who waits for them.
            deferred.catch(() => undefined);
            (this.queueDeferreds[siteId] ??= {})[fileId] = deferred;
        }
        if (deferred && onProgress) {
            deferred.onProgress = onProgress;
        }

        return deferred;
    }

    treatQueueDeferred(siteId: string, fileId: string, resolve: boolean, error?: string): void {
        const deferred = this.queueDeferreds[siteId]?.[fileId];
        if (!deferred) {
            return;
        }

        delete this.queueDeferreds[siteId][fileId];
        if (resolve) {
            deferred.resolve();
        } else {
            deferred.reject(new CoreError(error));
        }
    }

    /** Takes back what a component has asked for. What others wait for still comes. */
    async removeLinks(siteId: string, component: string, componentId?: string | number): Promise<void> {
        const isRemoved = (link: FileComponentLink): boolean =>
            link.component === component && fixComponentId(link.componentId) === fixComponentId(componentId);
        const rows = (await this.tables.queueTable.getMany({ siteId })).map(withLinks);

        await Promise.all(
            rows
                .filter(({ linksUnserialized }) => linksUnserialized.some(isRemoved))
                .map(({ fileId }) =>
                    this.tables.changeFile(siteId, fileId, async () => {
                        const row = await this.hasFileInQueue(siteId, fileId).catch(() => undefined);
                        const links = row?.linksUnserialized.filter(link => !isRemoved(link));
                        if (!row || !links) {
                            return;
                        }
                        if (links.length) {
                            await this.tables.queueTable.update({ links: JSON.stringify(links) }, { siteId, fileId });

                            return;
                        }

                        await this.tables.queueTable.deleteByPrimaryKey({ siteId, fileId });
                        this.upcoming = [];
                        this.announce(row, false);
                    }),
                ),
        );
    }

    /** Takes back all that an account has asked for. */
    async clear(siteId: string): Promise<void> {
        const rows = await this.tables.queueTable.getMany({ siteId });
        await this.tables.queueTable.delete({ siteId });
        this.upcoming = [];
        rows.forEach(row => this.announce(withLinks(row), false));
    }

    private async insertRow(
        siteId: string,
        fileId: string,
        request: QueueRequest,
        links: FileComponentLink[],
        onProgress?: FilepoolOnProgress,
        options: FilepoolFileOptions = {},
    ): Promise<AddedDownload> {
        this.logger.debug(`Adding ${fileId} to the queue`);

        await this.tables.queueTable.insert({
            ...request,
            siteId,
            fileId,
            isexternalfile: options.isexternalfile ? 1 : 0,
            repositorytype: options.repositorytype ?? null,
            links: JSON.stringify(links),
            ismedia: options.isMedia ? 1 : 0,
            isunasked: options.isUnasked ? 1 : 0,
            added: Date.now(),
        });
        this.upcoming = [];
        const download = this.getQueueDeferred(siteId, fileId, true, onProgress);

        this.checkQueueProcessing();
        notifyFileAction(siteId, { fileId, action: FileActionKind.DOWNLOADING }, links);

        return { download };
    }

    /** A second request for a waiting file: it waits as well, its component is linked, and the newest version is fetched. */
    private async joinRow(
        queued: FilepoolQueueEntry,
        request: QueueRequest,
        links: FileComponentLink[],
        onProgress: FilepoolOnProgress | undefined,
        options: FilepoolFileOptions,
    ): Promise<AddedDownload> {
        const { siteId, fileId, linksUnserialized } = queued;
        const isNewer = request.revision > queued.revision || request.timemodified > queued.timemodified;
        const newLinks = links.filter(
            link =>
                !linksUnserialized.some(
                    known =>
                        known.component === link.component &&
                        fixComponentId(known.componentId) === fixComponentId(link.componentId),
                ),
        );

        await this.tables.queueTable.update(
            {
                links: JSON.stringify([...linksUnserialized, ...newLinks]),
                priority: Math.max(queued.priority, request.priority),
                // Whoever doesn't say where the file is to be finds it anywhere.
                path: request.path ?? queued.path,
                // The request that allows more counts.
                ismedia: queued.ismedia && options.isMedia ? 1 : 0,
                isunasked: queued.isunasked && options.isUnasked ? 1 : 0,
                ...(isNewer
                    ? { url: request.url, revision: request.revision, timemodified: request.timemodified }
                    : undefined),
            },
            { siteId, fileId },
        );
        this.upcoming = [];
        const download = this.getQueueDeferred(siteId, fileId, true, onProgress);
        this.checkQueueProcessing();

        return { download };
    }

    /** Takes a file that was dealt with out of the queue and tells everybody, unless another version was asked for meanwhile. */
    private async finish(item: FilepoolQueueEntry, success: boolean, error?: unknown): Promise<void> {
        const { siteId, fileId } = item;

        await this.tables.changeFile(siteId, fileId, async () => {
            const current = await this.hasFileInQueue(siteId, fileId).catch(() => item);
            const isSame =
                current.revision === item.revision &&
                current.timemodified === item.timemodified &&
                current.path === item.path &&
                // A transfer that ended at a limit begins anew for a request without one.
                (success || (current.ismedia === item.ismedia && current.isunasked === item.isunasked));
            if (!isSame) {
                return;
            }

            try {
                if (success && current.links !== item.links) {
                    await this.links.addFileLinks(siteId, fileId, current.linksUnserialized);
                }
                await this.tables.queueTable.deleteByPrimaryKey({ siteId, fileId });
            } finally {
                this.announce(current, success, error);
            }
        });
    }

    private settle(siteId: string, fileId: string, success: boolean, error?: unknown): void {
        // Only some failures tell people something.
        const isTold = error instanceof CoreError && !isForDevelopers(error);
        const getReason = (): string => (isTold ? error : createDownloadError()).message;
        this.treatQueueDeferred(siteId, fileId, success, success ? undefined : getReason());
    }

    private announce(item: FilepoolQueueEntry, success: boolean, error?: unknown): void {
        const { siteId, fileId, linksUnserialized } = item;
        notifyFileAction(siteId, { fileId, action: FileActionKind.DOWNLOAD, success }, linksUnserialized);
        this.settle(siteId, fileId, success, error);
    }

    private canDownload(): boolean {
        return CoreFile.isAvailable() && CoreNetwork.isOnline();
    }
}

function withLinks(row: FilepoolQueueRow): FilepoolQueueEntry {
    return { ...row, linksUnserialized: CoreTextUtils.parseJSON<FileComponentLink[]>(row.links, []) };
}

function getKey({ siteId, fileId }: Pick<FilepoolQueueRow, 'siteId' | 'fileId'>): string {
    return `${siteId}/${fileId}`;
}

async function untilOnline(): Promise<void> {
    await firstValueFrom(CoreNetwork.onChange().pipe(filter(() => CoreNetwork.isOnline())), {
        defaultValue: undefined,
    });
}
