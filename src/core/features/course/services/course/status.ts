import { CoreInternalError } from '@core/classes/errors/internalerror';
import { CoreTimeUtils } from '@core/services/utils/time';
import { CoreDatabaseCachingStrategy } from '@core/classes/database/database-table-proxy';
import type { CoreDatabaseTable } from '@core/classes/database/database-table';
import { CoreConstants, type DownloadStatus } from '@core/constants';
import { CoreSites } from '@core/services/sites';
import { CoreEvents } from '@core/singletons/events';
import type { CoreLogger } from '@core/singletons/logger';
import { asyncInstance, type AsyncInstance } from '@core/utils/async-instance';
import { lazyMap } from '@core/utils/lazy-map';
import { CoreQueueRunner } from '@core/utils/queue-runner';
import { COURSE_STATUS_TABLE, type CourseDownloadStatusRow } from '../database/course';

const STORED_STATUSES: string[] = [CoreConstants.DOWNLOADED, CoreConstants.DOWNLOADING, CoreConstants.OUTDATED];

/** Which courses were downloaded as a whole. */
export class CourseStatuses {
    private readonly tables: Record<string, AsyncInstance<CoreDatabaseTable<CourseDownloadStatusRow>>> = lazyMap(
        siteId =>
            asyncInstance<CoreDatabaseTable<CourseDownloadStatusRow>>(() =>
                CoreSites.getSiteTable<CourseDownloadStatusRow>(COURSE_STATUS_TABLE, {
                    siteId,
                    config: { cachingStrategy: CoreDatabaseCachingStrategy.Eager },
                    onDestroy: () => delete this.tables[siteId],
                }),
            ),
    );

    /** Each change begins with the status that the one before has left. */
    private readonly changes = new CoreQueueRunner();

    constructor(
        private readonly allCoursesCleared: number,
        private readonly logger: CoreLogger,
    ) {}

    async getData(courseId: number, siteId?: string): Promise<CourseDownloadStatusRow> {
        const site = await CoreSites.getSite(siteId);
        const row = await this.tables[site.getId()].getOneByPrimaryKey({ id: courseId });
        if (!row) {
            throw new CoreInternalError('No entry found on course status table');
        }

        return row;
    }

    async get(courseId: number, siteId?: string): Promise<DownloadStatus> {
        const row = await this.getData(courseId, siteId).catch(() => undefined);

        return (row?.status || CoreConstants.NOT_DOWNLOADED) as DownloadStatus;
    }

    async getDownloadedIds(siteId?: string): Promise<number[]> {
        const site = await CoreSites.getSite(siteId);
        const rows = await this.tables[site.getId()].getManyWhere({
            sql: 'status IN (?,?,?)',
            sqlParams: STORED_STATUSES,
            js: ({ status }) => STORED_STATUSES.includes(status),
        });

        return rows.map(({ id }) => id);
    }

    /** Also those of which only a part could be downloaded. */
    async getBegunIds(siteId?: string): Promise<number[]> {
        const site = await CoreSites.getSite(siteId);

        return (await this.tables[site.getId()].getMany()).map(({ id }) => id);
    }

    set(courseId: number, status: string, siteId = CoreSites.getCurrentSiteId()): Promise<void> {
        return this.changes.run('set', () => this.store(courseId, status, siteId), { allowRepeated: true });
    }

    /** Something of the course has gone from the device: a downloaded one isn't whole any more. */
    setIncomplete(courseId: number, siteId = CoreSites.getCurrentSiteId()): Promise<void> {
        const change = async (): Promise<void> => {
            if ((await this.get(courseId, siteId)) === CoreConstants.DOWNLOADED) {
                await this.store(courseId, CoreConstants.OUTDATED, siteId);
            }
        };

        return this.changes.run('set', change, { allowRepeated: true });
    }

    /** Takes back a change, such as a download that failed. */
    setPrevious(courseId: number, siteId = CoreSites.getCurrentSiteId()): Promise<DownloadStatus> {
        return this.changes.run('set', () => this.restore(courseId, siteId), { allowRepeated: true });
    }

    async clearAll(siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        this.logger.debug(`Clear all course status for site ${site.getId()}`);

        await this.tables[site.getId()].delete();
        this.announce(this.allCoursesCleared, CoreConstants.NOT_DOWNLOADED, site.getId());
    }

    private async store(courseId: number, status: string, siteId: string): Promise<void> {
        this.logger.debug(`Set status '${status}' for course ${courseId} in site ${siteId}`);

        const row = await this.getData(courseId, siteId).catch(() => undefined);
        const isStart = status === CoreConstants.DOWNLOADING;

        if (row?.status !== status) {
            await this.tables[siteId].insert({
                id: courseId,
                status,
                previous: row?.status ?? '',
                updated: Date.now(),
                downloadTime: isStart ? CoreTimeUtils.timestamp() : (row?.downloadTime ?? 0),
                previousDownloadTime: (isStart ? row?.downloadTime : row?.previousDownloadTime) ?? 0,
            });
        }

        this.announce(courseId, status, siteId);
    }

    private async restore(courseId: number, siteId: string): Promise<DownloadStatus> {
        this.logger.debug(`Set previous status for course ${courseId} in site ${siteId}`);

        const row = await this.getData(courseId, siteId);
        const status = (row.previous || CoreConstants.NOT_DOWNLOADED) as DownloadStatus;
        await this.tables[siteId].update(
            {
                status,
                updated: Date.now(),
                downloadTime: row.status === CoreConstants.DOWNLOADING ? row.previousDownloadTime : row.downloadTime,
            },
            { id: courseId },
        );

        this.announce(courseId, status, siteId);

        return status;
    }

    private announce(courseId: number, status: string, siteId: string): void {
        CoreEvents.trigger(CoreEvents.COURSE_STATUS_CHANGED, { courseId, status }, siteId);
    }
}
