/*
 * Runs both storage pages against a test course with three modules whose sizes are held in a plain
 * record. The handler of the modules reads and empties this record, so a test can set what is on
 * the device and check what a delete has left. Module 12 always refuses to be deleted, and module
 * 13 can be made to wait while it is measured. The page opened last is shared as well, because the
 * cleanup after each test destroys it. A test that opens a second page has to destroy the first
 * one itself.
 */
import { type ComponentRef, NgZone, type Type } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { CoreConstants } from '@core/constants';
import { CoreCourse } from '@core/features/course/services/course';
import { CoreCourseHelper } from '@core/features/course/services/course-helper';
import { CoreCourseModulePrefetchDelegate } from '@core/features/course/services/module-prefetch-delegate';
import { CoreFilepool } from '@core/services/filepool';
import { CoreNavigator } from '@core/services/navigator';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CorePromisedValue } from '@core/utils/promised-value';
import { COURSE_ID, useCourse } from '../../testing/unit/course';
import { findByLabel, render } from '../../testing/unit/render';
import { AddonStorageManagerCourseStoragePage } from './pages/course-storage/course-storage';
import { AddonStorageManagerCoursesStoragePage } from './pages/courses-storage/courses-storage';

const { app, server, notes, enter, setSections } = useCourse([{ provide: ActivatedRoute, useValue: {} }]);

/** Kilobytes on the device, by module. */
let stored: Record<number, number>;

/** Holds up the measure of the last module. */
let measuring: Promise<void> | undefined;
/**
 * The page opened last, which the cleanup after each test destroys.
 */
let shown: ComponentRef<unknown>;

const open = (page: Type<unknown>): HTMLElement => {
    // Rendered inside Angular's zone, so that what the page starts on its own also refreshes it.
    shown = app.injector.get(NgZone).run(() => render(app, page));

    return shown.location.nativeElement;
};
/**
 * Presses a button and then agrees to the question that follows. It returns right after the second
 * click, so the tests still have to wait for the outcome.
 */
const press = async (element: HTMLElement, label: string): Promise<void> => {
    // Either the label or the whole trimmed text has to match; a part of it isn't enough.
    const find = (root: ParentNode): HTMLElement | undefined =>
        [...root.querySelectorAll<HTMLElement>('ion-button')].find(
            button => button.getAttribute('aria-label') === label || button.textContent?.trim() === label,
        );
    await vi.waitFor(() => expect(find(element)).toBeTruthy());
    find(element)!.click();
    const confirm = () => document.querySelector<HTMLElement>('ion-alert .alert-button-role-destructive');
    await vi.waitFor(() => expect(confirm()).toBeTruthy());
    confirm()!.click();
};
/**
 * In the order of the page: first the total, then the name and the size of each section in turn.
 */
const getSizes = (element: HTMLElement) =>
    [...element.querySelectorAll('strong, small')].map(size => size.textContent?.trim());

beforeAll(async () => {
    // Kept before it is replaced below, as the test course still gets its contents from it. Course
    // 8 gets an error instead, so its size can't be found out.
    const getContents = server.functions['core_course_get_contents'];
    Object.assign(server.functions, {
        core_enrol_get_users_courses: () => [COURSE_ID, 8].map(id => ({ id, fullname: `Course ${id}` })),
        core_course_get_contents: (values, user) =>
            Number(values['courseid']) === COURSE_ID
                ? getContents(values, user)
                : { exception: 'core_exception', errorcode: 'dmlreadexception', message: 'Error reading' },
    } satisfies typeof server.functions);
    Object.assign(notes, {
        getDownloadedSize: async ({ id }: { id: number }) => {
            // Without a promise to wait for, this goes on at once.
            if (id === 13) {
                await measuring;
            }

            // 100, 20 and 3 kilobytes add up to the 123 KB that the tests expect.
            return stored[id] * 1024;
        },
        removeFiles: async ({ id }: { id: number }) => {
            // Makes each delete of the whole course a partial one: the 20 KB of this module stay.
            if (id === 12) {
                throw new Error('In use');
            }
            stored[id] = 0;
        },
    });
    await enter();
    const module = (id: number) => ({ id, name: `Notes ${id}`, modname: 'notes' }) as never;
    await setSections(
        { id: 1, name: 'Week 1', summary: '', summaryformat: 1, modules: [module(11), module(12)] },
        { id: 2, name: 'Week 2', summary: '', summaryformat: 1, modules: [module(13)] },
    );
});

// The record is changed directly, without the delegate's knowledge, so what the delegate remembers
// has to be cleared along with it.
beforeEach(async () => {
    stored = { 11: 100, 12: 20, 13: 3 };
    CoreCourseModulePrefetchDelegate.clearStatusCache();
    await CoreCourse.setCourseStatus(COURSE_ID, CoreConstants.DOWNLOADED);
});

afterEach(async () => {
    shown.destroy();
    // The same question doesn't come again before the first one has gone.
    await vi.waitFor(async () => {
        // Found before they are dismissed, so the check passes only in a later round that finds
        // none left.
        const alerts = [...document.querySelectorAll('ion-alert')];
        await Promise.all(alerts.map(alert => alert.dismiss()));
        expect(alerts).toHaveLength(0);
    });
});

it('lists a course also when nobody can tell what it takes', async () => {
    await CoreCourse.setCourseStatus(8, CoreConstants.DOWNLOADED);
    const element = open(AddonStorageManagerCoursesStoragePage);

    // Course 8 is expected with nothing but space between its name and its button, so no size is
    // shown for it.
    await vi.waitFor(() => expect(element.textContent).toContain('Course 7'));
    expect(element.textContent).toContain('123 KB');
    expect(element.textContent).toMatch(/Course 8\s+Delete/);
});

it('lets people delete a course whose download was cut short by the end of the app, but none that is coming', async () => {
    const download = vi.spyOn(CoreCourseHelper.instance, 'getCourseDownloadPromise');
    const canDelete = () => !!element.querySelector('.addon-storage-delete');
    await CoreCourse.setCourseStatus(COURSE_ID, CoreConstants.DOWNLOADING);
    // Any promise will do: the page only asks whether there is one. The mock gives the same answer
    // for all courses.
    download.mockReturnValue(Promise.resolve());
    let element = open(AddonStorageManagerCoursesStoragePage);
    await vi.waitFor(() => expect(element.textContent).toContain('Course 7'));
    expect(canDelete()).toBe(false);

    shown.destroy();
    // The stored status still says that the course is downloading; only the running download is
    // gone, and that alone must bring the button back.
    download.mockReturnValue(undefined);
    element = open(AddonStorageManagerCoursesStoragePage);
    await vi.waitFor(() => expect(canDelete()).toBe(true));
    download.mockRestore();
});

it('shows what is left when only a part of a course could be deleted', async () => {
    // Stands in for the route, from which the page takes its course.
    vi.spyOn(CoreNavigator.instance, 'getRouteParam').mockImplementation(
        name => ({ courseId: String(COURSE_ID), title: 'Course', isGuest: 'false' })[name] as never,
    );
    const element = open(AddonStorageManagerCourseStoragePage);
    await vi.waitFor(() => expect(getSizes(element)).toEqual(['123 KB', 'Week 1', '120 KB', 'Week 2', '3 KB']));

    await press(element, 'Remove stored data');
    // Modules 11 and 13 are emptied and 12 stays, so the total falls from 123 to 20 KB, week 1
    // from 120 to 20 and week 2 from 3 to 0.
    await vi.waitFor(() => expect(getSizes(element)).toEqual(['20 KB', 'Week 1', '20 KB', 'Week 2', '0 bytes']));
    // Not "not downloaded", as something is still on the device.
    expect(await CoreCourse.getCourseStatus(COURSE_ID)).toBe(CoreConstants.OUTDATED);
});

it('shows which activities of a section are on their way', async () => {
    // Lets each package pass for one whose download runs; the stored status then decides which
    // module shows it.
    const download = vi.spyOn(CoreFilepool.instance, 'getPackageDownloadPromise').mockReturnValue(Promise.resolve());
    const element = open(AddonStorageManagerCourseStoragePage);
    await vi.waitFor(() => expect(element.textContent).toContain('Week 1'));
    // The activities appear only once their section is unfolded.
    element.querySelector<HTMLElement>('[aria-expanded]')!.click();
    await vi.waitFor(() => expect(element.textContent).toContain('Notes 11'));

    await app.injector
        .get(NgZone)
        .run(() =>
            CoreFilepool.storePackageStatus(
                CoreSites.getCurrentSiteId(),
                CoreConstants.DOWNLOADING,
                notes.component,
                11,
            ),
        );
    await vi.waitFor(() => expect(findByLabel(element, 'Downloading: Notes 11')).toHaveLength(1));
    // Its neighbour in the same section must not change with it.
    expect(findByLabel(element, 'Downloading: Notes 12')).toHaveLength(0);

    // What was cut short can be deleted outside, too.
    const connection = vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(false);
    // Does nothing itself, but leaving the zone makes Angular check the page again, which a mocked
    // network wouldn't bring about.
    app.injector.get(NgZone).run(() => undefined);
    await vi.waitFor(() => expect(findByLabel(element, 'Delete the download of Notes 11')).toHaveLength(1));
    connection.mockRestore();
    download.mockRestore();
});

it('deletes also what was still being measured', async () => {
    const measure = new CorePromisedValue<void>();
    // Stays set for the later tests, which does no harm once it is resolved: waiting for it then
    // ends at once.
    measuring = measure;
    const element = open(AddonStorageManagerCourseStoragePage);
    // The total covers only what is known so far, 100 + 20, while week 2 still waits for module
    // 13.
    await vi.waitFor(() => expect(getSizes(element)).toEqual(['120 KB', 'Week 1', '120 KB', 'Week 2', 'Loading']));

    await press(element, 'Remove stored data');
    // Released only after the delete has been confirmed, so the delete begins without knowing this
    // size.
    measure.resolve();
    await vi.waitFor(() => expect(getSizes(element)).toEqual(['20 KB', 'Week 1', '20 KB', 'Week 2', '0 bytes']));
});

it('leaves an activity that is hidden for now on the device until the whole course is deleted there', async () => {
    // Module 14 is in neither of the two weeks set up at the start, so the page can't list it.
    await CoreCourse.getModuleBasicInfo(14);
    const siteId = CoreSites.getCurrentSiteId();
    await CoreFilepool.storePackageStatus(siteId, CoreConstants.DOWNLOADED, notes.component, 14);
    stored = { 11: 0, 12: 0, 13: 0, 14: 5 };
    open(AddonStorageManagerCourseStoragePage);
    // Opening the page is enough: its three listed modules take nothing, so the course becomes not
    // downloaded. The 5 KB of module 14 must survive that.
    await vi.waitFor(async () =>
        expect(await CoreCourse.getCourseStatus(COURSE_ID)).toBe(CoreConstants.NOT_DOWNLOADED),
    );
    expect(stored[14]).toBe(5);

    shown.destroy();
    CoreCourseModulePrefetchDelegate.clearStatusCache();
    // Gives the page something to delete again. This time the user asks for it, so the hidden
    // module has to go along with module 11.
    stored[11] = 100;
    await press(open(AddonStorageManagerCourseStoragePage), 'Remove stored data');
    await vi.waitFor(() => expect(stored).toMatchObject({ 11: 0, 14: 0 }));
});

// Each row holds the status before, the running download if there is one, and the status expected
// after the page has been opened.
it.each([
    [CoreConstants.DOWNLOADED, undefined, CoreConstants.NOT_DOWNLOADED],
    [CoreConstants.DOWNLOADING, Promise.resolve(), CoreConstants.DOWNLOADING],
])(
    'takes an empty course that was %s for not downloaded, unless its download runs',
    async (before, download, after) => {
        stored = { 11: 0, 12: 0, 13: 0 };
        vi.spyOn(CoreCourseHelper.instance, 'getCourseDownloadPromise').mockReturnValue(download);
        await CoreCourse.setCourseStatus(COURSE_ID, before);
        const element = open(AddonStorageManagerCourseStoragePage);
        await vi.waitFor(() => expect(element.textContent).toContain('0 bytesOn this device'));
        // Where the status should stay, the check below would pass at once. The pause leaves time
        // for a wrong change to happen first.
        if (before === after) {
            await new Promise(done => setTimeout(done, 200));
        }

        await vi.waitFor(async () => expect(await CoreCourse.getCourseStatus(COURSE_ID)).toBe(after));
    },
);
