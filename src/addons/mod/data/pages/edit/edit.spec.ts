import { Component, NgZone } from '@angular/core';
import { provideRouter } from '@angular/router';
import { Router } from '@core/singletons/angular';
import { LOAD_FEATURES } from '@core/utils/feature';
import { useAccounts } from '../../../../../testing/unit/account';
import { openFiles } from '../../../../../testing/unit/files';
import { render } from '../../../../../testing/unit/render';
import { AddonModDataModule } from '../../data.feature';
import { AddonModDataOffline } from '../../services/data-offline';
import { AddonModDataEditPage } from './edit';

@Component({ template: '' })
class AnyPage {}

const DATABASE = { id: 12, coursemodule: 90, course: 7, name: 'Birds' };
const [TUESDAY, THURSDAY, OLD_GROUP] = [3, 4, 5];

describe('The form of an entry', () => {
    const { app, server, signIn } = useAccounts([
        provideRouter([{ path: '**', component: AnyPage }]),
        { provide: LOAD_FEATURES, useValue: async () => [AddonModDataModule] },
    ]);

    beforeAll(async () => {
        await openFiles(app);
        Object.assign(server.functions, {
            mod_data_get_databases_by_courses: () => ({ databases: [DATABASE] }),
            mod_data_get_fields: () => ({ fields: [{ id: 1, type: 'text', name: 'Name', description: '' }] }),
            core_group_get_activity_groupmode: () => ({ groupmode: 1 }),
            core_group_get_activity_allowed_groups: () => ({
                groups: [TUESDAY, THURSDAY].map(id => ({ id, name: String(id) })),
            }),
        });
        await signIn();
    });

    test.each([
        { title: 'the group that it was written for', groupid: THURSDAY, shown: THURSDAY },
        { title: 'one of theirs when its writer has left the group', groupid: OLD_GROUP, shown: TUESDAY },
    ])('has $title, whatever page leads to what waits', async ({ groupid, shown }) => {
        const row = { dataid: DATABASE.id, courseid: DATABASE.course, entryid: -groupid, action: 'add' } as const;
        await AddonModDataOffline.saveEntry({ ...row, groupid });

        await Router.navigateByUrl(`/edit?courseId=7&cmId=90&entryId=${row.entryid}`);
        const page = app.injector.get(NgZone).run(() => render(app, AddonModDataEditPage));
        await vi.waitFor(() => expect(page.instance.database).toBeDefined());
        expect(page.instance.groupId).toBe(shown);
        page.destroy();
    });
});
