/*
 * Describes two outboxes, one for new notes and one for deletions, and lets the shared sync code
 * empty them for a course at a time. Each says how a row is sent, how it is shown to the user and
 * how cached notes are renewed. New notes can also be looked up on the site, so that one which has
 * already arrived is recognised, while deletions are checked against the text that the user saw.
 */
import { Injectable } from '@angular/core';
import type { Outbox, OutboxItem, SyncResult } from '@core/classes/outbox/outbox';
import { CoreOutboxSyncProvider } from '@core/classes/outbox/outbox-sync';
import { findSent, getContentKey } from '@core/classes/outbox/same-text';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { NOTE_PUBLISH_STATES } from '@core/site-protocol/notes';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { type DeletedNoteRow, NOTES_DELETED_TABLE, NOTES_TABLE, type OfflineNoteRow } from './database/notes';
import { AddonNotes } from './notes';

export const NEW_NOTES: Outbox<OfflineNoteRow> = {
    table: NOTES_TABLE,
    hasDraft: true,
    getItem: row => ({
        ...getItem(row),
        text: CoreTextUtils.escapeHTML(row.content),
        page: `notes/${row.courseid}?userId=${row.userid}`,
    }),
    send: async ({ userid, courseid, publishstate, content }, siteId) => ({
        newId: await AddonNotes.addNoteOnline(userid, courseid, publishstate, content, siteId),
    }),

    async isOnSite(row, siteId, lastId, since) {
        const ownId = (await CoreSites.getSite(siteId)).getUserId();
        const notes = await AddonNotes.getNotes(row.courseid, row.userid, true, true, siteId);

        // Only the user's own notes in the same group of readers can be the one that was sent. The
        // typed text is escaped for the comparison, because the site's content is treated as HTML.
        return findSent(
            (notes[`${row.publishstate}notes`] ?? [])
                .filter(({ usermodified }) => usermodified === ownId)
                .map(({ id = 0, content, created }) => ({ id, html: content, time: created })),
            { html: CoreTextUtils.escapeHTML(row.content), time: since },
            lastId,
        );
    },

    takeBack: ({ courseid }, siteId, id) => AddonNotes.deleteNotesOnline([id], courseid, siteId),
    whenSent: ({ courseid }, siteId) => AddonNotes.invalidateNotes(courseid, undefined, siteId),
    renew: ({ courseid, userid }, { siteId }) => AddonNotes.renew(courseid, userid, siteId),
};

export const DELETED_NOTES: Outbox<DeletedNoteRow> = {
    table: NOTES_DELETED_TABLE,
    isTrivial: true,
    getItem: row => ({
        ...getItem(row),
        name: Translate.instant('addon.notes.notes'),
        label: Translate.instant('core.delete'),
        page: `notes/${row.courseid}`,
    }),
    send: ({ noteid, courseid }, siteId) => AddonNotes.deleteNotesOnline([noteid], courseid, siteId),

    versions: {
        column: 'seen',

        // The row does not say who could read the note, so the lists of all groups are searched
        // for its id. If it is in none of them, there is no version to report and the result is
        // undefined.
        async read({ courseid, noteid }, siteId) {
            const notes = await AddonNotes.getNotes(courseid, undefined, true, true, siteId);
            const note = NOTE_PUBLISH_STATES.flatMap(state => notes[`${state}notes`] ?? []).find(
                ({ id }) => id === noteid,
            );

            return (
                note && {
                    id: getContentKey(note.content),
                    reason: Translate.instant('core.warningchangedonsite'),
                    compare: () => ({ onSite: note.content }),
                }
            );
        },
    },

    renew: ({ courseid }, { siteId }) => AddonNotes.renew(courseid, undefined, siteId),
};

/** Sends notes, and deletes those that the user has deleted without a connection, course by course. */
@Injectable({ providedIn: 'root' })
export class AddonNotesSyncProvider extends CoreOutboxSyncProvider {
    static readonly AUTO_SYNCED = 'addon_notes_autom_synced';

    /**
     * The list page listens for this very string, so the two have to change together.
     */
    override readonly syncedEvent = AddonNotesSyncProvider.AUTO_SYNCED;
    protected override readonly componentTranslatableString = 'addon.notes.notes';
    protected override readonly outboxes = [NEW_NOTES, DELETED_NOTES];

    constructor() {
        super('AddonNotesSync');
    }

    syncNotes(courseId: number, siteId?: string): Promise<SyncResult> {
        return this.syncItem(courseId, siteId);
    }
}

export const AddonNotesSync = makeSingleton(AddonNotesSyncProvider);

/**
 * The course is the unit of syncing, so `syncNotes(7)` covers the rows whose `courseid` is 7, and
 * the event carries the id by which the list page picks its own. Inside the outboxes above, a bare
 * `getItem` means this function and not their property of the same name.
 */
function getItem({ courseid: courseId }: { courseid: number }): OutboxItem {
    return { syncId: courseId, courseId, event: { courseId } };
}
