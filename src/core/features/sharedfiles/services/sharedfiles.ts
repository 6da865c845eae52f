/*
 * Tells new files in the inbox from those already dealt with, by marks in a table, and keeps files
 * in a folder for each account. checkIOSNewFiles marks a file before handing it out; one that is
 * still there with its mark at a later search is deleted, and the mark goes too. Whatever touches
 * the marks waits until initializeDatabase has run, so calls may come earlier. Storing is
 * independent of the marks: it moves a file and announces it with an event.
 */
import { Injectable } from '@angular/core';
import { Md5 } from 'ts-md5';
import type { SQLiteDB } from '@core/classes/sqlitedb';
import type { FileEntry, FileSystemEntry } from '@core/native/file-system';
import { CoreApp } from '@core/services/app';
import { CoreFile } from '@core/services/file';
import { CoreSites } from '@core/services/sites';
import { CoreMimetypeUtils } from '@core/services/utils/mimetype';
import { CoreEvents } from '@core/singletons/events';
import { CoreLogger } from '@core/singletons/logger';
import { CorePath } from '@core/singletons/path';
import { makeSingleton } from '@core/singletons/singletons';
import { ignoreErrors, promiseWorks } from '@core/utils/promises';
import { CorePromisedValue } from '@core/utils/promised-value';
import { APP_SCHEMA, SHARED_FILES_TABLE_NAME } from './database/sharedfiles';

/** Where iOS puts what other apps share. */
const INBOX = 'Inbox';

/** Files that other apps have shared with this one, and the folder of each account where they are kept. */
@Injectable({ providedIn: 'root' })
export class CoreSharedFilesProvider {
    static readonly SHARED_FILES_FOLDER = 'sharedfiles';

    protected readonly logger = CoreLogger.getInstance('CoreSharedFilesProvider');
    /**
     * Resolved by initializeDatabase. Until then, reading and writing marks simply waits.
     */
    protected readonly db = new CorePromisedValue<SQLiteDB>();

    async initializeDatabase(): Promise<void> {
        // An error here is passed over so that the next line runs in any case. Otherwise
        // everything that waits for the database would hang.
        await ignoreErrors(CoreApp.createTablesFromSchema(APP_SCHEMA));
        this.db.resolve(CoreApp.getDB());
    }

    /** Hands out a file that was shared since, each only once. */
    async checkIOSNewFiles(): Promise<FileEntry | undefined> {
        this.logger.debug('Search for new files on iOS');

        // An inbox that can't be read counts as empty. The search ends at the first new file: with
        // a marked 'a', a new 'b' and a new 'c' in this order, 'a' is deleted, 'b' is returned and
        // 'c' waits for the next call.
        for (const entry of await ignoreErrors(CoreFile.getDirectoryContents(INBOX), [])) {
            if (entry.isDirectory) {
                continue;
            }

            const id = this.getFileId(entry);
            // A missing mark is a rejection, which promiseWorks turns into false.
            if (!(await promiseWorks(this.isFileTreated(id)))) {
                // Comes before the file is handed out. If the mark can't be written, the call
                // rejects and nobody gets the file.
                await this.markAsTreated(id);
                this.logger.debug(`Found a new file, marked as treated: ${entry.name}`);

                return entry;
            }

            // Not waited for, so a slow or failed deletion doesn't hold up the search for new
            // files.
            void ignoreErrors(this.deleteInboxFile(entry));
        }

        return undefined;
    }

    async deleteInboxFile(entry: FileEntry): Promise<void> {
        this.logger.debug(`Delete inbox file: ${entry.name}`);
        // The file may have been moved away already. Its mark has to go even so, or the next file
        // of that name would be taken for an old one and deleted.
        await ignoreErrors(CoreFile.removeFileByFileEntry(entry));

        try {
            await this.unmarkAsTreated(this.getFileId(entry));
            this.logger.debug(`"${entry.name}" is no longer marked as treated`);
        } catch (error) {
            this.logger.debug(`The mark of "${entry.name}" can't be removed`, error);
            throw error;
        }
    }

    /**
     * Depends on the name alone, not on the content: two files called 'a.txt' share one mark. That
     * is why marks must not outlive their files.
     */
    getFileId(entry: FileEntry): string {
        return Md5.hashStr(entry.name);
    }

    /** Rejects when the file isn't marked. */
    async isFileTreated(fileId: string): Promise<void> {
        await (await this.db).getRecord(SHARED_FILES_TABLE_NAME, { id: fileId });
    }

    async markAsTreated(fileId: string): Promise<void> {
        await (await this.db).insertRecord(SHARED_FILES_TABLE_NAME, { id: fileId });
    }

    async unmarkAsTreated(fileId: string): Promise<void> {
        await (await this.db).deleteRecords(SHARED_FILES_TABLE_NAME, { id: fileId });
    }

    /** What an account has in a folder. Names that say nothing of their type are always among it. */
    async getSiteSharedFiles(siteId?: string, path = '', mimetypes?: readonly string[]): Promise<FileSystemEntry[]> {
        const folder = CorePath.concatenatePaths(this.getSiteSharedFilesDirPath(siteId), path);
        // The folder is made when the first file is stored; before that the list is empty.
        const entries = await ignoreErrors(CoreFile.getDirectoryContents(folder), []);

        return entries.filter(({ name }) => {
            const type = CoreMimetypeUtils.getMimeType(CoreMimetypeUtils.getFileExtension(name));

            // With ['text/plain'], 'photo.png' drops out because its type is known and different.
            // Without a list of types everything stays.
            return !mimetypes || !type || mimetypes.includes(type);
        });
    }

    getSiteSharedFilesDirPath(siteId = CoreSites.getCurrentSiteId()): string {
        return `${CoreFile.getSiteFolder(siteId)}/${CoreSharedFilesProvider.SHARED_FILES_FOLDER}`;
    }

    /** Moves a file into the folder of an account, in the place of one with the same name. */
    async storeFileInSite(
        entry: FileEntry | undefined,
        newName = entry?.name ?? '',
        siteId = CoreSites.getCurrentSiteId(),
    ): Promise<FileEntry | undefined> {
        // With no file or no account nothing is moved and no event is sent.
        if (!entry || !siteId) {
            return undefined;
        }

        const folder = this.getSiteSharedFilesDirPath(siteId);
        // The folder has to be there before the move, as this may be the account's first file.
        await CoreFile.createDir(folder);
        const moved = await CoreFile.moveExternalFile(entry.toURL(), CorePath.concatenatePaths(folder, newName));
        // Sent after the move, so that whoever listens finds the file in its place, under the name
        // it was stored with.
        CoreEvents.trigger(CoreEvents.FILE_SHARED, { siteId, name: newName });

        return moved;
    }
}

export const CoreSharedFiles = makeSingleton(CoreSharedFilesProvider);
