import { Injectable } from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import { storeWork } from '@core/classes/outbox/store-work';
import { inTurn } from '@core/classes/outbox/turns';
import { CoreFileUploader, type OfflineFilesSummary } from '@core/features/fileuploader/services/fileuploader';
import { followFiles } from '@core/features/fileuploader/services/fileuploader/offline-files';
import { CoreFile } from '@core/services/file';
import type { FileItem } from '@core/services/file-helper';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreEvents } from '@core/singletons/events';
import { makeSingleton } from '@core/singletons/singletons';
import { ignoreErrors } from '@core/utils/promises';
import { type GlossaryOfflineRow, OFFLINE_ENTRIES_TABLE_NAME } from './database/glossary';
import { GLOSSARY_ENTRY_ADDED, GLOSSARY_ENTRY_DELETED, GLOSSARY_ENTRY_UPDATED } from './events';

/** What the user has chosen beside the text, under the site's names. */
export type GlossaryEntryOptions = Record<string, boolean | number | string>;

/** An entry as it was written, before it is stored. */
export interface UnsentGlossaryEntry {
    glossaryid: number;
    courseid: number;
    concept: string;
    definition: string;
    options: GlossaryEntryOptions;
    files: readonly FileItem[];
}

const FOLDER = 'offlineglossary';

/** How much of a concept stands in the name of its folder: file systems know an end. */
const FOLDER_NAME_LENGTH = 60;

/** Keeps entries, with their files, until the site has them. */
@Injectable({ providedIn: 'root' })
export class AddonModGlossaryOfflineProvider {
    async addOfflineEntry(
        entry: UnsentGlossaryEntry,
        timecreated: number,
        siteId = CoreSites.getCurrentSiteId(),
    ): Promise<GlossaryOfflineRow> {
        const row = await inTurn(siteId, OFFLINE_ENTRIES_TABLE_NAME, () => this.store(entry, timecreated, siteId));
        this.announce(GLOSSARY_ENTRY_ADDED, row, siteId);

        return row;
    }

    /** Takes the place of an entry that still waits. Rejects when it doesn't: the site has it by now. */
    async updateOfflineEntry(
        stored: GlossaryOfflineRow,
        entry: UnsentGlossaryEntry,
        siteId = CoreSites.getCurrentSiteId(),
    ): Promise<GlossaryOfflineRow> {
        const row = await inTurn(siteId, OFFLINE_ENTRIES_TABLE_NAME, async () => {
            await this.getOfflineEntry(stored.glossaryid, stored.timecreated, siteId);

            return this.store(entry, stored.timecreated, siteId, stored);
        });
        // Concepts that differ in their signs alone share a folder.
        if (getFilesFolder(row) !== getFilesFolder(stored)) {
            await this.removeFiles(stored, siteId);
        }
        this.announce(GLOSSARY_ENTRY_UPDATED, row, siteId);

        return row;
    }

    /** Removes an entry, with its files. */
    async deleteOfflineEntry(entry: GlossaryOfflineRow, siteId?: string): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);

        await db.deleteRecords(OFFLINE_ENTRIES_TABLE_NAME, getKey(entry));
        await this.removeFiles(entry, siteId);
        this.announce(GLOSSARY_ENTRY_DELETED, entry, siteId);
        // The site may have refused it.
        CoreEvents.trigger('refused_work_changed', {}, siteId ?? CoreSites.getCurrentSiteId());
    }

    /** Rejects when there is none. */
    async getOfflineEntry(glossaryid: number, timecreated: number, siteId?: string): Promise<GlossaryOfflineRow> {
        const [row] = await this.read({ glossaryid, timecreated }, siteId);

        if (!row) {
            throw new CoreError('Entry not found.');
        }

        return row;
    }

    getGlossaryOfflineEntries(glossaryid: number, siteId?: string): Promise<GlossaryOfflineRow[]> {
        return this.read({ glossaryid }, siteId);
    }

    /** Whether another entry that waits has the concept. */
    async isConceptUsed(glossaryid: number, concept: string, timeCreated?: number, siteId?: string): Promise<boolean> {
        const rows = await ignoreErrors(this.read({ glossaryid, concept }, siteId), []);

        return rows.some(({ timecreated }) => timecreated !== timeCreated);
    }

    async getFiles({ attachments, ...row }: GlossaryOfflineRow, siteId?: string): Promise<FileItem[]> {
        const summary = attachments && CoreTextUtils.parseJSON<OfflineFilesSummary | null>(attachments, null);

        return summary ? CoreFileUploader.getStoredFilesFromOfflineFilesObject(summary, getFolder(row, siteId)) : [];
    }

    /** The files of a form whose entry was stored again. Under another word, those that had been stored before are elsewhere. */
    async followFiles(files: FileItem[], row: GlossaryOfflineRow, siteId?: string): Promise<FileItem[]> {
        return followFiles(files, FOLDER, await this.getFiles(row, siteId));
    }

    async removeFiles(row: GlossaryOfflineRow, siteId?: string): Promise<void> {
        await ignoreErrors(CoreFile.removeDir(getFolder(row, siteId)));
    }

    private async read(conditions: Partial<GlossaryOfflineRow>, siteId?: string): Promise<GlossaryOfflineRow[]> {
        const site = await CoreSites.getSite(siteId);
        const own = { ...conditions, userid: site.getUserId() };

        return site.getDb().getRecords<GlossaryOfflineRow>(OFFLINE_ENTRIES_TABLE_NAME, own);
    }

    private async store(
        { files, options, ...entry }: UnsentGlossaryEntry,
        timecreated: number,
        siteId?: string,
        /** The concept is part of the key. */
        replaced?: GlossaryOfflineRow,
    ): Promise<GlossaryOfflineRow> {
        const site = await CoreSites.getSite(siteId);
        const row = {
            ...entry,
            definitionformat: 'html',
            userid: site.getUserId(),
            timecreated,
            options: JSON.stringify(options),
            attachments: null as string | null,
        };

        if (files.length) {
            const summary = await CoreFileUploader.storeFilesToUpload(getFolder(row, site.getId()), files);
            row.attachments = JSON.stringify(summary);
        } else {
            // What was stored before may have had some.
            await this.removeFiles(row, site.getId());
        }
        await storeWork(site, OFFLINE_ENTRIES_TABLE_NAME, [row], getKey(replaced ?? row));

        return row;
    }

    private announce(
        event: string,
        { glossaryid: glossaryId, timecreated }: GlossaryOfflineRow,
        siteId?: string,
    ): void {
        CoreEvents.trigger(event, { glossaryId, timecreated }, siteId ?? CoreSites.getCurrentSiteId());
    }
}

export const AddonModGlossaryOffline = makeSingleton(AddonModGlossaryOfflineProvider);

/** Below the folder of what waits. */
export function getFilesFolder({
    glossaryid,
    concept,
    timecreated,
}: Pick<GlossaryOfflineRow, 'glossaryid' | 'concept' | 'timecreated'>): string {
    const name = CoreTextUtils.removeSpecialCharactersForFiles(concept).substring(0, FOLDER_NAME_LENGTH).trim();

    return `${FOLDER}/${glossaryid}/newentry_${name}_${timecreated}`;
}

function getFolder(
    row: Pick<GlossaryOfflineRow, 'glossaryid' | 'concept' | 'timecreated'>,
    siteId = CoreSites.getCurrentSiteId(),
): string {
    return `${CoreFile.getUnsentFolder(siteId)}/${getFilesFolder(row)}`;
}

function getKey({ glossaryid, concept, timecreated }: GlossaryOfflineRow): Partial<GlossaryOfflineRow> {
    return { glossaryid, concept, timecreated };
}
