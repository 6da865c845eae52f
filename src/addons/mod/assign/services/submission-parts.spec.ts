/*
 * Checks what becomes of a saved submission when the site's copy has changed since its form was
 * opened. A typical test takes a snapshot with describeSubmission(), saves a form that is based on
 * it, lets change() act as the other people, and syncs. Then it compares what the site has and
 * what was refused. The fake site lives in `onSite` and `drafts`, which its web service functions
 * read and write, so the snapshot has to be taken before the change.
 */
import { CoreFileUploader } from '@core/features/fileuploader/services/fileuploader';
import { CoreFile } from '@core/services/file';
import type { FileItem, RemoteFileInfo } from '@core/services/file-helper';
import { CoreFileSession } from '@core/services/file-session';
import { CoreRefusedWork } from '@core/services/refused-work';
import { CoreSites } from '@core/services/sites';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { ignoreErrors } from '@core/utils/promises';
import { valueIsFileEntry } from '@core/utils/values';
import { useAccounts } from '../../../../testing/unit/account';
import { openFiles } from '../../../../testing/unit/files';
import { offline } from '../../../../testing/unit/offline';
import { ASSIGN_COMPONENT } from '../component';
import { ONLINE_TEXT_FIELD } from '../submission/onlinetext/handler';
import { AddonModAssign } from './assign';
import { AddonModAssignHelper } from './assign-helper';
import { AddonModAssignOffline } from './assign-offline';
import { AddonModAssignSync } from './assign-sync';
import { OFFLINE_SITE_SCHEMA } from './database/assign';
import { AddonModAssignSubmissionDelegate } from './submission-delegate';
import type { AssignInputData, AssignSubmissionRecord } from './types';

const COURSE = 7;
const ASSIGN = 14;

/** A file of the site. */
const file = (filename: string, timemodified = 100, filesize = 5): RemoteFileInfo => ({
    ...{ filename, filesize, timemodified },
    fileurl: `https://site.example/${filename}`,
});

/** What somebody has in their form when they save it. */
interface Form {
    text?: string;

    /** Names of files. Those that the site doesn't have are new ones of the device. */
    files?: string[];
}

describe('A submission that others change while its form is open', () => {
    const { app, network, server, signIn } = useAccounts([
        { provide: CORE_SITE_SCHEMAS, useValue: [OFFLINE_SITE_SCHEMA], multi: true },
    ]);
    // Replaced as a whole and not altered in place, so a snapshot that was taken earlier keeps its
    // old text, files and time.
    let onSite: { text: string; files: RemoteFileInfo[]; timemodified: number };
    // Uploaded lists of files. The index of a list is the draft id that the form sends for it.
    let drafts: RemoteFileInfo[][];
    let hasPlace: boolean;

    const describeSubmission = (): AssignSubmissionRecord => ({
        ...{ id: 5, userid: 3, attemptnumber: 0, timecreated: 100, status: 'draft', timemodified: onSite.timemodified },
        plugins: [
            { type: 'onlinetext', name: 'Text', editorfields: [{ name: 'onlinetext', text: onSite.text }] },
            { type: 'file', name: 'Files', fileareas: [{ area: 'files', files: onSite.files }] },
            ...(hasPlace ? [{ type: 'place', name: 'Place' }] : []),
        ],
    });
    // Each change moves the time on by 100, from 100 to 200 for the first, unless `changes` brings
    // a time of its own.
    const change = (changes: Partial<typeof onSite>): void => {
        onSite = { ...onSite, timemodified: onSite.timemodified + 100, ...changes };
    };
    // Fills the file session and the input data as the form would, then saves. It relies on the
    // order of the plug-ins in describeSubmission(): text first, files second.
    const save = async (submission: AssignSubmissionRecord, { text, files }: Form): Promise<boolean> => {
        const [textPlugin, filePlugin] = submission.plugins!;
        const known = filePlugin.fileareas![0].files!;
        // A name that the snapshot has gives the site's record. Another name becomes a file of the
        // device with 5 bytes, as many as file() gives by default, so sizes alone don't tell such
        // files apart.
        const choose = async (name: string): Promise<FileItem> =>
            known.find(({ filename }) => filename === name) ?? CoreFile.writeFile(`tmp/new/${name}`, 'photo');
        // Without `files` the form keeps the snapshot's list, as if nobody had touched it. An
        // empty list is truthy, and so means that all files were removed.
        CoreFileSession.setFiles(ASSIGN_COMPONENT, 1, files ? await Promise.all(files.map(choose)) : known);
        const inputData: AssignInputData = {
            [ONLINE_TEXT_FIELD]: text ?? textPlugin.editorfields![0].text,
            files_filemanager: '1',
        };

        return AddonModAssignHelper.saveSubmission(
            await AddonModAssign.getAssignmentById(COURSE, ASSIGN),
            submission,
            inputData,
        );
    };
    // Sorted, because the order of the files doesn't matter here. Expected lists must therefore be
    // in alphabetical order.
    const getOnSite = (): Form => ({ text: onSite.text, files: onSite.files.map(({ filename }) => filename!).sort() });
    const getRefused = () => CoreRefusedWork.getAll(CoreSites.getCurrentSiteId());

    beforeAll(async () => {
        server.functions = {
            mod_assign_get_assignments: () => ({
                courses: [
                    { assignments: [{ id: ASSIGN, cmid: 90, course: COURSE, name: 'Essay', submissiondrafts: 1 }] },
                ],
            }),
            // Built anew for each request, so a sync sees what others have changed in the
            // meantime.
            mod_assign_get_submission_status: () => ({ lastattempt: { submission: describeSubmission() } }),
            // It takes a missing part for an empty one.
            mod_assign_save_submission: form => {
                // Without a draft id the index is NaN, which finds no list and leaves the
                // submission without files. A test that expects an untouched part to survive thus
                // proves that this part was sent along.
                change({
                    text: form['plugindata[onlinetext_editor][text]'] ?? '',
                    files: drafts[Number(form['plugindata[files_filemanager]'])] ?? [],
                });

                return [];
            },
        };
        await openFiles(app);
        vi.spyOn(CoreFileUploader.instance, 'uploadOrReuploadFiles').mockImplementation(async files => {
            // Also what the site had before is a new file afterwards.
            const time = onSite.timemodified + 1;
            const names = files.map(item => (valueIsFileEntry(item) ? item.name : item.filename!));

            // push() returns the new length, so less 1 it is the index of the added list. The
            // first upload of a test makes two lists and gets the id 1.
            return drafts.push(names.map(name => file(name, time))) - 1;
        });
        await signIn();
        // Read here while the network answers, since save() asks for the assignment again within
        // offline().
        await AddonModAssign.getAssignmentById(COURSE, ASSIGN);
    });

    beforeEach(() => {
        // Draft 0 is an empty list, so ids of real uploads start at 1.
        [drafts, hasPlace] = [[[]], false];
        onSite = { text: '<p>Reeds</p>', files: [file('old.txt')], timemodified: 100 };
        // Some tests put their own answer here to lose requests or receipts.
        network.answer = server.answer;
    });

    // A submission that still waits would otherwise take in the parts of the next test.
    afterEach(() => AddonModAssignOffline.deleteSubmission(ASSIGN));

    // A case without `result` is a conflict: the site keeps what the others made, and one entry is
    // refused. For files, findConflicts() ignores the times of those that stay in the list. So
    // old.txt may go from 100 to 200 if the author keeps it, but with an empty list the same step
    // counts as a change by others.
    test.each<{ title: string; own: Form; other: Partial<typeof onSite>; result?: Form }>([
        {
            title: 'keeps their text if its author only adds a file',
            own: { files: ['old.txt', 'photo.txt'] },
            other: { text: '<p>Reeds and mud</p>' },
            result: { text: '<p>Reeds and mud</p>', files: ['old.txt', 'photo.txt'] },
        },
        {
            title: 'keeps their files if its author only writes',
            own: { text: '<p>Mist</p>' },
            other: { files: [file('mate.txt', 200), file('old.txt')] },
            result: { text: '<p>Mist</p>', files: ['mate.txt', 'old.txt'] },
        },
        {
            title: 'is no conflict if they have sent the same files again with their text',
            own: { files: ['old.txt', 'photo.txt'] },
            other: { text: '<p>Mud</p>', files: [file('old.txt', 200)] },
            result: { text: '<p>Mud</p>', files: ['old.txt', 'photo.txt'] },
        },
        { title: 'does not replace their text unseen', own: { text: '<p>Mist</p>' }, other: { text: '<p>Mud</p>' } },
        {
            title: 'does not delete their files unseen',
            own: { files: ['old.txt', 'photo.txt'] },
            other: { files: [file('mate.txt', 200), file('old.txt')] },
        },
        {
            title: 'does not delete a file unseen that has taken the place of another of its name and size',
            own: { files: [] },
            other: { files: [file('old.txt', 200)] },
        },
    ])('$title', async ({ own, other, result }) => {
        const begun = describeSubmission();
        await offline(() => save(begun, own));
        change(other);
        // Noted before the sync, to show that a refused submission has left the site untouched.
        const others = getOnSite();

        await AddonModAssignSync.syncAssign(ASSIGN);
        expect(getOnSite()).toEqual(result ?? others);
        expect(await getRefused()).toHaveLength(result ? 0 : 1);
    });

    test('is compared as it would be, with the files that its author has left alone', async () => {
        const begun = describeSubmission();
        await offline(() => save(begun, { text: '<p>Mist</p>' }));
        change({ text: '<p>Mud</p>', files: [file('mate.txt')] });
        await AddonModAssignSync.syncAssign(ASSIGN);

        // The text is refused, as Mud is neither what the author began with nor what they wrote.
        // The files part was never changed, so the author's version has to show the site's present
        // mate.txt and not the old.txt of the snapshot.
        const [{ rows }] = await getRefused();
        expect(await AddonModAssignSync.findNewerWork(rows, CoreSites.getCurrentSiteId())).toMatchObject({
            onSite: expect.stringMatching(/Mud.*mate\.txt/),
            own: expect.stringMatching(/Mist.*mate\.txt/),
        });
    });

    test('is its author’s own after each save, also if no receipt arrives and the form knows nothing of it', async () => {
        // Stays the basis of both saves, as in a form that was never loaded again.
        const begun = describeSubmission();
        // The site sends the files again with each text.
        network.answer = request => {
            // The site handles the request first, and just the receipt is lost.
            const response = server.answer(request);

            return request.body['wsfunction'] === 'mod_assign_save_submission' ? undefined : response;
        };
        expect(await save(begun, { text: '<p>Mist</p>' })).toBe(false);
        // Has to end before the answers are restored, or the receipt could arrive after all.
        await ignoreErrors(AddonModAssignSync.waitForSync(ASSIGN));
        network.answer = server.answer;
        expect(getOnSite()).toEqual({ text: '<p>Mist</p>', files: ['old.txt'] });

        // The site's old.txt has a later time by now, through the author's own first save.
        // Compared with the snapshot, findConflicts() would name the files but also set
        // `hasRenewedFiles`, as nothing but the time differs. The removal must go through.
        await offline(() => save(begun, { text: '<p>Mist</p>', files: [] }));
        await AddonModAssignSync.syncAssign(ASSIGN);
        expect([getOnSite(), await getRefused()]).toEqual([{ text: '<p>Mist</p>', files: [] }, []]);
    });

    // Unlike in the test before, the save never reaches the site here.
    test('is not taken for theirs if it has not arrived, although both have as many files', async () => {
        network.answer = request =>
            request.body['wsfunction'] === 'mod_assign_save_submission' ? undefined : server.answer(request);
        expect(await save(describeSubmission(), { files: ['old.txt', 'photo.txt'] })).toBe(false);
        await ignoreErrors(AddonModAssignSync.waitForSync(ASSIGN));
        network.answer = server.answer;
        // Two files, like the author's own list, but mate.txt stands where photo.txt would be. The
        // number of files must not pass for a receipt.
        change({ files: [file('mate.txt', 200, 8), file('old.txt')] });

        await AddonModAssignSync.syncAssign(ASSIGN);
        expect(getOnSite().files).toEqual(['mate.txt', 'old.txt']);
        expect(await getRefused()).toHaveLength(1);
    });

    test('keeps their files also if a part of it can’t wait on the device', async () => {
        AddonModAssignSubmissionDelegate.registerHandler({
            ...{ name: 'place', type: 'place', isEnabled: () => true, isSupportedForEdit: () => true },
            canEditOffline: () => false,
        });
        // Set before the snapshot, which needs the third plug-in for its handler to matter.
        hasPlace = true;
        const begun = describeSubmission();
        change({ files: [file('mate.txt', 200)] });

        // True, as it was sent at once. The file session still holds old.txt from the snapshot,
        // yet the site's mate.txt has to stay.
        expect(await save(begun, { text: '<p>Mist</p>' })).toBe(true);
        expect(getOnSite()).toEqual({ text: '<p>Mist</p>', files: ['mate.txt'] });
    });

    test('was stored by an earlier version of the app: it is sent, and replaces nothing unseen', async () => {
        // Stores a text without `began`, based on the site's time 100.
        const keep = (text: string) =>
            AddonModAssignOffline.saveSubmission(ASSIGN, COURSE, { onlinetext_editor: { text } }, 100, false);
        await keep('<p>Mist</p>');
        await AddonModAssignSync.syncAssign(ASSIGN);
        expect(getOnSite()).toEqual({ text: '<p>Mist</p>', files: ['old.txt'] });

        // Without `began`, findConflicts() would name the text in both halves of this test. What
        // differs is the site's time: still 100 at the first sync, but 500 here, so this text is
        // refused.
        onSite = { ...onSite, text: '<p>Mud</p>', timemodified: 500 };
        await keep('<p>Reeds</p>');
        await AddonModAssignSync.syncAssign(ASSIGN);
        expect([onSite.text, await getRefused()]).toEqual(['<p>Mud</p>', [expect.anything()]]);
    });
});
