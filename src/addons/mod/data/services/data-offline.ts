import { Injectable } from '@angular/core';
import { sortOut } from '@core/classes/outbox/rows';
import { storeWork } from '@core/classes/outbox/store-work';
import { CoreFileUploader, type OfflineFilesSummary } from '@core/features/fileuploader/services/fileuploader';
import { CoreFile } from '@core/services/file';
import type { FileItem } from '@core/services/file-helper';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { makeSingleton } from '@core/singletons/singletons';
import { ignoreErrors } from '@core/utils/promises';
import { DATA_ENTRY_TABLE, type DatabaseOfflineActionName, type DatabaseOfflineRow } from './database/data';
import type { DatabaseEntryFieldValue } from './types';

type EntryKey = Pick<DatabaseOfflineRow, 'dataid' | 'entryid'>;

type EntryAction = Pick<DatabaseOfflineRow, 'action' | 'courseid' | 'dataid' | 'entryid'> &
    Partial<Pick<DatabaseOfflineRow, 'groupid' | 'isfiltered' | 'knownentry' | 'knowntime'>> & {
        fields?: DatabaseEntryFieldValue[];
    };

/** Keeps what people do with entries until the site knows it. */
@Injectable({ providedIn: 'root' })
export class AddonModDataOfflineProvider {
    /** Takes the place of the same action that waits already. */
    async saveEntry(action: EntryAction, siteId?: string): Promise<DatabaseOfflineRow> {
        const { fields = [], groupid = 0, isfiltered = null, knownentry = null, knowntime = null, ...what } = action;
        const site = await CoreSites.getSite(siteId);
        const row = {
            ...what,
            groupid,
            isfiltered,
            knownentry,
            knowntime,
            timemodified: site.clock.now(),
            fields: JSON.stringify(fields),
        };

        await storeWork(site, DATA_ENTRY_TABLE, [row]);

        return row;
    }

    /** All that was done with an entry and the site doesn't have, also what it has refused. */
    getEntryActions(dataid: number, entryid: number, siteId?: string): Promise<DatabaseOfflineRow[]> {
        return this.read({ dataid, entryid }, siteId);
    }

    /**
     * In which way entries are others than on the site, oldest first. What was written stays so after a refusal. A deletion or an
     * approval that was refused doesn't come.
     */
    async getDatabaseEntries(dataid: number, siteId?: string, entryid?: number): Promise<DatabaseOfflineRow[]> {
        const rows = await this.read(entryid === undefined ? { dataid } : { dataid, entryid }, siteId);
        const { refused } = await sortOut(await CoreSites.getSiteDb(siteId), DATA_ENTRY_TABLE, rows);

        return rows.filter(row => row.action === 'add' || row.action === 'edit' || !refused.includes(row));
    }

    /** Takes an action back. Resolves with whether it was still there. */
    async deleteEntry(
        dataid: number,
        entryid: number,
        action: DatabaseOfflineActionName,
        siteId?: string,
    ): Promise<boolean> {
        const db = await CoreSites.getSiteDb(siteId);

        return (await db.deleteRecords(DATA_ENTRY_TABLE, { dataid, entryid, action })) > 0;
    }

    /** The entry is gone from the site: so is what else was done with it. */
    async forgetChanges({ dataid, entryid }: EntryKey, siteId: string): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);

        await db.deleteRecordsSelect(DATA_ENTRY_TABLE, "dataid = ? AND entryid = ? AND action <> 'delete'", [
            dataid,
            entryid,
        ]);
        await this.removeFiles({ dataid, entryid }, siteId);
    }

    /** Whether something waits to be sent. What the site has refused doesn't. */
    async hasOfflineData(dataid: number, siteId?: string): Promise<boolean> {
        return this.isWaiting({ dataid }, siteId);
    }

    isDeletionWaiting({ dataid, entryid }: EntryKey, siteId: string): Promise<boolean> {
        return this.isWaiting({ dataid, entryid, action: 'delete' }, siteId);
    }

    /** Keeps the files of a field. The result is the field's value until they are sent. */
    storeFiles(
        key: EntryKey,
        fieldId: number,
        files: readonly FileItem[],
        siteId?: string,
    ): Promise<OfflineFilesSummary> {
        return CoreFileUploader.storeFilesToUpload(`${getFolder(key, siteId)}/${fieldId}`, files);
    }

    async getStoredFiles(key: EntryKey, fieldId: number, value: string, siteId?: string): Promise<FileItem[]> {
        const summary = CoreTextUtils.parseJSON<OfflineFilesSummary | null>(value, null);

        return summary
            ? ignoreErrors(
                  CoreFileUploader.getStoredFilesFromOfflineFilesObject(
                      summary,
                      `${getFolder(key, siteId)}/${fieldId}`,
                  ),
                  [],
              )
            : [];
    }

    async removeFiles(key: EntryKey, siteId?: string): Promise<void> {
        await ignoreErrors(CoreFile.removeDir(getFolder(key, siteId)));
    }

    private async isWaiting(conditions: Partial<DatabaseOfflineRow>, siteId?: string): Promise<boolean> {
        const db = await CoreSites.getSiteDb(siteId);

        return (await sortOut(db, DATA_ENTRY_TABLE, await this.read(conditions, siteId))).waiting.length > 0;
    }

    private async read(conditions: Partial<DatabaseOfflineRow>, siteId?: string): Promise<DatabaseOfflineRow[]> {
        const db = await CoreSites.getSiteDb(siteId);

        return db.getRecords<DatabaseOfflineRow>(DATA_ENTRY_TABLE, conditions, 'timemodified');
    }
}

export const AddonModDataOffline = makeSingleton(AddonModDataOfflineProvider);

/** Below the folder of what waits. */
export const getFilesFolder = ({ dataid, entryid }: EntryKey): string => `offlinedatabase/${dataid}/${entryid}`;

function getFolder(key: EntryKey, siteId = CoreSites.getCurrentSiteId()): string {
    return `${CoreFile.getUnsentFolder(siteId)}/${getFilesFolder(key)}`;
}
