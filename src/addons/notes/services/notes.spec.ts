/*
 * Exercises adding, reading, sending and deleting course notes against a fake site, with and
 * without a connection. The web service functions share one list, `onSite`, which plays the part
 * of the site's database, while `setOnline` decides whether the app believes it is connected. A
 * typical case changes something offline, goes online, lets AddonNotesSync send it, and compares
 * what is then read. The account is signed in once for the whole suite, so the list, the lost
 * receipt and the connection are put back before each test.
 */
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { CoreNetwork } from '@core/services/network';
import { CoreRefusedWork } from '@core/services/refused-work';
import { CoreSites } from '@core/services/sites';
import { CoreEvents } from '@core/singletons/events';
import { REFUSED_NOTE_ID } from '@core/site-protocol/notes';
import { useAccounts } from '../../../testing/unit/account';
import { NOTES_OFFLINE_SITE_SCHEMA } from './database/notes';
import { AddonNotes } from './notes';
import { AddonNotesSync, AddonNotesSyncProvider } from './notes-sync';

const COURSE = 7;

describe('AddonNotes', () => {
    const { network, server, signIn } = useAccounts([
        { provide: CORE_SITE_SCHEMAS, useValue: [NOTES_OFFLINE_SITE_SCHEMA], multi: true },
    ]);
    /** What the site has, newest first. */
    let onSite: { id: number; userid: number; content: string; created: number; usermodified: number }[];
    // When set, the next note is created on the site but its answer gets lost. It clears itself
    // after one use, so a second attempt would be answered properly.
    let isReceiptLost: boolean;

    const setOnline = (online: boolean): void => {
        vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(online);
    };
    const getNotes = async (userId?: number) => {
        // Called without a user, so it covers the list of the whole course and those about single
        // people alike. Otherwise a stored answer could hide a change in `onSite`.
        await AddonNotes.invalidateNotes(COURSE);

        return (await AddonNotes.getNotes(COURSE, userId)).coursenotes ?? [];
    };
    // Marks what still waits on the device, so one comparison checks text, order and state
    // together.
    const getTexts = async (userId?: number): Promise<string[]> =>
        (await getNotes(userId)).map(({ content, offline }) => `${content}${offline ? ' (waits)' : ''}`);

    beforeAll(async () => {
        Object.assign(server.functions, {
            // The parameters arrive as strings, and `userid` is missing when the whole course is
            // asked for; then every note passes.
            core_notes_get_course_notes: ({ userid }: Record<string, string>) => ({
                coursenotes: onSite.filter(note => !userid || note.userid === Number(userid)),
                warnings: [],
            }),
            core_notes_create_notes: (sent: Record<string, string>, user: { userid: number }) => {
                // A refusal is an entry in an answer that otherwise succeeds, not a failed
                // request.
                if (sent['notes[0][text]'].includes('rude')) {
                    return [{ noteid: REFUSED_NOTE_ID, errormessage: 'Be kind' }];
                }

                // Put in front to keep the newest first, which also makes `onSite[0]` below the
                // note just added. With one note there, the new id is 101.
                onSite.unshift({
                    id: 100 + onSite.length,
                    userid: Number(sent['notes[0][userid]']),
                    content: sent['notes[0][text]'],
                    created: Math.floor(Date.now() / 1000),
                    usermodified: user.userid,
                });

                return [{ noteid: onSite[0].id }];
            },
            core_notes_delete_notes: (sent: Record<string, string>) => {
                onSite = onSite.filter(({ id }) => id !== Number(sent['notes[0]']));

                return [];
            },
        });
        network.answer = async request => {
            // The site has to answer before the receipt is dropped: the note must exist there
            // although the app sees an error.
            const answer = server.answer(request);
            if (isReceiptLost && request.body['wsfunction'] === 'core_notes_create_notes') {
                isReceiptLost = false;

                return { status: 502, body: '' };
            }

            return answer;
        };
        await signIn();
    });

    beforeEach(async () => {
        // The site begins anew, and with it the ids.
        await CoreSites.getRequiredCurrentSite().getDb().deleteRecords('sync');
        onSite = [{ id: 1, userid: 4, content: 'Old', created: 1, usermodified: 9 }];
        isReceiptLost = false;
        setOnline(true);
    });

    it('keeps notes without a connection, shows them first, and sends each once', async () => {
        setOnline(false);
        expect(await AddonNotes.addNote(4, COURSE, 'course', 'a <b and c>\nd')).toBe(false);
        expect(await AddonNotes.addNote(5, COURSE, 'course', 'Other')).toBe(false);
        setOnline(true);

        // A waiting note shows the text as typed; escaping and line breaks come only with sending.
        expect(await getTexts(4)).toEqual(['a <b and c>\nd (waits)', 'Old']);
        expect(await getTexts()).toHaveLength(3);

        const heard: unknown[] = [];
        const listener = CoreEvents.on(AddonNotesSyncProvider.AUTO_SYNCED, data => heard.push(data));
        // Two runs at once and one for the whole site afterwards must not send a row twice. A
        // repeated 'Other' would show in the list below.
        await Promise.all([AddonNotesSync.syncNotes(COURSE), AddonNotesSync.syncNotes(COURSE)]);
        await AddonNotesSync.syncSite(CoreSites.getCurrentSiteId(), true);
        listener.off();

        // Sorted, since the order in which the two notes were sent doesn't matter here.
        expect((await getTexts()).sort()).toEqual(['Old', 'Other', 'a &lt;b and c&gt;<br>d']);
        // Exactly one event for the course, though two notes were sent and three runs were asked
        // for.
        expect(heard).toEqual([expect.objectContaining({ courseId: COURSE, warnings: [] })]);
    });

    it('has what was sent when the connection ends right after it', async () => {
        // Also stores both lists on the device. `addNoteOnline` edits stored answers, and the
        // second comparison depends on them.
        expect([await getTexts(4), await getTexts()]).toEqual([['Old'], ['Old']]);
        await AddonNotes.addNote(4, COURSE, 'course', 'New');
        setOnline(false);

        expect([await getTexts(4), await getTexts()]).toEqual([
            ['New', 'Old'],
            ['New', 'Old'],
        ]);
    });

    it('has what was sent in the background also without a connection', async () => {
        await Promise.all([getNotes(), getNotes(4)]);
        setOnline(false);
        await AddonNotes.addNote(4, COURSE, 'course', 'New');
        setOnline(true);
        const readings = vi.spyOn(server.functions, 'core_notes_get_course_notes');
        await AddonNotesSync.syncNotes(COURSE);
        // One reading for the whole course and one for user 4, as `renew` makes them. Going
        // offline earlier could leave one of the lists old.
        await vi.waitFor(() => expect(readings).toHaveBeenCalledTimes(2));

        setOnline(false);
        // The requests have been made, but their answers may not be stored yet, so this is tried
        // until both lists have the note.
        await vi.waitFor(async () => {
            const lists = await Promise.all([AddonNotes.getNotes(COURSE), AddonNotes.getNotes(COURSE, 4)]);
            expect(lists.map(({ coursenotes }) => coursenotes?.map(({ content }) => content))).toEqual([
                ['New', 'Old'],
                ['New', 'Old'],
            ]);
        });
    });

    it('recognises a note on the site whose receipt got lost', async () => {
        isReceiptLost = true;
        // The site has the note, but the app got a 502, so the row stays and the result is
        // `false`.
        expect(await AddonNotes.addNote(4, COURSE, 'course', 'New & good')).toBe(false);
        // 'Old', the copy on the site and the copy that waits.
        expect(await getNotes()).toHaveLength(3);

        await AddonNotesSync.syncNotes(COURSE);
        // A second sending would have put 'New &amp; good' here twice.
        expect(await getTexts()).toEqual(['New &amp; good', 'Old']);
    });

    it('keeps a note that the site refuses, with the reason', async () => {
        await expect(AddonNotes.addNote(4, COURSE, 'course', 'A rude one')).rejects.toThrow('Be kind');
        // Refused while the user is present: the error reaches them and no row is left waiting.
        expect(await getTexts()).toEqual(['Old']);

        setOnline(false);
        await AddonNotes.addNote(4, COURSE, 'course', 'Another rude one');
        setOnline(true);
        await AddonNotesSync.syncNotes(COURSE);
        // Refused during a sync, the note stays on the device instead, and the reason goes to
        // CoreRefusedWork.
        expect(await getTexts()).toEqual(['Another rude one (waits)', 'Old']);

        const [work] = await CoreRefusedWork.getAll(CoreSites.getCurrentSiteId());
        expect(work).toMatchObject({ reason: 'Be kind', page: `notes/${COURSE}?userId=4` });
        // The row is kept as JSON and has to be parsed before it can be discarded. With it the
        // waiting note disappears from the list.
        await AddonNotesSync.discard(work.source, JSON.parse(work.row) as object, CoreSites.getCurrentSiteId());
        expect(await getTexts()).toEqual(['Old']);
    });

    it('deletes notes also without a connection', async () => {
        const [note] = await getNotes();
        setOnline(false);
        expect(await AddonNotes.deleteNote(note, COURSE)).toBe(false);
        await AddonNotes.addNote(4, COURSE, 'course', 'Never sent');
        setOnline(true);

        // Waiting notes come before those of the site, which gives this order.
        const [waiting, old] = await getNotes();
        await AddonNotes.setOfflineDeletedNotes([waiting, old], COURSE);
        // The waiting note has no id, so the stored deletion of id 1 marks only the old one.
        expect([waiting.deleted, old.deleted]).toEqual([false, true]);

        // Taken back on the device alone, so this is done at once. The empty list below shows that
        // it never reached the site.
        expect(await AddonNotes.deleteNote(waiting, COURSE)).toBe(true);
        await AddonNotesSync.syncNotes(COURSE);
        expect(onSite).toEqual([]);
    });

    it('deletes no note that a colleague has rewritten meanwhile', async () => {
        const [note] = await getNotes();
        setOnline(false);
        await AddonNotes.deleteNote(note, COURSE);
        setOnline(true);
        // Same id, other content. The deletion was stored together with the content 'Old', so the
        // sync can see the difference.
        onSite[0].content = 'New';

        await AddonNotesSync.syncNotes(COURSE);
        const [shown] = await getNotes();
        await AddonNotes.setOfflineDeletedNotes([shown], COURSE);
        // The deletion has been dropped as well: the note no longer counts as deleted.
        expect(shown).toMatchObject({ content: 'New', deleted: false });
        expect(await CoreRefusedWork.getAll(CoreSites.getCurrentSiteId())).toMatchObject([
            { reason: expect.stringContaining('changed on the site'), page: `notes/${COURSE}` },
        ]);
    });
});
