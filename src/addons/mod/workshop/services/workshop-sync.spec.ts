/*
 * Runs the services that save and sync workshop work against a server played by functions over a
 * few variables, such as submissions, answers and phase. A test saves work, often inside offline
 * so that it stays on the device, may change the site's state or the network's answers, and then
 * syncs. It checks what the site accepted, what it holds now, which rows are left and which
 * reasons for refusal are known. The variables are reset before each test, but the device's
 * database lives on, so a test has to clear waiting rows that nobody refused.
 */
import { NgZone } from '@angular/core';
import { provideRouter } from '@angular/router';
import { CoreCanceledError } from '@core/classes/errors/cancelederror';
import { ReadingStrategy } from '@core/classes/site/types';
import type { ActivityWsOptions } from '@core/features/course/services/types';
import { SITE_SCHEMA } from '@core/features/editor/services/database/editor';
import { CoreFileUploader } from '@core/features/fileuploader/services/fileuploader';
import { CoreFile } from '@core/services/file';
import type { FileItem } from '@core/services/file-helper';
import { CoreRefusedWork } from '@core/services/refused-work';
import { CoreSites } from '@core/services/sites';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { AddonModWorkshopPhase } from '@core/site-protocol/workshop';
import { Router } from '@core/singletons/angular';
import { useAccounts } from '../../../../testing/unit/account';
import { offline } from '../../../../testing/unit/offline';
import { render } from '../../../../testing/unit/render';
import { FakeUploads } from '../../../../testing/unit/uploads';
import { syncWhileStoring } from '../../../../testing/unit/sync-while-storing';
import { openFiles } from '../../../../testing/unit/files';
import { AddonModWorkshopEditSubmissionPage } from '../pages/edit/edit';
import { AddonModWorkshopSubmissionPage } from '../pages/submission/submission';
import { OFFLINE_SITE_SCHEMA, SUBMISSIONS_TABLE } from './database/workshop';
import { deleteSubmission, evaluateSubmission, saveAssessment, saveSubmission } from './hand-over';
import type { WorkshopSubmission } from './types';
import { getEvaluationVersion, getSubmissionEvaluation, getSubmissionVersion } from './versions';
import { AddonModWorkshop } from './workshop';
import { AddonModWorkshopHelper } from './workshop-helper';
import { AddonModWorkshopOffline, readAssessment } from './workshop-offline';
import { AddonModWorkshopSync } from './workshop-sync';

const COURSE = 7;
/**
 * The id of the workshop itself, by which rows are stored. The pages are opened with the id of its
 * course module, 90.
 */
const WORKSHOP = 12;

/**
 * What a request carries arrives as text, so the functions below compare with '1' and convert
 * numbers themselves.
 */
type Form = Record<string, string>;

describe('Work in workshops that waits', () => {
    const uploads = new FakeUploads();
    // The route takes any address and shows nothing: the tests navigate just to set the
    // parameters, and render the page themselves.
    const { app, network, server, signIn } = useAccounts([
        { provide: CORE_SITE_SCHEMAS, useValue: [OFFLINE_SITE_SCHEMA, SITE_SCHEMA], multi: true },
        provideRouter([{ path: '**', children: [] }]),
        uploads.provider,
    ]);

    /** What the site has got. */
    let sent: string[];

    /** The site's own state. */
    let submissions: WorkshopSubmission[];
    // The site takes assessments in PHASE_ASSESSMENT and refuses them in other phases.
    let phase: AddonModWorkshopPhase;
    // Their number also serves as the assessment's timemodified: 0 before anybody has answered,
    // and 1 after an assessment has arrived.
    let answers: { name: string; value: string }[];
    let feedback: string;
    let feedbackFiles: string[];
    let weight: number;
    let siteId: string;

    // Compares as text, because ids in requests are text while those of the submissions are
    // numbers.
    const find = (id: string): WorkshopSubmission => submissions.find(submission => String(submission.id) === id)!;
    /** The site does it, and the answer is lost on its way. */
    const loseReceiptOf = async <T>(name: string, act: () => Promise<T>): Promise<T> => {
        // The server does its work first, and the answer is dropped after that. Leaving out the
        // call for the named function would test a lost request instead of a lost receipt.
        network.answer = request => {
            const response = server.answer(request);

            return request.body['wsfunction'] === name ? undefined : response;
        };
        // Tries may go on after act has returned. They have to end before the usual answers come
        // back, or one of them could still get its receipt.
        const result = await act();
        await AddonModWorkshopSync.waitForSync(WORKSHOP).catch(() => undefined);
        network.answer = server.answer;

        return result;
    };
    // By default the version is that of the site's present submission, so the author counts as
    // having seen the latest state. The result is true when the site has got the work, and false
    // when it waits on the device. Tests of conflicts pass an older version or change the site
    // afterwards.
    const write = (
        content: string,
        files: FileItem[] = [],
        version = getSubmissionVersion(submissions[0]),
    ): Promise<boolean> =>
        saveSubmission(
            {
                ...{ workshopid: WORKSHOP, courseid: COURSE, title: 'Mud & reeds', content },
                submissionid: submissions[0]?.id ?? 0,
                version,
            },
            files,
            siteId,
        );
    // Version '0' goes with an assessment that has no answers yet. Without newWeight no weight is
    // handed over, and without files the row says that there are none to store.
    const assess = (comment: string, files?: FileItem[], newWeight?: number): Promise<boolean> =>
        saveAssessment(
            {
                ...{ workshopid: WORKSHOP, courseid: COURSE, assessmentid: 3, submissionid: 9, version: '0' },
                weight: newWeight,
                fields: { peercomment__idx_0: comment, nodims: 1 },
                feedback: '<p>Good</p>',
            },
            files,
            siteId,
        );
    // Sends what waits for this one workshop; the tests call it where the app would do so by
    // itself.
    const sync = () => AddonModWorkshopSync.syncItem(WORKSHOP);
    // Refused work keeps its row, so a reason here and a row in the table can be expected
    // together.
    const getReasons = async (): Promise<string[]> =>
        (await CoreRefusedWork.getAll(siteId)).map(({ reason }) => reason);

    beforeAll(async () => {
        const mine = async (): Promise<number> => (await CoreSites.getSite()).getUserId();
        // Turns the form of a request into fields of a submission. The callers add to sent before
        // they call this, so a first submission gets the time 101 and its update 102, and the
        // version differs after each. When attachmentsid is neither '1' nor a known upload, no
        // attachmentfiles are returned, and an update leaves the site's files as they are.
        const change = (form: Form): Partial<WorkshopSubmission> => ({
            // Sites tell titles as markup.
            ...{ title: CoreTextUtils.escapeHTML(form['title']), content: form['content'] },
            timemodified: 100 + sent.length,
            // 1 is an empty area, and 0 none at all.
            ...(form['attachmentsid'] === '1' && { attachmentfiles: [] }),
            ...(uploads.get(form['attachmentsid']) && {
                attachmentfiles: [
                    {
                        ...{ filename: 'photo.txt', filesize: uploads.files.at(-1)!.length },
                        ...{ fileurl: `${server.url}/photo`, timemodified: 100 },
                    },
                ],
            }),
        });
        // The functions below read this when they are called, so it's enough that it is set after
        // the sign-in.
        let userId = 0;

        Object.assign(server.functions, {
            mod_workshop_get_workshops_by_courses: () => ({
                workshops: [
                    {
                        ...{ id: WORKSHOP, coursemodule: 90, course: COURSE, name: 'Poems', gradinggrade: 20, phase },
                        strategy: 'comments',
                    },
                ],
            }),
            mod_workshop_get_submissions: () => ({ submissions }),
            mod_workshop_get_submission: ({ submissionid }: Form) => ({ submission: find(submissionid) }),
            mod_workshop_add_submission: (form: Form) => {
                // The site takes one submission. A repeated one is refused before anything is
                // added to sent, so a needless second try shows in the reasons for refusal and not
                // in sent.
                if (submissions.length) {
                    return { status: false, warnings: [{ warningcode: 'exists', message: 'Submitted already' }] };
                }
                sent.push('add');
                submissions.push({
                    id: 5,
                    workshopid: WORKSHOP,
                    authorid: userId,
                    ...change(form),
                } as WorkshopSubmission);

                return { status: true, submissionid: 5 };
            },
            // Assigns over the existing submission, so what the form doesn't say, such as the
            // evaluation, stays.
            mod_workshop_update_submission: (form: Form) => {
                sent.push('update');
                Object.assign(find(form['submissionid']), change(form));

                return { status: true };
            },
            mod_workshop_delete_submission: () => {
                sent.push('delete');
                submissions = [];

                return { status: true };
            },
            mod_workshop_get_workshop_access_information: () => ({ canviewallsubmissions: false }),
            mod_workshop_get_reviewer_assessments: () => ({ assessments: [{ id: 3, submissionid: 9 }] }),
            // The grade and the text of the reviewer's feedback are fixed, so that a test can see
            // whether they are handed back unchanged when just the weight is new.
            mod_workshop_get_assessment: () => ({
                assessment: {
                    ...{ id: 3, submissionid: 9, timemodified: answers.length, feedbackauthor: feedback },
                    ...{ feedbackreviewer: 'Well heard', gradinggradeover: 50, weight },
                    feedbackattachmentfiles: feedbackFiles.map(name => ({
                        filename: `${name}.txt`,
                        timemodified: 100,
                    })),
                },
            }),
            mod_workshop_get_assessment_form_definition: () => ({
                ...{ fields: [{ name: 'dimensionid__idx_0', value: '1' }], options: [] },
                ...{ current: answers, dimenssionscount: 1 },
            }),
            mod_workshop_update_assessment: (form: Form) => {
                // The message of this warning is what becomes the reason for the refusal.
                if (phase !== AddonModWorkshopPhase.PHASE_ASSESSMENT) {
                    return { status: false, warnings: [{ warningcode: 'closed', message: 'Too late' }] };
                }
                // The comment is the first pair of the data, so it stands for the whole assessment
                // in sent.
                sent.push(form['data[0][value]']);
                answers = [{ name: 'peercomment__idx_0', value: form['data[0][value]'] }];
                feedback = '<p>Good</p>';
                // The uploads are known by their content. Tests write the name into the file as
                // well, so content 'photo' becomes photo.txt in the feedback.
                feedbackFiles = [...uploads.files];

                return { status: true };
            },
            mod_workshop_evaluate_assessment: (form: Form) => {
                // Weight, grade and feedback are recorded together, because the call replaces the
                // three at once and a test must see what it would overwrite.
                sent.push(`weight ${form['weight']}, ${form['gradinggradeover']}, ${form['feedbacktext']}`);
                weight = Number(form['weight']);

                return { status: true };
            },
            mod_workshop_evaluate_submission: ({ feedbacktext, gradeover, published, submissionid }: Form) => {
                sent.push(`evaluate ${gradeover}`);
                Object.assign(find(submissionid), {
                    ...{ feedbackauthor: feedbacktext, published: published === '1' },
                    gradeover: gradeover ? Number(gradeover) : null,
                });

                return { status: true };
            },
        });
        // The order counts: the files and the account have to be there before the ids of the site
        // and its user can be read.
        await openFiles(app);
        await signIn();
        siteId = CoreSites.getCurrentSiteId();
        userId = await mine();
    });

    beforeEach(() => {
        // The functions of the server read these variables at each call, so new values are enough
        // and the functions stay as they are.
        [sent, uploads.files, submissions, answers, feedback, feedbackFiles] = [[], [], [], [], '', []];
        [phase, weight, network.answer] = [AddonModWorkshopPhase.PHASE_ASSESSMENT, 1, server.answer];
    });

    afterEach(async () => {
        // Refused rows would otherwise stay in the database and turn up in the next test. The row
        // is kept as JSON and has to be parsed for discard.
        for (const work of await CoreRefusedWork.getAll(siteId)) {
            await AddonModWorkshopSync.discard(work.source, JSON.parse(work.row) as object, siteId);
        }
    });

    test('A submission that is changed before it is sent reaches the site once, with its photo', async () => {
        const photo = await CoreFile.writeFile('tmp/photo.txt', 'a heron');

        expect(await offline(() => write('First', [photo]))).toBe(false);
        const [row] = await AddonModWorkshopOffline.getSubmissions(WORKSHOP);
        const stored = await AddonModWorkshopOffline.getSubmissionFiles(row);
        // The second save is given the files as they lie in the folder that it also stores into,
        // so storing must not lose a file that is there already.
        expect(await offline(() => write('Second', stored))).toBe(false);

        // Two syncs at once must share the work: one 'add' and one upload of the photo show that
        // neither is repeated.
        await Promise.all([sync(), sync()]);
        expect(sent).toEqual(['add']);
        expect(uploads.files).toEqual(['a heron']);
        expect(submissions).toMatchObject([{ content: 'Second' }]);
        expect(await AddonModWorkshopOffline.getSubmissions(WORKSHOP)).toEqual([]);
    });

    test('What was saved is sent while more is written in another tab of the menu, and changed by that', async () => {
        await offline(() => write('First'));
        await Router.navigateByUrl(`/edit?courseId=${COURSE}&cmId=90`);
        // Inside the zone, what the page starts on its own leads to change detection, as it does
        // in the app.
        const page = app.injector.get(NgZone).run(() => render(app, AddonModWorkshopEditSubmissionPage));
        const { instance } = page;
        await vi.waitFor(() => expect(instance.stored).toBeDefined());
        // The form is now ahead of the row. While the page is in front, the sync leaves the row
        // alone, so nothing is sent yet.
        instance['draft']!.values.content = 'First, and more';
        await sync();
        expect(sent).toEqual([]);

        // Tells the page that another tab is in front. It isn't destroyed, so its draft lives on
        // while 'First' is sent.
        instance.ionViewDidLeave();
        await sync();
        expect(sent).toEqual(['add']);
        // The page learns that the row is gone and takes over the version that the site has now.
        // With the old one, saving would look like a conflict with the user's own work.
        await vi.waitFor(() => expect(instance.stored).toBeUndefined());
        expect(instance['draft']!.version).toBe(getSubmissionVersion(submissions[0]));

        instance.ionViewWillEnter();
        await instance['save']();
        expect(sent).toEqual(['add', 'update']);
        expect(submissions).toMatchObject([{ content: expect.stringContaining('First, and more') }]);
        page.destroy();
    });

    test('An assessment that was saved is sent while more is written in another tab of the menu, and files are added', async () => {
        const [photo, second] = await Promise.all(
            ['photo', 'second'].map(name => CoreFile.writeFile(`tmp/${name}.txt`, name)),
        );
        // The assessed work is by somebody else, here user 99, and the page needs it to show the
        // form.
        submissions.push({ id: 9, workshopid: WORKSHOP, authorid: 99, title: 'Reeds', content: 'Reeds' } as never);
        await offline(() => assess('Lovely', [photo]));
        await Router.navigateByUrl(`/submission?courseId=${COURSE}&cmId=90&submissionId=9`);
        const page = app.injector.get(NgZone).run(() => render(app, AddonModWorkshopSubmissionPage));
        const { instance } = page;
        const findForm = () => instance['assessmentForm'];
        await vi.waitFor(() => expect(findForm()?.['stored']).toBeDefined());
        // Changes the form after it was saved, so the sync has to wait until the page is left, as
        // with submissions.
        findForm()!['changeFeedback']('<p>Good, and more</p>');
        await sync();
        expect(sent).toEqual([]);

        instance.ionViewDidLeave();
        // Adds the second file at the moment when the assessment is being sent, so it isn't part
        // of what the site gets and must not be taken for it.
        network.answer = request => {
            if (request.body['wsfunction'] === 'mod_workshop_update_assessment') {
                findForm()!['files'] = [...findForm()!['files'], second];
            }

            return server.answer(request);
        };
        await sync();
        expect(sent).toEqual(['Lovely']);
        // Files of the site have a filename and those of the device a name, so the expectation
        // below tells where each one comes from.
        await vi.waitFor(() => expect(findForm()!['stored']).toBeUndefined());
        // The device has no photo any more.
        expect(findForm()!['files']).toMatchObject([{ filename: 'photo.txt' }, { name: 'second.txt' }]);
        // The version is now '1', the number of answers on the site, while the feedback is still
        // what was typed after saving.
        expect(findForm()!['draft']).toMatchObject({ version: '1', values: { feedback: '<p>Good, and more</p>' } });
        page.destroy();
    });

    test('A file that was just added stays in the form when other work of the workshop is sent', async () => {
        await Router.navigateByUrl(`/edit?courseId=${COURSE}&cmId=90`);
        const page = app.injector.get(NgZone).run(() => render(app, AddonModWorkshopEditSubmissionPage));
        const { instance } = page;
        await vi.waitFor(() => expect(instance.workshop).toBeDefined());
        // The file is in the form alone and no row knows of it, so a careless reload would lose
        // it.
        instance.attachments = [await CoreFile.writeFile('tmp/photo.txt', 'a heron')];

        await offline(() => assess('Lovely'));
        const authorid = CoreSites.getCurrentSiteUserId();
        // A submission from elsewhere gives the reload something new to show, which is when the
        // form could be overwritten.
        submissions.push({ id: 5, authorid, title: 'Reeds', content: 'At the desk', timemodified: 900 } as never);
        await sync();
        expect(sent).toEqual(['Lovely']);
        await instance['loader'].load({ isQuiet: true });
        // The draft still has the version '0' from when nothing was handed in. Taking over the new
        // one would hide the conflict.
        expect(instance.attachments).toMatchObject([{ name: 'photo.txt' }]);
        // It is asked about when the form is saved.
        expect(instance['draft']!.version).toBe('0');
        page.destroy();
    });

    test('A file that is added while the saved ones are on their way stands beside those of the site', async () => {
        const [photo, second] = await Promise.all(
            ['photo', 'second'].map(name => CoreFile.writeFile(`tmp/${name}.txt`, name)),
        );
        await offline(() => write('<p>Reeds</p>', [photo]));
        await Router.navigateByUrl(`/edit?courseId=${COURSE}&cmId=90`);
        const page = app.injector.get(NgZone).run(() => render(app, AddonModWorkshopEditSubmissionPage));
        const { instance } = page;
        await vi.waitFor(() => expect(instance.attachments).toHaveLength(1));
        // The second file joins while the request with the first one is under way, so the page has
        // to tell the two apart when the row is gone.
        network.answer = request => {
            if (request.body['wsfunction'] === 'mod_workshop_add_submission') {
                instance.attachments = [...instance.attachments, second];
            }

            return server.answer(request);
        };
        await sync();
        await vi.waitFor(() => expect(instance.stored).toBeUndefined());

        // The device has no photo any more.
        expect(instance.attachments).toMatchObject([{ filename: 'photo.txt' }, { name: 'second.txt' }]);
        // The site's version comes from the page's own row, so the draft can take it over without
        // asking.
        expect(instance['draft']!.version).toBe(getSubmissionVersion(submissions[0]));
        page.destroy();
    });

    // Submissions and assessments keep their summaries in different places, so each case brings
    // its own way to save and to get the stored files.
    test.each([
        {
            work: 'a submission',
            save: write,
            getFiles: async () =>
                AddonModWorkshopOffline.getSubmissionFiles((await AddonModWorkshopOffline.getSubmissions(WORKSHOP))[0]),
        },
        {
            work: 'an assessment',
            save: assess,
            // The summary is inside inputdata, so it's read from the row first and then handed to
            // getAssessmentFiles.
            getFiles: async () => {
                const [row] = await AddonModWorkshopOffline.getAssessments(WORKSHOP);

                return AddonModWorkshopOffline.getAssessmentFiles(row, readAssessment(row).files);
            },
        },
    ])('A large file of $work is sent also when the saved ones arrive while it is being stored', async work => {
        const [photo, film] = await Promise.all(
            ['photo', 'film'].map(name => CoreFile.writeFile(`tmp/${name}.txt`, name)),
        );
        await offline(() => work.save('Reeds', [photo]));
        const saved = await work.getFiles();
        // Has the sync run in the middle of the storing that follows. After it has sent the first
        // row it clears up, and the files of the second save must survive that.
        const syncing = syncWhileStoring(sync);

        await work.save('Mist', [...saved, film]);
        await syncing;
        // The first photo went with 'Reeds', and the photo and the film with 'Mist'. Without the
        // turns the second upload could lack a file.
        expect(uploads.files).toEqual(['photo', 'photo', 'film']);
    });

    test('A text that waits is shown with the pictures that it has on the site', async () => {
        // The row holds a placeholder for the address of the picture. Its name, reed.png, is
        // looked up in this list to get the address on the site.
        const contentfiles = [{ filename: 'reed.png', fileurl: `${server.url}/pluginfile.php/5/reed.png` }];
        submissions.push({ id: 5, title: 'Reeds', content: '', contentfiles } as never);
        await offline(() => write('<img src="@@PLUGINFILE@@/reed.png">'));

        const rows = await AddonModWorkshopOffline.getSubmissions(WORKSHOP);
        expect(await AddonModWorkshopHelper.applyOfflineData(submissions[0], rows)).toMatchObject({
            content: `<img src="${server.url}/pluginfile.php/5/reed.png">`,
        });
        // Empties the device: the row was not refused, so it isn't discarded after the test.
        await sync();
    });

    test('Files that the device has lost leave those of the site alone, and the user hears of it', async () => {
        // This save goes through at once, so the site has photo.txt before the files of the next
        // one are lost.
        await write('Old', [await CoreFile.writeFile('tmp/photo.txt', 'a heron')]);
        await offline(async () => write('New', [await CoreFile.writeFile('tmp/lost.txt', 'lost')]));
        // Removes the files but not the row, whose summary still names lost.txt.
        await CoreFile.removeDir(`${CoreFile.getUnsentFolder(siteId)}/offlineworkshop`);

        const { warnings } = await sync();
        expect(warnings).toEqual([expect.stringContaining('add them again')]);
        // The text arrives although its file can't. The photo stays because the update names no
        // new files, which is different from an empty list.
        expect(submissions).toMatchObject([{ content: 'New', attachmentfiles: [{ filename: 'photo.txt' }] }]);
        await AddonModWorkshopSync.setSyncWarnings(WORKSHOP);
    });

    test('A submission whose receipt got lost is not sent again, and can be changed', async () => {
        // The site has the submission, but the device got no answer and so keeps the row.
        expect(await loseReceiptOf('mod_workshop_add_submission', () => write('Once'))).toBe(false);
        await sync();
        expect(sent).toEqual(['add']);

        expect(await write('Once more')).toBe(true);
        expect(sent).toEqual(['add', 'update']);
        // A second 'add' would have been refused and so be absent from sent. The empty list of
        // reasons is what proves that none was tried.
        expect(await getReasons()).toEqual([]);
    });

    test('A submission that is changed while it is on its way is changed on the site as well', async () => {
        let change: Promise<boolean> | undefined;
        network.answer = request => {
            if (request.body['wsfunction'] === 'mod_workshop_add_submission') {
                // Runs once, at the first 'add'. The site has nothing at this moment, so 'Second'
                // is saved with submissionid 0 and the version of no submission, and still has to
                // end as an update.
                change ??= write('Second');
            }

            return server.answer(request);
        };

        await write('First');
        // By now 'First' has been added, so the later save has to go on from that and not treat it
        // as somebody else's change.
        expect(await change).toBe(true);
        expect(submissions).toMatchObject([{ content: 'Second' }]);
        expect(await getReasons()).toEqual([]);
    });

    test('Who saves right before the connection ends goes on with that, and not against it', async () => {
        const readOwn = (options?: ActivityWsOptions) =>
            AddonModWorkshopHelper.getUserSubmission(WORKSHOP, { ...options, asWritten: true });
        const cutOffAfter = async (name: string, act: () => Promise<boolean>): Promise<void> => {
            let isCut = false;
            network.answer = request => {
                // The answer is worked out before isCut is set, so the named request still gets
                // its receipt and the ones after it get nothing. The device therefore can't read
                // the site again after saving.
                const response = isCut ? undefined : server.answer(request);
                isCut ||= request.body['wsfunction'] === name;

                return response;
            };
            expect(await act()).toBe(true);
        };
        const goOn = (submission: WorkshopSubmission, content: string): Promise<boolean> =>
            saveSubmission(
                {
                    ...{ workshopid: WORKSHOP, courseid: COURSE, title: 'Mud & reeds', content },
                    ...{ submissionid: submission.id, version: getSubmissionVersion(submission) },
                },
                [],
                siteId,
            );

        // Puts an empty list on the device first. The read without a connection below shows that
        // it was brought up to date from what was sent.
        expect(await readOwn({ readingStrategy: ReadingStrategy.ONLY_NETWORK })).toBeUndefined();
        await cutOffAfter('mod_workshop_add_submission', () => write('Reeds'));
        const added = await offline(() => readOwn());
        expect(added).toMatchObject({ id: 5, content: 'Reeds' });
        // Uses the version of the copy on the device. It has to equal the one on the site, or the
        // sync would refuse the user's own next change.
        await offline(() => goOn(added!, 'Reeds, mud'));
        network.answer = server.answer;
        await sync();
        expect(submissions).toMatchObject([{ content: 'Reeds, mud' }]);

        // The same is played with an update and with files, which count in the comparison too.
        const attachmentfiles = [{ filename: 'photo.txt', filesize: 7, fileurl: `${server.url}/photo` }];
        Object.assign(submissions[0], { attachmentfiles });
        expect(await readOwn({ readingStrategy: ReadingStrategy.ONLY_NETWORK })).toMatchObject({ attachmentfiles });
        // The area holds the same again.
        vi.spyOn(CoreFileUploader.instance, 'uploadOrReuploadFiles').mockResolvedValueOnce(500);
        await cutOffAfter('mod_workshop_update_submission', () => write('Reeds, mud, wind', attachmentfiles));
        const changed = await offline(() => readOwn());
        expect(changed).toMatchObject({ attachmentfiles });
        // Builds on the text as the device has it, so a wrong copy would show in the final
        // content.
        await offline(() => goOn(changed!, `${changed!.content}, rain`));
        network.answer = server.answer;
        await sync();
        expect(submissions).toMatchObject([{ content: 'Reeds, mud, wind, rain' }]);
        expect(await getReasons()).toEqual([]);
    });

    test('With a deletion, the change that waits is no more, and comes back when the deletion is taken back', async () => {
        await write('Old');
        // The version is read at each call, so later calls speak of the submission as it is then.
        const remove = () =>
            deleteSubmission(
                {
                    ...{ workshopid: WORKSHOP, courseid: COURSE, submissionid: 5 },
                    version: getSubmissionVersion(submissions[0]),
                },
                siteId,
            );

        await offline(() => write('New'));
        // The deletion gets a row of its own beside the one with 'New', as saving a deletion
        // removes no other row.
        await offline(remove);
        const rows = await AddonModWorkshopOffline.getSubmissions(WORKSHOP);
        // Discarding takes away just the deletion, and the change counts again.
        await AddonModWorkshopSync.discard(
            SUBMISSIONS_TABLE,
            rows.find(({ action }) => action === 'delete')!,
            siteId,
        );
        expect(await AddonModWorkshopOffline.getSubmissions(WORKSHOP)).toMatchObject([{ content: 'New' }]);

        // The answer that follows is a refusal by the site and not a lost connection, so the
        // deletion isn't simply kept for another try.
        await offline(remove);
        // What the user has thrown away isn't handed in, either.
        network.answer = request =>
            request.body['wsfunction'] === 'mod_workshop_delete_submission'
                ? { body: { exception: 'site_exception', errorcode: 'locked', message: 'Not now' } }
                : server.answer(request);
        await sync();
        // One 'add' from the start and no 'update': the change doesn't slip through when the
        // deletion before it fails.
        expect([sent, await getReasons()]).toEqual([['add'], ['Not now']]);

        network.answer = server.answer;
        // Done with a connection, the deletion clears its refused row, the change beside it and
        // the reason.
        await remove();
        expect(sent).toEqual(['add', 'delete']);
        expect(await AddonModWorkshopOffline.getSubmissions(WORKSHOP)).toEqual([]);
        expect(await getReasons()).toEqual([]);
    });

    test('A submission that was changed elsewhere stays as it is, and the user hears of it', async () => {
        await write('At home');
        // Saved with the version of 'At home'. The next line gives the site another text and time,
        // so the versions no longer match.
        await offline(() => write('On the train'));
        Object.assign(submissions[0], { content: 'At the desk', timemodified: 900 });

        await sync();
        expect(submissions).toMatchObject([{ content: 'At the desk' }]);
        expect(await getReasons()).toEqual([expect.stringContaining('changed on the site')]);
        // The row stays after the refusal, so the user's text isn't lost.
        expect(await AddonModWorkshopOffline.getSubmissions(WORKSHOP)).toMatchObject([{ content: 'On the train' }]);
    });

    test('A submission that is saved replaces only the version that its author has seen', async () => {
        await write('At home');
        // Kept from before the changes, and used in both saves below, as by a form that was opened
        // at home.
        const version = getSubmissionVersion(submissions[0]);
        const change = (content: string): void =>
            void Object.assign(submissions[0], { content, timemodified: submissions[0].timemodified + 1 });
        const ask = vi.spyOn(CoreDomUtils.instance, 'openModal');

        change('At the desk');
        // While the question is open, the site changes once more. The first yes was about a text
        // that is out of date by then, so it has to be asked again, and the no ends the save.
        ask.mockImplementationOnce(async () => {
            change('At the desk, with more pages');

            return true as never;
        }).mockResolvedValueOnce(false);
        await expect(write('On the train', [], version)).rejects.toThrow(CoreCanceledError);
        // Each question shows what the site has at that time: first the text that ends in 'desk',
        // then the one that ends in 'pages'.
        expect(ask.mock.calls.map(([{ componentProps }]) => componentProps)).toMatchObject([
            { onSite: expect.stringMatching('desk$'), own: expect.stringContaining('On the train') },
            { onSite: expect.stringMatching('pages$') },
        ]);
        expect(submissions).toMatchObject([{ content: 'At the desk, with more pages' }]);
        // The save was cancelled, but what was written stays on the device.
        expect(await AddonModWorkshopOffline.getSubmissions(WORKSHOP)).toMatchObject([{ content: 'On the train' }]);

        // This time nothing changes while the question is open, so one yes is enough although the
        // version is still the old one.
        ask.mockResolvedValueOnce(true);
        expect(await write('On the train', [], version)).toBe(true);
        expect(submissions).toMatchObject([{ content: 'On the train' }]);
        // Takes the spy away, so that later tests don't count or answer these questions.
        ask.mockRestore();
    });

    test('An assessment that comes too late stays on the device, with the reason, and the new phase is known', async () => {
        // Puts the workshop on the device with the phase of assessment, so that there is something
        // to be outdated.
        await AddonModWorkshop.getWorkshop(COURSE, 90);
        await offline(() => assess('Lovely'));
        phase = AddonModWorkshopPhase.PHASE_CLOSED;
        await sync();
        expect(await getReasons()).toEqual(['Too late']);
        expect(await AddonModWorkshopOffline.getAssessments(WORKSHOP)).toHaveLength(1);
        // Read without special options. The new phase shows that the refusal made the device fetch
        // the workshop again.
        expect(await AddonModWorkshop.getWorkshop(COURSE, 90)).toMatchObject({ phase });

        phase = AddonModWorkshopPhase.PHASE_ASSESSMENT;
        // Saving again takes the place of the refused row, and the site accepts it in this phase.
        expect(await assess('Lovely')).toBe(true);
        expect(sent).toEqual(['Lovely']);
    });

    test('The weight that a reviewer gives to the own assessment is sent with it, and changes nothing else', async () => {
        await offline(() => assess('Lovely', undefined, 3));
        await sync();
        // The grade is read as a percentage but sent in points: 50 percent of the gradinggrade 20
        // are 10. The feedback 'Well heard' is what the site had before.
        expect(sent).toEqual(['Lovely', 'weight 3, 10, Well heard']);

        await assess('Lovely indeed');
        // Without a weight no second evaluation follows: three entries in all, the two from before
        // and 'Lovely indeed', and the weight is still 3.
        expect([sent.length, weight, await getReasons()]).toEqual([3, 3, []]);
    });

    // The number at the end says how many refusals are expected: one for a real conflict, none if
    // the evaluation on the site is the own one.
    test.each([
        ['a colleague was faster', { feedbackauthor: 'No', gradeover: 10 }, 1],
        ['the own one has arrived without a receipt', {}, 0],
    ])('An evaluation meets another one: %s', async (_, other, count) => {
        await write('Old');
        // The site has the grade 70 after this, while the device still has a row with the version
        // from before.
        await loseReceiptOf('mod_workshop_evaluate_submission', () =>
            evaluateSubmission(
                {
                    ...{ workshopid: WORKSHOP, courseid: COURSE, submissionid: 5 },
                    version: getEvaluationVersion(getSubmissionEvaluation(submissions[0])),
                    ...{ feedbacktext: '<p>Yes</p>', published: 1, gradeover: '70' },
                },
                siteId,
            ),
        );
        // In the first case this replaces the own evaluation; in the second it changes nothing,
        // and the sync has to recognise its own work.
        Object.assign(submissions[0], other);

        await sync();
        expect(await getReasons()).toHaveLength(count);
        expect(submissions[0].gradeover).toBe(count ? 10 : 70);
        // The evaluation is recorded once in both cases, so neither case overwrites or repeats it.
        expect(sent).toEqual(['add', 'evaluate 70']);
    });

    // The time of the work counts and not when it was judged: 100 against 101 is refused. A row
    // without worktime is measured by its own time instead, which lies far after 101 and before 2
    // ** 32 seconds.
    test.each([
        ['is unchanged', 100, 100, true],
        ['was rewritten, even before the evaluation was stored', 100, 101, false],
        ['is older than a row of an earlier app version', undefined, 101, true],
        ['is newer than a row of an earlier app version', undefined, 2 ** 32, false],
    ])('An evaluation that waits is about a submission that %s', async (_, worktime, timemodified, isSent) => {
        submissions = [{ id: 9, workshopid: WORKSHOP, authorid: 99, title: 'Mud', content: '', timemodified }];
        // The version covers the evaluation, which nobody has changed here. The refusals below
        // therefore come from the time of the submission alone.
        const version = getEvaluationVersion(getSubmissionEvaluation(submissions[0]));
        const row = { workshopid: WORKSHOP, courseid: COURSE, submissionid: 9, version, worktime };
        await offline(() => evaluateSubmission({ ...row, feedbacktext: 'Yes', published: 1, gradeover: '70' }, siteId));

        await sync();
        expect(sent).toEqual(isSent ? ['evaluate 70'] : []);
        expect(await getReasons()).toEqual(isSent ? [] : ['The submission has changed on the site since.']);
    });

    test('Who evaluates work that the list on the device lacks has handed in nothing', async () => {
        // The list is still empty here, so the device knows of no submission when the evaluation
        // below is sent.
        await AddonModWorkshop.getSubmissions(WORKSHOP, { readingStrategy: ReadingStrategy.ONLY_NETWORK });
        submissions = [{ id: 9, workshopid: WORKSHOP, authorid: 99, title: 'Mud', content: '', timemodified: 100 }];
        const version = getEvaluationVersion(getSubmissionEvaluation(submissions[0]));
        const evaluation = { feedbacktext: '<p>Yes</p>', published: 1, gradeover: '70', version, worktime: 100 };
        const row = { workshopid: WORKSHOP, courseid: COURSE, submissionid: 9, ...evaluation };

        expect(await evaluateSubmission(row, siteId)).toBe(true);
        // The evaluated work is by user 99. If it got into the list on the device, it must not
        // pass for the user's own.
        expect(await offline(() => AddonModWorkshopHelper.getUserSubmission(WORKSHOP))).toBeUndefined();
    });

    test('What was sent is what the device shows next, also without a connection', async () => {
        const readAssessment = () => AddonModWorkshopHelper.getAssessmentWithForm(WORKSHOP, 3, true);
        // Both are read first, so that the device has old copies that must be replaced and can't
        // just answer that it knows nothing.
        await Promise.all([AddonModWorkshop.getSubmissions(WORKSHOP), readAssessment()]);
        await write('New');
        await assess('Lovely');

        // The copies may be renewed after the save has returned, so this asks again until the new
        // content is there.
        await expect
            .poll(() => offline(() => AddonModWorkshop.getSubmissions(WORKSHOP)))
            .toMatchObject([{ content: 'New' }]);
        // The flat name peercomment__idx_0 becomes the field peercomment of the first entry, and
        // the time is 1 because the site now has one answer.
        await expect
            .poll(() => offline(readAssessment))
            .toMatchObject({ timemodified: 1, form: { current: [{ peercomment: 'Lovely' }] } });
    });
});
