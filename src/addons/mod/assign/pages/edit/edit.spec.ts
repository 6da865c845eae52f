/*
 * Tests the page with the homework form against a mocked site: keeping draft files, following a
 * sync, locking, starting the time limit and sending again after a refusal. Each test signs in,
 * sets the site's answers, navigates so that the route has its parameters, and then renders the
 * page itself. The tests share one app, and with it the storage of the device, so some first
 * remove the rows, drafts or cached answers that others may have left. Protected members are
 * reached with brackets.
 */
import { Component, type ComponentRef, NgZone } from '@angular/core';
import { provideRouter } from '@angular/router';
import { CoreCanceledError } from '@core/classes/errors/cancelederror';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreEditorModule } from '@core/features/editor/editor.feature';
import { getDraftFolder } from '@core/features/fileuploader/services/fileuploader/form-files';
import { CoreFile } from '@core/services/file';
import type { FileItem } from '@core/services/file-helper';
import { CoreFileSession } from '@core/services/file-session';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { Router } from '@core/singletons/angular';
import { CoreEvents } from '@core/singletons/events';
import { ignoreErrors } from '@core/utils/promises';
import { LOAD_FEATURES } from '@core/utils/feature';
import { useAccounts } from '../../../../../testing/unit/account';
import { openFiles } from '../../../../../testing/unit/files';
import { render } from '../../../../../testing/unit/render';
import { AddonModAssignModule } from '../../assign.feature';
import { ASSIGN_COMPONENT } from '../../component';
import { AddonModAssign } from '../../services/assign';
import { AddonModAssignOffline } from '../../services/assign-offline';
import { AddonModAssignSyncProvider } from '../../services/assign-sync';
import { ONLINE_TEXT_FIELD } from '../../submission/onlinetext/handler';
import { AddonModAssignEditPage } from './edit';

/**
 * Fills the route for any address. Navigation only has to supply the parameters, since the tests
 * render the form on their own.
 */
@Component({ template: '' })
class AnyPage {}

describe('The form of homework', () => {
    const { app, server, signIn } = useAccounts([
        provideRouter([{ path: '**', component: AnyPage }]),
        { provide: LOAD_FEATURES, useValue: async () => [AddonModAssignModule, CoreEditorModule] },
    ]);

    beforeAll(() => openFiles(app));

    test('still has its files when somebody comes back from a link in the task', async () => {
        await signIn();
        const userid = CoreSites.getCurrentSiteUserId();
        const submission = {
            id: 5,
            userid,
            attemptnumber: 0,
            status: 'draft',
            plugins: [{ type: 'file', name: 'Files' }],
        };
        server.functions = {
            mod_assign_get_assignments: () => ({
                courses: [{ id: 7, assignments: [{ id: 12, cmid: 70, configs: [] }] }],
            }),
            mod_assign_get_submission_status: () => ({ lastattempt: { submission }, assignmentdata: {} }),
        };
        // The draft lies under the module's id, then the user's id and the attempt, here 70 and 0.
        // The site's submission has no files, so this one counts as a change.
        await CoreFile.writeFile(`${getDraftFolder(`${ASSIGN_COMPONENT}/70/${userid}_0`)}/mist.txt`, 'grey');
        await Router.navigateByUrl('/edit?courseId=7&cmId=70');
        const page = app.injector.get(NgZone).run(() => render(app, AddonModAssignEditPage));
        // Asked again and again, because the file counts only once the form is drawn and has
        // picked up its draft.
        await vi.waitFor(async () => expect(await page.instance['hasDataChanged']()).toBe(true));

        // Agrees to lose the changes, for one question only.
        vi.spyOn(CoreDomUtils.instance, 'showConfirm').mockResolvedValueOnce(undefined as never);
        await page.instance.canLeave();
        // Leaving clears the drafts only when the page is destroyed. Until then the file must
        // still be there, as the user may come back to the same page.
        expect(await page.instance['hasDataChanged']()).toBe(true);
        page.destroy();
    });

    /** What the site has. */
    let onSite: object;
    // Needs a signed-in user, whose id it takes. The names ['mist.txt'] become files: [{ filename:
    // 'mist.txt' }], and [] gives an area without files.
    const describeOnSite = (timemodified: number, filenames: string[]): object => ({
        ...{ id: 5, userid: CoreSites.getCurrentSiteUserId(), attemptnumber: 0, status: 'draft', timemodified },
        plugins: [
            {
                ...{ type: 'file', name: 'Files' },
                fileareas: [{ area: 'submission_files', files: filenames.map(filename => ({ filename })) }],
            },
        ],
    });
    // Opens the form and waits until its original data is recorded with mist.txt in it. A change
    // made earlier could end up in that record.
    const openWithMist = async (): Promise<ComponentRef<AddonModAssignEditPage>> => {
        server.functions = {
            mod_assign_get_assignments: () => ({
                courses: [{ id: 7, assignments: [{ id: 12, cmid: 70, configs: [] }] }],
            }),
            // Reads onSite at each call, so a test changes the site's answer by assigning a new
            // object.
            mod_assign_get_submission_status: () => ({ lastattempt: { submission: onSite }, assignmentdata: {} }),
        };
        await CoreSites.getRequiredCurrentSite().invalidateWsCache();
        await Router.navigateByUrl('/edit?courseId=7&cmId=70');
        const page = app.injector.get(NgZone).run(() => render(app, AddonModAssignEditPage));
        await vi.waitFor(() => expect(page.instance['originalData']).toContain('mist.txt'));

        return page;
    };
    // The form's field holds only the id under which the session keeps the files. This replaces
    // the whole list under that id.
    const changeFiles = ({ instance }: ComponentRef<AddonModAssignEditPage>, files: FileItem[]): void =>
        CoreFileSession.setFiles(ASSIGN_COMPONENT, String(instance['getInputData']()['files_filemanager']), files);

    // The form opens with mist.txt from the device while the site has no files. After the sync the
    // site has it, and the user takes it away. Compared with the submission as first read, []
    // against [] would be no change, and the file would stay on the site. The page has to compare
    // with what was sent: [] against ['mist.txt'].
    test('takes a file away that was sent after the form was opened', async () => {
        const siteId = (await signIn()).getId();
        onSite = describeOnSite(100, []);
        const waiting = { files_filemanager: { online: [{ filename: 'mist.txt' }], offline: 0 } };
        await AddonModAssignOffline.saveSubmission(12, 7, waiting, 100, false);
        const page = await openWithMist();
        // An untouched form would be made anew on the event below, and the comparison with the old
        // one would not be tested.
        page.instance['isTouched'] = true;

        // The same file as in the form's original data, with a later time. Only if the contents
        // match does the page take the site's version as its own work.
        onSite = describeOnSite(200, ['mist.txt']);
        await AddonModAssignOffline.deleteSubmission(12);
        // As what was sent is.
        await AddonModAssign.getSubmissionStatus(12, { filter: false, readingStrategy: ReadingStrategy.ONLY_NETWORK });
        // The assignId has to be that of the open form, or the page doesn't count itself as
        // outdated.
        const event = { siteId, assignId: 12, warnings: [], gradesBlocked: [] };
        CoreEvents.trigger(AddonModAssignSyncProvider.AUTO_SYNCED, event, siteId);
        changeFiles(page, []);
        expect(await page.instance['hasDataChanged']()).toBe(true);
        page.destroy();
    });

    // The last case has no lockedBy: a draft file keeps the form open although the site takes no
    // changes.
    test.each([
        { what: 'a draft', lockedBy: undefined },
        { what: 'what waits to be submitted', isSubmitted: true, lockedBy: 'user' },
        { what: 'what the site has closed', canedit: false, lockedBy: 'site' },
        { what: 'what the site has closed, with a file that was just chosen', canedit: false, file: 'new.txt' },
    ])('opens $what: locked by $lockedBy', async ({ isSubmitted = false, canedit = true, file, lockedBy }) => {
        const site = await signIn();
        // The folder above those of the single users and attempts, so that removing it takes all
        // drafts of this module. It may not exist, hence the ignored error.
        const folder = getDraftFolder(`${ASSIGN_COMPONENT}/70`);
        const submission = describeOnSite(100, ['mist.txt']);
        server.functions = {
            mod_assign_get_assignments: () => ({
                courses: [{ id: 7, assignments: [{ id: 12, cmid: 70, course: 7, configs: [], submissiondrafts: 1 }] }],
            }),
            mod_assign_get_submission_status: () => ({ lastattempt: { submission, canedit }, assignmentdata: {} }),
        };
        await site.invalidateWsCache();
        // Other tests have left these.
        await Promise.all([AddonModAssignOffline.deleteSubmission(12), ignoreErrors(CoreFile.removeDir(folder))]);
        // The lock by the user needs this mark and submissiondrafts together; without drafts the
        // page would open the form.
        if (isSubmitted) {
            await AddonModAssignOffline.markSubmitted(12, 7, true, true, 100);
        }
        if (file) {
            await CoreFile.writeFile(`${folder}/${site.getUserId()}_0/${file}`, 'grey');
        }
        await Router.navigateByUrl('/edit?courseId=7&cmId=70');
        const page = app.injector.get(NgZone).run(() => render(app, AddonModAssignEditPage));
        const { instance } = page;
        // The page sets loaded last, after lockedBy, and also when loading fails.
        await vi.waitFor(() => expect(instance.loaded).toBe(true));
        expect(instance['lockedBy']).toBe(lockedBy);

        // Withdrawing loads the page again and passes over the waiting row. A lock by the site
        // would remain.
        if (lockedBy === 'user') {
            await instance['withdraw']();
            expect(instance['lockedBy']).toBeUndefined();
        }
        page.destroy();
    });

    // The empty object counts as a choice made before. With agrees at false, that case would start
    // nothing if the page asked after all.
    test.each([
        { choice: undefined, agrees: false, starts: 0 },
        { choice: undefined, agrees: true, starts: 1 },
        { choice: {}, agrees: false, starts: 1 },
    ])('starts the time when the user has agreed, here or before: %o', async ({ choice, agrees, starts }) => {
        const site = await signIn();
        const start = vi.fn(() => ({ submissionid: 5, warnings: [] }));
        server.functions = {
            mod_assign_get_assignments: () => ({
                courses: [{ id: 7, assignments: [{ id: 13, cmid: 71, course: 7, configs: [], timelimit: 600 }] }],
            }),
            // There is no submission in the attempt, so no status or start time keeps the page
            // from starting the 600 seconds.
            mod_assign_get_submission_status: () => ({ lastattempt: { canedit: true }, assignmentdata: {} }),
            mod_assign_start_submission: start,
        };
        await site.invalidateWsCache();
        const ask = vi.spyOn(CoreDomUtils.instance, 'showConfirm');
        // Declining rejects with a cancelled error, which the page answers by leaving instead of
        // showing a failure.
        ask.mockImplementation(async () => (agrees ? undefined : Promise.reject(new CoreCanceledError())) as never);
        const leave = vi.spyOn(CoreNavigator.instance, 'back').mockResolvedValue();
        // The choice travels with the navigation and must be there before the page is made, which
        // reads it while its fields are set up.
        await CoreNavigator.navigate('/edit', { params: { courseId: 7, cmId: 71, choice } });
        const page = app.injector.get(NgZone).run(() => render(app, AddonModAssignEditPage));
        await vi.waitFor(() => expect(page.instance.loaded).toBe(true));

        expect(start).toHaveBeenCalledTimes(starts);
        expect(ask).toHaveBeenCalledTimes(choice ? 0 : 1);
        page.destroy();
        ask.mockRestore();
        leave.mockRestore();
    });

    test('sends what the site has refused again as it is', async () => {
        await signIn();
        await AddonModAssignOffline.deleteSubmission(12);
        const userid = CoreSites.getCurrentSiteUserId();
        const submission = {
            ...{ id: 5, userid, attemptnumber: 0, status: 'draft', timemodified: 100 },
            plugins: [{ type: 'onlinetext', name: 'Text' }],
        };
        // The refusal keeps the page open with its submission, so that a second attempt is
        // possible.
        const save = vi.fn(() => ({ exception: 'site_exception', errorcode: 'locked', message: 'Not now' }));
        server.functions = {
            mod_assign_get_assignments: () => ({
                courses: [{ id: 7, assignments: [{ id: 12, cmid: 70, course: 7, configs: [] }] }],
            }),
            mod_assign_get_submission_status: () => ({ lastattempt: { submission }, assignmentdata: {} }),
            mod_assign_save_submission: save,
        };
        await CoreSites.getRequiredCurrentSite().invalidateWsCache();
        await Router.navigateByUrl('/edit?courseId=7&cmId=70');
        const page = app.injector.get(NgZone).run(() => render(app, AddonModAssignEditPage));
        const { instance } = page;
        await vi.waitFor(() => expect(instance.loaded).toBe(true));
        // Set only after loading, so that the original data comes from the real form. From here on
        // the text differs from the site's, which lets the first save through.
        vi.spyOn(instance as unknown as { getInputData(): object }, 'getInputData').mockReturnValue({
            [ONLINE_TEXT_FIELD]: '<p>Mist</p>',
        });
        vi.spyOn(CoreDomUtils.instance, 'showErrorModalDefault').mockResolvedValue(null);

        // One after the other: the first stores the refusal, and with it the second goes ahead
        // without asking whether anything has changed.
        await instance['save']();
        await instance['save']();
        expect(save).toHaveBeenCalledTimes(2);
        page.destroy();
    });
});
