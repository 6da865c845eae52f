import { CoreZip } from '@core/native/zip';
import { CoreFile } from '@core/services/file';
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
        expect(await CoreFile.getDirectoryContents('')).toHaveLength(2);
    },
);

it.each([
    ['./ges/index.html', 'ges/index.html'],
    ['pages\\index.html', 'pages/index.html'],
    ['Part1:index.html', 'Part1:index.html'],
])('unpacks "%s", as some programs write it', async (name, path) => {
    await unzip(name);

    expect(await CoreFile.readFile(`inside/package/${path}`)).toBe('<p>Hello</p>');
});
