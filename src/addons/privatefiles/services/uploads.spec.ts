import { FILE_UPLOADER_SITE_SCHEMA } from '@core/features/fileuploader/services/database/drafts';
import { CoreFileTransfer } from '@core/native/file-transfer';
import { CoreFile } from '@core/services/file';
import { CoreRefusedWork } from '@core/services/refused-work';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreEvents } from '@core/singletons/events';
import { useFilepool } from '../../../testing/unit/filepool';
import { PRIVATE_FILES_SITE_SCHEMA } from './database/uploads';
import { AddonPrivateFiles } from './privatefiles';
import { AddonPrivateFilesUploads, AddonPrivateFilesUploadsProvider } from './uploads';

describe('files on their way to the site', () => {
    const upload = vi.fn();
    const transfer = { upload, onProgress: vi.fn(), abort: vi.fn() };
    // One transfer object serves all uploads, so a test can count them and let one fail. Both
    // schemas are needed: the rows of this queue and the drafts of the uploader are in tables of
    // their own.
    const pool = useFilepool([
        { provide: CoreFileTransfer, useValue: { create: () => transfer } },
        { provide: CORE_SITE_SCHEMAS, useValue: [FILE_UPLOADER_SITE_SCHEMA, PRIVATE_FILES_SITE_SCHEMA], multi: true },
    ]);
    const { server } = pool;
    let onSite: { filename: string; filesize: number }[];
    let refusal: object | undefined;

    // The content is five bytes long. Tests that list the file on the site with `filesize: 5` rely
    // on that, as name and size decide whether it has arrived.
    const add = async (name: string, replaces = false): Promise<void> =>
        AddonPrivateFilesUploads.add(await CoreFile.writeFile(`tmp/${name}`, 'sound'), name, replaces);
    // The name is read from the options, the third argument of the last upload. It shows what the
    // site was told, not what the row says.
    const getSentName = () => upload.mock.lastCall?.[2].fileName;

    beforeEach(async () => {
        onSite = [];
        refusal = undefined;
        // The reset also forgets earlier calls, without which `toHaveBeenCalledOnce` would count
        // those of other tests.
        upload.mockReset().mockResolvedValue({ response: JSON.stringify([{ itemid: 5 }]) });
        Object.assign(server.functions, {
            core_files_get_files: () => ({ files: onSite }),
            core_user_add_user_private_files: () => refusal ?? {},
        });
    });

    afterEach(async () => {
        // `cancel` takes the folder away along with the row. A folder that stayed could be found
        // as a lost file by the next provider that searches.
        await Promise.all((await AddonPrivateFilesUploads.getAll()).map(row => AddonPrivateFilesUploads.cancel(row)));
    });

    it('stay with the site’s reason when it refuses them, until they are sent again or taken back', async () => {
        const tell = vi.spyOn(CoreDomUtils.instance, 'showErrorModalDefault').mockResolvedValue(null);
        refusal = { exception: 'e', errorcode: 'userquotalimit', message: 'No space left' };
        await add('a.mp3');
        await vi.waitFor(async () =>
            expect(await AddonPrivateFilesUploads.getAll()).toEqual([
                expect.objectContaining({ name: 'a.mp3', problem: 'No space left' }),
            ]),
        );

        // Who is on another page is told, and finds it among all refused work.
        expect(await CoreRefusedWork.getAll(pool.siteId)).toMatchObject([
            { name: 'a.mp3', reason: 'No space left', page: 'private/root', folder: expect.any(String) },
        ]);
        // The message comes from the `catch` in `start`, which may run only after the reason can
        // be read from the rows.
        await vi.waitFor(() => expect(tell).toHaveBeenCalledOnce());

        refusal = undefined;
        const [row] = await AddonPrivateFilesUploads.getAll();
        await AddonPrivateFilesUploads.retry(row);
        await vi.waitFor(async () => expect(await AddonPrivateFilesUploads.getAll()).toEqual([]));
        // The file itself had arrived the first time.
        expect(upload).toHaveBeenCalledOnce();
    });

    it('are no longer counted among refused work when they are taken back', async () => {
        vi.spyOn(CoreDomUtils.instance, 'showErrorModalDefault').mockResolvedValue(null);
        refusal = { exception: 'e', errorcode: 'userquotalimit', message: 'No space left' };
        await add('a.mp3');
        await vi.waitFor(async () => expect(await CoreRefusedWork.getAll(pool.siteId)).toHaveLength(1));

        // Each event starts a count of its own, so the last entry is what a listener finds when it
        // reads at once. It is 0 because `cancel` deletes the row before it triggers the event.
        const counts: Promise<number>[] = [];
        const count = async (): Promise<number> => (await CoreRefusedWork.getAll(pool.siteId)).length;
        const counter = CoreEvents.on('refused_work_changed', () => void counts.push(count()), pool.siteId);
        onTestFinished(() => counter.off());
        const [row] = await AddonPrivateFilesUploads.getAll();
        await AddonPrivateFilesUploads.cancel(row);
        // Without any event the list would be empty and this would be undefined, which fails as
        // well.
        expect(await counts.at(-1)).toBe(0);
    });

    it('count as used space when they are there, also on a page that opens without a connection', async () => {
        const getUsedSpace = async () => (await AddonPrivateFiles.getPrivateFilesInfo()).filesizewithoutreferences;
        // The number of uploads stands for the used space: 0 before the file is sent, 1 after it.
        server.functions['core_user_get_private_files_info'] = () => ({
            filesizewithoutreferences: upload.mock.calls.length,
        });
        expect(await getUsedSpace()).toBe(0);

        await add('c.mp3');
        await vi.waitFor(async () => expect(await AddonPrivateFilesUploads.getAll()).toEqual([]));
        // The row can be gone before `whenSent` has read the space again, so the queue has to come
        // to rest before the site falls silent.
        await AddonPrivateFilesUploads.waitForSync('my');
        // From here the site gives no info, so the 1 can only come from what was read after the
        // upload.
        server.functions['core_user_get_private_files_info'] = () => undefined;
        expect(await getUsedSpace()).toBe(1);
    });

    it('take another name when theirs was given away meanwhile, unless they replace that file', async () => {
        // The site keeps listing this one file throughout. The first upload has to step aside to
        // `b(1).mp3`, while the second has `replaces` set and keeps its name without a look at the
        // list.
        onSite = [{ filename: 'b.mp3', filesize: 1 }];
        await add('b.mp3');
        await vi.waitFor(async () => expect(await AddonPrivateFilesUploads.getAll()).toEqual([]));
        expect(getSentName()).toBe('b(1).mp3');

        await add('b.mp3', true);
        await vi.waitFor(async () => expect(await AddonPrivateFilesUploads.getAll()).toEqual([]));
        expect(getSentName()).toBe('b.mp3');
    });

    it.each([{ hasArrived: true }, { hasArrived: false }])(
        'stay when a site in trouble answers with an empty list, and are there once in the end; arrived: $hasArrived',
        async ({ hasArrived }) => {
            // The first answer is an empty list, which proves neither success nor refusal. Later
            // ones are the object that a working site gives.
            const move = vi.fn().mockReturnValueOnce([]).mockReturnValue({});
            server.functions['core_user_add_user_private_files'] = move;
            await add('e.mp3');
            await vi.waitFor(() => expect(move).toHaveBeenCalledOnce());
            await AddonPrivateFilesUploads.waitForSync('my');
            // With `problem` still null the row stays among those that the queue sends by itself.
            expect(await AddonPrivateFilesUploads.getAll()).toMatchObject([{ name: 'e.mp3', problem: null }]);

            // If the site lists the name with the same five bytes, the file counts as arrived and
            // isn't moved again, so one call remains. With an empty list it is sent once more,
            // which makes two.
            onSite = hasArrived ? [{ filename: 'e.mp3', filesize: 5 }] : [];
            await AddonPrivateFilesUploads.syncSite(pool.siteId, true);
            expect(await AddonPrivateFilesUploads.getAll()).toEqual([]);
            expect(move).toHaveBeenCalledTimes(hasArrived ? 1 : 2);
        },
    );

    it('are still there when the app ended as they were added', async () => {
        // `add` moves the file before it stores the row, so a folder without a row is what an app
        // that ended in between leaves. The folder's name, 7, becomes `timecreated`.
        await CoreFile.writeFile(`${CoreFile.getUnsentFolder(pool.siteId)}/private-files/7/d.mp3`, 'sound');
        // A provider searches for lost files once per account, and the shared one may have done so
        // already. A new one searches again.
        const [row, ...others] = await new AddonPrivateFilesUploadsProvider().getAll();
        expect([row.name, others]).toEqual(['d.mp3', []]);

        await AddonPrivateFilesUploads.retry(row);
        await vi.waitFor(async () => expect(await AddonPrivateFilesUploads.getAll()).toEqual([]));
        expect(getSentName()).toBe('d.mp3');
    });

    it.each([{ isRemoved: true }, { isRemoved: false }])(
        'are not offered again when the app ended as the site had just taken them; removed from the device: $isRemoved',
        async ({ isRemoved }) => {
            // Taken before the spies are set, as `end` would otherwise call itself.
            const removeFile = CoreFile.removeFile.bind(CoreFile.instance);
            let goOn: (() => void) | undefined;
            // Stops the sending at the deletion, after the site has taken the file and while the
            // row is still stored. That is the state in which the app ends here.
            const end = async (path: string): Promise<void> => {
                await (isRemoved && removeFile(path));
                await new Promise<void>(resolve => (goOn = resolve));
            };
            const spies = (['removeFile', 'removeDir'] as const).map(name => vi.spyOn(CoreFile.instance, name));
            spies.forEach(spy => spy.mockImplementation(end));
            await add('f.mp3');
            await vi.waitFor(() => expect(goOn).toBeDefined());
            spies.forEach(spy => spy.mockRestore());

            onSite = [{ filename: 'f.mp3', filesize: 5 }];
            // The new provider remembers nothing of the upload that hangs and has only the stored
            // row and the folder to go by. A missing file counts as arrived; one that is left is
            // compared with the site's list.
            const restarted = new AddonPrivateFilesUploadsProvider();
            await restarted.syncSite(pool.siteId, true);
            // This also looks for lost files, so a file left behind without its row would turn up
            // here.
            expect(await restarted.getAll()).toEqual([]);
            expect(upload).toHaveBeenCalledOnce();
            // Lets the first sending come to its end, so that it doesn't hang on after the test.
            goOn?.();
        },
    );

    it('are among the others from then on, also for who has looked at something else meanwhile', async () => {
        // The list is empty when a free name is looked for before the upload, and has the file
        // only after the move. An answer kept from before would lack it.
        server.functions['core_user_add_user_private_files'] = () => {
            onSite = [{ filename: 'g.mp3', filesize: 5 }];

            return {};
        };
        await add('g.mp3');
        await vi.waitFor(async () => expect(await AddonPrivateFilesUploads.getAll()).toEqual([]));
        await AddonPrivateFilesUploads.waitForSync('my');
        expect(await AddonPrivateFiles.getPrivateFiles()).toMatchObject(onSite);
    });

    it('can be taken back while they are sent', async () => {
        // The promise runs its callback at once, so `fail` is set before anything can abort.
        let fail!: (error: Error) => void;
        upload.mockReturnValue(new Promise((_, reject) => (fail = reject)));
        transfer.abort.mockImplementation(() => fail(new Error('Aborted')));
        await add('c.mp3');
        await vi.waitFor(() => expect(upload).toHaveBeenCalled());

        const [row] = await AddonPrivateFilesUploads.getAll();
        // 0 means that it is being sent and nothing has been reported yet. A file that waits would
        // give undefined.
        expect(AddonPrivateFilesUploads.getProgress(row)).toBe(0);
        // The aborted transfer rejects, but `send` swallows the error because its signal is
        // aborted.
        await AddonPrivateFilesUploads.cancel(row);
        expect(transfer.abort).toHaveBeenCalled();
        expect(await AddonPrivateFilesUploads.getAll()).toEqual([]);
    });
});
