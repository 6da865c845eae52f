import { Component, NgZone } from '@angular/core';
import { provideRouter } from '@angular/router';
import { getDraftFolder } from '@core/features/fileuploader/services/fileuploader/form-files';
import { CoreFile } from '@core/services/file';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { Router } from '@core/singletons/angular';
import { LOAD_FEATURES } from '@core/utils/feature';
import { useAccounts } from '../../../../../testing/unit/account';
import { openFiles } from '../../../../../testing/unit/files';
import { render } from '../../../../../testing/unit/render';
import { AddonModAssignModule } from '../../assign.feature';
import { ASSIGN_COMPONENT } from '../../component';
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
});
