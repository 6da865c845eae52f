/*
 * Runs the lookup and opening of a module's first file against a test course, with file transfer
 * replaced by a function that writes a small text file. A typical test adds a module, calls the
 * course helper, and compares the returned path with the site's address or the local one. The
 * package status in the file pool decides which branch is taken, so several tests store a status
 * by hand between two calls. The site id is shared by all tests and has to be that of the user who
 * is currently entered.
 */
import { CoreConstants } from '@core/constants';
import { FileMock } from '@core/features/emulator/services/file-system';
import { CoreFileTransfer } from '@core/native/file-transfer';
import { CoreFile } from '@core/services/file';
import { CoreFilepool } from '@core/services/filepool';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CoreUtils } from '@core/services/utils/utils';
import { COURSE_ID, useCourse } from '../../../../../testing/unit/course';
import { CoreCourseResourcePrefetchHandlerBase } from '../../classes/resource-prefetch-handler';
import { CoreCourseHelper } from '../course-helper';
import { CoreCourseModulePrefetchDelegate } from '../module-prefetch-delegate';
import type { CourseModuleRecord, ModuleContentFile } from '../types';

const { DOWNLOADED, DOWNLOADING, NOT_DOWNLOADED, OUTDATED } = CoreConstants;
const MEGABYTE = 1024 * 1024;

/**
 * Registered for modname 'file', so the helper downloads through this handler and not through its
 * fallback on the file pool. Package statuses are looked up by site, component and module id, so
 * the tests pass this same component everywhere.
 */
class FileDownloads extends CoreCourseResourcePrefetchHandlerBase {
    override name = 'Files';
    override modName = 'file';
    override component = 'Files';
}

/**
 * Writes a real file, because the lookup afterwards asks for a local address and rejects if there
 * is none. The text comes from the last part of the path without the query:
 * '/1/leaf.pdf?forcedownload=1' gives 'downloaded leaf.pdf'.
 */
const download = vi.fn(async (url: string, target: string) =>
    CoreFile.writeFile(target, `downloaded ${new URL(url).pathname.split('/').pop()}`),
);

describe("opening a module's main file", () => {
    const { app, server, setSections, enter } = useCourse([
        { provide: CoreFileTransfer, useValue: { create: () => ({ download, onProgress: () => undefined }) } },
    ]);
    const downloads = new FileDownloads();
    let siteId: string;
    // Grows with every module, so a status or file left by one test can't be found by the next.
    let lastId = 0;

    // Lasts until the next beforeEach restores the spies. Call it after the steps that need to
    // download.
    const goOffline = () => vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(false);

    const addModule = async (filename: string, filesize: number): Promise<CourseModuleRecord> => {
        const id = ++lastId;
        const file = {
            type: 'file',
            filename,
            filepath: '/',
            filesize,
            timemodified: 10,
            fileurl: `${server.url}/webservice/pluginfile.php/${id}/mod_file/content/1/${filename}?forcedownload=1`,
        } as ModuleContentFile;
        const module = { id, name: filename, modname: 'file', contents: [file] } as CourseModuleRecord;
        const [section] = await setSections({ id: 1, name: '', summary: '', summaryformat: 1, modules: [module] });

        return section.modules[0];
    };
    // Passes the module's own contents as the files, which lets the helper notice that the main
    // file belongs to the module and read its address again after a download.
    const locate = (module: CourseModuleRecord) =>
        CoreCourseHelper.downloadModuleWithMainFileIfNeeded(
            module,
            COURSE_ID,
            downloads.component,
            module.id,
            module.contents,
        );
    const getStatus = ({ id }: CourseModuleRecord) => CoreFilepool.getPackageStatus(siteId, downloads.component, id);

    beforeAll(async () => {
        Object.assign(server.info, { downloadfiles: 1 });
        CoreCourseModulePrefetchDelegate.registerHandler(downloads);
        CoreFile.setHTMLBasePath(await app.injector.get(FileMock).load(`files-${crypto.randomUUID()}`));
        CoreFilepool.initialize();
        siteId = await enter();
    });

    // Clearing the transfer mock sets its call count to zero, which the test that counts two
    // downloads relies on.
    beforeEach(() => {
        vi.restoreAllMocks();
        download.mockClear();
    });

    test.each([
        { filename: 'leaf.pdf', filesize: MEGABYTE, isDownloaded: true },
        { filename: 'forest.pdf', filesize: 30 * MEGABYTE, isDownloaded: true },
        { filename: 'bee.mp4', filesize: 2 * MEGABYTE, isDownloaded: true },
        { filename: 'birds.mp4', filesize: 3 * MEGABYTE, isDownloaded: false },
    ])(
        '$filename with $filesize bytes: downloaded first is $isDownloaded',
        async ({ filename, filesize, ...other }) => {
            // On Wi-Fi, a file that plays from the site is also downloaded in the background, and
            // the status checked at the end could then change.
            vi.spyOn(CoreNetwork.instance, 'isWifi').mockReturnValue(false);
            const module = await addModule(filename, filesize);

            const { path, fixedUrl, status } = await locate(module);

            expect(path === fixedUrl).toBe(!other.isDownloaded);
            expect(fixedUrl).toContain('ana-access-key');
            // The returned status is the one read before the download, so it is the same in all
            // four cases. Only asking again shows the result.
            expect(status).toBe(NOT_DOWNLOADED);
            expect(await getStatus(module)).toBe(other.isDownloaded ? DOWNLOADED : NOT_DOWNLOADED);
        },
    );

    test('Without a connection an outdated copy opens, and a missing file does not', async () => {
        const known = await addModule('known.pdf', 100);
        const { path } = await locate(known);
        const unknown = await addModule('unknown.pdf', 100);
        // An outdated module gets past the early network error and falls back on its copy if the
        // renewal fails. The unknown one is not downloaded, so it rejects.
        await CoreFilepool.storePackageStatus(siteId, OUTDATED, downloads.component, known.id);
        goOffline();

        expect((await locate(known)).path).toBe(path);
        await expect(locate(unknown)).rejects.toThrow();
    });

    test('The file opens that the teacher has put in the old one’s place', async () => {
        // Of many modules in a row, the app asks for the whole course and takes that answer for a while. Bo has opened none.
        siteId = await enter('bo');
        onTestFinished(async () => {
            siteId = await enter();
        });
        const module = await addModule('old.pdf', 100);
        await locate(module);
        const [old] = module.contents ?? [];
        const contents = [{ ...old, filename: 'new.pdf', fileurl: old.fileurl?.replace('1/old.pdf', '2/new.pdf') }];
        await setSections({
            id: 1,
            name: '',
            summary: '',
            summaryformat: 1,
            modules: [{ ...module, contents }],
        });
        // With the status left at downloaded, the old copy would be returned at once and the new
        // list never read.
        await CoreFilepool.storePackageStatus(siteId, OUTDATED, downloads.component, module.id);

        // The module passed in still lists old.pdf; its contents change only during the download.
        const { path } = await locate(module);

        expect(path).toBe(await CoreFilepool.getInternalUrlByUrl(siteId, contents[0].fileurl ?? ''));
    });

    test('A file that has gone from the device is fetched again', async () => {
        const module = await addModule('gone.pdf', 100);
        const { path } = await locate(module);
        // The status still says downloaded. The failed local lookup resets it and leads to a
        // second download.
        await CoreFilepool.removeFileByUrl(siteId, module.contents?.[0].fileurl ?? '');

        expect((await locate(module)).path).toBe(path);
        expect(download).toHaveBeenCalledTimes(2);
    });

    // If nothing else is left in the query, the question mark goes too.
    test.each([
        { query: '?forcedownload=1', expected: '' },
        { query: '?forcedownload=1&lang=en', expected: '?lang=en' },
    ])('The browser is not told to save the file: $query', async ({ query, expected }) => {
        const open = vi.spyOn(CoreUtils.instance, 'openInBrowser').mockResolvedValue();
        const module = await addModule('page.html', 100);
        const site = CoreSites.getRequiredCurrentSite();
        const url = `${server.url}/page.html`;
        vi.spyOn(site, 'checkAndFixPluginfileURL').mockResolvedValue(url + query);

        await CoreCourseHelper.openModuleFileInBrowser(url, site, module, COURSE_ID, downloads.component, module.id);

        expect(open.mock.calls[0][0]).toBe(url + expected);
        // The copy for later comes in the background.
        await vi.waitFor(async () => expect(await getStatus(module)).toBe(DOWNLOADED));
    });

    test('The file on the device is what opens', async () => {
        const open = vi.spyOn(CoreUtils.instance, 'openFile').mockResolvedValue();
        const module = await addModule('open.pdf', 100);

        await CoreCourseHelper.downloadModuleAndOpenFile(module, COURSE_ID, downloads.component, module.id);

        const localUrl = await CoreFilepool.getInternalUrlByUrl(siteId, module.contents?.[0].fileurl ?? '');
        // Comparing the whole list also proves that the file is opened just once.
        expect(open.mock.calls.map(([path]) => path)).toEqual([localUrl]);
    });

    test('Without a connection the copy opens whose renewal the end of the app cut short', async () => {
        const module = await addModule('short.pdf', 100);
        const { path } = await locate(module);
        await CoreFilepool.storePackageStatus(siteId, DOWNLOADING, downloads.component, module.id);
        goOffline();

        expect((await locate(module)).path).toBe(path);
    });
});
