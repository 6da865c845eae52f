import { Component, NgZone } from '@angular/core';
import { provideRouter } from '@angular/router';
import { getDraftFolder } from '@core/features/fileuploader/services/fileuploader/form-files';
import { CoreFile } from '@core/services/file';
import { CoreFileSession } from '@core/services/file-session';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { Router } from '@core/singletons/angular';
import { LOAD_FEATURES } from '@core/utils/feature';
import { useAccounts } from '../../../../../testing/unit/account';
import { openFiles } from '../../../../../testing/unit/files';
import { render } from '../../../../../testing/unit/render';
import { AddonModAssignModule } from '../../assign.feature';
import { ASSIGN_COMPONENT } from '../../component';
import { ONLINE_TEXT_FIELD } from '../../submission/onlinetext/handler';
import { AddonModAssignEditPage } from './edit';

@Component({ template: '' })
class AnyPage {}

describe('The form of homework', () => {
    const { app, server, signIn } = useAccounts([
        provideRouter([{ path: '**', component: AnyPage }]),
        { provide: LOAD_FEATURES, useValue: async () => [AddonModAssignModule] },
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
        await CoreFile.writeFile(`${getDraftFolder(`${ASSIGN_COMPONENT}/70/${userid}_0`)}/mist.txt`, 'grey');
        await Router.navigateByUrl('/edit?courseId=7&cmId=70');
        const page = app.injector.get(NgZone).run(() => render(app, AddonModAssignEditPage));
        await vi.waitFor(async () => expect(await page.instance['hasDataChanged']()).toBe(true));

        vi.spyOn(CoreDomUtils.instance, 'showConfirm').mockResolvedValueOnce(undefined as never);
        await page.instance.canLeave();
        expect(await page.instance['hasDataChanged']()).toBe(true);
        page.destroy();
    });

    test.each([
        { what: 'what it began with', files: ['mist.txt'], isAsked: false },
        { what: 'something else', files: ['fog.txt'], isAsked: true },
        { what: 'nothing', files: [], isAsked: false },
    ])('asks before it replaces a newer version that has $what: $isAsked', async ({ files, isAsked }) => {
        await signIn();
        const submission = (timemodified: number, filenames: string[]): object => ({
            ...{ id: 5, userid: CoreSites.getCurrentSiteUserId(), attemptnumber: 0, status: 'draft', timemodified },
            plugins: [
                {
                    ...{ type: 'file', name: 'Files' },
                    fileareas: [{ area: 'submission_files', files: filenames.map(filename => ({ filename })) }],
                },
            ],
        });
        let onSite = submission(100, ['mist.txt']);
        server.functions = {
            mod_assign_get_assignments: () => ({
                courses: [{ id: 7, assignments: [{ id: 12, cmid: 70, configs: [] }] }],
            }),
            mod_assign_get_submission_status: () => ({ lastattempt: { submission: onSite }, assignmentdata: {} }),
        };
        await CoreSites.getRequiredCurrentSite().invalidateWsCache();
        await Router.navigateByUrl('/edit?courseId=7&cmId=70');
        const page = app.injector.get(NgZone).run(() => render(app, AddonModAssignEditPage));
        const { instance } = page;
        await vi.waitFor(() => expect(instance['begunWith']).toContain('mist.txt'));
        const ask = vi.spyOn(CoreDomUtils.instance, 'openModal').mockResolvedValue(true);

        onSite = submission(200, files);
        const form = instance['getInputData']()['files_filemanager'] as string;
        CoreFileSession.setFiles(ASSIGN_COMPONENT, form, [{ filename: 'mist.txt' }, { filename: 'new.txt' }]);
        await instance['confirmReplacing'](instance['assign']!, instance['userSubmission']!);
        expect(ask).toHaveBeenCalledTimes(Number(isAsked));
        ask.mockRestore();
        page.destroy();
    });

    test('sends what the site has refused again as it is', async () => {
        await signIn();
        const userid = CoreSites.getCurrentSiteUserId();
        const submission = {
            ...{ id: 5, userid, attemptnumber: 0, status: 'draft', timemodified: 100 },
            plugins: [{ type: 'onlinetext', name: 'Text' }],
        };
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
        vi.spyOn(instance as unknown as { getInputData(): object }, 'getInputData').mockReturnValue({
            [ONLINE_TEXT_FIELD]: '<p>Mist</p>',
        });
        vi.spyOn(CoreDomUtils.instance, 'showErrorModalDefault').mockResolvedValue(null);

        await instance['save']();
        await instance['save']();
        expect(save).toHaveBeenCalledTimes(2);
        page.destroy();
    });
});
