/*
 * Exercises CoreFile from end to end: most cases write files through the service, act on them, and
 * read content, names or sizes back through the same service. One app and one opened file system
 * serve the whole block, and nothing here cleans up between cases, so each test keeps to paths of
 * its own. ZipMock takes the place of the native unzip plugin, which lets the archive case unpack
 * real bytes.
 */
import { ZipMock } from '@core/features/emulator/services/zip';
import { CoreZip } from '@core/native/zip';
import { useApp } from '../../../testing/unit/app';
import { openFiles } from '../../../testing/unit/files';
import { CoreFile, CoreFileProvider, FileReadFormat, type WriteProgress } from '../file';

/** Holds "pages/index.html". */
const ARCHIVE =
    'UEsDBBQAAAAIAAAAIQDneV9QDgAAAAwAAAAQAAAAcGFnZXMvaW5kZXguaHRtbLMpsPNIzcnJt9EvsAMAUEsBAhQDFAAAAAgAAAAh' +
    'AOd5X1AOAAAADAAAABAAAAAAAAAAAAAAAIABAAAAAHBhZ2VzL2luZGV4Lmh0bWxQSwUGAAAAAAEAAQA+AAAAPAAAAAAA';

describe('the content of files on the device', () => {
    const app = useApp([{ provide: CoreZip, useExisting: ZipMock }]);

    beforeAll(() => openFiles(app));

    // Sorted by character code, so the expectations don't depend on the order in which a folder is
    // listed.
    const getNames = async (folder: string): Promise<string[]> =>
        (await CoreFile.getDirectoryContents(folder)).map(({ name }) => name).sort();

    it('is read in each format, and broken JSON is refused', async () => {
        await CoreFile.writeFile('read/a.json', '{"ö": 1}');
        await CoreFile.writeFile('read/null.json', 'null');

        expect(await CoreFile.readFile('read/a.json')).toBe('{"ö": 1}');
        expect(await CoreFile.readFile('read/a.json', FileReadFormat.FORMATJSON)).toEqual({ ö: 1 });
        // "ö" takes two bytes in UTF-8, C3 and B6, and a binary string turns each into a character
        // of its own. That is also why the buffer below has 9 bytes for 8 characters.
        expect(await CoreFile.readFile('read/a.json', FileReadFormat.FORMATBINARYSTRING)).toBe('{"Ã¶": 1}');
        expect(await CoreFile.readFile('read/a.json', FileReadFormat.FORMATDATAURL)).toBe(
            'data:application/json;base64,eyLDtiI6IDF9',
        );
        expect((await CoreFile.readFile('read/a.json', FileReadFormat.FORMATARRAYBUFFER)).byteLength).toBe(9);
        // The text "null" is valid JSON, but the reader uses null as its sign of a failed parse,
        // so such a file is refused as well.
        await expect(CoreFile.readFile('read/null.json', FileReadFormat.FORMATJSON)).rejects.toThrow(
            'Error parsing JSON file: read/null.json',
        );

        const picked = new Blob(['{"a": [2]}']);
        expect(await CoreFile.readFileData(picked, FileReadFormat.FORMATJSON)).toEqual({ a: [2] });
        // For picked files the rejection is a bare string and not an Error, hence toBe instead of
        // toThrow.
        await expect(CoreFile.readFileData(new Blob(['{']), FileReadFormat.FORMATJSON)).rejects.toBe(
            'Error parsing JSON file.',
        );
    });

    it('is written over or after what was there, large files slice by slice', async () => {
        const size = CoreFileProvider.CHUNK_SIZE;
        const large = new Blob(['a'.repeat(size), 'b'.repeat(size), 'c'.repeat(size / 2)]);
        const progress: WriteProgress[] = [];

        // Longer than the 2.5 slices that follow: if the first slice didn't replace the old
        // content, a tail of "x" would remain.
        await CoreFile.writeFile('write/large', 'x'.repeat(3 * size));
        await CoreFile.writeFileDataInFile(large, 'write/large', event => progress.push(event));
        expect(await CoreFile.readFile('write/large')).toBe(await large.text());
        // The third slice is only half full, so its progress is capped at the file's size instead
        // of reaching 3 * size.
        expect(progress).toEqual(
            [size, 2 * size, 2.5 * size].map(loaded => ({ lengthComputable: true, loaded, total: 2.5 * size })),
        );

        // Appending also works when neither file nor folder exists: the write fails with
        // NOT_FOUND, the file is created with its parents, and the write runs again.
        await CoreFile.writeFile('new/folder/note.txt', 'one', true);
        await CoreFile.writeFile('new/folder/note.txt', ', two', true);
        expect(await CoreFile.readFile('new/folder/note.txt')).toBe('one, two');

        // An empty blob still gets one pass through the loop, which replaces the old text with
        // nothing and reports 0 of 0.
        await CoreFile.writeFileDataInFile(new Blob([]), 'new/folder/note.txt', event => progress.push(event));
        expect(await CoreFile.getFileSize('new/folder/note.txt')).toBe(0);
        expect(progress.at(-1)).toEqual({ lengthComputable: true, loaded: 0, total: 0 });
    });

    it('is replaced where it matches, and the file is left alone where it does not', async () => {
        const entry = await CoreFile.writeFile('replace.css', 'a.png a.png');
        // A plain text search replaces the first match only, and "$&" arrives literally because
        // the service doubles each "$" beforehand. With the pattern below, "$1" keeps its meaning
        // and the g flag reaches every match.
        await CoreFile.replaceInFile('replace.css', 'a.png', 'costs $& b.png');
        expect(await CoreFile.readFile('replace.css')).toBe('costs $& b.png a.png');
        await CoreFile.replaceInFile('replace.css', /(\w)\.png/g, '$1.svg');
        expect(await CoreFile.readFile('replace.css')).toBe('costs $& b.svg a.svg');

        // An unchanged modification time shows that the file wasn't written again with equal
        // content.
        const { modificationTime } = await CoreFile.getMetadata(entry);
        await CoreFile.replaceInFile('replace.css', 'missing', 'x');
        expect(await CoreFile.getMetadata(entry)).toMatchObject({ modificationTime });
    });

    it('moves and is copied with its folders, by plain, full and once escaped paths', async () => {
        await CoreFile.writeFile('from/my notes.txt', 'notes');
        await CoreFile.writeFile('from/deep/a.txt', 'a');

        await CoreFile.copyFile(CoreFile.addBasePathIfNeeded('from/my notes.txt'), 'to/new/b.txt');
        // No file has this escaped name, so the first attempt fails and the retry with decoded
        // paths finds "my notes.txt". It has to come after the copy above, which needs the same
        // source.
        await CoreFile.moveFile('from/my%20notes.txt', 'to/b.txt');
        await CoreFile.copyOrMoveFileOrDir('from', 'to/copy', true, true);
        await CoreFile.moveDir('from/deep', 'to/deep');

        expect(await CoreFile.readFile('to/new/b.txt')).toBe('notes');
        expect(await getNames('from')).toEqual([]);
        expect(await getNames('to')).toEqual(['b.txt', 'copy', 'deep', 'new']);
        expect(await CoreFile.readFile('to/copy/deep/a.txt')).toBe('a');
        expect(await CoreFile.readFile('to/deep/a.txt')).toBe('a');
    });

    it('is found by its address, whatever its name', async () => {
        // "a%20b.txt" is a real name here, not an escaped "a b.txt". Its address must be decoded
        // exactly once, and the plain target path not at all, or the two files would become one.
        for (const name of ['Übung #1?.txt', 'a%20b.txt', 'a b.txt']) {
            const entry = await CoreFile.writeFile(`odd/${name}`, name);
            expect(await CoreFile.readFile(entry.toURL())).toBe(name);
            await CoreFile.copyFile(entry.toURL(), `copies/${name}`);
        }

        expect(await getNames('copies')).toEqual(['a b.txt', 'a%20b.txt', 'Übung #1?.txt']);
    });

    it('comes out of archives, into a folder that is emptied unless it is to be kept', async () => {
        await CoreFile.writeFile('zip/site.zip', Uint8Array.from(atob(ARCHIVE), char => char.charCodeAt(0)).buffer);
        await CoreFile.writeFile('zip/out/old.txt', 'old');

        const loaded: number[] = [];
        await CoreFile.unzipFile('zip/site.zip', 'zip/out', event => loaded.push(event.loaded ?? 0), false);
        expect(await getNames('zip/out')).toEqual(['old.txt', 'pages']);
        // One event for the only file, with the 12 bytes of "<p>Hello</p>".
        expect(loaded).toEqual([12]);

        await CoreFile.unzipFile('zip/site.zip', 'zip/out');
        expect(await getNames('zip/out')).toEqual(['pages']);

        // Without a target, the folder is the archive's path minus its extension, here "zip/site".
        await CoreFile.unzipFile('zip/site.zip');
        expect(await CoreFile.readFile('zip/site/pages/index.html')).toBe('<p>Hello</p>');

        await CoreFile.writeFile('zip/broken.zip', 'not an archive');
        await expect(CoreFile.unzipFile('zip/broken.zip')).rejects.toThrow('Unzip failed.');
    });

    // Columns are the wanted name, the default extension and the expected result. "Photo.JPG"
    // skips two taken names because case is ignored, and "report" collides with a folder.
    // "constructor" must count as free although every plain object inherits a property of that
    // name.
    it.each([
        ['Photo.JPG', undefined, 'Photo(2).jpg'],
        ['notes.old-1', 'txt', 'notes.old-1.txt'],
        ['report', undefined, 'report(1)'],
        ['constructor', undefined, 'constructor'],
        ['a%20b/..%2Fc.pdf', undefined, 'a b..c.pdf'],
        ['100% "done" #2.pdf', undefined, "100% 'done' #2.pdf"],
    ])('gets a free name in a folder: "%s"', async (name, extension, freeName) => {
        // Repeated for every row, which is harmless: writing replaces the files, and createDir
        // accepts an existing folder.
        await CoreFile.writeFile('names/photo.jpg', '');
        await CoreFile.writeFile('names/photo(1).jpg', '');
        await CoreFile.createDir('names/Report');

        expect(await CoreFile.getUniqueNameInFolder('names', name, extension)).toBe(freeName);
    });

    it('keeps its name in a folder that does not exist yet', async () => {
        // Listing the folder fails, so the name is only cleaned: "%20" is decoded, while "JPG"
        // keeps its case and the default extension goes unused.
        expect(await CoreFile.getUniqueNameInFolder('nowhere', 'Photo%201.JPG', 'png')).toBe('Photo 1.JPG');
    });
});
