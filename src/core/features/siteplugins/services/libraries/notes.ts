/*
 * Lets plug-ins read, delete and synchronise notes that wait on the device. Reading goes to the
 * outbox tables with different conditions, while deleting and synchronising use the app's
 * services, after looking up what plug-ins don't supply.
 */
import { AddonNotes } from '@addons/notes/services/notes';
import { AddonNotesOffline } from '@addons/notes/services/notes-offline';
import { AddonNotesSync, DELETED_NOTES, NEW_NOTES } from '@addons/notes/services/notes-sync';
import type { NotePublishState } from '@addons/notes/services/types';
import { NOTE_PUBLISH_STATES } from '@core/site-protocol/notes';
import { ignoreErrors } from '@core/utils/promises';
import { adapt } from './adapt';
import { readRows, syncAll } from './stored-work';

export const NOTES_OFFLINE = adapt(AddonNotesOffline, {
    getAllNotes: (_, siteId?: string) => readRows(NEW_NOTES, {}, siteId),
    getNotesForCourse: (_, courseid: number, siteId?: string) => readRows(NEW_NOTES, { courseid }, siteId),
    getNotesForUser: (_, userid: number, siteId?: string) => readRows(NEW_NOTES, { userid }, siteId),
    getNotesWithPublishState: (_, publishstate: NotePublishState, siteId?: string) =>
        readRows(NEW_NOTES, { publishstate }, siteId),
    // Takes the first row when several match, and rejects when none does.
    async getNote(_, userid: number, content: string, created: number, siteId?: string) {
        const [note] = await readRows(NEW_NOTES, { userid, content, created }, siteId);

        return note ?? Promise.reject(new Error('No records found.'));
    },
    // The app's method wants the text of the note too, so that is found before the deletion is
    // handed over.
    deleteNote: async (offline, id: number, courseId: number, siteId?: string) =>
        offline.deleteNote(id, await findContent(id, courseId, siteId), courseId, siteId),
    getAllDeletedNotes: (_, siteId?: string) => readRows(DELETED_NOTES, {}, siteId),
});

export const NOTES_SYNC = adapt(AddonNotesSync, {
    syncAllNotes: syncAll,
    syncNotesIfNeeded: (sync, courseId: number, siteId?: string) => sync.syncItemIfNeeded(courseId, siteId),
});

/** The note as the user knows it: one that somebody has changed since isn't deleted unasked. */
async function findContent(id: number, courseId: number, siteId?: string): Promise<string> {
    // A list that can't be read counts as one without notes, so the deletion isn't stopped by it.
    const notes = await ignoreErrors(AddonNotes.getNotes(courseId, undefined, false, true, siteId));
    // The answer has one list for each publish state, named after it; a list that is absent is
    // skipped.
    const known = NOTE_PUBLISH_STATES.flatMap(state => notes?.[`${state}notes`] ?? []);

    return known.find(note => note.id === id)?.content ?? '';
}
