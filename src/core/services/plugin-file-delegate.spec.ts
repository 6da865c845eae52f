/*
 * Checks how the delegate picks a handler for a file and lets it change what is downloaded,
 * refused and measured. One enabled handler bases its answers on words in the address, such as
 * "secret", "live" and "faulty", so a test chooses the behaviour by the file's name. The file pool
 * supplies the site and the downloads.
 */
import { CoreConstants } from '@core/constants';
import { useFilepool } from '../../testing/unit/filepool';
import type { RemoteFileInfo } from './file-helper';
import { CoreFilepool } from './filepool';
import { CorePluginFileDelegate, type PluginFileHandler } from './plugin-file-delegate';

const pool = useFilepool();
const { getUrl } = pool;

/** Answers for the files whose name begins with "own". */
const handler: PluginFileHandler = {
    name: 'Own',
    component: 'mod_own',
    isEnabled: () => true,
    // The slash matters: the address with "/copy-of-own" doesn't match, so the replacement is no
    // longer a file of this handler.
    shouldHandleFile: file => !!file.fileurl?.includes('/own'),
    isFileDownloadable: async ({ fileurl }) =>
        fileurl?.includes('secret') ? { downloadable: false, reason: 'Not for you' } : { downloadable: true },
    getDownloadableFile: async file => ({ ...file, fileurl: file.fileurl?.replace('/own', '/copy-of-own') }),
    getFileSize: async ({ fileurl }) => {
        // The delegate catches this and falls back on the size that came with the file.
        if (fileurl?.includes('faulty')) {
            throw new Error('No size');
        }

        return fileurl?.includes('live') ? undefined : 7;
    },
    getDownloadableFilesFromHTML: container => [...container.querySelectorAll('b')].map(({ innerText }) => innerText),
    treatDownloadedFile: vi.fn(),
    fileDeleted: vi.fn(),
};

const getFile = (name: string, filesize?: number): RemoteFileInfo => ({ fileurl: getUrl(name), filesize });

beforeAll(async () => {
    CorePluginFileDelegate.registerHandler(handler);
    CorePluginFileDelegate.registerHandler({
        ...handler,
        name: 'Off',
        component: 'mod_off',
        // Disabled for the site, yet its revision pattern must still work, as the delegate looks
        // that up by component and not among the enabled handlers.
        isEnabled: () => false,
        getComponentRevisionRegExp: () => /content\/\d+/,
        getComponentRevisionReplace: () => 'content/0',
    });
    await CorePluginFileDelegate.updateHandlers();
});

// Where the second value is undefined, the address has to stay as it is. In the row of "mod_off"
// the pattern matches "content/12", which becomes "content/0".
it.each([
    ['5/mod_resource/content/12/mod_resource/content/3/a.pdf', '5/mod_resource/content/0/mod_resource/content/3/a.pdf'],
    ['5/mod_resource/intro/12/a.pdf', undefined],
    // The current site's modules say nothing about those of the site that the file is from.
    ['5/mod_off/content/12/a.pdf', '5/mod_off/content/0/a.pdf'],
    ['5/mod_other/content/12/a.pdf', undefined],
])('names "%s" without its revision', (path, expected = path) => {
    // The second part of the path is the component, by which the delegate finds the handler.
    expect(CorePluginFileDelegate.removeRevisionFromUrl(`/pluginfile.php/${path}`, path.split('/'))).toBe(
        `/pluginfile.php/${expected}`,
    );
});

it('has the handler of a file say what is downloaded in its place, and what is not', async () => {
    const { siteId } = pool;

    await CoreFilepool.downloadUrl(siteId, getUrl('own.txt'));
    expect(pool.downloads.requests).toEqual([expect.stringContaining('/copy-of-own.txt')]);
    expect(handler.treatDownloadedFile).not.toHaveBeenCalled();

    // The reason is thrown as a bare string, not as an Error, hence the comparison with toBe.
    await expect(CorePluginFileDelegate.getDownloadableFile(getFile('own-secret.txt'), siteId)).rejects.toBe(
        'Not for you',
    );
    expect(await CoreFilepool.getFileStateByUrl(siteId, getUrl('own-secret.txt'))).toBe(CoreConstants.NOT_DOWNLOADABLE);
});

it('tells the handler of a file that it was downloaded and deleted', async () => {
    // The handler looks for "/own" anywhere in the address, so this file is its own in spite of
    // the name "folder.txt".
    const url = getUrl('own/../folder.txt');
    const file = { name: 'a.txt' } as never;

    await CorePluginFileDelegate.treatDownloadedFile(url, file, pool.siteId);
    await CorePluginFileDelegate.fileDeleted(url, 'a.txt', pool.siteId);
    // No handler answers for this address, so the call resolves without telling anyone.
    await CorePluginFileDelegate.fileDeleted(getUrl('other.txt'), 'other.txt', pool.siteId);

    expect(handler.treatDownloadedFile).toHaveBeenCalledExactlyOnceWith(url, file, pool.siteId, undefined);
    expect(handler.fileDeleted).toHaveBeenCalledExactlyOnceWith(url, 'a.txt', pool.siteId);
});

it('adds the files that handlers find in a text', () => {
    const url = getUrl('a.png');

    // The handler takes the text of each b element for an address, which adds "b" to the image's.
    expect(CoreFilepool.extractDownloadableFilesFromHtml(`<img src="${url}"><b>b</b>`)).toEqual([url, 'b']);
});

// A file without handler and size counts as 0 and still as known. The handler's 7 replaces the 2
// of "own.txt", and the refused file adds 0 instead of 4. Only "own-live.txt", whose handler
// returns undefined, makes the total incomplete.
it.each([
    { files: [], size: 0, total: true },
    { files: [getFile('a.txt', 2), getFile('b.txt')], size: 2, total: true },
    { files: [getFile('own.txt', 2), getFile('own-secret.txt', 4)], size: 7, total: true },
    { files: [getFile('own-live.txt', 2), getFile('a.txt', 3)], size: 3, total: false },
    { files: [getFile('own-faulty.txt', 5)], size: 5, total: true },
])('measures files: $size bytes, all known: $total', async ({ files, size, total }) => {
    expect(await CorePluginFileDelegate.getFilesSize(files, pool.siteId)).toEqual({ size, total });
});

it('measures what is still to be downloaded', async () => {
    const files = [getFile('here.txt', 1), { ...getFile('old.txt', 2), timemodified: 20 }, getFile('new.txt', 4)];
    await CoreFilepool.downloadUrl(pool.siteId, getUrl('here.txt'));
    // Stored with the time 10, while the list asks for 20, so the copy is outdated and counts
    // again.
    await CoreFilepool.downloadUrl(pool.siteId, getUrl('old.txt'), false, undefined, undefined, 10);

    // The sum is 2 for the outdated file and 4 for the new one. The downloaded file and the
    // refused one are left out before anything is measured.
    expect(await CorePluginFileDelegate.getFilesDownloadSize([...files, getFile('own-secret.txt', 8)])).toEqual({
        size: 6,
        total: true,
    });
    expect(await CorePluginFileDelegate.getFilesDownloadSize([files[0]])).toEqual({ size: 0, total: true });
});
