import { Component, NgZone } from '@angular/core';
import { provideRouter } from '@angular/router';
import { Router } from '@core/singletons/angular';
import { LOAD_FEATURES } from '@core/utils/feature';
import { useAccounts } from '../../../../../testing/unit/account';
import { openFiles } from '../../../../../testing/unit/files';
import { render } from '../../../../../testing/unit/render';
import { AddonModGlossaryModule } from '../../glossary.feature';
import { AddonModGlossaryOffline } from '../../services/glossary-offline';
import { AddonModGlossarySync } from '../../services/glossary-sync';
import { AddonModGlossaryEditPage } from './edit';

@Component({ template: '' })
class AnyPage {}

const GLOSSARY = 4;

describe('The form of a word', () => {
    const { app, server, signIn } = useAccounts([
        provideRouter([{ path: '**', component: AnyPage }]),
        { provide: LOAD_FEATURES, useValue: async () => [AddonModGlossaryModule] },
    ]);

    test('holds back what is being changed, and changes the word that the site has got meanwhile', async () => {
        const sent: string[] = [];
        const onSite = { id: 50, concept: 'Bog', definition: '<p>Wet.</p>', attachments: [], usedynalink: false };
        Object.assign(server.functions, {
            mod_glossary_get_glossaries_by_courses: () => ({ glossaries: [{ id: GLOSSARY, coursemodule: 70 }] }),
            mod_glossary_add_entry: ({ concept }: Record<string, string>) => {
                sent.push(`add ${concept}`);

                return { entryid: onSite.id };
            },
            mod_glossary_get_entry_by_id: () => ({ entry: onSite }),
            mod_glossary_update_entry: ({ concept, entryid }: Record<string, string>) => {
                sent.push(`update ${entryid} ${concept}`);

                return { result: true };
            },
        });
        await openFiles(app);
        await signIn();
        await AddonModGlossaryOffline.addOfflineEntry(
            { glossaryid: GLOSSARY, courseid: 7, concept: 'Bog', definition: '<p>Wet.</p>', options: {}, files: [] },
            9,
        );
        const open = async () => {
            await Router.navigateByUrl('/edit?courseId=7&cmId=70&entrySlug=new-9');
            const page = app.injector.get(NgZone).run(() => render(app, AddonModGlossaryEditPage));
            await vi.waitFor(() => expect(page.instance.stored).toBeDefined());

            return page;
        };
        const sync = () => AddonModGlossarySync.syncItem(AddonModGlossarySync.getGlossarySyncId(GLOSSARY));

        const [first, second] = [await open(), await open()];
        first.instance.data.concept = 'Moor';
        second.instance.data.concept = 'Mire';
        await sync();
        expect(sent).toEqual([]);

        second.destroy();
        first.instance.data.concept = 'Bog';
        await sync();
        await vi.waitFor(() => expect(first.instance.entry).toBeDefined());
        first.instance.data.concept = 'Moor';
        await first.instance['save']();
        expect(sent).toEqual(['add Bog', 'update 50 Moor']);
        first.destroy();
    });
});
