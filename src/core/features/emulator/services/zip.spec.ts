/*
 * Unpacks small archives through `CoreFile`, with `ZipMock` in the place of `CoreZip`. The tests
 * derive their archives from one valid sample by changing its bytes: the entry's name, or the
 * sizes and counts in its directory. They then check the error as well as what is left in the
 * folders.
 */
import { CoreZip } from '@core/native/zip';
import { CoreFile } from '@core/services/file';
import { isDiskFull } from '@core/services/utils/dom/errors';
import { useApp } from '../../../../testing/unit/app';
import { openFiles } from '../../../../testing/unit/files';
import { ZipMock } from './zip';

/** Holds "pages/index.html". */
const ARCHIVE =
    'UEsDBBQAAAAIAAAAIQDneV9QDgAAAAwAAAAQAAAAcGFnZXMvaW5kZXguaHRtbLMpsPNIzcnJt9EvsAMAUEsBAhQDFAAAAAgAAAAh' +
    'AOd5X1AOAAAADAAAABAAAAAAAAAAAAAAAIABAAAAAHBhZ2VzL2luZGV4Lmh0bWxQSwUGAAAAAAEAAQA+AAAAPAAAAAAA';

const app = useApp([{ provide: CoreZip, useExisting: ZipMock }]);

beforeAll(() => openFiles(app));

/** Unpacks the archive as if its file had another name, of the same length. */
async function unzip(name: string): Promise<void> {
    // The name is in the archive twice, in the entry's own header and in the directory. A name of
    // equal length, 16 characters, keeps all lengths and offsets valid.
    const bytes = atob(ARCHIVE).replaceAll('pages/index.html', name);
    await CoreFile.writeFile('package.zip', Uint8Array.from(bytes, byte => byte.charCodeAt(0)).buffer);
    await CoreFile.unzipFile('package.zip', 'inside/package');
}

it.each(['../../index.html', 'ab/../../ab.html', '..\\..\\index.html', '/ages/index.html', 'C:\\ab\\index.html'])(
    'writes nothing of an archive that holds "%s"',
    async name => {
        await expect(unzip(name)).rejects.toThrow('Unzip failed.');

        expect(await CoreFile.getDirectoryContents('inside/package')).toEqual([]);
        expect(await CoreFile.getDirectoryContents('inside')).toHaveLength(1);
        // Just `package.zip` and `inside`: an entry that escaped would add to one of these counts.
        expect(await CoreFile.getDirectoryContents('')).toHaveLength(2);
    },
);

it('refuses an archive that is larger than the free space, before it writes anything', async () => {
    const bytes = Uint8Array.from(atob(ARCHIVE), byte => byte.charCodeAt(0));
    // Many entries of the directory, each of which declares nearly 4 GB.
    const entry = bytes.slice(60, -22);
    // Offset 24 of a directory entry is its unpacked size, in little-endian order.
    new DataView(entry.buffer).setUint32(24, 0xffff_fff0, true);
    const { quota = 0 } = await navigator.storage.estimate();
    // One entry more than would fill the quota. With 10 GB, 2.33 rounds up to 3 and gives 4
    // entries, which declare about 17 GB.
    const count = Math.ceil(quota / 0xffff_fff0) + 1;
    const end = new DataView(bytes.slice(-22).buffer);
    // The end record holds the number of entries twice, then the directory's size in bytes.
    end.setUint16(8, count, true);
    end.setUint16(10, count, true);
    end.setUint32(12, count * entry.length, true);
    await CoreFile.writeFile('package.zip', new Blob([bytes.slice(0, 60), ...Array(count).fill(entry), end]));

    await expect(CoreFile.unzipFile('package.zip', 'inside/package')).rejects.toSatisfy(isDiskFull);
    expect(await CoreFile.getDirectoryContents('inside/package')).toEqual([]);
});

// A colon after several letters is part of the name, unlike the drive in `C:\` above.
it.each([
    ['./ges/index.html', 'ges/index.html'],
    ['pages\\index.html', 'pages/index.html'],
    ['Part1:index.html', 'Part1:index.html'],
])('unpacks "%s", as some programs write it', async (name, path) => {
    await unzip(name);

    expect(await CoreFile.readFile(`inside/package/${path}`)).toBe('<p>Hello</p>');
});
