import { Injectable } from '@angular/core';
import type { Outbox, SyncResult } from '@core/classes/outbox/outbox';
import { findSent, hasSameWords } from '@core/classes/outbox/same-text';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreCourseActivitySyncBaseProvider } from '@core/features/course/classes/activity-sync';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import type { WorkOfScreen } from '@core/features/course/classes/main-activity-component';
import { CoreFileUploader, type OfflineFilesSummary } from '@core/features/fileuploader/services/fileuploader';
import { CoreRatingOffline } from '@core/features/rating/services/rating-offline';
import { CoreRatingSync } from '@core/features/rating/services/rating-sync';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreUtils } from '@core/services/utils/utils';
import { DATA_RATINGS, DATA_SUBFIELDS } from '@core/site-protocol/data';
import { CoreEvents } from '@core/singletons/events';
import { makeSingleton } from '@core/singletons/singletons';
import { allPromises, ignoreErrors } from '@core/utils/promises';
import { DATA_COMPONENT } from '../component';
import { getContents, getWords, readValues } from './contents';
import { AddonModData } from './data';
import { AddonModDataOffline, getFilesFolder } from './data-offline';
import { DATA_ENTRY_TABLE, type DatabaseOfflineRow } from './database/data';
import { describeValues } from './describe-values';
import { DATA_ENTRY_CHANGED } from './events';
import type { DatabaseEntryFieldValue } from './types';

const ONLY_NETWORK = { readingStrategy: ReadingStrategy.ONLY_NETWORK };

export const DATA_ACTIONS: Outbox<DatabaseOfflineRow> = {
    table: DATA_ENTRY_TABLE,
    order: 'timemodified',
    getItem: row => ({
        syncId: row.dataid,
        instanceId: row.dataid,
        name: async siteId => (await AddonModData.getDatabaseById(row.courseid, row.dataid, { siteId })).name,
        text: siteId => describeValues(row.dataid, readValues(row), siteId),
        page: row.action === 'add' || row.action === 'edit' ? `edit/${row.entryid}` : String(row.entryid),
        folder: getFilesFolder(row),
        event: { dataId: row.dataid },
        courseId: row.courseid,
    }),

    async send(row, siteId) {
        const { action, dataid, entryid, groupid } = row;
        let newId: number | undefined;

        if (action === 'add') {
            newId = await AddonModData.addEntryOnline(dataid, await uploadFiles(row, siteId), groupid, siteId);
        } else if (action === 'edit') {
            await AddonModData.editEntryOnline(entryid, await uploadFiles(row, siteId), siteId);
        } else if (action === 'delete') {
            await AddonModData.deleteEntryOnline(entryid, siteId);
        } else {
            await AddonModData.approveEntryOnline(entryid, action === 'approve', siteId);
        }

        await ignoreErrors(AddonModData.invalidateDatabaseWSData(dataid, siteId));
        // Once the row is gone, too: pages would show what waits beside what the site has.
        setTimeout(() =>
            CoreEvents.trigger(
                DATA_ENTRY_CHANGED,
                {
                    dataId: dataid,
                    entryId: newId ?? entryid,
                    ...(newId ? { offlineEntryId: entryid } : {}),
                    deleted: action === 'delete',
                },
                siteId,
            ),
        );

        return newId ? { newId } : {};
    },

    async isOnSite(row, siteId, lastId) {
        const { action, dataid, entryid, timemodified } = row;

        const fields = await AddonModData.getFields(dataid, { siteId });
        const words = getWords(fields, getContents(fields, readValues(row)));

        if (action === 'add') {
            const { entries } = await AddonModData.getEntries(dataid, { ...ONLY_NETWORK, siteId });
            const userId = (await CoreSites.getSite(siteId)).getUserId();

            return findSent(
                entries
                    .filter(({ userid }) => userid === userId)
                    .map(({ contents, id, timecreated }) => ({
                        id,
                        html: getWords(fields, contents),
                        time: timecreated,
                    })),
                { html: words, time: timemodified / 1000 },
                lastId,
            );
        }

        try {
            const { entry } = await AddonModData.getEntry(dataid, entryid, { ...ONLY_NETWORK, siteId });

            return action === 'edit'
                ? hasSameWords(getWords(fields, entry.contents), words)
                : action !== 'delete' && entry.approved === (action === 'approve');
        } catch (error) {
            if (action === 'delete' && CoreUtils.isWebServiceError(error)) {
                return true;
            }
            throw error;
        }
    },

    removeFiles: async (row, siteId) => {
        if (row.action === 'add' || row.action === 'edit') {
            await AddonModDataOffline.removeFiles(row, siteId);
        }
    },
};

/** Sends what people have done with entries, and their ratings. */
@Injectable({ providedIn: 'root' })
export class AddonModDataSyncProvider extends CoreCourseActivitySyncBaseProvider {
    static readonly AUTO_SYNCED = 'addon_mod_data_autom_synced';

    override readonly syncedEvent = AddonModDataSyncProvider.AUTO_SYNCED;
    protected override readonly componentTranslatableString = 'data';
    protected override readonly blockedComponent = DATA_COMPONENT;
    protected override readonly outboxes = [DATA_ACTIONS];

    constructor() {
        super('AddonModDataSyncProvider');
    }

    override getOwnWork({ instance = 0 }: CourseModuleRecord): WorkOfScreen {
        return { service: this, syncId: instance };
    }

    hasRatings(cmId: number, siteId?: string): Promise<boolean> {
        const { AREA, COMPONENT } = DATA_RATINGS;

        return CoreRatingOffline.hasRatings(COMPONENT, AREA, 'module', cmId, undefined, siteId);
    }

    /** Sends all that waits of a database: entries and ratings. */
    async syncDatabase(dataId: number, cmId: number, siteId = CoreSites.getCurrentSiteId()): Promise<SyncResult> {
        const { AREA, COMPONENT } = DATA_RATINGS;
        let result: SyncResult = { updated: false, warnings: [] };

        await allPromises([
            this.syncItem(dataId, siteId).then(entries => (result = entries)),
            CoreRatingSync.syncRatings(COMPONENT, AREA, 'module', cmId, undefined, true, siteId),
        ]);

        return result;
    }
}

export const AddonModDataSync = makeSingleton(AddonModDataSyncProvider);

/** Puts the files of fields into draft areas. The values name these, then. */
function uploadFiles(row: DatabaseOfflineRow, siteId: string): Promise<DatabaseEntryFieldValue[]> {
    return Promise.all(
        readValues(row).map(async item => {
            if (item.subfield !== DATA_SUBFIELDS.FILE) {
                return item;
            }

            const { online, offline } = CoreTextUtils.parseJSON<OfflineFilesSummary>(item.value);
            const files = await AddonModDataOffline.getStoredFiles(row, item.fieldid, item.value, siteId);

            if (files.length < online.length + offline) {
                throw new Error('Files of the entry are missing.');
            }

            return {
                ...item,
                value: String(
                    files.length
                        ? await CoreFileUploader.uploadOrReuploadFiles(files, DATA_COMPONENT, row.dataid, siteId)
                        : 0,
                ),
            };
        }),
    );
}
