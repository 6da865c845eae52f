import { CoreRoutedItemsManagerSourcesTracker } from '@core/classes/items-management/routed-items-manager-sources-tracker';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreFile } from '@core/services/file';
import { CoreNetwork } from '@core/services/network';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { CoreEvents } from '@core/singletons/events';
import { useAccounts } from '../../../../testing/unit/account';
import { openFiles } from '../../../../testing/unit/files';
import { offline } from '../../../../testing/unit/offline';
import { syncWhileStoring } from '../../../../testing/unit/sync-while-storing';
import { FakeUploads } from '../../../../testing/unit/uploads';
import { AddonModGlossaryEntriesSource, isOfflineEntry } from '../classes/entries-source';
import { OFFLINE_SITE_SCHEMA, SITE_SCHEMA } from './database/glossary';
import { GLOSSARY_ENTRY_ADDED, GLOSSARY_ENTRY_DELETED, type GlossaryEntryChange } from './events';
import { AddonModGlossary } from './glossary';
import { AddonModGlossaryOffline, getFilesFolder, type UnsentGlossaryEntry } from './glossary-offline';
import { AddonModGlossarySync } from './glossary-sync';

const GLOSSARY = 4;
const COURSE = 7;
const MODULE = 70;

describe('Glossaries', () => {
    const uploads = new FakeUploads();
    const { app, network, server, signIn } = useAccounts([
        { provide: CORE_SITE_SCHEMAS, useValue: [SITE_SCHEMA, OFFLINE_SITE_SCHEMA], multi: true },
        uploads.provider,
    ]);
    /** What the site has. */
    let entries: { id: number; userid: number; concept: string; definition: string; timecreated: number }[];

    let lastId = 1000;

    const write = (concept: string): UnsentGlossaryEntry => ({
        ...{ glossaryid: GLOSSARY, courseid: COURSE, concept },
        ...{ definition: '<p>A word.</p>', options: {}, files: [] },
    });
    const list = ({ from, limit }: Record<string, string>): object => ({
        count: entries.length,
        entries: entries.slice(Number(from), Number(from) + Number(limit)),
    });
    const getStarts = (): string[] =>
        network.requests
            .filter(({ body }) => body['wsfunction'] === 'mod_glossary_get_entries_by_letter')
            .map(({ body }) => body['from']);
    const getWaiting = async (): Promise<string[]> =>
        (await AddonModGlossaryOffline.getGlossaryOfflineEntries(GLOSSARY)).map(({ concept }) => concept);

    beforeAll(async () => {
        await openFiles(app);
        Object.assign(server.functions, {
            mod_glossary_get_glossaries_by_courses: () => ({
                glossaries: [{ id: GLOSSARY, coursemodule: MODULE, name: 'Words', browsemodes: ['letter'] }],
            }),
            mod_glossary_get_entries_by_letter: list,
            // The newest come first.
            mod_glossary_get_entries_by_date: () => ({ count: entries.length, entries: [...entries].reverse() }),
            mod_glossary_add_entry: ({ concept, definition }: Record<string, string>) => {
                if (entries.some(entry => entry.concept === concept)) {
                    return { exception: 'core_exception', errorcode: 'errconceptalreadyexists', message: 'Taken' };
                }
                const id = ++lastId;
                entries.push({ id, userid: 3, concept, definition, timecreated: Math.floor(Date.now() / 1000) });

                return { entryid: id };
            },
        });
    });

    beforeEach(async () => {
        [network.requests, network.answer] = [[], server.answer];
        entries = Array.from({ length: 60 }, (_, index) => ({
            ...{ id: index + 1, userid: 4, concept: `Word ${index}`, definition: `<p>${index % 2 ? 'Über' : ''}</p>` },
            timecreated: 1,
        }));
        await signIn();
    });

    it('show what waits before the entries of the site, and each once', async () => {
        const connection = vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(false);
        for (const concept of ['Reed', 'Moor', 'Bog']) {
            await AddonModGlossary.addEntry(write(concept), { timecreated: concept.length });
        }
        connection.mockRestore();

        const source = CoreRoutedItemsManagerSourcesTracker.getOrCreateSource(AddonModGlossaryEntriesSource, [
            ...([COURSE, MODULE, ''] as const),
        ]);
        while (!source.isCompleted()) {
            await source.load();
        }

        const items = source.getItems() ?? [];
        expect(items.slice(0, 4).map(({ concept }) => concept)).toEqual(['Bog', 'Moor', 'Reed', 'Word 0']);
        expect(items.filter(item => !isOfflineEntry(item))).toEqual(entries);
        expect(getStarts()).toEqual(['0', '25', '50']);

        for (const row of await AddonModGlossaryOffline.getGlossaryOfflineEntries(GLOSSARY)) {
            await AddonModGlossaryOffline.deleteOfflineEntry(row);
        }
    });

    it('show each entry once, also when others add a whole page of them meanwhile', async () => {
        const before = entries;
        const source = new AddonModGlossaryEntriesSource(COURSE, MODULE);
        await source.load();
        entries = [...before.slice(0, 25).map(entry => ({ ...entry, id: entry.id + 100 })), ...before];

        while (!source.isCompleted()) {
            await source.load();
        }
        expect(source.getItems()).toEqual(before);
    });

    it('have what was sent in the background also without a connection', async () => {
        const options = { readingStrategy: ReadingStrategy.ONLY_CACHE, from: 50 };
        await AddonModGlossary.fetchAllEntries(page => AddonModGlossary.getEntriesByLetter(GLOSSARY, page));
        await offline(() => AddonModGlossary.addEntry(write('Zander')));
        await AddonModGlossarySync.syncItem(AddonModGlossarySync.getGlossarySyncId(GLOSSARY));

        await vi.waitFor(async () =>
            expect((await AddonModGlossary.getEntriesByLetter(GLOSSARY, options)).entries.at(-1)).toMatchObject({
                concept: 'Zander',
            }),
        );
    });

    it('can be searched without a connection also when what was sent in the background has begun another page', async () => {
        const glossaryid = GLOSSARY + 1;
        const search = (): Promise<{ count: number }> =>
            offline(() => AddonModGlossary.getStoredEntriesBySearch(glossaryid, 'zander'));
        entries = entries.slice(0, 50);
        await AddonModGlossary.fetchAllEntries(page => AddonModGlossary.getEntriesByLetter(glossaryid, page));
        await offline(() => AddonModGlossary.addEntry({ ...write('Zander'), glossaryid }));
        await AddonModGlossarySync.syncItem(AddonModGlossarySync.getGlossarySyncId(glossaryid));

        await vi.waitFor(() => expect(getStarts()).toContain('50'));
        await vi.waitFor(async () => expect(await search()).toMatchObject({ count: 1 }));
    });

    it('keep an entry on the device until the site has named it', async () => {
        network.answer = request =>
            request.body['wsfunction'] === 'mod_glossary_add_entry' ? { body: [] } : server.answer(request);
        await expect(AddonModGlossary.addEntry(write('Vole'), { timecreated: 9 })).resolves.toBeUndefined();
        expect(await getWaiting()).toEqual(['Vole']);

        network.answer = server.answer;
        await AddonModGlossarySync.syncItem(AddonModGlossarySync.getGlossarySyncId(GLOSSARY));
        expect(await getWaiting()).toEqual([]);
    });

    it('have an entry as somebody has changed it when the connection ends right after it', async () => {
        Object.assign(server.functions, {
            mod_glossary_get_entry_by_id: ({ id }: Record<string, string>) => ({ entry: entries[Number(id) - 1] }),
            mod_glossary_update_entry: () => ({ result: true }),
        });
        await signIn();
        await AddonModGlossary.getEntry(2);
        await AddonModGlossary.getEntriesByLetter(GLOSSARY);
        await AddonModGlossary.updateEntry(GLOSSARY, 2, 'Reed & rush', '<p>Tall.</p>');

        const connection = vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(false);
        const changed = { id: 2, concept: 'Reed &amp; rush', definition: '<p>Tall.</p>' };
        expect((await AddonModGlossary.getEntry(2)).entry).toMatchObject(changed);
        expect((await AddonModGlossary.getEntriesByLetter(GLOSSARY)).entries.slice(0, 3)).toMatchObject([
            { concept: 'Word 0' },
            changed,
            { concept: 'Word 2' },
        ]);
        connection.mockRestore();
        delete server.functions['mod_glossary_get_entry_by_id'];
    });

    it('find an entry that was never opened, and search, without a connection', async () => {
        const read = () =>
            AddonModGlossary.fetchAllEntries(options => AddonModGlossary.getEntriesByLetter(GLOSSARY, options));
        expect(await read()).toEqual(entries);
        // The device notes where they stand, and nobody waits for it.
        await vi.waitFor(() => AddonModGlossary.getStoredDataForEntry(60));

        network.answer = () => ({ status: 503 });
        await expect(AddonModGlossary.getEntry(60)).resolves.toEqual({ entry: entries[59], from: 50 });
        await expect(AddonModGlossary.getEntry(61)).rejects.toThrow();

        const found = await AddonModGlossary.getStoredEntriesBySearch(GLOSSARY, 'uber WORD', { from: 25 });
        expect([found.count, found.entries.map(({ id }) => id)]).toEqual([30, [52, 54, 56, 58, 60]]);
    });

    it('take a refused entry under another word, and tell the page of the one that waited what became of it', async () => {
        const sent: GlossaryEntryChange[] = [];
        const observer = CoreEvents.on(GLOSSARY_ENTRY_ADDED, change => change.entryId && sent.push(change));

        await expect(AddonModGlossary.addEntry(write('Word 1'), { timecreated: 5 })).rejects.toThrow('Taken');
        expect(await getWaiting()).toEqual(['Word 1']);

        await expect(AddonModGlossary.addEntry(write('Otter'), { timecreated: 5, isStored: true })).resolves.toBe(
            lastId + 1,
        );
        expect(await getWaiting()).toEqual([]);
        expect(sent).toMatchObject([{ glossaryId: GLOSSARY, timecreated: 5, entryId: lastId }]);

        // The site has it by now: a change would get lost.
        await expect(AddonModGlossary.addEntry(write('Otter'), { timecreated: 5, isStored: true })).rejects.toThrow();
        observer.off();
    });

    it('send an entry once whose receipt got lost, and announce it', async () => {
        const sent: GlossaryEntryChange[] = [];
        const observer = CoreEvents.on(GLOSSARY_ENTRY_ADDED, change => change.entryId && sent.push(change));
        network.answer = request => {
            const answer = server.answer(request);

            return request.body['wsfunction'] === 'mod_glossary_add_entry' ? { status: 503 } : answer;
        };
        await AddonModGlossary.addEntry(write('Beaver'));
        expect(await getWaiting()).toEqual(['Beaver']);

        network.answer = server.answer;
        await AddonModGlossarySync.syncItem(AddonModGlossarySync.getGlossarySyncId(GLOSSARY));
        expect(entries.filter(({ concept }) => concept === 'Beaver')).toHaveLength(1);
        expect(await getWaiting()).toEqual([]);
        expect(sent).toMatchObject([{ entryId: lastId }]);
        observer.off();
    });

    it('are rid of an entry whose deletion has reached the site without a receipt', async () => {
        const deleted: (number | undefined)[] = [];
        const observer = CoreEvents.on(GLOSSARY_ENTRY_DELETED, ({ entryId }) => deleted.push(entryId));
        server.functions['mod_glossary_delete_entry'] = () => ({
            ...{ exception: 'dml_missing_record_exception', errorcode: 'invalidrecord', message: 'Gone' },
        });

        await AddonModGlossary.deleteEntry(GLOSSARY, 5);
        expect(deleted).toEqual([5]);
        observer.off();
    });

    it('fail to delete an entry only when the result is false, not when it is missing', async () => {
        server.functions['mod_glossary_delete_entry'] = () => ({ result: false, warnings: [{ message: 'Locked' }] });
        await expect(AddonModGlossary.deleteEntry(GLOSSARY, 6)).rejects.toThrow('Locked');

        server.functions['mod_glossary_delete_entry'] = () => ({ warnings: [] });
        await expect(AddonModGlossary.deleteEntry(GLOSSARY, 6)).resolves.toBeUndefined();
    });

    it('keep the files of an entry whose word is corrected by a sign', async () => {
        const picture = await CoreFile.writeFile('tmp/bittern.txt', 'A bittern');
        const row = await AddonModGlossaryOffline.addOfflineEntry({ ...write('Bittern?'), files: [picture] }, 6);
        const files = await AddonModGlossaryOffline.getFiles(row);
        const changed = await AddonModGlossaryOffline.updateOfflineEntry(row, { ...write('Bittern'), files });

        expect(await getWaiting()).toEqual(['Bittern']);
        expect(await AddonModGlossaryOffline.getFiles(changed)).toMatchObject([{ name: 'bittern.txt' }]);
        await AddonModGlossaryOffline.deleteOfflineEntry(changed);
    });

    it('keep the files of an entry that is refused under one word after the other', async () => {
        const picture = await CoreFile.writeFile('tmp/heron.txt', 'A heron');
        let row = await AddonModGlossaryOffline.addOfflineEntry({ ...write('Word 1'), files: [picture] }, 7);
        // The form has them from here on.
        let files = await AddonModGlossaryOffline.getFiles(row);

        for (const concept of ['Word 2', 'Word 2', 'Word 3']) {
            row = await AddonModGlossaryOffline.updateOfflineEntry(row, { ...write(concept), files });
            files = await AddonModGlossaryOffline.followFiles(files, row);
        }
        expect(await AddonModGlossaryOffline.getFiles(row)).toMatchObject([{ name: 'heron.txt' }]);
        await AddonModGlossaryOffline.deleteOfflineEntry(row);
    });

    it('get a large picture also when the entry arrives without it while it is being stored', async () => {
        const picture = await CoreFile.writeFile('tmp/sedge.txt', 'Sedge in the wind');
        await offline(() => AddonModGlossary.addEntry(write('Sedge'), { timecreated: 8 }));
        const syncing = syncWhileStoring(() =>
            AddonModGlossarySync.syncItem(AddonModGlossarySync.getGlossarySyncId(GLOSSARY)),
        );

        await AddonModGlossary.addEntry({ ...write('Sedge'), files: [picture] }, { timecreated: 8, isStored: true });
        await syncing;
        expect(uploads.files).toEqual(['Sedge in the wind']);
        expect(entries.filter(({ concept }) => concept === 'Sedge')).toHaveLength(1);
    });

    it.each(['a/../../b', '..', 'long '.repeat(80)])('keep files in a folder of their own: %#', concept => {
        const folder = getFilesFolder({ glossaryid: GLOSSARY, concept, timecreated: 5 });

        expect(folder).toMatch(/^offlineglossary\/4\/newentry_[^/]{0,60}_5$/);
    });
});
