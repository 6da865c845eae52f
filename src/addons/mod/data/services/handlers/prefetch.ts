import { Injectable } from '@angular/core';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreComments } from '@core/features/comments/services/comments';
import { CoreCourseActivityPrefetchHandlerBase } from '@core/features/course/classes/activity-prefetch-handler';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import { CoreCourses } from '@core/features/courses/services/courses';
import { CoreRating } from '@core/features/rating/services/rating';
import type { RemoteFileInfo } from '@core/services/file-helper';
import { CoreFilepool } from '@core/services/filepool';
import { CoreGroups } from '@core/services/groups';
import { DATA_COMMENTS } from '@core/site-protocol/data';
import { makeSingleton } from '@core/singletons/singletons';
import { allPromises, ignoreErrors } from '@core/utils/promises';
import { DATA_COMPONENT } from '../../component';
import { isOpen } from '../is-open';
import type { AddonModDataProvider } from '../data';
import type { DatabaseActivity, DatabaseEntry } from '../types';

interface ReadOptions {
    cmId?: number;
    readingStrategy?: ReadingStrategy;
    siteId?: string;
}

/** Makes databases available without a connection, with all entries that the user may see. */
@Injectable({ providedIn: 'root' })
export class AddonModDataPrefetchHandlerService extends CoreCourseActivityPrefetchHandlerBase {
    override name = 'AddonModData';
    override modName = 'data';
    override component = DATA_COMPONENT;
    override updatesNames = /^configuration$|^.*files$|^entries$|^gradeitems$|^outcomes$|^comments$|^ratings/;

    override async getFiles(module: CourseModuleRecord, courseId: number): Promise<RemoteFileInfo[]> {
        return ignoreErrors(
            this.readAll(module, courseId, { cmId: module.id }).then(({ files }) => files),
            [],
        );
    }

    /** A database that isn't open has nothing to show. */
    async isDownloadable(module: CourseModuleRecord, courseId: number): Promise<boolean> {
        const service = await this.loadService();
        const options = { readingStrategy: ReadingStrategy.PREFER_CACHE };
        const database = await service.getDatabase(courseId, module.id, options);
        const { timeavailable } = await service.getDatabaseAccessInformation(database.id, { cmId: module.id });

        return timeavailable || isOpen(database);
    }

    /** Whether it is open decides about downloads, too. */
    override async invalidateModule(module: CourseModuleRecord, courseId: number): Promise<void> {
        const service = await this.loadService();

        await Promise.all([
            super.invalidateModule(module, courseId),
            service.invalidateDatabaseAccessInformationData(module.instance ?? 0),
        ]);
    }

    override prefetch(module: CourseModuleRecord, courseId: number): Promise<void> {
        return this.prefetchPackage(module, courseId, siteId => this.prefetchDatabase(module, courseId, siteId));
    }

    async sync(module: CourseModuleRecord, _courseId: number, siteId?: string): Promise<unknown> {
        const { AddonModDataSync } = await import('../data-sync');

        return AddonModDataSync.syncDatabase(module.instance ?? 0, module.id, siteId);
    }

    protected async prefetchDatabase(module: CourseModuleRecord, courseId: number, siteId: string): Promise<void> {
        const service = await this.loadService();
        const options = { cmId: module.id, readingStrategy: ReadingStrategy.ONLY_NETWORK, siteId };
        const { database, entries, files, groupIds } = await this.readAll(module, courseId, options);
        const hasComments = !!database.comments && !CoreComments.areCommentsDisabledInSite();
        const { AREA, COMPONENT } = DATA_COMMENTS;

        await allPromises([
            service.getFields(database.id, options),
            CoreFilepool.addFilesToQueue(siteId, files, this.component, module.id),
            // Whether it is open stands in that of all participants, whoever sees their entries.
            ...[...new Set([0, ...groupIds])].map(groupId =>
                service.getDatabaseAccessInformation(database.id, { ...options, groupId }),
            ),
            ...entries.map(async ({ id }) => {
                const { ratinginfo } = await service.getEntry(database.id, id, options);
                const { scale = 0 } = database;
                // Who has rated is no reason to be without the entries.
                await ignoreErrors(
                    CoreRating.prefetchRatings('module', module.id, scale, courseId, ratinginfo, siteId),
                );
            }),
            ...(hasComments ? entries : []).map(({ id }) =>
                CoreComments.getComments('module', module.id, COMPONENT, id, AREA, 0, siteId),
            ),
            // It tells how large files may be.
            ignoreErrors(CoreCourses.getCourseByField('id', courseId, siteId)),
        ]);
    }

    protected override async loadService(): Promise<AddonModDataProvider> {
        return (await import('../data')).AddonModData;
    }

    private async readAll(
        module: CourseModuleRecord,
        courseId: number,
        options: ReadOptions,
    ): Promise<{ database: DatabaseActivity; entries: DatabaseEntry[]; files: RemoteFileInfo[]; groupIds: number[] }> {
        const service = await this.loadService();
        const database = await service.getDatabase(courseId, module.id, options);
        const { groups } = await CoreGroups.getActivityGroupInfo(module.id, false, undefined, options.siteId);
        const groupIds = groups.length ? groups.map(({ id }) => id) : [0];
        const lists = await Promise.all(
            groupIds.map(groupId => service.fetchAllEntries(database.id, { ...options, groupId })),
        );
        const entries = [...new Map(lists.flat().map(entry => [entry.id, entry])).values()];

        return {
            database,
            entries,
            groupIds,
            files: [
                ...this.getIntroFilesFromInstance(module, database),
                ...entries.flatMap(({ contents }) =>
                    Object.values(contents).flatMap(({ files }) => files as RemoteFileInfo[]),
                ),
            ],
        };
    }
}

export const AddonModDataPrefetchHandler = makeSingleton(AddonModDataPrefetchHandlerService);
