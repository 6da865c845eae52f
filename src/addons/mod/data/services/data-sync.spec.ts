import { ReadingStrategy } from '@core/classes/site/types';
import { CoreFile } from '@core/services/file';
import { CoreNetwork } from '@core/services/network';
import { CoreLang } from '@core/services/lang';
import { updateRatedResponse } from '@core/features/rating/services/rated-responses';
import { CoreRefusedWork } from '@core/services/refused-work';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { DATA_RATINGS } from '@core/site-protocol/data';
import { CoreEvents } from '@core/singletons/events';
import { LOAD_FEATURES } from '@core/utils/feature';
import { useAccounts } from '../../../../testing/unit/account';
import { openDatabases } from '../../../../testing/unit/databases';
import { offline } from '../../../../testing/unit/offline';
import { FakeUploads } from '../../../../testing/unit/uploads';
import { syncWhileStoring } from '../../../../testing/unit/sync-while-storing';
import { openFiles } from '../../../../testing/unit/files';
import { getEmptyFieldForm } from '../classes/field-form';
import { AddonModDataModule } from '../data.feature';
import { describeEntry } from './contents';
import { AddonModData } from './data';
import { AddonModDataOffline } from './data-offline';
import { AddonModDataSync } from './data-sync';
import { ADDON_MOD_DATA_OFFLINE_SITE_SCHEMA, DATA_ENTRY_TABLE } from './database/data';
import { AddonModDataHelper } from './entries';
import { DATA_ENTRY_CHANGED } from './events';
import type { DatabaseActivity, DatabaseEntry, DatabaseField } from './types';

const NAME = { id: 1, type: 'text', name: 'Name', description: '', required: true } satisfies DatabaseField;
const PHOTO = { id: 2, type: 'picture', name: 'Photo', description: '' } satisfies DatabaseField;
const DATABASE = { id: 12, coursemodule: 90, course: 7, name: 'Birds', approval: true } as DatabaseActivity;
const HERON = 5;

/** What the site makes of a text in two languages for somebody who reads English. */
const filter = (text = ''): string => text.replace(/{mlang de}.*?{mlang}|{mlang( en)?}/g, '');

type Form = Record<string, string>;

interface SiteEntry {
    id: number;
    timemodified: number;
    approved: boolean;
    name: string;
    photo?: string;
}

describe('What people do with entries', () => {
    const uploads = new FakeUploads();
    const { app, network, server, signIn } = useAccounts([
        { provide: LOAD_FEATURES, useValue: async () => [AddonModDataModule] },
        uploads.provider,
    ]);

    let nextId = 50;
    let sent: string[];
    let entries: SiteEntry[];
    let siteId: string;
    let userId: number;

    /** The site does it, and the answer is lost on its way. */
    const loseReceipt = async (name: string, act: () => Promise<unknown>): Promise<void> => {
        network.answer = request => {
            const response = server.answer(request);

            return request.body['wsfunction'] === name ? undefined : response;
        };
        await act();
        await AddonModDataSync.waitForSync(DATABASE.id);
        network.answer = server.answer;
    };
    const save = async (
        entryId: number,
        name: string,
        photo?: string,
        isFiltered = !CoreNetwork.isOnline(),
        knownEntry?: string,
    ) => {
        const files = photo ? [await CoreFile.writeFile(`tmp/${photo}.txt`, photo)] : [];
        const form = { 1: { ...getEmptyFieldForm(), text: name }, 2: { ...getEmptyFieldForm(), files } };

        return AddonModDataHelper.saveEntry(
            {
                database: DATABASE,
                fields: [NAME, PHOTO],
                entryId,
                groupId: 0,
                form,
                knownTime: 100,
                isFiltered,
                knownEntry,
            },
            siteId,
        );
    };
    const sync = () => AddonModDataSync.syncItem(DATABASE.id);
    const getReasons = async (): Promise<string[]> =>
        (await CoreRefusedWork.getAll(siteId)).map(({ reason }) => reason);

    beforeAll(async () => {
        const describe = ({ name, photo, ...entry }: SiteEntry) => ({
            ...{ ...entry, userid: userId, dataid: DATABASE.id, timecreated: Date.now() / 1000 },
            contents: [
                { fieldid: 1, content: name, files: [] },
                {
                    ...{ fieldid: 2, content: photo ?? '' },
                    files: photo
                        ? [
                              {
                                  ...{ filename: `${photo}.txt`, filesize: photo.length, fileurl: '' },
                                  timemodified: entry.timemodified,
                              },
                          ]
                        : [],
                },
            ],
        });
        const change = (entry: SiteEntry, form: Form): void => {
            const values = [0, 1, 2].map(index => JSON.parse(form[`data[${index}][value]`] || '""') as unknown);

            Object.assign(entry, { name: values[0], timemodified: entry.timemodified + 1 });
            entry.photo = uploads.get(values[1]);
        };

        Object.assign(server.functions, {
            mod_data_get_databases_by_courses: () => ({ databases: [DATABASE] }),
            mod_data_get_fields: () => ({ fields: [NAME, PHOTO] }),
            mod_data_get_entries: () => ({ entries: entries.map(describe), totalcount: entries.length }),
            mod_data_get_entry: ({ entryid, orvelawssettingfilter }: Form) => {
                const entry = entries.find(({ id }) => id === Number(entryid));
                const name = orvelawssettingfilter === 'false' ? entry?.name : filter(entry?.name);

                return entry
                    ? { entry: describe({ ...entry, name: name! }) }
                    : { exception: 'dml_missing_record_exception', errorcode: 'invalidrecord', message: 'No entry' };
            },
            mod_data_add_entry: (form: Form) => {
                const entry = { id: nextId++, timemodified: 100, approved: false, name: '' };
                sent.push('add');
                change(entry, form);
                entries.push(entry);

                return { newentryid: entry.id, fieldnotifications: [] };
            },
            mod_data_update_entry: (form: Form) => {
                const entry = entries.find(({ id }) => id === Number(form['entryid']));
                sent.push('update');
                if (!entry) {
                    return { exception: 'dml_missing_record_exception', errorcode: 'invalidrecord', message: 'Gone' };
                }
                change(entry, form);

                return { updated: true };
            },
            mod_data_delete_entry: ({ entryid }: Form) => {
                entries = entries.filter(({ id }) => id !== Number(entryid));

                return {};
            },
            mod_data_approve_entry: ({ approve, entryid }: Form) => {
                const entry = entries.find(({ id }) => id === Number(entryid));
                if (!entry) {
                    return { exception: 'dml_missing_record_exception', errorcode: 'invalidrecord', message: 'Gone' };
                }
                entry.approved = approve === '1';

                return {};
            },
        });
        await openFiles(app);
        await signIn();
        await CoreLang.changeCurrentLanguage('en');
        siteId = CoreSites.getCurrentSiteId();
        userId = (await CoreSites.getSite()).getUserId();
    });

    beforeEach(() => {
        [sent, uploads.files] = [[], []];
        entries = [{ id: HERON, timemodified: 100, approved: false, name: 'Heron' }];
        network.answer = server.answer;
    });

    afterEach(async () => {
        for (const work of await CoreRefusedWork.getAll(siteId)) {
            await AddonModDataSync.discard(work.source, JSON.parse(work.row) as object, siteId);
        }
    });

    test('What was sent in the background is there without a connection: entries that are new, and changes', async () => {
        const options = { readingStrategy: ReadingStrategy.ONLY_CACHE };
        await AddonModData.getEntries(DATABASE.id);
        await AddonModData.getEntry(DATABASE.id, HERON);
        await offline(() => save(HERON, 'Grey heron'));
        await offline(() => save(-1, 'Bittern'));
        await sync();

        await vi.waitFor(async () => {
            const listed = (await AddonModData.getEntries(DATABASE.id, options)).entries;
            expect(listed.map(({ contents }) => contents[1].content)).toEqual(['Grey heron', 'Bittern']);
            const { entry } = await AddonModData.getEntry(DATABASE.id, HERON, options);
            expect(entry.contents[1].content).toBe('Grey heron');
        });
    });

    test('A large photo is sent also when the entry arrives without it while it is being stored', async () => {
        await offline(() => save(-5, 'Heron'));
        const syncing = syncWhileStoring(sync);
        await save(-5, 'Heron', 'wings');
        await syncing;

        expect(sent).toEqual(['add', 'update']);
        expect(entries.at(-1)).toMatchObject({ name: 'Heron', photo: 'wings' });
    });

    test('An approval that waits beside a change leaves the new photo alone', async () => {
        await offline(() => save(HERON, 'Heron', 'wings'));
        await offline(() => AddonModDataHelper.approveOrDisapproveEntry(DATABASE, HERON, true, siteId));

        await sync();
        expect(entries).toMatchObject([{ approved: true, photo: 'wings' }]);
        expect(await AddonModDataOffline.getDatabaseEntries(DATABASE.id)).toEqual([]);
    });

    test('A deletion makes the change needless that waits beside it, and nobody hears of that', async () => {
        await offline(() => save(HERON, 'Grey heron', 'wings'));
        await AddonModDataOffline.saveEntry(
            { dataid: DATABASE.id, courseid: DATABASE.course, entryid: HERON, action: 'delete' },
            siteId,
        );

        await sync().catch(() => undefined);
        expect(entries).toEqual([]);
        expect(sent).toEqual([]);
        expect(await AddonModDataOffline.getDatabaseEntries(DATABASE.id)).toEqual([]);
        expect(await getReasons()).toEqual([]);
    });

    test('A deletion without a receipt takes along what the site has refused of the entry', async () => {
        await offline(() => save(HERON, 'Grey heron'));
        Object.assign(entries[0], { name: 'Purple heron', timemodified: 200 });
        await sync();
        expect(await getReasons()).toHaveLength(1);

        await AddonModDataOffline.saveEntry(
            { dataid: DATABASE.id, courseid: DATABASE.course, entryid: HERON, action: 'delete' },
            siteId,
        );
        await loseReceipt('mod_data_delete_entry', () => sync().catch(() => undefined));
        await sync();
        expect(await AddonModDataOffline.getEntryActions(DATABASE.id, HERON)).toEqual([]);
        expect(await getReasons()).toEqual([]);
    });

    test('A change that waits replaces nothing newer: it stays on the device, with the reason', async () => {
        await offline(() => save(HERON, 'Grey heron'));
        Object.assign(entries[0], { name: 'Purple heron', timemodified: 200 });

        await sync();
        expect(entries).toMatchObject([{ name: 'Purple heron' }]);
        expect(await getReasons()).toEqual([expect.stringContaining('newer')]);
        expect(await AddonModDataOffline.getDatabaseEntries(DATABASE.id)).toHaveLength(1);
    });

    test('A change waits on when the answer to it means nothing', async () => {
        await offline(() => save(HERON, 'Grey heron'));
        network.answer = request =>
            request.body['wsfunction'] === 'mod_data_update_entry'
                ? { status: 200, body: '{}' }
                : server.answer(request);
        await sync().catch(() => undefined);
        expect(await getReasons()).toEqual([]);

        network.answer = server.answer;
        await sync();
        expect(entries).toMatchObject([{ name: 'Grey heron' }]);
    });

    test.each(['Grey heron', '{mlang en}Grey heron{mlang}{mlang de}Graureiher{mlang}'])(
        'Who saves "%s" right before the connection ends goes on with that, and not against it',
        async own => {
            await AddonModData.getEntry(DATABASE.id, HERON, { readingStrategy: ReadingStrategy.ONLY_NETWORK });
            await AddonModData.getEntries(DATABASE.id, { readingStrategy: ReadingStrategy.ONLY_NETWORK });
            let isCut = false;
            network.answer = request => {
                const response = isCut ? undefined : server.answer(request);
                isCut ||= request.body['wsfunction'] === 'mod_data_update_entry';

                return response;
            };
            await save(HERON, own);

            await offline(async () => {
                const fields = [NAME, PHOTO];
                const { entries: listed } = await AddonModDataHelper.fetchEntries(DATABASE, fields);
                const { entry } = await AddonModDataHelper.fetchEntry(DATABASE, fields, HERON);
                expect(listed).toMatchObject([{ contents: entry.contents }]);
                const name = `${entry.contents[NAME.id].content}, sleeping`;
                const [stored] = await AddonModDataOffline.getEntryActions(DATABASE.id, HERON);
                await save(HERON, name, undefined, stored?.isfiltered !== 0, describeEntry(fields, entry.contents));
            });
            network.answer = server.answer;
            await sync();
            expect(await getReasons()).toEqual([]);
            expect(entries).toMatchObject([{ name: `${own}, sleeping` }]);
        },
    );

    test('What arrived without a receipt is neither doubled nor taken for the work of others', async () => {
        await loseReceipt('mod_data_add_entry', () => save(-Date.now(), 'Stork', 'nest'));
        await loseReceipt('mod_data_update_entry', () => save(HERON, 'Grey heron', 'wings'));
        await offline(() => save(HERON, 'Grey heron, sleeping', 'dream'));

        await sync();
        expect(sent.filter(name => name === 'add')).toHaveLength(1);
        expect(entries).toMatchObject([
            { name: 'Grey heron, sleeping', photo: 'dream' },
            { name: 'Stork', photo: 'nest' },
        ]);
        expect(await getReasons()).toEqual([]);
    });

    test('Of two with the same words, neither loses its picture when only one has arrived', async () => {
        await offline(() => save(-Date.now(), 'Duck', 'wings'));
        await offline(() => save(1 - Date.now(), 'Duck', 'feet'));
        network.answer = request => {
            if (request.body['wsfunction'] !== 'mod_data_add_entry') {
                return server.answer(request);
            }
            if (!sent.length) {
                server.answer(request);
            }

            return undefined;
        };
        await sync().catch(() => undefined);
        network.answer = server.answer;

        await sync();
        expect(entries.map(({ photo }) => photo).sort()).toEqual(['feet', 'wings', undefined]);
    });

    const HERONS = '{mlang en}Heron{mlang}{mlang de}Reiher{mlang}';
    const IBISES = 'Red {mlang de}Ibis{mlang}{mlang en}Ibis{mlang}';

    test.each([
        { title: 'is left alone', known: HERONS, own: 'Heron', kept: HERONS },
        { title: 'changes', known: HERONS, own: 'Grey heron', kept: HERONS.replace('Heron', 'Grey heron') },
        {
            title: 'is the same in both',
            known: IBISES,
            own: 'Red Ibises',
            kept: IBISES.replace(/Ibis(?=.{7}$)/, 'Ibises'),
        },
        { title: 'changes around the languages', known: IBISES, own: 'Old Ibis', kept: IBISES.replace('Red', 'Old') },
    ])(
        'A name that $title without a connection keeps its other languages, also without a receipt',
        async ({ known, own, kept }) => {
            entries[0].name = known;
            await offline(() => save(HERON, own, 'wings'));

            await loseReceipt('mod_data_update_entry', () => sync().catch(() => undefined));
            expect(entries).toMatchObject([{ name: kept, photo: 'wings' }]);
            await sync();
            expect(entries).toMatchObject([{ name: kept, photo: 'wings' }]);
            expect(await getReasons()).toEqual([]);
        },
    );

    test('Where it is not clear how a name keeps its other languages, they stay, and the change waits for its writer', async () => {
        entries[0].name = IBISES;
        await offline(() => save(HERON, 'Stork'));

        await sync();
        expect(entries).toMatchObject([{ name: IBISES }]);
        expect(await getReasons()).toEqual([expect.stringContaining('newer')]);

        const [{ rows }] = await CoreRefusedWork.getAll(siteId);
        const newer = await AddonModDataSync.findNewerWork(rows, siteId);
        expect(newer).toMatchObject({ onSite: expect.stringContaining('{mlang de}Ibis') as string });
        await AddonModDataSync.sendAgain(rows, siteId, newer);
        expect(entries).toMatchObject([{ name: 'Stork' }]);
    });

    test('Online, too, nobody approves or deletes what they haven’t read', async () => {
        vi.spyOn(CoreDomUtils.instance, 'showDeleteConfirm').mockResolvedValue();
        const ask = vi.spyOn(CoreDomUtils.instance, 'openModal').mockResolvedValue(false as never);
        onTestFinished(() => void vi.restoreAllMocks());
        await AddonModData.invalidateDatabaseWSData(DATABASE.id);
        const { entry } = await AddonModDataHelper.fetchEntry(DATABASE, [NAME, PHOTO], HERON);
        Object.assign(entries[0], { name: 'Nonsense', timemodified: 200 });

        const isAnnounced = vi.fn();
        const observer = CoreEvents.on(DATA_ENTRY_CHANGED, isAnnounced, siteId);
        onTestFinished(() => observer.off());

        await AddonModDataHelper.approveOrDisapproveEntry(DATABASE, HERON, true, siteId, entry);
        await AddonModDataHelper.deleteEntry(DATABASE, HERON, siteId, entry);
        expect(ask).toHaveBeenCalledTimes(2);
        expect(isAnnounced).toHaveBeenCalledWith(expect.objectContaining({ entryId: HERON, deleted: false }));
        expect(ask.mock.calls[0][0].componentProps).toMatchObject({
            onSite: expect.stringContaining('Nonsense') as string,
        });
        expect(entries).toMatchObject([{ approved: false, name: 'Nonsense' }]);
        expect(await AddonModDataOffline.getEntryActions(DATABASE.id, HERON)).toEqual([]);
    });

    test('A language that somebody deletes who sees all of them is gone', async () => {
        entries[0].name = HERONS;
        await save(HERON, 'Heron');

        expect(entries).toMatchObject([{ name: 'Heron' }]);
    });

    test('What was only seen in a list can be changed without a connection', async () => {
        entries.push({ id: 8, timemodified: 100, approved: false, name: 'Egret' });
        await AddonModData.getEntries(DATABASE.id, { readingStrategy: ReadingStrategy.ONLY_NETWORK });

        await offline(async () => {
            const { entry } = await AddonModDataHelper.fetchEntry(DATABASE, [NAME, PHOTO], 8, { asWritten: true });

            expect(entry.contents[NAME.id].content).toBe('Egret');
        });
    });

    test('What the site refuses to do with an entry is not shown as if it were done', async () => {
        const refuse = () => ({ exception: 'orvela_exception', errorcode: 'closed', message: 'Closed' });
        const { mod_data_approve_entry: approve, mod_data_delete_entry: remove } = server.functions;
        Object.assign(server.functions, { mod_data_approve_entry: refuse, mod_data_delete_entry: refuse });
        const read = async () => (await AddonModDataHelper.fetchEntry(DATABASE, [NAME, PHOTO], HERON)).entry;

        await offline(() => AddonModDataHelper.approveOrDisapproveEntry(DATABASE, HERON, true, siteId));
        const row = { dataid: DATABASE.id, courseid: DATABASE.course, entryid: HERON, action: 'delete' } as const;
        expect(await read()).toMatchObject({ approved: true });
        await sync();
        await offline(() => AddonModDataOffline.saveEntry(row, siteId));
        expect(await read()).toMatchObject({ deleted: true });
        await sync();

        expect(await getReasons()).toEqual(['Closed', 'Closed']);
        const names = (await CoreRefusedWork.getAll(siteId)).map(({ text }) => text);
        expect(names).toEqual([expect.stringContaining('Heron'), expect.stringContaining('Heron')]);
        expect(await read()).toMatchObject({ approved: false });
        expect((await read()).deleted).toBeFalsy();
        Object.assign(server.functions, { mod_data_approve_entry: approve, mod_data_delete_entry: remove });
    });

    test.each([
        ['approve', 'rewritten', { name: 'Nonsense', timemodified: 200 }, false],
        ['delete', 'rewritten', { name: 'Grey heron', timemodified: 200 }, false],
        ['approve', 'saved with the same content', { timemodified: 200 }, true],
        ['delete', 'left alone', {}, true],
    ])('An offline "%s" meets an entry that was %s', async (action, _, change, isSent) => {
        const confirm = vi.spyOn(CoreDomUtils.instance, 'showDeleteConfirm').mockResolvedValue();
        const read = async () => (await AddonModDataHelper.fetchEntry(DATABASE, [NAME, PHOTO], HERON)).entry;
        const act = (shown: DatabaseEntry) =>
            action === 'approve'
                ? AddonModDataHelper.approveOrDisapproveEntry(DATABASE, HERON, true, siteId, shown)
                : AddonModDataHelper.deleteEntry(DATABASE, HERON, siteId, shown);
        const isDone = (): boolean => entries.every(({ approved }) => approved);
        await AddonModData.invalidateDatabaseWSData(DATABASE.id);
        const [first] = await Promise.all([read(), AddonModData.getFields(DATABASE.id)]);
        await offline(() => act(first));
        Object.assign(entries[0], change);

        await sync();
        expect(isDone()).toBe(isSent);
        expect(await getReasons()).toHaveLength(isSent ? 0 : 1);

        if (!isSent) {
            // The user reads the new version and decides again.
            const second = await read();
            await offline(() => act(second));
            await sync();
            expect(isDone()).toBe(true);
            expect(await getReasons()).toEqual([]);
        }
        confirm.mockRestore();
    });

    test('Taking back a colleague’s approval is sent also when the own approval was held back', async () => {
        await AddonModData.invalidateDatabaseWSData(DATABASE.id);
        const { entry } = await AddonModDataHelper.fetchEntry(DATABASE, [NAME, PHOTO], HERON);
        await offline(() => AddonModDataHelper.approveOrDisapproveEntry(DATABASE, HERON, true, siteId, entry));
        Object.assign(entries[0], { name: 'Nonsense', timemodified: 200 });
        await sync();

        entries[0].approved = true;
        await AddonModDataHelper.approveOrDisapproveEntry(DATABASE, HERON, false, siteId);
        await sync();
        expect(entries).toMatchObject([{ approved: false }]);
        expect(await getReasons()).toEqual([]);
    });

    test('An approval of what a colleague has deleted is no failure', async () => {
        await offline(() => AddonModDataHelper.approveOrDisapproveEntry(DATABASE, HERON, true, siteId));
        entries = [];

        await sync();
        expect(await getReasons()).toEqual([]);
        expect(await AddonModDataOffline.getEntryActions(DATABASE.id, HERON, siteId)).toEqual([]);
    });

    test('A deletion that has not arrived is not taken for done while the site has troubles of its own', async () => {
        await offline(() =>
            AddonModDataOffline.saveEntry(
                { dataid: DATABASE.id, courseid: DATABASE.course, entryid: HERON, action: 'delete' },
                siteId,
            ),
        );
        for (const answer of [undefined, { status: 500, body: 'Fault' }, { body: '<html>Accept our terms</html>' }]) {
            network.answer = () => answer;
            await sync().catch(() => undefined);
        }
        network.answer = server.answer;

        await sync();
        expect(entries).toEqual([]);
    });

    test('An entry is read anew once the site has a rating of it', async () => {
        const read = async () => (await AddonModData.getEntry(DATABASE.id, HERON)).entry.contents[NAME.id].content;
        expect(await read()).toBe('Heron');
        entries[0].name = 'Heron, rated';
        expect(await read()).toBe('Heron');

        const { AREA: ratingarea, COMPONENT: component } = DATA_RATINGS;
        const item = { contextlevel: 'module', instanceid: DATABASE.coursemodule, itemid: HERON, itemsetid: 0 };
        const rating = { component, ratingarea, ...item, courseid: DATABASE.course, scaleid: 5, rating: 4 };
        await updateRatedResponse({ ...rating, rateduserid: userId, aggregation: 1, timecreated: null }, siteId);
        expect(await read()).toBe('Heron, rated');
    });

    test('A new photo is sent also when its words are on the site already', async () => {
        await offline(() => save(HERON, 'Heron', 'wings'));
        // The connection ends before anything arrives.
        network.answer = () => undefined;
        await sync().catch(() => undefined);
        network.answer = server.answer;

        await sync();
        expect(entries).toMatchObject([{ photo: 'wings' }]);
    });

    test('Who has the tables of an earlier version of the app can go on writing entries', async () => {
        const db = await CoreSites.getSiteDb(siteId);
        await db.execute(`ALTER TABLE ${DATA_ENTRY_TABLE} DROP COLUMN knownentry`);
        await db.updateRecords('schema_versions', { version: 3 }, { name: ADDON_MOD_DATA_OFFLINE_SITE_SCHEMA.name });

        await app.restart();
        await openDatabases();
        const entry = { dataid: DATABASE.id, courseid: DATABASE.course, entryid: HERON, action: 'edit' } as const;
        expect(await AddonModDataOffline.saveEntry({ ...entry, knownentry: 'Heron' }, siteId)).toMatchObject(entry);
    });
});
