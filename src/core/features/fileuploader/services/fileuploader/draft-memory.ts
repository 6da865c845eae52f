import { CoreFile } from '@core/services/file';
import type { FileItem } from '@core/services/file-helper';
import { getFileUrl } from '@core/services/file/remote-file';
import { CoreSites } from '@core/services/sites';
import { ignoreErrors } from '@core/utils/promises';
import { valueIsFileEntry } from '@core/utils/values';
import { DRAFTS_TABLE, type DraftRow } from '../database/drafts';

/** Milliseconds after which a draft area isn't used any more. Sites keep them for some days. */
const LIFETIME = 6 * 60 * 60 * 1000;

/** Remembers how much of a list of files lies in a draft area already, for the next try. */
export class DraftMemory {
    private constructor(
        private readonly files: string,
        private readonly siteId: string,
        /** 0 as long as there is no area. */
        readonly itemId: number,
        /** How many files are there, from the first on. */
        readonly arrived: number,
    ) {}

    static async open(files: readonly FileItem[], siteId: string): Promise<DraftMemory> {
        const key = JSON.stringify(await Promise.all(files.map(describe)));
        const db = await CoreSites.getSiteDb(siteId);
        const [row] = (await ignoreErrors(db.getRecords<DraftRow>(DRAFTS_TABLE, { files: key }))) ?? [];
        const age = row ? Date.now() - row.time : -1;

        return age >= 0 && age < LIFETIME
            ? new DraftMemory(key, siteId, row.itemid, row.arrived)
            : new DraftMemory(key, siteId, 0, 0);
    }

    /** What can't be written down is only sent again. */
    async remember(itemid: number, arrived: number): Promise<void> {
        const db = await CoreSites.getSiteDb(this.siteId);
        const time = Date.now();

        await ignoreErrors(db.insertRecord(DRAFTS_TABLE, { files: this.files, itemid, arrived, time }));
        await ignoreErrors(db.deleteRecordsSelect(DRAFTS_TABLE, 'time < ?', [time - LIFETIME]));
    }
}

/** Differs for files that aren't the same. */
async function describe(file: FileItem): Promise<unknown[]> {
    if (!valueIsFileEntry(file)) {
        return [getFileUrl(file), file.filesize, file.timemodified];
    }

    const { size, modificationTime } = await CoreFile.getMetadata(file);

    return [file.toURL(), size, modificationTime.getTime()];
}
