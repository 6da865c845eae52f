import { Component, type ComponentRef, NgZone } from '@angular/core';
import { provideRouter } from '@angular/router';
import { Router } from '@core/singletons/angular';
import { LOAD_FEATURES } from '@core/utils/feature';
import { useAccounts } from '../../../../../testing/unit/account';
import { openFiles } from '../../../../../testing/unit/files';
import { render } from '../../../../../testing/unit/render';
import { AddonModDataModule } from '../../data.feature';
import { AddonModDataOffline } from '../../services/data-offline';
import { AddonModDataSync } from '../../services/data-sync';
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

    const sent: number[] = [];

    const store = async (groupid: number): Promise<number> => {
        const row = { dataid: DATABASE.id, courseid: DATABASE.course, entryid: -groupid, action: 'add' } as const;

        return (await AddonModDataOffline.saveEntry({ ...row, groupid })).entryid;
    };
    const open = async (entryId: number): Promise<ComponentRef<AddonModDataEditPage>> => {
        await Router.navigateByUrl(`/edit?courseId=7&cmId=90&entryId=${entryId}`);
        const page = app.injector.get(NgZone).run(() => render(app, AddonModDataEditPage));
        await vi.waitFor(() => expect(page.instance.database).toBeDefined());

        return page;
    };

    beforeAll(async () => {
        await openFiles(app);
        Object.assign(server.functions, {
            mod_data_get_databases_by_courses: () => ({ databases: [DATABASE] }),
            mod_data_get_fields: () => ({ fields: [{ id: 1, type: 'text', name: 'Name', description: '' }] }),
            mod_data_add_entry: ({ groupid }: Record<string, string>) => ({
                newentryid: sent.push(Number(groupid)),
                fieldnotifications: [],
            }),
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
        const page = await open(await store(groupid));
        expect(page.instance.groupId).toBe(shown);
        page.destroy();
    });

    test('holds back what it shows until it is closed, and no other entry', async () => {
        await store(THURSDAY);
        const page = await open(await store(TUESDAY));

        await AddonModDataSync.syncItem(DATABASE.id);
        expect(sent).toContain(THURSDAY);
        expect(sent).not.toContain(TUESDAY);

        page.destroy();
        await AddonModDataSync.syncItem(DATABASE.id);
        expect(sent).toContain(TUESDAY);
    });
});
