/*
 * Checks which draft a form gets when several forms share the same key. `nameDraft` picks a name
 * for as long as the page's `DestroyRef` lives, and `TextDraft` loads and stores the text under
 * that name. The tests play the user's part by opening, writing and closing pages, so the order of
 * these steps decides which text comes back.
 */
import { createEnvironmentInjector, DestroyRef, EnvironmentInjector } from '@angular/core';
import { getDraftFolder } from '@core/features/fileuploader/services/fileuploader/form-files';
import { CoreFile } from '@core/services/file';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { useAccounts } from '../../../../testing/unit/account';
import { openFiles } from '../../../../testing/unit/files';
import { SITE_SCHEMA } from '../services/database/editor';
import { CoreEditorOffline } from '../services/editor-offline';
import { nameDraft } from './draft-name';
import { TextDraft } from './text-draft';

const { app, signIn } = useAccounts([{ provide: CORE_SITE_SCHEMAS, multi: true, useValue: [SITE_SCHEMA] }]);

it('The same form in two tabs of the menu has two texts, and both come back after the app was closed', async () => {
    const siteId = (await signIn()).getId();
    // The injector stands for a page of the app: destroying it triggers its `DestroyRef`, as
    // leaving the page would.
    const open = async () => {
        const page = createEnvironmentInjector([], app.injector.get(EnvironmentInjector));
        const name = await nameDraft(page.get(DestroyRef), ['module', 5, 'entry_new', undefined], siteId);
        const draft = new TextDraft(['module', 5, `${name}_form`, undefined], siteId);
        await draft.load();

        return { draft, close: () => page.destroy() };
    };
    const write = async ({ draft }: Awaited<ReturnType<typeof open>>, text: string): Promise<void> => {
        draft.change(text);
        draft.save();
        // Resolves once the draft is stored.
        await draft.end();
    };

    // The second form is opened while the first still is, which is why the two get different names
    // and neither text overwrites the other.
    const [first, second] = [await open(), await open()];
    await write(first, 'Heron');
    await write(second, 'Otter');
    first.close();
    second.close();

    const heron = await open();
    expect(heron.draft.text).toBe('Heron');
    // Saving an empty text gives up the first draft, so the next form to open moves on to "Otter".
    await write(heron, '');
    heron.close();
    const otter = await open();
    expect(otter.draft.text).toBe('Otter');
    // "Otter" is in use by the form that is still open, so a further one starts empty.
    expect((await open()).draft.text).toBe('');
    otter.close();
});

it('The second form comes back also with nothing but a file, once that of the first is gone', async () => {
    await openFiles(app);
    const siteId = (await signIn()).getId();
    const open = async () => {
        const page = createEnvironmentInjector([], app.injector.get(EnvironmentInjector));
        const name = await nameDraft(page.get(DestroyRef), ['module', 6, 'entry_new', undefined], siteId, 'forum');
        // Closing the page at once frees its name, so the results below depend on the stored files
        // and not on open forms.
        page.destroy();

        return name;
    };
    const files = ['entry_new', '2-entry_new'].map(name => getDraftFolder(`forum/6/${name}/heron.txt`));
    await Promise.all(files.map(file => CoreFile.writeFile(file, 'grey')));

    expect(await open()).toBe('entry_new');
    await CoreFile.removeFile(files[0]);
    // With the file under `entry_new` gone, the name that still has one wins. Once both are gone,
    // the plain name is used again.
    expect(await open()).toBe('2-entry_new');
    await CoreFile.removeFile(files[1]);
    expect(await open()).toBe('entry_new');
});

it('What was typed before the site had a thing is in the form of the site’s, after what was typed there', async () => {
    const siteId = (await signIn()).getId();
    const open = async (name: string) => {
        const page = createEnvironmentInjector([], app.injector.get(EnvironmentInjector));
        const draftId = await nameDraft(page.get(DestroyRef), ['module', 7, name, undefined], siteId);
        const draft = new TextDraft(['module', 7, `${draftId}_form`, undefined], siteId);
        await draft.load();

        return { draft, close: () => page.destroy() };
    };
    const write = async (name: string, text: string) => {
        const form = await open(name);
        form.draft.change(text);
        form.draft.save();
        await form.draft.end();

        return form;
    };

    // This form stays open across the renaming, so its later save has to end up under `entry_50`
    // although it was opened as `entry_-9`.
    const waiting = await write('entry_-9', 'Heron');
    await CoreEditorOffline.renameForm('entry_-9', 'entry_50', siteId);
    // The first form is still open and keeps its own draft.
    (await write('entry_50', 'Otter')).close();
    waiting.draft.change('Grey heron');
    waiting.draft.save();
    await waiting.draft.end();
    waiting.close();

    // Empties the text that `entry_50` offers first. "Grey heron" is still there afterwards, so
    // that first one was "Otter".
    (await write('entry_50', '')).close();
    expect((await open('entry_50')).draft.text).toBe('Grey heron');
    // A neighbouring entry has to stay empty, which shows that the renamed text went to `entry_50`
    // alone.
    expect((await open('entry_51')).draft.text).toBe('');
});
