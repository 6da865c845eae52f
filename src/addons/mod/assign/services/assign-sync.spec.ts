/*
 * Runs the services for assignments against a pretend site, whose state is held in a few variables
 * and whose functions note in a list what reaches them. A test writes or grades through the same
 * services as the forms do, mostly while the connection is cut, and then lets the sync send it.
 * What counts afterwards is where the work has ended: on the site, still waiting on the device, or
 * refused with a reason. The functions of the site are set up once, its state before each test,
 * and the rows on the device are deleted after each one, so tests must not lean on what an earlier
 * one has saved.
 */
import { CoreCanceledError } from '@core/classes/errors/cancelederror';
import { ReadingStrategy } from '@core/classes/site/types';
import type { FileEntry } from '@core/native/file-system';
import { CoreFileUploader } from '@core/features/fileuploader/services/fileuploader';
import { CoreFile } from '@core/services/file';
import type { FileItem } from '@core/services/file-helper';
import { CoreFileSession } from '@core/services/file-session';
import { CoreRefusedWork } from '@core/services/refused-work';
import { CoreSites } from '@core/services/sites';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { CoreSync } from '@core/services/sync';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTimeUtils } from '@core/services/utils/time';
import { ASSIGN_WARNINGS } from '@core/site-protocol/assign';
import { ignoreErrors } from '@core/utils/promises';
import { valueIsFileEntry } from '@core/utils/values';
import { CoreEvents } from '@core/singletons/events';
import { useAccounts } from '../../../../testing/unit/account';
import { offline } from '../../../../testing/unit/offline';
import { FakeUploads } from '../../../../testing/unit/uploads';
import { syncWhileStoring } from '../../../../testing/unit/sync-while-storing';
import { openFiles } from '../../../../testing/unit/files';
import { ASSIGN_COMPONENT } from '../component';
import { AddonModAssignSubmissionOnlineTextHandler, ONLINE_TEXT_FIELD } from '../submission/onlinetext/handler';
import { AddonModAssign } from './assign';
import { AddonModAssignHelper } from './assign-helper';
import { AddonModAssignOffline } from './assign-offline';
import { AddonModAssignSync, AddonModAssignSyncProvider } from './assign-sync';
import { OFFLINE_SITE_SCHEMA, SUBMISSIONS_GRADES_TABLE } from './database/assign';
import { findOtherRefusedGrades } from './refused-grades';
import { AddonModAssignSubmissionDelegate, type AssignSubmissionPluginHandler } from './submission-delegate';
import type { AssignGrading, AssignPluginRecord, AssignRecord, AssignSubmissionRecord } from './types';

const COURSE = 7;
const ASSIGN = 12;
const ME = 3;
/**
 * This number has two meanings: as a user it is this student, as the number of somebody hidden the
 * site maps it to OTHER_STUDENT. With isblind 1, a grade for 40 therefore belongs to user 41.
 */
const STUDENT = 40;
const OTHER_STUDENT = 41;

type Form = Record<string, string>;
/**
 * The method is optional in a handler, and Parameters takes no type that may be undefined.
 */
type PrepareSyncData = NonNullable<AssignSubmissionPluginHandler['prepareSyncData']>;

describe('Work on assignments that waits', () => {
    const uploads = new FakeUploads();
    // The tables for waiting work are added to those of each site. Without them there is nothing
    // that saveSubmission and submitGradingForm could write to.
    const { app, network, server, signIn } = useAccounts([
        { provide: CORE_SITE_SCHEMAS, useValue: [OFFLINE_SITE_SCHEMA], multi: true },
        uploads.provider,
    ]);

    /** What the site has got, by the names of its functions. */
    let sent: string[];

    /** The site's own state. */
    let onSite: {
        /**
         * What the made-up plug-in of one test has sent. It is undefined until a save brings it.
         */
        place?: string;
        text: string;
        files: string[];
        /**
         * Kept apart from the time of the submission, since a save without files leaves it alone:
         * after one that brings text alone, timemodified goes from 100 to 110 and this stays 100.
         */
        filestime: number;
        status: string;
        timemodified: number;
        attempt: number;
    };
    // Neither this nor takesFiles is set back before each test. A test that changes one of them
    // has to put it back itself.
    let placePlugin: AssignPluginRecord[] = [];
    let takesFiles = true;
    // By user id, the last grade that the site has accepted. It knows no attempts: a second grade
    // for the same user takes the place of the first.
    let grades: Record<string, { grade: string; grader: number; timemodified: number }>;

    // Builds a new record on each call, so one that was taken earlier stays as it was when the
    // site moves on. Tests use that for a screen which has not been read anew. The text has to
    // stay the first plug-in, because getTextInForm and others read it by its position.
    const describeSubmission = (): AssignSubmissionRecord => ({
        id: 5,
        userid: ME,
        attemptnumber: onSite.attempt,
        timecreated: 100,
        timemodified: onSite.timemodified,
        status: onSite.status,
        plugins: [
            { type: 'onlinetext', name: 'Text', editorfields: [{ name: 'onlinetext', text: onSite.text }] },
            ...(takesFiles
                ? [
                      {
                          type: 'file',
                          name: 'Files',
                          fileareas: [
                              {
                                  area: 'files',
                                  files: onSite.files.map(filename => ({ filename, timemodified: onSite.filestime })),
                              },
                          ],
                      },
                  ]
                : []),
            ...placePlugin,
        ],
    });
    const getAssign = (): Promise<AssignRecord> => AddonModAssign.getAssignmentById(COURSE, ASSIGN);
    // Saves as the form does: the files go into the session under the number 1, and the form data
    // refers to them by it. The result is false when the work stays on the device. The submission
    // is the version that the form was opened with, which a test may hand in out of date to bring
    // about a conflict.
    const write = async (
        text: string,
        files: FileEntry[] = [],
        submission = describeSubmission(),
    ): Promise<boolean> => {
        CoreFileSession.setFiles(ASSIGN_COMPONENT, 1, files);

        // Without files, the field for them is left out altogether instead of being sent empty: 0
        // spreads to nothing. The form then says nothing about files, which is not the same as
        // taking them away.
        return AddonModAssignHelper.saveSubmission(await getAssign(), submission, {
            [ONLINE_TEXT_FIELD]: text,
            ...(files.length && { files_filemanager: '1' }),
        });
    };
    const submit = (): Promise<boolean> =>
        AddonModAssign.submitForGrading(ASSIGN, COURSE, true, describeSubmission().timemodified);
    // The two dates say what the teacher had seen: onlinegradeddate the grade on the site, 0 for
    // none, and onlinesubmissiondate the version of the work. With isblind 1, userid is the number
    // of somebody hidden. The outcome is the same each time and shows up as the 2 at the end of
    // what the site notes.
    const grade = (
        userid: number,
        given: number,
        onlinegradeddate = 0,
        isblind = 0,
        addattempt = 0,
        onlinesubmissiondate = onSite.timemodified,
    ): Promise<boolean> =>
        AddonModAssign.submitGradingForm({
            ...{ assignid: ASSIGN, courseid: COURSE, userid, grade: given, onlinegradeddate, isblind },
            onlinesubmissiondate,
            attemptnumber: onSite.attempt,
            addattempt,
            workflowstate: '',
            applytoall: 0,
            outcomes: { 1000: 2 },
            plugindata: { assignfeedbackcomments_editor: { text: '<p>Well done</p>', format: 1 } },
        } satisfies AssignGrading);
    /** The site does it, and the answer is lost on its way. */
    const loseReceiptOf = async <T>(name: string, act: () => Promise<T>): Promise<T> => {
        const { answer } = network;
        network.answer = request => {
            const response = answer(request);

            // The answer was worked out before this line, so the site has already changed its
            // state. Were the name checked first, the request would not have arrived at all, which
            // is another case than a lost receipt.
            return request.body['wsfunction'] === name ? undefined : response;
        };
        const result = await act();
        network.answer = answer;

        return result;
    };
    const sync = () => AddonModAssignSync.syncAssign(ASSIGN);
    // Of the whole account and of all kinds of work, not just of this assignment.
    const getReasons = async (): Promise<string[]> =>
        (await CoreRefusedWork.getAll(CoreSites.getCurrentSiteId())).map(({ reason }) => reason);
    const getTextInForm = async (submission = describeSubmission()): Promise<string> =>
        AddonModAssignSubmissionOnlineTextHandler.getStartingText(
            await getAssign(),
            submission,
            submission.plugins![0],
        );
    // Refused work is left out, so an empty list alone doesn't show that something was sent. The
    // tests look at what the site has got, or at the reasons, as well.
    const getWaiting = () => AddonModAssignOffline.getAssignSubmissions(ASSIGN);

    beforeAll(async () => {
        Object.assign(server.functions, {
            mod_assign_get_assignments: () => ({
                courses: [
                    { assignments: [{ id: ASSIGN, cmid: 90, course: COURSE, name: 'Essay', submissiondrafts: 1 }] },
                ],
            }),
            // Whoever is asked about, the submission is the same one. Only the feedback depends on
            // the user, and it is left out when there is no grade. Its comment is the text that
            // the helper for grades sends, so a comment of the site and one of the teacher look
            // alike.
            mod_assign_get_submission_status: ({ userid }: Form) => ({
                lastattempt: { submission: describeSubmission() },
                ...(grades[userid] && {
                    feedback: {
                        grade: { ...grades[userid], attemptnumber: 0 },
                        gradeddate: grades[userid].timemodified,
                        plugins: [{ type: 'comments', editorfields: [{ name: 'comments', text: '<p>Well done</p>' }] }],
                    },
                }),
            }),
            // Fields that the form doesn't have stay as they were. Each save makes the submission
            // a draft and moves its time on by 10, so from 100 a save and a submission lead to 110
            // and 120. The sync has to cope with these steps of its own and must not take them for
            // changes made elsewhere.
            mod_assign_save_submission: (form: Form) => {
                sent.push('save');
                const file = uploads.get(form['plugindata[files_filemanager]']);
                const timemodified = onSite.timemodified + 10;
                onSite = {
                    ...onSite,
                    text: form['plugindata[onlinetext_editor][text]'] ?? onSite.text,
                    place: form['plugindata[place]'] ?? onSite.place,
                    ...(file && { files: [file], filestime: timemodified }),
                    status: 'draft',
                    timemodified,
                };

                return [];
            },
            mod_assign_submit_for_grading: () => {
                sent.push('submit');
                // The refusal comes as a warning in an ordinary answer, not as an error. The state
                // stays as it was, yet the attempt is already noted among what was sent.
                if (onSite.text.includes('forbidden')) {
                    return [{ warningcode: 'couldnotsubmitforgrading', message: 'Not like this' }];
                }
                Object.assign(onSite, { status: 'submitted', timemodified: onSite.timemodified + 10 });

                return [];
            },
            mod_assign_submit_grading_form: ({ userid, jsonformdata }: Form) => {
                // The form is a query string that is wrapped in JSON, so it takes two steps to
                // read it. A grade of 70 for user 40 is noted as "grade 40: 70 2".
                const form = new URLSearchParams(JSON.parse(jsonformdata) as string);
                sent.push(`grade ${userid}: ${form.get('grade')} ${form.get(`outcome_1000[${userid}]`)}`);
                if (Number(form.get('grade')) > 100) {
                    return [{ warningcode: 'couldnotsavegrade', message: 'Too high' }];
                }
                // The grade gets the time 2000 whatever the clock says, later than the 1000 and
                // 1500 that tests set for grades of others. The attempt goes up only when the form
                // asks for it, as a missing field counts as 0.
                grades[userid] = { grade: form.get('grade') ?? '', grader: ME, timemodified: 2000 };
                onSite.attempt += Number(form.get('addattempt'));

                return [];
            },
            mod_assign_get_user_mappings: () => ({
                assignments: [{ assignmentid: ASSIGN, mappings: [{ id: STUDENT, userid: OTHER_STUDENT }] }],
            }),
            core_course_get_contents: () => [],
        });
        await openFiles(app);
        await signIn();
        // Asked for once while there is a connection, so that the assignment is known on the
        // device when a test opens and saves a form without one.
        await getAssign();

        // Files of the site have their names as contents.
        const upload = CoreFileUploader.uploadOrReuploadFiles.bind(CoreFileUploader.instance);
        // The real method was bound beforehand; called through the provider, it would now be this
        // one again, without end. Files of the site have no entry on the device that could be
        // uploaded, so each becomes a small local file. With its name as content, old.txt turns up
        // as "old.txt" in the site's list after an upload. Files of the device go through
        // untouched.
        vi.spyOn(CoreFileUploader.instance, 'uploadOrReuploadFiles').mockImplementation(async (files, ...others) => {
            const copy = async (file: FileItem): Promise<FileItem> =>
                valueIsFileEntry(file) ? file : CoreFile.writeFile(`tmp/copies/${file.filename}`, file.filename ?? '');

            return upload(await Promise.all(files.map(copy)), ...others);
        });
    });

    beforeEach(() => {
        // The connection is put back here too, so a test that fails while it is cut doesn't take
        // the next ones with it.
        [sent, uploads.files, grades, network.answer] = [[], [], {}, server.answer];
        onSite = { text: '', files: [], filestime: 100, status: 'new', timemodified: 100, attempt: 0 };
    });

    afterEach(async () => {
        // Without a user, the rows of the account in use are deleted. A test that signs in as
        // somebody else therefore has to change back before it ends. Grades go for all attempts of
        // this one student; those for the other student that aren't sent have to be deleted by the
        // test itself.
        await AddonModAssignOffline.deleteSubmission(ASSIGN);
        await AddonModAssignOffline.deleteSubmissionGrade(ASSIGN, STUDENT);
    });

    test('Text, files and the wish to submit wait together, and are sent once', async () => {
        const file = await CoreFile.writeFile('tmp/notes.txt', 'my notes');

        expect(await offline(() => write('First', [file]))).toBe(false);
        // The files are as they were.
        expect(await offline(() => write('Second'))).toBe(false);
        expect(await offline(submit)).toBe(false);
        expect(sent).toEqual([]);

        // Two at once, as when a timer and the user start one together. Both have to share one
        // run, or the site would get the submission twice.
        await Promise.all([sync(), sync()]);
        expect(sent).toEqual(['save', 'submit']);
        // The content "my notes" comes from the first save. The second form had no field for
        // files, and saveSubmission lays the new plug-in data over the stored, so the entry for
        // the files is still there when the sync reads the row.
        expect(onSite).toMatchObject({ text: '<p>Second</p>', files: ['my notes'], status: 'submitted' });
        expect(await getWaiting()).toEqual([]);
        // The copies on the device have to go together with the row, or the next form would offer
        // files that were already handed in.
        await expect(AddonModAssignHelper.getStoredSubmissionFiles(ASSIGN, 'submission_file')).rejects.toThrow();
    });

    test.each([
        {
            work: 'What was written',
            step: 'preparePluginSubmissionData' as const,
            save: async () => write('Mine', [await CoreFile.writeFile('tmp/mine.txt', 'my film')]),
        },
        {
            work: 'A copy of the last attempt',
            step: 'copyPluginSubmissionData' as const,
            save: async () => AddonModAssignHelper.copyPreviousAttempt(await getAssign(), describeSubmission()),
        },
    ])('$work is sent for its author, though another account comes into use meanwhile', async ({ step, save }) => {
        onSite.text = 'Mine';
        const sending = vi.spyOn(server.functions, 'mod_assign_save_submission');
        const delegate = AddonModAssignSubmissionDelegate.instance;
        const prepare = delegate[step].bind(delegate) as (...args: unknown[]) => Promise<void>;
        // Another account comes into use just before the step goes on. Whatever asks for the
        // current site after that gets the wrong one, so the site has to be settled at the
        // beginning and handed through.
        vi.spyOn(delegate, step).mockImplementationOnce(async (...args: unknown[]) => {
            await signIn('bo');
            await prepare(...args);
        });

        await save();
        await signIn();

        // A function of the site gets the account that calls it as its second argument. Exactly
        // one call by ana means that the work was neither sent as bo nor sent twice.
        expect(sending.mock.calls.map(([, { username }]) => username)).toEqual(['ana']);
        sending.mockRestore();
    });

    test('A file that takes the place of another of its name is sent, whatever gets lost on the way', async () => {
        let seconds = CoreTimeUtils.timestamp();
        // Each look at the clock gives a later second. In real time all four files would be
        // written within one, and their times could not tell them apart.
        const clock = vi.spyOn(CoreTimeUtils.instance, 'timestamp').mockImplementation(() => ++seconds);
        const writeFile = async (content: string): Promise<boolean> =>
            write('See the file', [await CoreFile.writeFile(`tmp/${content}/essay.txt`, content)]);
        await writeFile('first');

        network.answer = () => undefined;
        expect(await writeFile('second')).toBe(false);
        // A save that fails may leave a sync running. It has to end, here with a failure that
        // doesn't matter, before the connection comes back and the next one is started.
        await ignoreErrors(AddonModAssignSync.waitForSync(ASSIGN));
        network.answer = server.answer;
        await sync();
        expect(onSite.files).toEqual(['second']);

        // The site has the third file now, while the device still takes it for unsent. The fourth
        // has to replace it without being refused as a conflict with the user's own work.
        expect(await loseReceiptOf('mod_assign_save_submission', () => writeFile('third'))).toBe(false);
        await AddonModAssignSync.waitForSync(ASSIGN);
        await offline(() => writeFile('fourth'));
        await sync();
        expect(onSite.files).toEqual(['fourth']);
        clock.mockRestore();
    });

    test('Files that the device has lost leave those of the site alone, and the user hears of it', async () => {
        onSite.files = ['old.txt'];
        await offline(async () => write('With a file', [await CoreFile.writeFile('tmp/lost.txt', 'lost')]));
        // Takes the files away but leaves the row, which still says that there is one. An upload
        // of what is left would be an empty set and would wipe out old.txt on the site.
        await AddonModAssignHelper.deleteStoredSubmissionFiles(ASSIGN, 'submission_file');

        const { warnings } = await sync();
        expect(warnings).toEqual([expect.stringContaining('add them again')]);
        expect(onSite).toMatchObject({ text: '<p>With a file</p>', files: ['old.txt'] });
        await AddonModAssignSync.setSyncWarnings(ASSIGN);
    });

    test('A file that is added while the saved ones are on their way is handed in beside them', async () => {
        const [photo, second] = await Promise.all(
            ['photo.txt', 'second.txt'].map(name => CoreFile.writeFile(`tmp/${name}`, name)),
        );
        await offline(() => write('Reeds', [photo]));
        const inForm = await AddonModAssignHelper.getStoredSubmissionFiles(ASSIGN, 'submission_file');
        const begunWith = describeSubmission();
        await sync();
        expect(onSite.files).toEqual(['photo.txt']);

        // The form still holds the device's entry of photo.txt, though that file is on the site by
        // now. It has to be counted as one of the site's, so that one online and 1 offline remain.
        // Taken as a lost file, it would disappear from the submission.
        await offline(() => write('Reeds', [...inForm, second], begunWith));
        expect((await getWaiting())[0].plugindata).toMatchObject({
            files_filemanager: { online: [{ filename: 'photo.txt' }], offline: 1 },
        });
    });

    test('A large one, too, that is still being stored when the others arrive', async () => {
        const [photo, film] = await Promise.all(
            ['photo.txt', 'film.txt'].map(name => CoreFile.writeFile(`tmp/${name}`, name)),
        );
        await offline(() => write('Reeds', [photo]));
        const inForm = await AddonModAssignHelper.getStoredSubmissionFiles(ASSIGN, 'submission_file');
        const syncing = syncWhileStoring(sync);

        // The connection ends again: what has arrived is no version of others.
        await offline(() => write('Reeds', [...inForm, film], describeSubmission()));
        await syncing;
        await sync();
        // The photo goes up twice: alone in the sync that ran meanwhile, and again with the film,
        // because a save hands over the whole set of files and not what was added.
        expect(uploads.files).toEqual(['photo.txt', 'photo.txt', 'film.txt']);
        expect([await getWaiting(), await getReasons()]).toEqual([[], []]);
    });

    test('Who closes a form leaves the files of another one of the assignment alone, and those of the site', async () => {
        onSite.files = ['old.txt'];
        const [assign, submission] = [await getAssign(), describeSubmission()];
        const [first, second] = ['1', '2'].map(form => ({ files_filemanager: form }));
        const [old, added] = ['old.txt', 'new.txt'].map(filename => ({ filename }));
        CoreFileSession.setFiles(ASSIGN_COMPONENT, 1, [old, added]);
        CoreFileSession.setFiles(ASSIGN_COMPONENT, 2, [old]);
        const hasChanged = (form: object): Promise<boolean> =>
            AddonModAssignHelper.hasSubmissionDataChanged(assign, submission, { ...form });

        AddonModAssignHelper.clearSubmissionPluginTmpData(assign, submission, second);
        // Form 1 has new.txt beside the site's file, so it still counts as changed after form 2
        // was closed. Form 2 held just what the site has; clearing it must not look as if old.txt
        // had been taken away.
        expect([await hasChanged(first), await hasChanged(second)]).toEqual([true, false]);
    });

    test('Files stay with their text when the teacher takes none any more', async () => {
        await offline(async () => write('With a file', [await CoreFile.writeFile('tmp/mine.txt', 'mine')]));
        takesFiles = false;

        expect(await sync()).toMatchObject({ warnings: [] });
        takesFiles = true;
        // Nothing is sent, not even the text, which would go without trouble on its own. The two
        // belong together, so the whole work is refused and its file stays on the device.
        expect([sent, await getReasons()]).toEqual([[], [expect.stringContaining('changed on the site')]]);
        expect(await AddonModAssignHelper.getStoredSubmissionFiles(ASSIGN, 'submission_file')).toHaveLength(1);
    });

    test('What was saved and not submitted, because the connection broke, is submitted next time', async () => {
        await offline(() => write('Half'));
        await offline(submit);

        const { answer } = network;
        // Only the second of two requests fails. The save has got through, so the site is at 110
        // while the work was begun at 100. The next sync must know this draft for the user's own
        // and go on to submit it.
        network.answer = request =>
            request.body['wsfunction'] === 'mod_assign_submit_for_grading' ? undefined : answer(request);
        await expect(sync()).rejects.toThrow();
        expect(onSite.status).toBe('draft');

        network.answer = answer;
        expect(await sync()).toMatchObject({ updated: true, warnings: [] });
        expect(onSite.status).toBe('submitted');
    });

    test('A text whose receipt got lost does not stand in the way of the next one', async () => {
        // False although the text is on the site: without a receipt the app can't tell, so it has
        // to keep the work.
        expect(await loseReceiptOf('mod_assign_save_submission', () => write('Once'))).toBe(false);
        expect(onSite.text).toBe('<p>Once</p>');
        await AddonModAssignSync.waitForSync(ASSIGN);

        await offline(() => write('Once more'));
        expect(await sync()).toMatchObject({ warnings: [] });
        expect(onSite.text).toBe('<p>Once more</p>');
    });

    test('A submission that was changed elsewhere stays as it is, and the user hears of it', async () => {
        await offline(() => write('From the train'));
        // Both the text and the time differ from what the form was opened with. A later time alone
        // would not do: that is no conflict, as the test with a form that was only opened
        // elsewhere shows.
        Object.assign(onSite, { text: '<p>From the desk</p>', status: 'draft', timemodified: 500 });

        await sync();
        expect(await getReasons()).toEqual([expect.stringContaining('changed on the site')]);
        expect(sent).toEqual([]);
        expect(onSite.text).toBe('<p>From the desk</p>');

        // It is back in the form, and nobody is told that it will be sent.
        expect(await getTextInForm()).toBe('<p>From the train</p>');
        expect(await getWaiting()).toEqual([]);

        const ask = vi.spyOn(CoreDomUtils.instance, 'openModal').mockResolvedValue(true);
        await write('From the desk and the train');
        // The user is shown the site's text before it is replaced. After the answer true the new
        // text is sent, and the earlier refusal goes with it.
        expect(ask.mock.calls).toMatchObject([[{ componentProps: { onSite: '<p>From the desk</p>' } }]]);
        expect(onSite.text).toBe('<p>From the desk and the train</p>');
        expect(await getReasons()).toEqual([]);
        ask.mockRestore();
    });

    test('What a team mate saves while a large file is uploaded stays', async () => {
        await offline(async () => write('With a film', [await CoreFile.writeFile('tmp/film.txt', 'film')]));
        const delegate = AddonModAssignSubmissionDelegate.instance;
        const prepare = delegate.preparePluginSyncData.bind(delegate);
        vi.spyOn(delegate, 'preparePluginSyncData').mockImplementationOnce(async (...args) => {
            await prepare(...args);
            // The change comes after the files were prepared, so a look at the site before that
            // step would miss it. The sync has to compare again right before it saves.
            Object.assign(onSite, { text: '<p>Three pages</p>', status: 'draft', timemodified: 500 });
        });

        await sync();
        expect(onSite.text).toBe('<p>Three pages</p>');
        expect(await getReasons()).toEqual([expect.stringContaining('changed on the site')]);
    });

    test('A file that a team mate has added after the user’s own save stays', async () => {
        await write('By both of us');
        const submission = describeSubmission();
        // The text is the same on both sides, so only the file and its time give the team mate's
        // change away. Comparing texts would let the user's file replace mate.txt unasked.
        Object.assign(onSite, { files: ['mate.txt'], filestime: 500, timemodified: 500 });
        const ask = vi.spyOn(CoreDomUtils.instance, 'openModal').mockResolvedValue(false);

        const files = [await CoreFile.writeFile('tmp/own.txt', 'own')];
        await expect(write('By both of us', files, submission)).rejects.toBeInstanceOf(CoreCanceledError);
        expect(ask).toHaveBeenCalledOnce();
        expect(onSite.files).toEqual(['mate.txt']);
        ask.mockRestore();
    });

    test('Homework whose assignment was deleted meanwhile can be read and copied', async () => {
        const readAssignments = server.functions['mod_assign_get_assignments'];
        await offline(() => write('From the train'));
        server.functions['mod_assign_get_assignments'] = () => ({ courses: [{ assignments: [] }] });
        await AddonModAssign.invalidateActivities(COURSE);
        await getAssign().catch(() => undefined);

        await sync().catch(() => undefined);
        const [refused] = await CoreRefusedWork.getAll(CoreSites.getCurrentSiteId());
        // Put back and read anew before the result is checked, so that later tests find the
        // assignment even if this one fails.
        server.functions['mod_assign_get_assignments'] = readAssignments;
        await AddonModAssign.invalidateActivities(COURSE);
        await getAssign();
        expect(refused).toMatchObject({ text: '<p>From the train</p>', page: null });
    });

    test('Homework whose assignment was hidden for a while is handed in', async () => {
        const readAssignments = server.functions['mod_assign_get_assignments'];
        await offline(() => write('From the train'));
        server.functions['mod_assign_get_assignments'] = () => ({ courses: [{ assignments: [] }] });
        await AddonModAssign.invalidateActivities(COURSE);
        await getAssign().catch(() => undefined);
        // The list that was read last is still the empty one, since nothing is invalidated after
        // this. The sync must ask the site again before it takes the assignment for deleted.
        server.functions['mod_assign_get_assignments'] = readAssignments;

        await sync();
        expect([onSite.text, await getReasons()]).toEqual(['<p>From the train</p>', []]);
    });

    test('What a plug-in has asked for waits for the plug-in, and is kept when the site takes it no more', async () => {
        // Goes straight to the store, as no form knows this plug-in. The row says that the site's
        // submission was at 100 and is not to be submitted.
        const keep = (place: string) =>
            offline(async () => AddonModAssignOffline.saveSubmission(ASSIGN, COURSE, { place }, 100, false));
        const handler = {
            ...{ name: 'place', type: 'place', isEnabled: () => true },
            // The first three arguments are skipped; the fourth is the stored row, the fifth the
            // data to be sent, which is filled in place.
            prepareSyncData(...[, , , { plugindata }, data]: Parameters<PrepareSyncData>) {
                data['place'] = plugindata['place'];
            },
        };
        placePlugin = [{ type: 'place', name: 'Place' }];
        await keep('By the pond');
        // The site has the plug-in, but the app has no handler for it yet. Sending the rest would
        // lose what was asked for, so the sync fails as a whole and the row goes on waiting.
        await expect(sync()).rejects.toThrow();
        expect([sent, await getWaiting()]).toEqual([[], [expect.anything()]]);

        AddonModAssignSubmissionDelegate.registerHandler(handler);
        await sync();
        expect([sent, onSite.place, await getWaiting()]).toEqual([['save'], 'By the pond', []]);

        placePlugin = [];
        // The save has moved the time to 110, while the helper notes 100 again. Set back, it can't
        // be what causes the refusal, and the missing plug-in alone is left.
        onSite.timemodified = 100;
        await keep('In the reeds');
        await sync();
        expect([onSite.place, await getReasons()]).toEqual([
            'By the pond',
            [expect.stringContaining('changed on the site')],
        ]);
    });

    test('One goes on with what was saved also when the connection ends right after it', async () => {
        const { answer } = network;
        const cutAfter = (name: string): void => {
            let isCut = false;
            network.answer = request => {
                const response = isCut ? undefined : answer(request);
                // Set after the answer was taken, so the named request still gets through and all
                // later ones fail. A second call of the helper starts from the untouched
                // connection and not from the one that is already cut.
                isCut ||= request.body['wsfunction'] === name;

                return response;
            };
        };

        const known = describeSubmission();

        cutAfter('mod_assign_save_submission');
        await write('First');
        await AddonModAssignSync.waitForSync(ASSIGN);
        expect(onSite.text).toBe('<p>First</p>');
        expect(await getTextInForm(known)).toBe('<p>First</p>');
        // Begun with the record from before the first save, as on a screen that couldn't be read
        // anew. The site is at 110 by then and the record says 100, yet the change was the user's
        // own and must not be taken for a conflict.
        await offline(() => write('First and second', [], known));

        cutAfter('mod_assign_submit_grading_form');
        await grade(STUDENT, 70);
        await AddonModAssignSync.waitForSync(ASSIGN);
        await offline(() => grade(STUDENT, 80));

        network.answer = answer;
        await sync();
        expect(await getReasons()).toEqual([]);
        expect(onSite.text).toBe('<p>First and second</p>');
        expect(grades[STUDENT].grade).toBe('80');
    });

    test('An answer without a word is no success when the site has nothing new', async () => {
        const { answer } = network;
        // An empty list is just what the site says when a save went well, but here its function
        // doesn't run. The answer can't tell the two apart, so the app has to look whether the
        // submission has changed.
        network.answer = request =>
            request.body['wsfunction'] === 'mod_assign_save_submission' ? { body: [] } : answer(request);
        expect(await write('Hello')).toBe(false);
        await ignoreErrors(AddonModAssignSync.waitForSync(ASSIGN));

        network.answer = answer;
        await sync();
        expect(onSite.text).toBe('<p>Hello</p>');

        network.answer = request =>
            request.body['wsfunction'] === 'mod_assign_submit_for_grading' ? { body: [] } : answer(request);
        expect(await submit()).toBe(false);
        await ignoreErrors(AddonModAssignSync.waitForSync(ASSIGN));

        network.answer = answer;
        await sync();
        expect(onSite.status).toBe('submitted');
    });

    test('An answer without a word does not say that nothing was handed in', async () => {
        const { answer } = network;
        const read = (): Promise<unknown> =>
            AddonModAssign.getSubmissionStatus(ASSIGN, { readingStrategy: ReadingStrategy.ONLY_NETWORK });

        // Read as a status, an empty list would have no last attempt and look like work that was
        // never begun.
        network.answer = request =>
            request.body['wsfunction'] === 'mod_assign_get_submission_status' ? { body: [] } : answer(request);
        await expect(read()).rejects.toThrow();
        network.answer = answer;
        expect(await read()).toHaveProperty('lastattempt');
    });

    test('Who begins late, or was given more time, has the whole time of an attempt', async () => {
        const assign = { timelimit: 600, duedate: 5000, cutoffdate: 9000 } as AssignRecord;
        const getEnd = (timestarted: number, extension?: number): number =>
            AddonModAssignHelper.calculateEndTime(assign, { ...describeSubmission(), timestarted }, extension);

        // The limit is 600 and the due date 5000. Begun at 4000, the attempt ends at 4600; at 4900
        // it would end at 5500 but is cut to 5000, or to 5200 with an extension until then. An
        // extension until 8000 leaves the whole 5500. Who begins at 6000, after the due date,
        // isn't cut at all and has until 6600.
        expect([getEnd(4000), getEnd(4900), getEnd(4900, 5200), getEnd(4900, 8000), getEnd(6000)]).toEqual([
            4600, 5000, 5200, 5500, 6600,
        ]);
    });

    // The site itself has nothing to say when all is well.
    test.each([
        { what: 'A grade', given: 70, body: {} },
        { what: 'A grade', given: 70, body: [] },
        { what: 'A comment alone', given: -1, body: [] },
    ])('$what stays on the device when something else than the site has answered: $body', async ({ given, body }) => {
        const { answer } = network;
        // The site knows of no grade, so nothing can confirm the one that was sent. The empty
        // answer has to count as a failure, also for a comment alone, which goes with the grade
        // -1.
        server.functions['mod_assign_get_grades'] = () => ({
            assignments: [],
            warnings: [{ warningcode: ASSIGN_WARNINGS.NO_GRADES, message: 'No grades' }],
        });
        network.answer = request =>
            request.body['wsfunction'] === 'mod_assign_submit_grading_form' ? { body } : answer(request);
        expect(await grade(STUDENT, given)).toBe(false);
        await AddonModAssignSync.waitForSync(ASSIGN);

        network.answer = answer;
        await sync();
        expect(Number(grades[STUDENT].grade)).toBe(given);
    });

    test('A grade for an earlier attempt is not looked for among those for the last ones', async () => {
        const { answer } = network;
        // The grade is for attempt 0, while the list has the student's attempt 1. That the grade
        // isn't in it proves nothing, so it must not be taken for a failure.
        const list = [{ userid: STUDENT, attemptnumber: 1, timemodified: 1000 }];
        server.functions['mod_assign_get_grades'] = () => ({ assignments: [{ assignmentid: ASSIGN, grades: list }] });
        network.answer = request =>
            request.body['wsfunction'] === 'mod_assign_submit_grading_form' ? { body: [] } : answer(request);
        expect(await grade(STUDENT, 70)).toBe(true);
    });

    test('A form that was only opened elsewhere takes nothing away', async () => {
        await offline(() => write('From the train'));
        // The time is later but the content is the same, as when a form was opened and left.
        // Refusing the text for that would be a false alarm.
        onSite.timemodified = 500;

        expect(await sync()).toMatchObject({ warnings: [] });
        expect(onSite.text).toBe('<p>From the train</p>');
    });

    test('What was saved can be gone on with without a connection, and what is older than the screen cannot', async () => {
        const getText = async (): Promise<string | undefined> => {
            const { lastattempt } = await AddonModAssignHelper.getStatusToEdit(await getAssign(), {});

            return lastattempt?.submission?.plugins?.[0].editorfields?.[0].text;
        };

        expect(await getText()).toBe('');
        await write('First');
        // What is needed for a form without a connection is fetched after the save has returned,
        // so it is asked for until it is there.
        await expect.poll(() => offline(getText)).toBe('<p>First</p>');

        Object.assign(onSite, { text: '<p>From the desk</p>', timemodified: 900 });
        await AddonModAssign.getSubmissionStatus(ASSIGN, { readingStrategy: ReadingStrategy.ONLY_NETWORK });
        // The app has seen the version of 900 by now, but what it keeps for editing is the one
        // before. To open that would let the user go on from a text that is out of date, so it
        // fails until there is a connection.
        await expect(offline(getText)).rejects.toThrow();
        expect(await getText()).toBe('<p>From the desk</p>');
    });

    test('A comment to go on with is no older than the grade that is shown', async () => {
        const options = { userId: STUDENT };
        const read = () => AddonModAssignHelper.getFeedbackToEdit(ASSIGN, options);
        grades[STUDENT] = { grade: '70.00000', grader: ME, timemodified: 1000 };
        const newest = { ...options, readingStrategy: ReadingStrategy.ONLY_NETWORK };
        await AddonModAssign.getSubmissionStatus(ASSIGN, { ...newest, filter: false });
        await AddonModAssign.getSubmissionStatus(ASSIGN, newest);
        expect(await read()).toMatchObject({ gradeddate: 1000 });

        grades[STUDENT] = { grade: '50.00000', grader: 9, timemodified: 1500 };
        // Two kinds of the status were read above, with and without the filter, both with the
        // grade of 1000. Now just one of them is read anew. The form has to notice that the other
        // is older and must not begin with its comment.
        await AddonModAssign.getSubmissionStatus(ASSIGN, newest);
        expect(await read()).toMatchObject({ gradeddate: 1500 });
    });

    test('Who waits for the answer hears what the site refuses', async () => {
        await write('forbidden');
        // The user is there and waiting, so the refusal comes as an error with the site's own
        // words. It is kept as refused work as well.
        await expect(submit()).rejects.toThrow('Not like this');
        expect(await getReasons()).toEqual(['Not like this']);
    });

    test('Grades go one by one: those that are being changed wait, refused ones are told', async () => {
        const syncId = AddonModAssignSync.getGradeSyncId(ASSIGN, STUDENT);

        await offline(() => grade(STUDENT, 70));
        await offline(() => grade(OTHER_STUDENT, 700));
        // Stands for a form in which this student's grade is being changed. It holds up this one
        // grade and not the others of the assignment.
        CoreSync.blockOperation(ASSIGN_COMPONENT, syncId);

        const told = vi.fn();
        const listener = CoreEvents.on(AddonModAssignSyncProvider.AUTO_SYNCED, told);
        const { gradesBlocked } = await sync();
        listener.off();
        expect(gradesBlocked).toEqual([STUDENT]);
        expect(told).toHaveBeenCalledWith(expect.objectContaining({ assignId: ASSIGN, gradesBlocked: [STUDENT] }));
        expect(await getReasons()).toEqual(['Too high']);

        CoreSync.unblockOperation(ASSIGN_COMPONENT, syncId);
        await sync();
        // The blocked grade comes second, once it is free. The 700 is there once: a refused grade
        // isn't tried again by the next sync.
        expect(sent).toEqual([`grade ${OTHER_STUDENT}: 700 2`, `grade ${STUDENT}: 70 2`]);
        // Refused work stays in the table until somebody deletes it, and the cleaning after each
        // test doesn't reach this student.
        await AddonModAssignOffline.deleteSubmissionGrade(ASSIGN, OTHER_STUDENT);
        expect(await AddonModAssignOffline.hasAssignOfflineData(ASSIGN)).toBe(false);
    });

    test('A grade that waits does not go to what the student has submitted since, unread', async () => {
        Object.assign(onSite, { status: 'submitted', timemodified: 200 });
        await offline(() => grade(STUDENT, 70));
        await offline(() => grade(OTHER_STUDENT, 80, 0, 0, 0, 300));
        // The first grade was given for the version of 200 and the other for that of 300, which is
        // the one on the site now. Only the first is for work that the teacher hasn't read.
        onSite.timemodified = 300;

        await sync();
        expect(await getReasons()).toEqual([expect.stringContaining('changed on the site')]);
        expect(sent).toEqual([`grade ${OTHER_STUDENT}: 80 2`]);
    });

    test('A teacher who saves a grade decides about the version that the student has submitted since', async () => {
        const submitted = (text: string): void =>
            void Object.assign(onSite, { text, status: 'submitted', timemodified: onSite.timemodified + 100 });
        const ask = vi.spyOn(CoreDomUtils.instance, 'openModal');
        submitted('One act');
        const known = onSite.timemodified;
        submitted('Two acts');
        // The versions are at 200, 300 and 400, and the teacher has read that of 200. The third
        // comes in while the question about the second is open, so the yes is for a version that
        // is already out of date and the question has to be put again.
        ask.mockImplementationOnce(async () => {
            submitted('Three acts');

            return true as never;
        }).mockResolvedValueOnce(false);

        await expect(grade(STUDENT, 70, 0, 0, 0, known)).rejects.toThrow(CoreCanceledError);
        expect(ask.mock.calls.map(([{ componentProps }]) => componentProps)).toMatchObject([
            { onSite: 'Two acts', own: undefined },
            { onSite: 'Three acts', own: undefined },
        ]);
        expect(sent).toEqual([]);
        // Neither the grade nor the comment is forgotten.
        expect(await AddonModAssignHelper.findGradeForForm(ASSIGN, STUDENT)).toMatchObject({ grade: 70 });

        // By now, the teacher has read the third act.
        expect(await grade(STUDENT, 75)).toBe(true);
        expect([sent, ask.mock.calls.length]).toEqual([[`grade ${STUDENT}: 75 2`], 2]);

        grades[STUDENT] = { grade: '50.00000', grader: 9, timemodified: 3000 };
        ask.mockResolvedValueOnce(true);
        // The teacher knew a grade from 2000, the site has one from 3000 by somebody else. This
        // time the question is about two grades, so it shows both with their comments.
        expect(await grade(STUDENT, 80, 2000)).toBe(true);
        expect(ask.mock.calls[2][0].componentProps).toMatchObject({
            onSite: expect.stringMatching('50.*Well done'),
            own: expect.stringMatching('80.*Well done'),
        });
        ask.mockRestore();
    });

    test('A grade for somebody hidden reaches them when their name is revealed before, not who has their number', async () => {
        // Graded while the student was hidden, so 40 is not a user id. The sync has to look it up
        // in the mappings, which gives 41, before it can send the grade now that names are shown.
        await offline(() => grade(STUDENT, 70, 0, 1));
        await sync();
        expect(sent).toEqual([`grade ${OTHER_STUDENT}: 70 2`]);
        expect(await AddonModAssignOffline.hasAssignOfflineData(ASSIGN)).toBe(false);
    });

    test('One that was refused is in nobody else’s form then', async () => {
        const findInForm = () => AddonModAssignHelper.findGradeForForm(ASSIGN, STUDENT);

        // The same number in both rounds. With 0 the row is this student's and belongs in the
        // form, with its refusal; with 1 it is somebody hidden, and must not turn up for the user
        // who happens to have that id.
        for (const [isBlind, found] of [
            [0, { grade: 700, refusal: 'Too high' }],
            [1, undefined],
        ] as const) {
            await offline(() => grade(STUDENT, 700, 0, isBlind));
            await sync();
            expect(await getReasons()).toEqual(['Too high']);
            expect(await findInForm()).toEqual(found && expect.objectContaining(found));
            // Deleted within the loop, so that the second round finds one reason and not the one
            // from the first as well.
            await AddonModAssignOffline.deleteSubmissionGrade(ASSIGN, STUDENT);
        }
    });

    test.each([
        { what: 'somebody hidden, whose name was revealed', isblind: 1, attempt: 0 },
        { what: 'an earlier attempt', isblind: 0, attempt: 1 },
    ])('A refused grade for $what is not in the way of another one, and stays', async ({ isblind, attempt }) => {
        const findInForm = () => AddonModAssignHelper.findGradeForForm(ASSIGN, STUDENT);
        await offline(() => grade(STUDENT, 700, 0, isblind));
        await sync();
        Object.assign(onSite, { attempt });
        await AddonModAssign.getSubmissionStatus(ASSIGN, {
            userId: STUDENT,
            readingStrategy: ReadingStrategy.ONLY_NETWORK,
        });
        expect(await findInForm()).toBeUndefined();

        // The refused row stays, because submitGradingForm deletes only what agrees in both
        // isblind and attempt: here 1 differs from 0 in one of the two.
        await offline(() => grade(STUDENT, 70));
        expect(await findInForm()).toMatchObject({ grade: 70, attemptnumber: attempt });
        await sync();
        expect(sent.at(-1)).toBe(`grade ${STUDENT}: 70 2`);
        expect(await getReasons()).toEqual(['Too high']);
        const offered = await findOtherRefusedGrades(ASSIGN, STUDENT, false, attempt, CoreSites.getCurrentSiteId());
        // The refused grade for attempt 0 is offered beside the new one. That for somebody hidden
        // isn't, as it can't be said to be this student's.
        expect(offered.map(other => other.attempt)).toEqual(isblind ? [] : [0]);
    });

    test('One that an older version of the app has kept stays refused, and beside others', async () => {
        const site = await CoreSites.getSite();
        const db = site.getDb();
        await offline(() => grade(STUDENT, 700));
        await sync();
        const table = OFFLINE_SITE_SCHEMA.tables!.find(({ name }) => name === SUBMISSIONS_GRADES_TABLE)!;
        const rows = await db.getAllRecords(table.name);
        await db.dropTable(table.name);
        // Rebuilds the table with a key of assignment and user alone, as it was before attempts
        // counted. With that key a grade for attempt 1 would replace the refused one for attempt
        // 0. The schema has to change the table and keep its rows, or the last check would find no
        // reason left.
        await db.createTableFromSchema({ ...table, primaryKeys: ['assignid', 'userid'] });
        await db.insertRecords(table.name, rows);

        await CoreSites.applySiteSchema(site, OFFLINE_SITE_SCHEMA, 2);
        expect(await AddonModAssignHelper.findGradeForForm(ASSIGN, STUDENT)).toMatchObject({ refusal: 'Too high' });
        onSite.attempt = 1;
        await grade(STUDENT, 70);
        expect(await getReasons()).toEqual(['Too high']);
    });

    test('A student gets one attempt more also when a colleague has given it meanwhile', async () => {
        await offline(() => grade(STUDENT, 70, 0, 0, 1));
        // The teacher asked for one more attempt while the site was at 0. It is at 1 already, so
        // the grade goes without that wish; otherwise the student would end up at 2.
        onSite.attempt = 1;
        await sync();
        expect([sent, onSite.attempt]).toEqual([[`grade ${STUDENT}: 70 2`], 1]);
    });

    // The teacher has seen the grades until 1000. One by user 9 from 1500 is new and stops the
    // sync; one from 1000 was known and may be replaced. The third is later too, but by the
    // teacher and with the same 70, so it is the grade itself that has arrived.
    test.each([
        ['somebody else has graded since', { grade: '50.00000', grader: 9, timemodified: 1500 }, 1],
        ['the teacher has seen the other grade', { grade: '50.00000', grader: 9, timemodified: 1000 }, 0],
        ['the grade has arrived without a receipt', { grade: '70.00000', grader: ME, timemodified: 1500 }, 0],
    ])('A grade meets another one: %s', async (_, other, count) => {
        await loseReceiptOf('mod_assign_submit_grading_form', () => grade(STUDENT, 70, 1000));
        await AddonModAssignSync.waitForSync(ASSIGN);
        // Replaces what the site has stored of the grade whose receipt was lost, so each case
        // begins with exactly the grade in its row.
        grades[STUDENT] = other;

        await sync();
        expect(await getReasons()).toHaveLength(count);
        expect(Number(grades[STUDENT].grade)).toBe(count ? 50 : 70);
    });
});
