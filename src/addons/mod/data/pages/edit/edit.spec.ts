/*
 * Tests the form of a database entry against a fake site: which group it takes, how it gets along
 * with a sync that sends the same entry, and how drafts come back. Most tests store an entry on
 * the device, open a page for it and then let it be sent. The fake site numbers new entries by how
 * many it has received, so sent.length is the id of the newest. What was sent, the stored rows and
 * the replaced answers carry over between tests, so their order matters.
 */
import { Component, type ComponentRef, NgZone } from '@angular/core';
import { provideRouter } from '@angular/router';
import { SITE_SCHEMA } from '@core/features/editor/services/database/editor';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { CoreDomUtils } from '@core/services/utils/dom';
import { Router } from '@core/singletons/angular';
import { LOAD_FEATURES } from '@core/utils/feature';
import { useAccounts } from '../../../../../testing/unit/account';
import { openFiles } from '../../../../../testing/unit/files';
import { offline } from '../../../../../testing/unit/offline';
import { render } from '../../../../../testing/unit/render';
import { AddonModDataModule } from '../../data.feature';
import { AddonModData } from '../../services/data';
import { AddonModDataOffline } from '../../services/data-offline';
import { AddonModDataSync, DATA_ACTIONS } from '../../services/data-sync';
import { AddonModDataEditPage } from './edit';

/**
 * The router needs a component for the address that open goes to; the page under test is rendered
 * apart from it.
 */
@Component({ template: '' })
class AnyPage {}

const DATABASE = { id: 12, coursemodule: 90, course: 7, name: 'Birds' };
/**
 * The fake site allows the first two groups and leaves out the third, as if the user were no
 * longer in it.
 */
const [TUESDAY, THURSDAY, OLD_GROUP] = [3, 4, 5];

describe('The form of an entry', () => {
    const { app, network, server, signIn } = useAccounts([
        provideRouter([{ path: '**', component: AnyPage }]),
        { provide: LOAD_FEATURES, useValue: async () => [AddonModDataModule] },
        { provide: CORE_SITE_SCHEMAS, useValue: [SITE_SCHEMA], multi: true },
    ]);

    // The groups of the new entries in the order of their arrival. The fake site uses the new
    // length as the entry's id, so the first one gets 1.
    const sent: number[] = [];
    const changes: object[] = [];

    // An entry that waits has a negative id, made here from its group: THURSDAY is 4 and asks for
    // -4.
    const store = async (groupid: number): Promise<number> => {
        const row = { dataid: DATABASE.id, courseid: DATABASE.course, entryid: -groupid, action: 'add' } as const;

        return (await AddonModDataOffline.saveEntry({ ...row, groupid })).entryid;
    };
    const open = async (entryId: number): Promise<ComponentRef<AddonModDataEditPage>> => {
        // The address carries the ids that the page works with, so it has to be set before the
        // page is rendered.
        await Router.navigateByUrl(`/edit?courseId=7&cmId=90&entryId=${entryId}`);
        const page = app.injector.get(NgZone).run(() => render(app, AddonModDataEditPage));
        // Rendering doesn't wait for the data, and the tests reach into the form as soon as they
        // get the page.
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
            mod_data_get_entry: ({ entryid }: Record<string, string>) => ({
                entry: { id: Number(entryid), dataid: DATABASE.id, timemodified: 100, contents: [] },
            }),
            // Notes the value of the first field as it was sent, which is still JSON. That is why
            // the tests expect quotes within the text.
            mod_data_update_entry: ({ entryid, 'data[0][value]': name }: Record<string, string>) => {
                changes.push({ entryid, name });

                return { updated: true };
            },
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
        // Group 4 is allowed and kept. Group 5 isn't among 3 and 4, so the form takes 3, the first
        // of them.
        expect(page.instance.groupId).toBe(shown);
        page.destroy();
    });

    test('holds back what is being changed until it is closed, and nothing that is only open', async () => {
        const seen = await open(await store(THURSDAY));
        const changed = await open(await store(TUESDAY));
        // Now this form differs from what is stored, which holds its entry back from the sync. The
        // other page is open as well, but nothing was typed there.
        changed.instance['form'][1].text = 'Otter';

        await AddonModDataSync.syncItem(DATABASE.id);
        expect(sent).toContain(THURSDAY);
        expect(sent).not.toContain(TUESDAY);
        // The open page moves on from its negative id to the one that the site gave, and must not
        // take that for a change by the user.
        await vi.waitFor(() => expect(seen.instance.entryId).toBe(sent.length));
        expect(seen.instance['hasChanged']()).toBe(false);

        // Once the form is closed nothing holds the entry back, and the next sync sends it.
        changed.destroy();
        await AddonModDataSync.syncItem(DATABASE.id);
        expect(sent).toContain(TUESDAY);
        seen.destroy();
    });

    test('takes no words that would get lost while it is made anew of what was sent', async () => {
        const page = await open(await store(THURSDAY));
        const findForm = (): Element | null => page.location.nativeElement.querySelector('form');
        // A promise runs its function at once, so goOn is set by the time it is called below.
        let goOn!: () => void;
        const pause = new Promise<void>(resolve => (goOn = resolve));
        const isAsked = vi.fn();
        // Holds back the site's answer for the entry, so that the test can look at the moment when
        // the entry has been sent but its new content hasn't arrived.
        network.answer = async request => {
            if (JSON.stringify(request.body).includes('mod_data_get_entry')) {
                isAsked();
                await pause;
            }

            return server.answer(request);
        };

        await app.injector.get(NgZone).run(() => AddonModDataSync.syncItem(DATABASE.id));
        await vi.waitFor(() => expect(isAsked).toHaveBeenCalled());
        // The form has to be gone during the pause, as words typed then would be overwritten by
        // the answer. It returns after goOn.
        await vi.waitFor(() => expect(findForm()).toBeNull());
        goOn();
        await vi.waitFor(() => expect(findForm()).not.toBeNull());
        // The tests that follow need the answers without the pause.
        network.answer = server.answer;
        page.destroy();
    });

    test('changes the entry that was sent from another tab of the menu, and adds none', async () => {
        const page = await open(await store(THURSDAY));
        page.instance['form'][1].text = 'Otter';
        const [row] = await AddonModDataOffline.getDatabaseEntries(DATABASE.id);
        // Sends the row directly, because syncItem would hold it back while the form has changes.
        await AddonModDataSync.deliver(DATA_ACTIONS, row);

        await page.instance['save']();
        // The list has this one change in it, so the save updated the entry under its new id. It
        // also relies on the tests before having changed nothing.
        expect(changes).toEqual([{ entryid: String(sent.length), name: '"Otter"' }]);
        page.destroy();
    });

    test('has what was typed when the app ended, though the site got the entry before that was saved', async () => {
        // The test expects that the form has nothing to ask. The mock answers at once, so a dialog
        // that did open would fail the check below and not block the test.
        const ask = vi.spyOn(CoreDomUtils.instance, 'openModal').mockResolvedValue(false);
        const heron = { fieldid: 1, content: 'Heron', files: [] };
        const row = { dataid: DATABASE.id, courseid: DATABASE.course, entryid: -9, action: 'add' } as const;
        await AddonModDataOffline.saveEntry({ ...row, fields: [{ fieldid: 1, subfield: '', value: '"Heron"' }] });
        const waiting = await open(row.entryid);
        waiting.instance['form'][1].text = 'Grey heron';
        // Keeps the typed words as a draft without saving them, so the row that waits to be sent
        // still says Heron.
        waiting.instance['keepDraft']();
        waiting.destroy();

        // From here on the site answers with Heron, the same as was sent, so that Grey heron can
        // come from the draft alone.
        Object.assign(server.functions, {
            mod_data_get_entry: ({ entryid }: Record<string, string>) => ({
                entry: { id: Number(entryid), dataid: DATABASE.id, groupid: 0, timemodified: 300, contents: [heron] },
            }),
        });
        await AddonModDataSync.syncItem(DATABASE.id);
        // The draft was kept while the entry had the id -9 and has to be found again under the id
        // from the site.
        const page = await open(sent.length);
        expect(page.instance['form'][1].text).toBe('Grey heron');
        await page.instance['save']();
        expect(ask).not.toHaveBeenCalled();
        expect(changes.at(-1)).toEqual({ entryid: String(sent.length), name: '"Grey heron"' });
        page.destroy();
    });

    test('knows its own last save again, also when the app was closed while more was typed without a connection', async () => {
        const ask = vi.spyOn(CoreDomUtils.instance, 'openModal').mockResolvedValue(false);
        const [id, otter] = [700, { fieldid: 1, content: 'Otter', files: [] }];
        const answer = (timemodified: number) => ({
            entry: { id, dataid: DATABASE.id, groupid: 0, timemodified, contents: [otter] },
        });
        // The device has noted what it has sent, and doesn't know the site's time of it.
        Object.assign(server.functions, { mod_data_get_entry: () => answer(100) });
        // Puts the answer with the time 100 into the device's store. The site then goes on to 200
        // with the same content, but without a connection the page opens with the stored answer,
        // and the draft is based on that.
        await AddonModData.getEntry(DATABASE.id, id);
        Object.assign(server.functions, { mod_data_get_entry: () => answer(200) });

        await offline(async () => {
            const page = await open(id);
            page.instance['form'][1].text = 'Otter, asleep';
            page.instance['keepDraft']();
            page.destroy();
        });
        // Tries again until a newly opened page has the draft. The page is destroyed before the
        // check, or a failed try would leave it open.
        await vi.waitFor(async () => {
            const page = await open(id);
            page.destroy();
            expect(page.instance['form'][1].text).toBe('Otter, asleep');
        });
        const page = await open(id);
        await page.instance['save']();
        // The site's time went from 100 to 200 while the content remained Otter, so the save has
        // to go through without a question.
        expect(ask).not.toHaveBeenCalled();
        expect(changes.at(-1)).toEqual({ entryid: String(id), name: '"Otter, asleep"' });
        page.destroy();
    });
});
