/*
 * Adds, reads and deletes the notes of a course, on the site and on the device. A new note or a
 * deletion first becomes a row on the device, which AddonNotesSync then delivers; the `Online`
 * methods make the requests to the site. Reading takes the site's answer, possibly a stored one,
 * and puts the waiting notes in front. Lists are stored for the whole course and for single people
 * under a common key prefix, so a change has to reach both kinds.
 */
import { Injectable } from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import { CoreWSError } from '@core/classes/errors/wserror';
import { CoreSite } from '@core/classes/site/site';
import type { WSPreSets } from '@core/classes/site/types';
import { CoreUser } from '@core/features/user/services/user';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { REFUSED_NOTE_ID } from '@core/site-protocol/notes';
import { CoreTextFormat } from '@core/site-protocol/text-format';
import { uniqueArray } from '@core/utils/lists';
import { ignoreErrors, promiseWorks } from '@core/utils/promises';
import { readId } from '@core/utils/read-id';
import { waitBriefly } from '@core/utils/wait-briefly';
import { AddonNotesOffline } from './notes-offline';
import { AddonNotesSync, DELETED_NOTES, NEW_NOTES } from './notes-sync';
import type { CourseNotesAnswer, NewNoteEntry, NotePublishState, NoteRecord } from './types';

const CACHE_KEY = 'mmaNotes:';

/** Reads and writes notes about the people of a course, also without a connection. */
@Injectable({ providedIn: 'root' })
export class AddonNotesProvider {
    /**
     * @param text As the user has typed it.
     * @returns Whether the site has it. If not, it gets it later. Rejects when it has refused it.
     */
    async addNote(
        userId: number,
        courseId: number,
        publishState: NotePublishState,
        text: string,
        siteId?: string,
    ): Promise<boolean> {
        // The row exists before anything is sent, so a failing connection can't lose the text.
        const row = await AddonNotesOffline.saveNote(userId, courseId, publishState, text, siteId);

        return AddonNotesSync.deliver(NEW_NOTES, row, siteId);
    }

    /**
     * Sends one note and returns its id, or rejects with the site's message when it is refused. On
     * success it also writes the note into the stored lists, so that it can be seen without
     * another reading.
     */
    async addNoteOnline(
        userId: number,
        courseId: number,
        publishState: NotePublishState,
        text: string,
        siteId?: string,
    ): Promise<number> {
        // The text is escaped before the line breaks are replaced; the other way round the `<br>`
        // would be escaped too. 'a <b' and 'c' on two lines become 'a &lt;b<br>c'.
        const note: NewNoteEntry = {
            userid: userId,
            publishstate: publishState,
            courseid: courseId,
            text: CoreTextUtils.replaceNewLines(CoreTextUtils.escapeHTML(text), '<br>'),
            format: CoreTextFormat.FORMAT_HTML,
        };
        const [result] = await this.addNotesOnline([note], siteId);

        // The request itself succeeds even if the note is refused, so the entry has to be looked
        // at.
        if (result?.noteid === REFUSED_NOTE_ID) {
            throw new CoreWSError({ message: result.errormessage, warningcode: 'notenotadded' });
        }

        const id = readId(result?.noteid);
        const site = await CoreSites.getSite(siteId);
        // Built here because the site returns only the id. `created` is in seconds, by the clock
        // of the site.
        const added: NoteRecord = {
            id,
            userid: userId,
            courseid: courseId,
            content: note.text,
            created: Math.floor(site.clock.now() / 1000),
            usermodified: site.getUserId(),
        };
        // The connection may end before the notes are read again.
        for (const key of [this.getNotesCacheKey(courseId), this.getNotesCacheKey(courseId, userId)]) {
            // A failure here must not reject: the site already has the note, and an error would
            // look as if it hadn't been sent.
            await ignoreErrors(
                site.editWsCacheForKey<CourseNotesAnswer>(key, stored => {
                    // 'personal' gives 'personalnotes', the name of that list in the answer.
                    const kind = `${publishState}notes` as const;
                    // The new note goes first, and comparing ids keeps it from standing there
                    // twice.
                    stored[kind] = uniqueArray([added, ...(stored[kind] ?? [])], 'id');
                }),
            );
        }
        // Comes after the edit: the next reading asks the site again, and the edited lists serve
        // if there is no connection by then.
        await ignoreErrors(this.invalidateNotes(courseId, undefined, siteId));

        return id;
    }

    /** Each note has a result of its own, which tells whether the site has taken it. */
    async addNotesOnline(notes: NewNoteEntry[], siteId?: string): Promise<{ noteid: number; errormessage?: string }[]> {
        const site = await CoreSites.getSite(siteId);

        // Nothing to send gives an empty result without a request.
        return notes.length ? site.write('core_notes_create_notes', { notes }) : [];
    }

    /** Returns like `addNote`. A note that still waits is taken back. Rejects when that was sent meanwhile. */
    async deleteNote(note: NoteRecord, courseId: number, siteId?: string): Promise<boolean> {
        if (note.offline || !note.id) {
            // A sync that is running may be sending this very note, so its outcome is awaited
            // first, though not for long.
            await waitBriefly(AddonNotesSync.waitForSync(courseId, siteId), await CoreSites.getSite(siteId));
            // A waiting note has no id and is found by person, text and time. If no such row is
            // left, it has been sent meanwhile and can't be taken back here.
            if (!(await AddonNotesOffline.deleteOfflineNote(note.userid, note.content, note.created, siteId))) {
                throw new CoreError(Translate.instant('core.contenteditingsynced'));
            }

            return true;
        }

        // The content is stored too, so that a note rewritten on the site in the meantime can be
        // told from the one the user deleted.
        const row = await AddonNotesOffline.deleteNote(note.id, note.content, courseId, siteId);

        return AddonNotesSync.deliver(DELETED_NOTES, row, siteId);
    }

    async deleteNotesOnline(noteIds: number[], courseId: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        await site.write('core_notes_delete_notes', { notes: noteIds }, { responseExpected: false });
        // The notes are gone from the site by now, so trouble with the cache must not make the
        // deletion look failed.
        await ignoreErrors(this.invalidateNotes(courseId, undefined, site.getId()));
    }

    /** Whether the user may write notes in a course. */
    async isPluginAddNoteEnabledForCourse(courseId: number, siteId?: string): Promise<boolean> {
        const site = await CoreSites.getSite(siteId);
        // The site tells only when it is asked to add one. Nobody has this id.
        const note: NewNoteEntry = {
            userid: -1,
            publishstate: 'personal',
            courseid: courseId,
            text: '',
            format: CoreTextFormat.FORMAT_HTML,
        };

        // Only a rejected request counts as "no". A refusal of this one note would come as an
        // entry in a successful answer and still means "yes". It is a `read`, so that the answer
        // can be stored and used again.
        return promiseWorks(
            site.read(
                'core_notes_create_notes',
                { notes: [note] },
                { updateFrequency: CoreSite.FREQUENCY_RARELY, cacheKey: `${CACHE_KEY}add:${courseId}` },
            ),
        );
    }

    /** @param onlyOnline Leaves out what waits on the device. */
    async getNotes(
        courseId: number,
        userId?: number,
        ignoreCache = false,
        onlyOnline = false,
        siteId?: string,
    ): Promise<CourseNotesAnswer> {
        const site = await CoreSites.getSite(siteId);
        // Without the emergency cache a failed request rejects instead of giving old notes.
        const preSets = ignoreCache ? { getFromCache: false, emergencyCache: false } : {};
        const notes = await this.read(site, courseId, userId, preSets);

        if (!onlyOnline) {
            for (const row of await AddonNotesOffline.getNotesForCourseAndUser(courseId, userId, site.getId())) {
                // Each row goes to the very front, so the last one ends up first: rows A and B
                // give B, A and then the site's notes. The list is created if the answer lacks it.
                (notes[`${row.publishstate}notes`] ??= []).unshift({ ...row, offline: true });
            }
        }

        return notes;
    }

    /** Brings up to date what the device has of the notes of a course, and of those about somebody. */
    async renew(courseId: number, userId: number | undefined, siteId: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        // Without a user the set holds `undefined` once, so there is one reading; with user 4
        // there are two. If one fails, the other still counts, and nothing rejects.
        await Promise.allSettled(
            [...new Set([undefined, userId])].map(id => this.read(site, courseId, id, { mustBeStored: true })),
        );
    }

    /** Marks the notes that the site still has, though the user has deleted them. */
    async setOfflineDeletedNotes(notes: NoteRecord[], courseId: number, siteId?: string): Promise<void> {
        const rows = await AddonNotesOffline.getCourseDeletedNotes(courseId, siteId);
        const deletedIds = new Set<number | undefined>(rows.map(({ noteid }) => noteid));

        // Changes the given notes themselves, and also clears the mark where the deletion no
        // longer waits.
        notes.forEach(note => (note.deleted = deletedIds.has(note.id)));
    }

    /** Adds the names and pictures of the people that the notes are about. */
    async getNotesUserData(notes: NoteRecord[]): Promise<NoteRecord[]> {
        if (notes.length) {
            // The course of the first note is used for all, so the notes should belong to one
            // course. A failure doesn't matter, as each profile is asked for below.
            const ids = notes.map(({ userid }) => userid);

            await ignoreErrors(CoreUser.meet(ids, notes[0].courseid));
        }
        await Promise.all(
            notes.map(async note => {
                // Caught for each note, because one missing profile would otherwise reject the
                // whole list.
                try {
                    const { fullname, profileimageurl } = await CoreUser.getProfile(note.userid, note.courseid, true);

                    Object.assign(note, { userfullname: fullname, userprofileimageurl: profileimageurl });
                } catch {
                    note.userfullname = Translate.instant('core.user.userwithid', { id: note.userid });
                }
            }),
        );

        return notes;
    }

    /** Without a user, for everybody in the course. */
    async invalidateNotes(courseId: number, userId?: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        // The prefix matches the list of the whole course and those about each person. A user id
        // of 0 counts as none.
        await (userId
            ? site.invalidateWsCacheForKey(this.getNotesCacheKey(courseId, userId))
            : site.invalidateWsCacheForKeyStartingWith(this.getNotesPrefixCacheKey(courseId)));
    }

    async logView(courseId: number, userId = 0, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        await site.write('core_notes_view_notes', { courseid: courseId, userid: userId });
    }

    /**
     * Course 7 gives 'mmaNotes:notes:7:', and with user 4 'mmaNotes:notes:7:4'.
     */
    getNotesCacheKey(courseId: number, userId?: number): string {
        return `${this.getNotesPrefixCacheKey(courseId)}${userId || ''}`;
    }

    /**
     * The colon at the end matters: without it, dropping the lists of course 7 would also drop
     * those of course 70.
     */
    getNotesPrefixCacheKey(courseId: number): string {
        return `${CACHE_KEY}notes:${courseId}:`;
    }

    /**
     * Leaves `userid` out when there is no user. `preSets` comes last, so a caller can override
     * the defaults.
     */
    private read(
        site: CoreSite,
        courseId: number,
        userId: number | undefined,
        preSets: WSPreSets,
    ): Promise<CourseNotesAnswer> {
        return site.read(
            'core_notes_get_course_notes',
            { courseid: courseId, ...(userId && { userid: userId }) },
            {
                cacheKey: this.getNotesCacheKey(courseId, userId),
                updateFrequency: CoreSite.FREQUENCY_SOMETIMES,
                typeExpected: 'record',
                ...preSets,
            },
        );
    }
}

export const AddonNotes = makeSingleton(AddonNotesProvider);
