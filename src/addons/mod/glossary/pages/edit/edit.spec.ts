/*
 * Tests the edit page of the glossary together with the offline store, the sync and the drafts,
 * against a fake server. Typically a test stores an entry, opens its form, lets a sync run and
 * then checks which calls reached the server and what the form shows. The list of sent calls is
 * emptied before each test. The entry on the fake site is one object for the whole suite, so a
 * test that changes it has to put it back.
 */
import { Component, NgZone } from '@angular/core';
import { provideRouter } from '@angular/router';
import { CoreCanceledError } from '@core/classes/errors/cancelederror';
import { SITE_SCHEMA } from '@core/features/editor/services/database/editor';
import { getDraftFolder } from '@core/features/fileuploader/services/fileuploader/form-files';
import { CoreFileUploader } from '@core/features/fileuploader/services/fileuploader';
import { CoreFile } from '@core/services/file';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { CoreDomUtils } from '@core/services/utils/dom';
import { Router } from '@core/singletons/angular';
import { LOAD_FEATURES } from '@core/utils/feature';
import { useAccounts } from '../../../../../testing/unit/account';
import { openFiles } from '../../../../../testing/unit/files';
import { render } from '../../../../../testing/unit/render';
import { AddonModGlossaryModule } from '../../glossary.feature';
import { AddonModGlossaryProvider } from '../../services/glossary';
import { AddonModGlossaryOffline } from '../../services/glossary-offline';
import { AddonModGlossarySync, GLOSSARY_ENTRIES } from '../../services/glossary-sync';
import { AddonModGlossaryEditPage } from './edit';

/**
 * Fills the router's place for any address: the tests render the form themselves and need the
 * address just for its parameters.
 */
@Component({ template: '' })
class AnyPage {}

const GLOSSARY = 4;

describe('The form of a word', () => {
    const { app, network, server, signIn } = useAccounts([
        provideRouter([{ path: '**', component: AnyPage }]),
        { provide: LOAD_FEATURES, useValue: async () => [AddonModGlossaryModule] },
        { provide: CORE_SITE_SCHEMAS, useValue: [SITE_SCHEMA], multi: true },
    ]);
    // The id 50 is also what adding an entry returns, so a stored entry turns into this one once
    // it is sent.
    const onSite = { id: 50, concept: 'Bog', definition: '<p>Wet.</p>', attachments: [], usedynalink: false };
    let sent: string[] = [];

    // The 9 is the time of creation, which the form reads back from the slug 'new-9'.
    const store = () =>
        AddonModGlossaryOffline.addOfflineEntry(
            { glossaryid: GLOSSARY, courseid: 7, concept: 'Bog', definition: '<p>Wet.</p>', options: {}, files: [] },
            9,
        );
    // The page takes its parameters from the address, so that has to be set before rendering.
    // Waiting for the glossary means waiting for the whole load, as the page sets its fields
    // together at the end.
    const open = async (slug = 'new-9') => {
        await Router.navigateByUrl(`/edit?courseId=7&cmId=70&entrySlug=${slug}`);
        const page = app.injector.get(NgZone).run(() => render(app, AddonModGlossaryEditPage));
        await vi.waitFor(() => expect(page.instance.glossary).toBeDefined());

        return page;
    };
    // Respects the forms that hold an entry back, unlike the direct deliver() in a later test.
    const sync = () =>
        app.injector
            .get(NgZone)
            .run(() => AddonModGlossarySync.syncItem(AddonModGlossarySync.getGlossarySyncId(GLOSSARY)));

    beforeAll(() => openFiles(app));

    beforeEach(async () => {
        sent = [];
        server.functions = {
            mod_glossary_get_glossaries_by_courses: () => ({ glossaries: [{ id: GLOSSARY, coursemodule: 70 }] }),
            mod_glossary_add_entry: ({ concept }) => {
                // Recorded before the answer goes out, so a test can delay the answer and still
                // see that the call has arrived.
                sent.push(`add ${concept}`);

                return { entryid: onSite.id };
            },
            mod_glossary_get_entry_by_id: () => ({ entry: onSite }),
            mod_glossary_update_entry: ({ concept, entryid }) => {
                sent.push(`update ${entryid} ${concept}`);

                return { result: true };
            },
        };
        await signIn();
    });

    test('holds back what is being changed, and changes the word that the site has got meanwhile', async () => {
        await store();
        // Two forms show the same entry, and a change in one of them is enough to hold it back.
        const [first, second] = [await open(), await open()];
        first.instance.data.concept = 'Moor';
        second.instance.data.concept = 'Mire';
        await sync();
        expect(sent).toEqual([]);

        second.destroy();
        // This is the stored word again, so the form counts as unchanged. The entry may be sent,
        // and the page then loads entry 50 in its place.
        first.instance.data.concept = 'Bog';
        await sync();
        await vi.waitFor(() => expect(first.instance.entry).toBeDefined());
        // What is typed from now on comes back with the site's word.
        const { nativeElement } = first.location;
        await vi.waitFor(() => expect(nativeElement.querySelector('#id_glossary_definition_50')).not.toBeNull());
        first.instance.data.concept = 'Moor';
        // The form belongs to entry 50 by now, so saving has to change that one and not add a
        // second.
        await first.instance['save']();
        expect(sent).toEqual(['add Bog', 'update 50 Moor']);
        first.destroy();
    });

    test('opens with the word of the site when that has just got it', async () => {
        await store();
        let arrive!: () => void;
        const arrival = new Promise<void>(resolve => (arrive = resolve));
        // The server handles the call at once, but its answer waits for arrive(). In between the
        // site has the entry and the app doesn't know its id.
        network.answer = async request => {
            const answer = server.answer(request);
            if (request.body['wsfunction'] === 'mod_glossary_add_entry') {
                await arrival;
            }

            return answer;
        };
        const syncing = sync();
        await vi.waitFor(() => expect(sent).toEqual(['add Bog']));
        // Proves that the page was already waiting for the sync when the answer came. Otherwise it
        // could open after the sync, which is another case.
        const isWaiting = vi.spyOn(AddonModGlossarySync.instance, 'waitForSync');
        await Router.navigateByUrl('/edit?courseId=7&cmId=70&entrySlug=new-9');
        const page = app.injector.get(NgZone).run(() => render(app, AddonModGlossaryEditPage));
        await vi.waitFor(() => expect(isWaiting).toHaveBeenCalled());

        arrive();
        await syncing;
        await vi.waitFor(() => expect(page.instance.entry).toMatchObject({ id: onSite.id }));
        network.answer = server.answer;
        page.destroy();
    });

    test('adds no second word when the first was sent, and could not be read then', async () => {
        const row = await store();
        const page = await open();
        page.instance.data.concept = 'Moor';
        const isAsked = vi.fn();
        // Adding works while reading the entry fails. The whole body is searched, so the
        // function's name is found wherever it stands in the request.
        network.answer = request => {
            if (!JSON.stringify(request.body).includes('mod_glossary_get_entry_by_id')) {
                return server.answer(request);
            }
            isAsked();

            return undefined;
        };
        // The row is sent although the form holds changes. The page learns the id 50, but can't
        // read the entry yet.
        await AddonModGlossarySync.deliver(GLOSSARY_ENTRIES, row);
        await vi.waitFor(() => expect(isAsked).toHaveBeenCalled());
        network.answer = server.answer;

        // Now the reading works again: save() has to catch up on it first and then change entry
        // 50.
        await page.instance['save']();
        expect(sent).toEqual(['add Bog', 'update 50 Moor']);
        page.destroy();
    });

    test.each([
        { place: 'that of the word', slug: '50', canUpdate: true },
        { place: 'that of a new one, where nobody can change words', slug: '', canUpdate: false },
    ])(
        'has what was typed when the app ended, though the site got the word: in $place',
        async ({ canUpdate, slug }) => {
            // Without this function the form can't go on with entry 50, so the draft is expected
            // in the form for a new entry.
            if (!canUpdate) {
                delete server.functions['mod_glossary_update_entry'];
            }
            await signIn('bo');
            await store();
            const waiting = await open();
            Object.assign(waiting.instance.data, { concept: 'Moor', aliases: 'Fen' });
            // The draft is written and the page destroyed without canLeave(), as when the app
            // ends. With the form gone, the sync can send the entry.
            waiting.instance['keepDraft']();
            waiting.destroy();

            await sync();
            const page = await open(slug);
            // The typed word comes back in both cases. The aliases don't where an entry of the
            // site is changed, since fetchData() takes them out of the draft there.
            expect(page.instance.data).toMatchObject({ concept: 'Moor', aliases: canUpdate ? '' : 'Fen' });
            // The draft outlives the page and could turn up in a later test.
            page.instance['draft']!.replace('');
            page.destroy();
        },
    );

    test('has what was changed when the app ended, and what a colleague has corrected since', async () => {
        await signIn('bo');
        const first = await open('50');
        // The word is left at 'Bog', so the draft holds one real change and one value that was
        // merely shown.
        first.instance.data.usedynalink = true;
        first.instance['keepDraft']();
        first.destroy();

        onSite.concept = 'Bogs';
        const second = await open('50');
        // The form began with 'Bog' and the draft still says so, which lets the colleague's 'Bogs'
        // win. The link option began as false, so the chosen true stays.
        expect(second.instance.data).toMatchObject({ concept: 'Bogs', usedynalink: true });
        second.instance.data.concept = 'Moor';
        second.instance['keepDraft']();
        second.destroy();

        // There are three values now: 'Bogs' was shown before, 'Moor' was typed and 'Bog' is on
        // the site.
        onSite.concept = 'Bog';
        const third = await open('50');
        expect(third.instance.data.concept).toBe('Moor');
        // Nobody has seen the site's word yet, so that it isn't replaced without a question.
        const ask = vi.spyOn(CoreDomUtils.instance, 'openModal').mockResolvedValue(false);
        await third.instance['save']();
        expect(ask).toHaveBeenCalledOnce();
        expect(sent).toEqual([]);
        third.instance['draft']!.replace('');
        third.destroy();
        ask.mockRestore();
    });

    test('has its files again after the account was left, as long as nobody gave it up', async () => {
        await signIn();
        await Router.navigateByUrl('/edit?courseId=7&cmId=70');
        // Unlike the outer helper, this one waits until the stored file is in the form.
        const open = async () => {
            const page = app.injector.get(NgZone).run(() => render(app, AddonModGlossaryEditPage));
            await vi.waitFor(() => expect(page.instance.data.attachments).toHaveLength(1));

            return page;
        };
        // The form finds its files by this name, made of the module's id 70 and the ending for an
        // entry without a slug.
        const folder = getDraftFolder(`${AddonModGlossaryProvider.COMPONENT}/70/glossary_definition_new`);
        await CoreFile.writeFile(`${folder}/mist.txt`, 'grey');

        (await open()).destroy();
        const page = await open();
        // The file counts as a change, so canLeave() asks. This agrees to leave.
        vi.spyOn(CoreDomUtils.instance, 'showConfirm').mockResolvedValueOnce(undefined as never);
        await page.instance.canLeave();
        // Who has followed a link comes back to the same form.
        expect(await CoreFileUploader.getStoredFiles(folder)).toHaveLength(1);
        page.destroy();
        // Giving up the form deletes its files, though not before the page is destroyed.
        await vi.waitFor(async () => expect(await CoreFileUploader.getStoredFiles(folder)).toEqual([]));
    });

    // One field is changed at a time, which shows that either is enough for the question.
    test.each([{ aliases: 'Fen' }, { categories: [3] }])('asks before %o is given up', async change => {
        await store();
        const page = await open();
        vi.spyOn(CoreDomUtils.instance, 'showConfirm').mockRejectedValueOnce(new CoreCanceledError());
        Object.assign(page.instance.data, change);

        await expect(page.instance.canLeave()).rejects.toThrow(CoreCanceledError);
        page.destroy();
        // It is sent as soon as nobody changes it any more.
        await sync();
        await vi.waitFor(() => expect(sent).toEqual(['add Bog']));
    });

    test('holds back what it shows where the site lets nobody change words', async () => {
        // Once sent, the entry couldn't be changed any more here. The open form therefore holds it
        // back even though nothing was typed.
        delete server.functions['mod_glossary_update_entry'];
        await signIn('bo');
        await store();
        const page = await open();
        await sync();
        expect(sent).toEqual([]);

        page.destroy();
        await sync();
        expect(sent).toEqual(['add Bog']);
    });
});
