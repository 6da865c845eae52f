import { AddonNotesOffline } from '@addons/notes/services/notes-offline';
import { AddonNotesSync, DELETED_NOTES, NEW_NOTES } from '@addons/notes/services/notes-sync';
import type { NotePublishState } from '@addons/notes/services/types';
import { adapt } from './adapt';
import { readRows, syncAll } from './stored-work';

export const NOTES_OFFLINE = adapt(AddonNotesOffline, {
    getAllNotes: (_, siteId?: string) => readRows(NEW_NOTES, {}, siteId),
    getNotesForCourse: (_, courseid: number, siteId?: string) => readRows(NEW_NOTES, { courseid }, siteId),
    getNotesForUser: (_, userid: number, siteId?: string) => readRows(NEW_NOTES, { userid }, siteId),
    getNotesWithPublishState: (_, publishstate: NotePublishState, siteId?: string) =>
        readRows(NEW_NOTES, { publishstate }, siteId),
    async getNote(_, userid: number, content: string, created: number, siteId?: string) {
        const [note] = await readRows(NEW_NOTES, { userid, content, created }, siteId);

        return note ?? Promise.reject(new Error('No records found.'));
    },
    getAllDeletedNotes: (_, siteId?: string) => readRows(DELETED_NOTES, {}, siteId),
});

export const NOTES_SYNC = adapt(AddonNotesSync, {
    syncAllNotes: syncAll,
    syncNotesIfNeeded: (sync, courseId: number, siteId?: string) => sync.syncItemIfNeeded(courseId, siteId),
});
