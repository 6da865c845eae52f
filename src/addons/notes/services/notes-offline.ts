import { Injectable } from '@angular/core';
import { sortOut } from '@core/classes/outbox/rows';
import { getContentKey } from '@core/classes/outbox/same-text';
import { storeWork } from '@core/classes/outbox/store-work';
import { CoreSites } from '@core/services/sites';
import { CoreTimeUtils } from '@core/services/utils/time';
import { makeSingleton } from '@core/singletons/singletons';
import { CoreTextFormat } from '@core/site-protocol/text-format';
import { type DeletedNoteRow, NOTES_DELETED_TABLE, NOTES_TABLE, type OfflineNoteRow } from './database/notes';
import type { NotePublishState } from './types';

/** Keeps notes, and the wish to delete some, until the site has them. */
@Injectable({ providedIn: 'root' })
export class AddonNotesOfflineProvider {
    /** @param content As the user has typed it. */
    async saveNote(
        userId: number,
        courseId: number,
        publishState: NotePublishState,
        content: string,
        siteId?: string,
    ): Promise<OfflineNoteRow> {
        const created = CoreTimeUtils.timestamp();
        const row: OfflineNoteRow = {
            userid: userId,
            courseid: courseId,
            publishstate: publishState,
            content,
            format: CoreTextFormat.FORMAT_HTML,
            created,
            lastmodified: created,
        };
        await storeWork(await CoreSites.getSite(siteId), NOTES_TABLE, [row]);

        return row;
    }

    /** The notes of a course that wait, about everybody or one user. */
    async getNotesForCourseAndUser(courseId: number, userId = 0, siteId?: string): Promise<OfflineNoteRow[]> {
        const db = await CoreSites.getSiteDb(siteId);

        return db.getRecords(NOTES_TABLE, { courseid: courseId, ...(userId && { userid: userId }) });
    }

    /** Resolves with whether it was still there. */
    async deleteOfflineNote(userId: number, content: string, created: number, siteId?: string): Promise<boolean> {
        const db = await CoreSites.getSiteDb(siteId);

        return (await db.deleteRecords(NOTES_TABLE, { userid: userId, content, created })) > 0;
    }

    /** Remembers that a note of the site is to be deleted. */
    async deleteNote(noteId: number, content: string, courseId: number, siteId?: string): Promise<DeletedNoteRow> {
        const db = await CoreSites.getSiteDb(siteId);
        const row = {
            noteid: noteId,
            deleted: CoreTimeUtils.timestamp(),
            courseid: courseId,
            seen: getContentKey(content),
        };
        await db.insertRecord(NOTES_DELETED_TABLE, row);

        return row;
    }

    async undoDeleteNote(noteId: number, siteId?: string): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);

        await db.deleteRecords(NOTES_DELETED_TABLE, { noteid: noteId });
    }

    /** The notes that are to be deleted. One that somebody has changed since stays until the user decides again. */
    async getCourseDeletedNotes(courseId: number, siteId?: string): Promise<DeletedNoteRow[]> {
        const db = await CoreSites.getSiteDb(siteId);
        const rows = await db.getRecords<DeletedNoteRow>(NOTES_DELETED_TABLE, { courseid: courseId });

        return (await sortOut(db, NOTES_DELETED_TABLE, rows)).waiting;
    }
}

export const AddonNotesOffline = makeSingleton(AddonNotesOfflineProvider);
