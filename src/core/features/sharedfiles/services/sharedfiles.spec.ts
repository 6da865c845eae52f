/*
 * Follows a shared file from the inbox to an account, through the service and the helper: handing
 * out, naming, turning down, filtering by type and choosing an account. The tests share files,
 * marks and accounts, so their order counts: the second needs a single account, and the last signs
 * in another. Where the code cleans up without being waited for, the checks are repeated until
 * they hold.
 */
import { CoreCanceledError } from '@core/classes/errors/cancelederror';
import type { FileEntry } from '@core/native/file-system';
import { CoreFile } from '@core/services/file';
import { CoreNavigator } from '@core/services/navigator';
import { CoreDomUtils } from '@core/services/utils/dom';
import { NgZone } from '@core/singletons/angular';
import { CoreEvents } from '@core/singletons/events';
import { CoreApplicationInitStatus } from '@core/utils/application-init-status';
import { useAccounts } from '../../../../testing/unit/account';
import { openFiles } from '../../../../testing/unit/files';
import { render } from '../../../../testing/unit/render';
import { CoreSharedFilesChooseSitePage } from '../pages/choose-site/choose-site';
import { CoreSharedFiles } from './sharedfiles';
import { CoreSharedFilesHelper } from './sharedfiles-helper';

/**
 * Each search first waits for the app's start, which counts as done here.
 */
const { app, signIn } = useAccounts([
    { provide: CoreApplicationInitStatus, useValue: { donePromise: Promise.resolve() } },
]);
let siteId = '';

const share = (name: string, content = name) => CoreFile.writeFile(`Inbox/${name}`, content);
/**
 * A folder that can't be read counts as empty, and sorting keeps the order of the file system out
 * of the comparisons.
 */
const list = async (folder: string): Promise<string[]> =>
    (await CoreFile.getDirectoryContents(folder).catch(() => [])).map(({ name }) => name).sort();

beforeAll(async () => {
    await openFiles(app);
    siteId = (await signIn()).getId();
    // The marks wait for the database, so without this call the first search that meets a file
    // would never end.
    await CoreSharedFiles.initializeDatabase();
    vi.spyOn(CoreDomUtils.instance, 'showAlertTranslated').mockResolvedValue(undefined as never);
});

afterAll(() => void vi.restoreAllMocks());

describe('A file that another app has shared', () => {
    it('is handed out once, and is gone when it is met again', async () => {
        // A folder in the inbox is neither handed out nor deleted.
        await CoreFile.createDir('Inbox/folder');
        expect(await CoreSharedFiles.checkIOSNewFiles()).toBeUndefined();

        await share('a.txt');
        expect(await CoreSharedFiles.checkIOSNewFiles()).toMatchObject({ name: 'a.txt' });
        // The mark from the first call makes this one delete the file and hand out nothing.
        expect(await CoreSharedFiles.checkIOSNewFiles()).toBeUndefined();
        await vi.waitFor(async () => expect(await list('Inbox')).toEqual(['folder']));

        // The file disappears a little before its mark does. A new file of the same name may still
        // meet the old mark and be deleted, so each try shares it again.
        await vi.waitFor(async () => {
            await share('a.txt', 'another');
            expect(await CoreSharedFiles.checkIOSNewFiles()).toMatchObject({ name: 'a.txt' });
        });
        await CoreFile.removeDir('Inbox');
    });

    it('goes to the only account, and is left alone while the user thinks about its name', async () => {
        const folder = CoreSharedFiles.getSiteSharedFilesDirPath(siteId);
        const names: string[] = [];
        CoreEvents.on(CoreEvents.FILE_SHARED, ({ name }) => names.push(name));

        await share('plan.txt', 'first');
        await CoreSharedFilesHelper.searchIOSNewSharedFiles();
        expect(await list(folder)).toEqual(['plan.txt']);
        await vi.waitFor(async () => expect(await list('Inbox')).toEqual([]));

        let answer = (_name: string): void => undefined;
        // Keeps the question open until the test calls answer. The function given to the promise
        // runs at once, so answer is already replaced when the search starts.
        const ask = vi
            .spyOn(CoreSharedFilesHelper.instance, 'askRenameReplace')
            .mockReturnValue(new Promise(resolve => (answer = resolve)));
        await share('plan.txt', 'second');
        // Not awaited, because it can't end before the question is answered.
        const search = CoreSharedFilesHelper.searchIOSNewSharedFiles();
        await vi.waitFor(() => expect(ask).toHaveBeenCalled());
        // Returns at once, as the first search is still busy. The check after it asks the service
        // directly, past that guard, and gets the file because its mark was taken off before the
        // question.
        await CoreSharedFilesHelper.searchIOSNewSharedFiles();
        // The app may end now.
        expect(await CoreSharedFiles.checkIOSNewFiles()).toMatchObject({ name: 'plan.txt' });

        answer('plan(1).txt');
        await search;
        expect(names).toEqual(['plan.txt', 'plan(1).txt']);
        expect(await CoreFile.readFile(`${folder}/plan(1).txt`)).toBe('second');

        // Only the name goes into the id, so an object with just a name will do. The direct check
        // above marked the file again; unless that mark is gone, the next 'plan.txt' would be
        // deleted without a question.
        const id = CoreSharedFiles.getFileId({ name: 'plan.txt' } as FileEntry);
        await vi.waitFor(() => expect(CoreSharedFiles.isFileTreated(id)).rejects.toThrow());
        ask.mockRejectedValue(new CoreCanceledError());
        await share('plan.txt', 'unwanted');
        // Closing the question puts the mark on the file, and the second search deletes it for
        // that.
        await CoreSharedFilesHelper.searchIOSNewSharedFiles();
        await CoreSharedFilesHelper.searchIOSNewSharedFiles();
        await vi.waitFor(async () => expect(await list('Inbox')).toEqual([]));
        // Once for 'second' and once for 'unwanted': the last search didn't ask.
        expect(ask).toHaveBeenCalledTimes(2);
    });

    it('shows in lists of its type', async () => {
        await CoreFile.writeFile(`${CoreSharedFiles.getSiteSharedFilesDirPath(siteId)}/only/photo.png`, '');
        await CoreFile.writeFile(`${CoreSharedFiles.getSiteSharedFilesDirPath(siteId)}/only/notes.unheardof`, '');
        const find = async (type: string) =>
            (await CoreSharedFiles.getSiteSharedFiles(siteId, 'only', [type])).map(({ name }) => name).sort();

        // No type is known for 'unheardof', so that file passes each filter, while the photo
        // passes only its own.
        expect(await find('image/png')).toEqual(['notes.unheardof', 'photo.png']);
        expect(await find('text/plain')).toEqual(['notes.unheardof']);
    });

    it('is asked about with several accounts until somebody answers or goes back', async () => {
        await signIn('bo');
        // Answers that the page did not open. The path stays as it was, isChoosingSite stays
        // false, and the second search below asks again.
        const open = vi.spyOn(CoreNavigator.instance, 'navigateToSitePath').mockResolvedValue(false);
        const search = () => CoreSharedFilesHelper.searchIOSNewSharedFiles();

        // The question doesn't open, or the app ends too early.
        await share('map.txt');
        await search();
        await search();
        expect(open).toHaveBeenCalledTimes(2);
        expect(await list('Inbox')).toEqual(['map.txt']);

        // The page gets the very parameters that the question was opened with, by way of the
        // mocked route.
        const params = open.mock.lastCall?.[1]?.params;
        vi.spyOn(CoreNavigator.instance, 'getRouteParam').mockImplementation(name => params?.[name]);
        const page = NgZone.run(() => render(app, CoreSharedFilesChooseSitePage));
        await vi.waitFor(() => expect(page.instance.loaded).toBe(true));
        // Entering the page and leaving it without an answer stands for going back.
        page.instance.ionViewDidEnter();
        page.destroy();
        await vi.waitFor(async () => {
            await search();
            expect(await list('Inbox')).toEqual([]);
        });
    });
});
