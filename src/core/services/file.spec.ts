/*
 * Runs CoreFile in three settings: with no file system, on one that openFiles provides, and with
 * the device stubbed as each platform in turn. The tests in the middle group that write do so in
 * folders of their own, so they do not disturb each other's listings. The platform group writes
 * nothing and looks only at how addresses are converted and in which unit free space is told.
 */
import { CoreConstants } from '@core/constants';
import { CoreDevice } from '@core/native/device';
import { FileErrorCode, FileSystem } from '@core/native/file-system';
import { useApp } from '../../testing/unit/app';
import { openFiles } from '../../testing/unit/files';
import { CoreFile, CoreFileProvider } from './file';

describe('without a file system', () => {
    useApp();

    it('fails, but clears the temporary folder in peace', async () => {
        expect(CoreFile.isAvailable()).toBe(false);
        await expect(CoreFile.getFile('a.txt')).rejects.toThrow('Error getting device OS to initialize file system.');
        // Has to resolve although other calls reject here; a rejection would fail the test.
        await CoreFile.clearTmpFolder();
    });
});

describe('on a file system', () => {
    const app = useApp();

    beforeAll(() => openFiles(app));

    // Lists direct children only, folders included, and sorts them so that the order of the
    // listing does not matter.
    const getNames = async (folder: string): Promise<string[]> =>
        (await CoreFile.getDirectoryContents(folder)).map(({ name }) => name).sort();

    it('makes missing folders, and minds only the last part of a path when that must be new', async () => {
        await CoreFile.createFile('make/b/c.txt', true);
        // "make/b" exists by now, and the flag does not object to that; it concerns "d.txt" alone.
        await CoreFile.createFile('make/b/d.txt', true);
        await CoreFile.createDir(CoreFile.addBasePathIfNeeded('make/b/e/f'));
        await CoreFile.writeFile('make/b/c.txt', 'kept');

        // Without the flag an existing file is accepted and keeps its content.
        await CoreFile.createFile('make/b/c.txt');
        expect(await CoreFile.readFile('make/b/c.txt')).toBe('kept');
        expect(await getNames('make/b')).toEqual(['c.txt', 'd.txt', 'e']);
        await expect(CoreFile.createFile('make/b/c.txt', true)).rejects.toMatchObject({
            code: FileErrorCode.PATH_EXISTS,
        });
    });

    it('measures folders of any size, with all that is in them', async () => {
        // 150 files of 10 bytes make 1500. They lie one level below the measured folder, so the
        // sum is right only if subfolders are followed. Written all at once, they also need the
        // same missing folders at the same time.
        await Promise.all([...Array(150).keys()].map(index => CoreFile.writeFile(`sizes/deep/${index}`, 'ten bytes!')));

        expect(await CoreFile.getDirectorySize('sizes')).toBe(1500);
        expect(await CoreFile.getFileSize('sizes/deep/149')).toBe(10);
    });

    it('removes files by paths that hold escaped characters, and tells what was missing', async () => {
        await CoreFile.writeFile('remove/a b.txt', '');
        await CoreFile.removeFile('remove/a%20b.txt');

        expect(await getNames('remove')).toEqual([]);
        // The file is gone under either spelling, so a failed second try with the other form must
        // still end in NOT_FOUND.
        for (const missing of ['remove/a b.txt', 'remove/a%20b.txt']) {
            await expect(CoreFile.removeFile(missing)).rejects.toMatchObject({ code: FileErrorCode.NOT_FOUND });
        }
    });

    it('removes what is no longer used in a folder', async () => {
        const used = await CoreFile.writeFile('uploads/used.txt', '');
        await CoreFile.writeFile('uploads/unused.txt', '');

        // Only the entry of the device protects its file. The site's record has the same name as
        // the other file and still does not save it.
        await CoreFile.removeUnusedFiles('uploads', [used, { filename: 'unused.txt' }]);
        expect(await getNames('uploads')).toEqual(['used.txt']);
        // An empty list means that nothing is used, so the whole folder is emptied; a folder that
        // does not exist is no error.
        await CoreFile.removeUnusedFiles('uploads', []);
        expect(await getNames('uploads')).toEqual([]);
        await CoreFile.removeUnusedFiles('nowhere', []);
    });

    it('clears the temporary folder, and nothing else', async () => {
        await CoreFile.writeFile(`${CoreFileProvider.TMPFOLDER}/a/b.txt`, '');
        await CoreFile.writeFile(`${CoreFile.getSiteFolder('site')}/c.txt`, '');
        await CoreFile.clearTmpFolder();

        // The folder itself goes, not just its content, so looking it up must fail.
        await expect(CoreFile.getDir(CoreFileProvider.TMPFOLDER)).rejects.toBeDefined();
        expect(await getNames(CoreFile.getSiteFolder('site'))).toEqual(['c.txt']);
    });

    it('knows paths of its own from others', () => {
        const full = CoreFile.addBasePathIfNeeded('a/b.txt');

        expect(full).toBe(`${CoreFile.getBasePathInstant()}/a/b.txt`);
        // Adding the base path twice changes nothing, so callers need not know which kind of path
        // they hold.
        expect(CoreFile.addBasePathIfNeeded(full)).toBe(full);
        expect(CoreFile.removeBasePath(full)).toBe('a/b.txt');
        expect(CoreFile.removeBasePath('file:///elsewhere/b.txt')).toBe('file:///elsewhere/b.txt');
        // A relative path counts as lying inside the app's folder.
        expect(['a/b.txt', full, 'file:///elsewhere/b.txt'].map(path => CoreFile.isPathInAppFolder(path))).toEqual([
            true,
            true,
            false,
        ]);
        expect(CoreFile.getFileAndDirectoryFromPath('a/b/c.txt')).toEqual({ directory: 'a/b', name: 'c.txt' });
        expect(CoreFile.getFileAndDirectoryFromPath('c.txt')).toEqual({ directory: '', name: 'c.txt' });
    });
});

// Each row holds the address that pages get for the same local file, and the bytes expected when
// the plugin reports 1. In the browser the address stays as it is.
describe.each([
    { platform: 'browser', src: 'file:///storage/a.png', freeSpace: 1024 },
    { platform: 'android', src: 'http://localhost/_app_file_/storage/a.png', freeSpace: 1024 },
    {
        platform: 'ios',
        src: `${CoreConstants.CONFIG.ioswebviewscheme}://localhost/_app_file_/storage/a.png`,
        freeSpace: 1,
    },
])('on $platform', ({ platform, src, freeSpace }) => {
    // The stub's ready resolves at once, so nothing waits for a real device.
    useApp([{ provide: CoreDevice, useValue: { platform, ready: async () => undefined } }]);

    it('local files have an address that pages can show, and others keep theirs', () => {
        expect(CoreFile.convertFileSrc('file:///storage/a.png')).toBe(src);
        // Converting back must give the original path on each platform, also where the address was
        // never changed.
        expect(CoreFile.unconvertFileSrc(src)).toBe('file:///storage/a.png');
        expect(CoreFile.convertFileSrc('https://a.example/a.png')).toBe('https://a.example/a.png');
    });

    it('free space counts in bytes', async () => {
        // The same reported 1 is taken as a kilobyte on Android and in the browser, giving 1024,
        // but as a byte on iOS.
        vi.spyOn(FileSystem.instance, 'getFreeDiskSpace').mockResolvedValue(1);

        expect(await CoreFile.calculateFreeSpace()).toBe(freeSpace);
    });
});
