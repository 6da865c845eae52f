/*
 * Works out the state of a file from its address by asking the queue, the running downloads and
 * the stored records in turn. The first that knows the file decides, and a record is then compared
 * with the wanted revision and time. Nothing is kept here between calls, so each answer holds only
 * for its moment.
 */
import { CoreConstants, type DownloadStatus } from '@core/constants';
import { CoreFileHelper, type RemoteFileInfo } from '@core/services/file-helper';
import { CoreUrl } from '@core/singletons/url';
import { type FilepoolDownloads, isFileOutdated } from './downloads';
import { getFileIdByUrl, getRevisionFromUrl } from './file-ids';
import type { FilepoolPaths } from './paths';
import type { FilepoolQueue } from './queue';

/** Whether files are on the device, on their way, or neither. */
export class FilepoolStates {
    constructor(
        private readonly paths: FilepoolPaths,
        private readonly queue: FilepoolQueue,
        private readonly downloads: FilepoolDownloads,
    ) {}

    async getFileStateByUrl(
        siteId: string,
        fileUrl: string,
        timemodified = 0,
        filePath?: string,
        revision?: number,
    ): Promise<DownloadStatus> {
        let file: RemoteFileInfo;
        try {
            file = await this.paths.fixPluginfileURL(siteId, fileUrl, timemodified, false);
        } catch {
            // Whatever the reason for the rejection, callers get a state and no error.
            return CoreConstants.NOT_DOWNLOADABLE;
        }

        // `page.html#a` and `page.html` are one file, so they must give the same id.
        const url = CoreUrl.removeUrlAnchor(CoreFileHelper.getFileUrl(file));
        const fileId = getFileIdByUrl(url);

        // Comes before the look at the record: an outdated file that is being fetched again is
        // reported as downloading, not as outdated.
        if (await this.isQueued(siteId, fileId)) {
            return CoreConstants.DOWNLOADING;
        }

        const path = await this.paths.getDownloadPath(siteId, fileId, url, filePath);
        if (this.downloads.isRunning(siteId, url, path)) {
            return CoreConstants.DOWNLOADING;
        }

        const row = await this.paths.findFile(siteId, fileId);
        if (!row) {
            return CoreConstants.NOT_DOWNLOADED;
        }

        return isFileOutdated(row, revision ?? getRevisionFromUrl(url), file.timemodified ?? timemodified)
            ? CoreConstants.OUTDATED
            : CoreConstants.DOWNLOADED;
    }

    async isFileDownloadable(...args: Parameters<FilepoolStates['getFileStateByUrl']>): Promise<boolean> {
        return (await this.getFileStateByUrl(...args)) !== CoreConstants.NOT_DOWNLOADABLE;
    }

    /**
     * Looks at the queue alone. Downloads running outside of it show in `getFileStateByUrl`.
     */
    async isFileDownloadingByUrl(siteId: string, fileUrl: string): Promise<boolean> {
        return this.isQueued(siteId, await this.paths.getFileId(siteId, fileUrl));
    }

    /**
     * The queue answers by resolving or rejecting, so any rejection counts as "not queued".
     */
    private async isQueued(siteId: string, fileId: string): Promise<boolean> {
        return this.queue.hasFileInQueue(siteId, fileId).then(
            () => true,
            () => false,
        );
    }
}
