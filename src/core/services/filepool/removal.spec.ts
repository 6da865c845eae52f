import { CoreConstants } from '@core/constants';
import { CoreFile } from '@core/services/file';
import { CoreFilepool } from '@core/services/filepool';
import { CoreEvents } from '@core/singletons/events';
import { CorePromisedValue } from '@core/utils/promised-value';
import { useFilepool } from '../../../testing/unit/filepool';

const pool = useFilepool();
const { getUrl } = pool;

let deletions: unknown[];
let observer: { off(): void };

beforeEach(() => {
    deletions = [];
    observer = CoreEvents.on(CoreEvents.COMPONENT_FILE_ACTION, ({ action, component, componentId }) => {
        if (action === 'deleted') {
            deletions.push([component, componentId]);
        }
    });
});

afterEach(() => observer.off());

async function store(name: string, ...componentIds: number[]): Promise<string> {
    const url = getUrl(name);
    await CoreFilepool.downloadUrl(pool.siteId, url);
    await Promise.all(componentIds.map(id => CoreFilepool.addFileLinkByUrl(pool.siteId, url, 'page', id)));

    return url;
}

it('removes the files of a component, also for the others that use them', async () => {
    const shared = await store('shared.txt', 1, 2);
    const gone = await store('gone.txt', 1);
    const other = await store('other.txt', 2);
    await CoreFile.removeFile(await CoreFilepool.getFilePathByUrl(pool.siteId, gone));

    await CoreFilepool.removeFilesByComponent(pool.siteId, 'page', 1);

    const files = await CoreFilepool.getFilesByComponent(pool.siteId, 'page', 2);
    expect(files.map(({ fileId }) => fileId)).toEqual([CoreFilepool.getFileIdByUrl(other)]);
    expect(await CoreFile.getDirectoryContents(CoreFilepool.getFilepoolFolderPath(pool.siteId))).toHaveLength(1);
    expect(deletions.sort()).toEqual([
        ['page', 1],
        ['page', 1],
        ['page', 2],
    ]);
    expect(await CoreFilepool.getFileStateByUrl(pool.siteId, shared)).toBe(CoreConstants.NOT_DOWNLOADED);
});

it('leaves a file for a download that needs it too, until that is removed as well', async () => {
    const shared = await store('of-two.txt', 1, 2);
    for (const id of [1, 2]) {
        await CoreFilepool.storePackageStatus(pool.siteId, CoreConstants.DOWNLOADED, 'page', id);
    }

    await CoreFilepool.removeFilesByComponent(pool.siteId, 'page', 1);
    expect(await pool.read(shared)).toBe('of-two.txt');
    expect(deletions).toEqual([['page', 1]]);
    expect(await CoreFilepool.getFilesByComponent(pool.siteId, 'page', 1)).toEqual([]);

    await CoreFilepool.addFileLinkByUrl(pool.siteId, shared, 'page', 1);
    await Promise.all([1, 2].map(id => CoreFilepool.removeFilesByComponent(pool.siteId, 'page', id)));
    expect(await CoreFilepool.getFileStateByUrl(pool.siteId, shared)).toBe(CoreConstants.NOT_DOWNLOADED);

    await CoreFilepool.clearAllPackagesStatus(pool.siteId);
});

it('forgets all files of an account, and tells who used them', async () => {
    const unused = await store('unused.txt');
    const used = await store('used.txt', 7, 8);
    const events: string[] = [];
    for (const url of [unused, used]) {
        CoreEvents.once(await CoreFilepool.getFileEventNameByUrl(pool.siteId, url), () => events.push(url));
    }
    deletions = [];

    await CoreFilepool.clearFilepool(pool.siteId);

    expect(events.sort()).toEqual([unused, used].sort());
    expect(deletions).toContainEqual(['page', 7]);
    expect(deletions).toContainEqual(['page', 8]);
    await expect(CoreFilepool.componentHasFiles(pool.siteId, 'page', 7)).rejects.toThrow(
        "Component doesn't have files",
    );
});

it('fetches nothing more for an account whose files are deleted', async () => {
    const { siteId, downloads } = pool;
    const answer = new CorePromisedValue<string>();
    downloads.answer = () => answer;
    const files = ['running.txt', 'waiting.txt'].map(name => ({ fileurl: getUrl(name) }));
    const download = CoreFilepool.downloadOrPrefetchPackage(siteId, files, true, 'page', 9);
    await vi.waitFor(async () => {
        expect(await CoreFilepool.isFileDownloadingByUrl(siteId, getUrl('waiting.txt'))).toBe(true);
        expect(downloads.requests).toHaveLength(1);
    });

    await CoreFilepool.clearFilepool(siteId);
    await CoreFilepool.clearAllPackagesStatus(siteId);
    answer.resolve('');
    await expect(download).rejects.toThrow('The file could not be downloaded.');

    expect(downloads.requests).toHaveLength(1);
    expect(await CoreFilepool.getPackageStatus(siteId, 'page', 9)).toBe(CoreConstants.NOT_DOWNLOADED);
});

it.each([
    { what: 'its component', remove: () => CoreFilepool.removeFilesByComponent(pool.siteId, 'page', 5) },
    { what: 'all files', remove: () => CoreFilepool.clearFilepool(pool.siteId) },
])('keeps no file that comes after $what was removed', async ({ remove }) => {
    const { siteId, downloads } = pool;
    const answer = new CorePromisedValue<string>();
    const late = getUrl('late.txt');
    downloads.answer = url => (url.includes('late') ? answer : 'Next');
    const download = CoreFilepool.addToQueueByUrl(siteId, late, 'page', 5);
    download.catch(() => undefined);
    await vi.waitFor(() => expect(downloads.requests).toHaveLength(1));

    await remove();
    await expect(download).rejects.toThrow('The file could not be downloaded.');
    answer.resolve('Late');
    await CoreFilepool.addToQueueByUrl(siteId, getUrl('next.txt'));

    expect(await CoreFilepool.getFileStateByUrl(siteId, late)).toBe(CoreConstants.NOT_DOWNLOADED);
});

describe('files are to be downloaded again', () => {
    const folder = `${pool.server.url}/webservice/pluginfile.php/5/mod_page/intro`;
    const files = [
        { url: `${folder}/unknown.txt`, componentId: 1 },
        { url: `${folder}/external.txt`, componentId: 1, timemodified: 100, isexternalfile: true },
        { url: `${folder}/dated.txt`, componentId: 1, timemodified: 100 },
        { url: getUrl('revision.txt', 3), componentId: 2 },
    ];

    beforeEach(async () => {
        for (const { url, componentId, timemodified, isexternalfile } of files) {
            await CoreFilepool.downloadUrl(
                pool.siteId,
                url,
                false,
                'page',
                componentId,
                timemodified,
                undefined,
                undefined,
                { isexternalfile },
            );
        }
    });

    it.each([
        { what: 'all of unknown version', run: () => CoreFilepool.invalidateAllFiles(pool.siteId), outdated: [0, 1] },
        { what: 'all', run: () => CoreFilepool.invalidateAllFiles(pool.siteId, false), outdated: [0, 1, 2, 3] },
        {
            what: "a component's of unknown version",
            run: () => CoreFilepool.invalidateFilesByComponent(undefined, 'page', 1),
            outdated: [0, 1],
        },
        {
            what: "a component's",
            run: () => CoreFilepool.invalidateFilesByComponent(pool.siteId, 'page', 1, false),
            outdated: [0, 1, 2],
        },
        {
            what: "a component's single one",
            run: () => CoreFilepool.invalidateFilesByComponent(pool.siteId, 'page', 2, false),
            outdated: [3],
        },
        {
            what: 'none of a component without files',
            run: () => CoreFilepool.invalidateFilesByComponent(pool.siteId, 'page', 3, false),
            outdated: [],
        },
    ])('$what', async ({ run, outdated }) => {
        await run();

        const states = await Promise.all(files.map(({ url }) => CoreFilepool.getFileStateByUrl(pool.siteId, url)));
        expect([...states.keys()].filter(index => states[index] === CoreConstants.OUTDATED)).toEqual(outdated);
    });
});
