/*
 * Runs the download and the removal of a course through the real helper, filepool and prefetch
 * delegate, against a test site whose web service functions and sections each test can change.
 * Before a test the spies are undone, a course of two weeks is set up and what an earlier test
 * downloaded is deleted, so the tests build on that clean start and on the account that was
 * entered first. A test then downloads, changes the site, the clock, the connection or the account
 * in between, and looks at statuses and files afterwards. Tests that change accounts have to go
 * back to the first one at their end.
 */
import { CoreCanceledError } from '@core/classes/errors/cancelederror';
import { CoreConstants } from '@core/constants';
import { FileMock } from '@core/features/emulator/services/file-system';
import { CoreFileTransfer } from '@core/native/file-transfer';
import { CoreFile } from '@core/services/file';
import { CoreFilepool } from '@core/services/filepool';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { COURSE_ID, useCourse } from '../../../../../testing/unit/course';
import { CoreCourseResourcePrefetchHandlerBase } from '../../classes/resource-prefetch-handler';
import { CoreCourse } from '../course';
import { CoreCourseHelper } from '../course-helper';
import { CoreCourseModulePrefetchDelegate } from '../module-prefetch-delegate';
import type { CourseModuleRecord, CourseSectionRecord, ModuleContentFile } from '../types';

const { DOWNLOADED, DOWNLOADING, NOT_DOWNLOADED, OUTDATED } = CoreConstants;

/**
 * Builds on the app's own base class for resources, so that the files of a booklet go through the
 * filepool. The filepool lists them under `component` and the id of the activity, which is how the
 * tests look them up: 'Booklets' and 2.
 */
class BookletDownloads extends CoreCourseResourcePrefetchHandlerBase {
    override name = 'Booklets';
    override modName = 'booklet';
    override component = 'Booklets';
}

/** Writes the last part of a file's address into the file. */
const transfer = {
    provide: CoreFileTransfer,
    useValue: {
        create: () => ({
            // The content is as long as the file's name, so sizes on the device can be worked out
            // from names. The path is taken without the query, so parameters added to the address
            // don't get into the file.
            download: async (url: string, target: string) =>
                CoreFile.writeFile(target, new URL(url).pathname.split('/').pop() ?? ''),
            onProgress: () => undefined,
        }),
    },
};

describe('downloads of courses', () => {
    const { app, server, notes, setSections, enter } = useCourse([transfer]);
    const booklets = new BookletDownloads();
    const course = { id: COURSE_ID, fullname: 'Botany' };
    let siteId: string;
    let sections: CourseSectionRecord[];

    // `filepath` needs a slash at both ends, as it is put between the folder of the content and
    // the name: '/style/' and 'leaf.css' end in `/content/1/style/leaf.css`. The address doesn't
    // depend on the activity, so two calls with the same name mean the same file to the filepool.
    // `filesize` matches what the transfer above writes.
    const getFile = (filename: string, filepath = '/'): ModuleContentFile =>
        ({
            type: 'file',
            filename,
            filepath,
            filesize: filename.length,
            timemodified: 10,
            fileurl: `${server.url}/webservice/pluginfile.php/5/mod_booklet/content/1${filepath}${filename}`,
        }) as ModuleContentFile;
    const getModule = (id: number, modname: string, contents?: ModuleContentFile[]): CourseModuleRecord =>
        ({ id, name: `${modname} ${id}`, modname, contents }) as CourseModuleRecord;
    // One status per section, in the order of `sections`, with an empty string where none was set.
    // It reads the variable when it is called, so a test that replaces `sections` gets the
    // statuses of the new ones.
    const getStatuses = async (): Promise<string[]> =>
        (await CoreCourseHelper.calculateSectionsStatus(sections, COURSE_ID, true, false)).map(
            section => (section as { downloadStatus?: string }).downloadStatus ?? '',
        );

    beforeAll(async () => {
        Object.assign(server.info, { downloadfiles: 1 });
        // `downloadCourse` asks for both. It ignores a failure to read the completion, but without
        // an answer about the course itself the whole download would fail.
        Object.assign(server.functions, {
            core_course_get_courses_by_field: () => ({ courses: [course], warnings: [] }),
            core_completion_get_activities_completion_status: () => ({ statuses: [], warnings: [] }),
        });
        CoreCourseModulePrefetchDelegate.registerHandler(booklets);
        // A folder name of its own for this run, so that no files of an earlier run are found.
        CoreFile.setHTMLBasePath(await app.injector.get(FileMock).load(`files-${crypto.randomUUID()}`));
        CoreFilepool.initialize();
        siteId = await enter();
    });

    // The order matters: spies go first, because one that still blocks a removal or the connection
    // would also disturb the clean-up at the end. `notes.run` is a plain assignment that restoring
    // spies doesn't undo, so it is reset by hand.
    beforeEach(async () => {
        vi.restoreAllMocks();
        notes.run = async () => undefined;
        sections = await setSections(
            {
                id: 1,
                name: 'Week 1',
                summary: '',
                summaryformat: 1,
                modules: [
                    getModule(1, 'notes'),
                    getModule(2, 'booklet', [getFile('index.html'), getFile('leaf.css', '/style/')]),
                ],
            },
            { id: 2, name: 'Week 2', summary: '', summaryformat: 1, modules: [getModule(3, 'notes')] },
        );
        // Needs the sections from above, as the removal looks for activities in what the device
        // knows of the course. Packages left by an earlier test, with ids that this course doesn't
        // have, are found through the filepool. It also sets the course to `NOT_DOWNLOADED`, the
        // status that later expectations start from.
        await CoreCourseHelper.deleteCourseFiles(COURSE_ID);
    });

    test('A whole course is downloaded, with the files of its activities, and removed', async () => {
        // Not awaited yet, so the second call finds the first one in the map of downloads. `toBe`
        // asks for the very same promise, which works because `prefetchCourse` isn't an async
        // function; that would wrap it in a new one.
        const download = CoreCourseHelper.prefetchCourse(course, sections, [], []);
        expect(CoreCourseHelper.getCourseDownloadPromise(COURSE_ID)).toBe(
            CoreCourseHelper.prefetchCourse(course, sections, [], []),
        );
        await download;

        // The promise that was awaited includes the `finally` that takes the course out of the
        // map, so the entry is gone by now.
        expect(CoreCourseHelper.getCourseDownloadPromise(COURSE_ID)).toBeUndefined();
        expect(await CoreCourse.getCourseStatus(COURSE_ID)).toBe(DOWNLOADED);
        expect(await getStatuses()).toEqual([DOWNLOADED, DOWNLOADED]);

        const [, booklet] = sections[0].modules;
        const getSize = () => CoreCourseModulePrefetchDelegate.getModuleDownloadedSize(booklet, COURSE_ID);
        // The name of each file is its content: 10 + 8 = 18 bytes.
        expect(await getSize()).toBe('index.html'.length + 'leaf.css'.length);

        await CoreCourseHelper.deleteCourseFiles(COURSE_ID);
        expect(await getSize()).toBe(0);
        expect(await CoreFilepool.getFilesByComponent(siteId, booklets.component, 2)).toEqual([]);
        expect(await CoreCourse.getCourseStatus(COURSE_ID)).toBe(NOT_DOWNLOADED);
        expect(await getStatuses()).toEqual([NOT_DOWNLOADED, NOT_DOWNLOADED]);
    });

    test('A course is removed with an activity that has closed since', async () => {
        await CoreCourseHelper.prefetchCourse(course, sections, [], []);
        const [{ modules, ...section }] = sections;
        // The closed record comes without `contents`, so the files to remove can't be learned from
        // it. They have to be found by component and id.
        await setSections({ ...section, modules: [modules[0], { ...getModule(2, 'booklet'), uservisible: false }] });
        await CoreCourse.invalidateModule(2);

        await CoreCourseHelper.deleteCourseFiles(COURSE_ID);

        expect(await CoreFilepool.getFilesByComponent(siteId, booklets.component, 2)).toEqual([]);
        expect(await CoreCourse.getCourseStatus(COURSE_ID)).toBe(NOT_DOWNLOADED);
    });

    test('An activity that was deleted on the site leaves the device with the next download, one that is hidden with the course', async () => {
        let isDeleted = false;
        // Parameters of a request arrive as text, hence '2'. The answer decides between hidden and
        // deleted: with a `cm` the activity still exists, while the error code counts as proof
        // that it is gone. Another failure, such as a lost connection, must not remove a download.
        vi.spyOn(server.functions, 'core_course_get_course_module').mockImplementation(({ cmid }) =>
            isDeleted && cmid === '2'
                ? { exception: 'core_exception', errorcode: 'invalidrecord', message: 'Not there' }
                : { cm: { id: Number(cmid), course: COURSE_ID, modname: cmid === '2' ? 'booklet' : 'notes' } },
        );
        await CoreCourse.invalidateModule(2);
        await CoreCourseHelper.prefetchCourse(course, sections, [], []);
        const [{ modules, ...section }] = sections;
        sections = await setSections({ ...section, modules: [modules[0]] });
        const countFiles = async () => (await CoreFilepool.getFilesByComponent(siteId, booklets.component, 2)).length;

        // Activity 2 is no longer in the sections, but the site still answers for it. It counts as
        // hidden, and its two files stay.
        await CoreCourseHelper.prefetchCourse(course, sections, [], []);
        expect(await countFiles()).toBe(2);

        isDeleted = true;
        await CoreCourseHelper.prefetchCourse(course, sections, [], []);
        expect(await countFiles()).toBe(0);
        expect(await CoreCourse.getCourseStatus(COURSE_ID)).toBe(DOWNLOADED);

        isDeleted = false;
        sections = await setSections({ ...section, modules });
        await CoreCourseHelper.prefetchCourse(course, sections, [], []);
        await setSections({ ...section, modules: [modules[0]] });
        // Here the site isn't asked whether the activity exists. `removeCourseRemains` removes
        // whatever is stored for the course and not in its sections, provided the basic info in
        // the cache names this course.
        await CoreCourseHelper.deleteCourseFiles(COURSE_ID);
        expect(await countFiles()).toBe(0);
    });

    test('The picture of a section stays when an activity that shows it too is removed, and goes with the last one or the course', async () => {
        const [{ modules, ...section }] = sections;
        const picture = getFile('index.html').fileurl!;
        // The summary shows the file that is also the booklet's page, so the filepool keeps one
        // file for two owners. Week 2 is left out, which makes activity 1 the last one once the
        // booklet is gone.
        sections = await setSections({ ...section, summary: `<img src="${picture}">`, modules });
        const getState = () => CoreFilepool.getFileStateByUrl(siteId, picture);
        await CoreCourseHelper.prefetchCourse(course, sections, [], []);

        await CoreCourseHelper.removeModuleStoredData(modules[1], COURSE_ID);
        expect(await getState()).toBe(DOWNLOADED);
        await CoreCourseHelper.removeModuleStoredData(modules[0], COURSE_ID);
        expect(await getState()).toBe(NOT_DOWNLOADED);

        await CoreCourseHelper.prefetchCourse(course, sections, [], []);
        expect(await getState()).toBe(DOWNLOADED);
        await CoreCourseHelper.deleteCourseFiles(COURSE_ID);
        expect(await getState()).toBe(NOT_DOWNLOADED);
    });

    test('A file that is replaced while the course is being read is news afterwards', async () => {
        const read = 1_000_000;
        const modules = [1, 2, 3, 4, 5, 6, 7].map(id => getModule(id + 50, 'booklet', [getFile('old.html')]));
        // The site's clock counts in milliseconds and `read` in seconds. It stands still while the
        // course is read, so that moment is exactly 1,000,000.
        const clock = vi.spyOn(CoreSites.getRequiredCurrentSite().clock, 'now').mockReturnValue(read * 1000);
        await setSections({ id: 1, name: 'Week 1', summary: '', summaryformat: 1, modules });
        await Promise.all(modules.map(({ id }) => CoreCourse.getModule(id, COURSE_ID, undefined, false, true)));
        // Reports news for activity 57, the last of the seven, just when the app asks for changes
        // since a time before `read`.
        vi.spyOn(server.functions, 'core_course_check_updates').mockImplementation(values => ({
            instances:
                Number(values['tocheck[0][since]']) < read
                    ? [{ contextlevel: 'module', id: 57, updates: [{ name: 'contentfiles' }] }]
                    : [],
            warnings: [],
        }));

        // The download happens at 1,000,006, after the contents were read. If that time were
        // stored as the start for later checks, or even 1,000,000 itself, the site would report
        // nothing and the replaced file would go unnoticed.
        clock.mockReturnValue((read + 6) * 1000);
        const module = { ...modules[6], course: COURSE_ID };
        await booklets.prefetch(module, COURSE_ID);

        expect(await CoreCourseModulePrefetchDelegate.getModuleStatus(module, COURSE_ID, undefined, true)).toBe(
            OUTDATED,
        );
    });

    test('Without a connection all is removed that was ever downloaded for the course', async () => {
        await CoreCourseHelper.prefetchCourse(course, sections, [], []);
        const [{ modules, ...section }] = sections;
        // The record now names a file that was never downloaded. A removal that went by `contents`
        // would leave the two old files behind.
        sections = await setSections({
            ...section,
            modules: [modules[0], getModule(2, 'booklet', [getFile('new.html')])],
        });
        vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(false);
        const getPaths = async (): Promise<string[]> =>
            (await CoreFilepool.getFilesByComponent(siteId, booklets.component, 2)).map(({ path }) => path);
        // Taken before the removal, as the filepool can't tell the path afterwards. The file
        // itself is checked too, not just its entry.
        const [path] = await getPaths();

        expect(await CoreCourseHelper.hasCourseFiles(COURSE_ID)).toBe(true);
        await CoreCourseHelper.deleteCourseFiles(COURSE_ID);

        expect(await getPaths()).toEqual([]);
        await expect(CoreFile.getFile(path)).rejects.toThrow();
        expect(await CoreCourseHelper.hasCourseFiles(COURSE_ID)).toBe(false);
    });

    test('Files that still wait for their download don’t come after the course was removed', async () => {
        // Keeps the queue from being worked through, so the file stays in it for the whole test.
        vi.spyOn(CoreFilepool.instance, 'checkQueueProcessing').mockReturnValue();
        vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(false);
        const { fileurl = '' } = getFile('index.html');
        const add = (component: string) => CoreFilepool.addToQueueByUrl(siteId, fileurl, component, 2);
        const waiting = [add(booklets.component), add('Others')];
        // Taking a file out of the queue can reject its promise, and a rejection that nobody
        // handles would fail the test run.
        waiting.forEach(download => download.catch(() => undefined));
        const isWaiting = () => CoreFilepool.isFileDownloadingByUrl(siteId, fileurl);
        await vi.waitFor(async () => expect(await isWaiting()).toBe(true));

        await CoreCourseHelper.deleteCourseFiles(COURSE_ID);
        // The course has given up its claim, but 'Others' still wants the same file. It leaves the
        // queue with the last one that asked for it.
        expect(await isWaiting()).toBe(true);

        await CoreFilepool.removeFilesByComponent(siteId, 'Others', 2);
        expect(await isWaiting()).toBe(false);
    });

    test('An activity that can’t be removed is named, and the others are gone', async () => {
        await CoreCourseHelper.prefetchCourse(course, sections, [], []);
        // Bound before the spy takes its place; calling the method by name from within the spy
        // would lead back to the spy.
        const remove = CoreFilepool.instance.removeFilesByComponent.bind(CoreFilepool.instance);
        vi.spyOn(CoreFilepool.instance, 'removeFilesByComponent').mockImplementation((site, component, id) =>
            id === 2 ? Promise.reject(new Error('Locked')) : remove(site, component, id),
        );

        await expect(CoreCourseHelper.deleteCourseFiles(COURSE_ID)).rejects.toThrow('booklet 2');

        expect(await CoreFilepool.getPackageStatus(siteId, notes.component, 3)).toBe(NOT_DOWNLOADED);
        // The error is thrown before `deleteCourseFiles` gets to `NOT_DOWNLOADED`, as the course
        // still has something on the device.
        expect(await CoreCourse.getCourseStatus(COURSE_ID)).toBe(OUTDATED);
    });

    test('When one activity fails the others are downloaded, and the course is not', async () => {
        notes.run = async ({ id }) => {
            if (id === 3) {
                throw new Error('Too large');
            }
        };
        const statuses: string[] = [];
        const setStatus = CoreCourse.instance.setCourseStatus.bind(CoreCourse.instance);
        vi.spyOn(CoreCourse.instance, 'setCourseStatus').mockImplementation((id, status, site) => {
            statuses.push(status);

            return setStatus(id, status, site);
        });

        await expect(CoreCourseHelper.prefetchCourse(course, sections, [], [])).rejects.toThrow('Too large');

        expect(await getStatuses()).toEqual([DOWNLOADED, NOT_DOWNLOADED]);
        // `DOWNLOADED` is never written, not even for a moment. The way back goes through
        // `setCoursePreviousStatus`, which this spy doesn't see.
        expect(statuses).toEqual([DOWNLOADING]);
        expect(await CoreCourse.getCourseStatus(COURSE_ID)).toBe(NOT_DOWNLOADED);
    });

    test('A download that was cut short and then fails to start is over', async () => {
        const [, booklet] = sections[0].modules;
        const getStatus = () => CoreFilepool.getPackageStatus(siteId, booklets.component, 2);
        // A stored status with no download behind it is what remains when the app is closed in the
        // middle of one.
        await CoreFilepool.storePackageStatus(siteId, DOWNLOADING, booklets.component, 2);
        const read = vi.spyOn(CoreCourse.instance, 'getModuleBasicInfo').mockRejectedValue(new Error('Not now'));

        await CoreCourseModulePrefetchDelegate.getModuleStatus(booklet, COURSE_ID, undefined, true);
        // The status may change only after the call above has resolved, so it is polled. The call
        // that follows must agree with what is stored.
        await vi.waitFor(async () => expect(await getStatus()).toBe(NOT_DOWNLOADED));
        expect(await CoreCourseModulePrefetchDelegate.getModuleStatus(booklet, COURSE_ID)).toBe(NOT_DOWNLOADED);

        read.mockRestore();
        await booklets.prefetch(booklet, COURSE_ID);
        expect(await getStatus()).toBe(DOWNLOADED);
    });

    test.each([
        { what: 'a course', start: () => CoreCourseHelper.prefetchCourse(course, sections, [], []) },
        {
            what: 'an activity',
            start: () => CoreCourseModulePrefetchDelegate.prefetchModule(sections[1].modules[0], COURSE_ID, true),
        },
    ])('Another account gets nothing of $what whose download was still beginning', async ({ start }) => {
        let goOn = (): void => undefined;
        // The executor of a promise runs at once, so `goOn` is set before the download starts.
        // Every call gets this same promise, and one `goOn` releases them together.
        const sync = vi
            .spyOn(CoreCourseModulePrefetchDelegate.instance, 'syncModule')
            .mockReturnValue(new Promise(resolve => (goOn = () => resolve(undefined))));
        // Emptied in place, because the array belongs to `notes`.
        notes.started.length = 0;

        const download = start();
        await vi.waitFor(() => expect(sync).toHaveBeenCalled());
        await enter('bo');
        goOn();
        await expect(download).rejects.toBeInstanceOf(CoreCanceledError);

        expect(notes.started).toEqual([]);
        // The site is named, since the current one is now the other account's.
        expect(await CoreCourse.getCourseStatus(COURSE_ID, siteId)).toBe(NOT_DOWNLOADED);
        await enter();
    });

    test.each(['getSections', 'setCourseIncomplete'] as const)(
        'Another account keeps its copy of a course that is being removed while somebody changes accounts: %s',
        async step => {
            const [{ modules, ...section }, ...others] = sections;
            const picture = getFile('cover.png').fileurl!;
            await setSections({ ...section, summary: `<img src="${picture}">`, modules }, ...others);
            const otherId = await enter('bo');
            // Reads the sections anew, for whichever account is in use when it is called.
            const download = async () =>
                CoreCourseHelper.prefetchCourse(course, await CoreCourse.getSections(COURSE_ID, false, true), [], []);
            await download();
            await enter();
            await download();
            const getKept = async () => [
                (await CoreFilepool.getStoredPackages(otherId)).length,
                await CoreFilepool.getFileStateByUrl(otherId, picture),
            ];
            const kept = await getKept();
            const original = CoreCourse.instance[step].bind(CoreCourse.instance) as () => Promise<unknown>;
            // Set up after both downloads, so that the single replaced call is one of the removal.
            // The account changes just after the step has done its work and before the removal
            // goes on.
            vi.spyOn(CoreCourse.instance, step).mockImplementationOnce(async (...parameters: unknown[]) => {
                const result = await Reflect.apply(original, undefined, parameters);
                await enter('bo');

                return result as never;
            });

            // Whether the removal is cancelled or ends doesn't matter here, only what the other
            // account has left.
            await CoreCourseHelper.deleteCourseFiles(COURSE_ID).catch(() => undefined);

            // Makes sure that there was a copy to lose; otherwise the comparison below would prove
            // nothing.
            expect(kept).toEqual([expect.any(Number), DOWNLOADED]);
            expect(await getKept()).toEqual(kept);
            await enter();
        },
    );

    test('Pages for a frame keep their folders', async () => {
        const [, booklet] = sections[0].modules;
        const folder = `${CoreFilepool.getFilepoolFolderPath(siteId)}/booklet`;

        await booklets.download(booklet, COURSE_ID, folder);

        expect(await CoreFile.readFile(`${folder}/style/leaf.css`)).toBe('leaf.css');
    });

    test('The question before a download names the size of files only as far as it means something', async () => {
        const ask = vi.spyOn(CoreDomUtils.instance, 'showConfirm').mockResolvedValue(undefined as never);
        const askFor = async (size: number, section?: CourseSectionRecord): Promise<string | undefined> => {
            CoreCourseModulePrefetchDelegate.clearStatusCache();
            vi.spyOn(notes, 'getDownloadSize').mockResolvedValue({ size, total: true });
            await CoreCourseHelper.confirmDownloadSizeSection(COURSE_ID, section, sections, true);

            return ask.mock.lastCall?.[0];
        };

        // The notes of the site come on top.
        expect(await askFor(100, sections[1])).toBe('The size of this download is not known. Go on?');
        expect(await askFor(3_000_000)).toMatch(/^You are about to download at least [\d.]+ MB/);
        // Nobody knows the size of a picture in a summary.
        sections[0].summary = `<img src="${server.url}/pluginfile.php/1/leaf.png">`;
        // Assigned and not spied on, so it has to be put back at the end of the test.
        Object.assign(notes, { hasData: false });
        expect(await askFor(100)).toMatch(/^You are about to download at least \d+ bytes/);
        expect(await askFor(100, sections[1])).toMatch(/^You are about to download 100 bytes/);
        Object.assign(notes, { hasData: true });
    });

    // One hour short of seven days, 601,200 seconds, is still told in days. From 604,800 on a date
    // with its year appears.
    test.each([
        { age: 7 * 86400 - 3600, expected: /days ago/ },
        { age: 7 * 86400, expected: /\d{4}/ },
    ])('A download $age seconds old was "$expected"', async ({ age, expected }) => {
        const now = Date.now();
        // The download is stored at `now - age`, then the clock returns to `now`. As `age` is in
        // whole seconds, rounding down before or after subtracting it gives the same
        // `downloadTime`.
        const clock = vi.spyOn(CoreSites.getRequiredCurrentSite().clock, 'now').mockReturnValue(now - age * 1000);
        await notes.prefetch(sections[0].modules[0], COURSE_ID);
        clock.mockReturnValue(now);

        const info = await CoreCourseHelper.getModulePackageLastDownloaded({ id: 1 }, notes.component);

        expect(info).toEqual({
            downloadTime: Math.floor(now / 1000) - age,
            downloadTimeReadable: expect.stringMatching(expected),
        });
    });
});
