/*
 * Runs the course service against a server that answers within the test, and checks what ends up
 * on the device, in the cached answers and in the events. The site is entered once for all tests,
 * so they share its cache and its stored rows. Before each test the spies, the network's answer,
 * the list of requests, the answer to a tick and the waiting ticks are set back. Viewed modules
 * and download statuses are not set back here, so tests of these use another course id or clear up
 * at their end.
 */
import { CoreConstants } from '@core/constants';
import { CoreNetwork } from '@core/services/network';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { Router } from '@core/singletons/angular';
import { CoreEvents } from '@core/singletons/events';
import { COURSE_ID, useCourse } from '../../../../testing/unit/course';
import { getCourseRoutes } from '../course.routes';
import { CoreCourse, CoreCourseProvider } from './course';
import { CoreCourseOffline } from './course-offline';
import {
    CoreCourseModuleCompletionStatus,
    CoreCourseModuleCompletionTracking,
    type CourseModuleRecord,
    type CourseSectionRecord,
} from './types';

const { COMPLETION_COMPLETE, COMPLETION_INCOMPLETE } = CoreCourseModuleCompletionStatus;
const { COMPLETION_TRACKING_AUTOMATIC, COMPLETION_TRACKING_MANUAL } = CoreCourseModuleCompletionTracking;
/**
 * The stub in beforeAll and the broken network of the first tick test both go by this name, so
 * they catch the same call.
 */
const UPDATE = 'core_completion_update_activity_completion_status_manually';

/**
 * The modules are manual ones in state 0 and lack course and section, which the service has to
 * add. Each call builds new objects, so a test can keep one and change its state later.
 */
function getSection(id: number, ...moduleIds: number[]): CourseSectionRecord {
    const modules = moduleIds.map(
        moduleId =>
            ({
                id: moduleId,
                name: '',
                modname: 'notes',
                completion: COMPLETION_TRACKING_MANUAL,
                completiondata: { state: 0 },
            }) as CourseModuleRecord,
    );

    return { id, name: `Section ${id}`, summary: '', summaryformat: 1, modules };
}

describe('courses', () => {
    const { app, server, network, setSections, enter } = useCourse();
    // Kept because tests replace network.answer; beforeEach puts this one back.
    const answer = server.answer;
    let siteId: string;
    // The stub looks this up at each call, so a test changes the site's reply by assigning a new
    // function, without registering the stub again.
    let onUpdate: () => unknown;

    // The ticks still stored on the device. The site id is read when this is called, as it is set
    // only in beforeAll.
    const getWaiting = () => CoreCourseOffline.getAllManualCompletions(siteId);

    beforeAll(async () => {
        Object.assign(server.functions, {
            [UPDATE]: () => onUpdate(),
            core_course_view_course: () => ({ status: true, warnings: [] }),
            // Both are incomplete, but 1 is manual and 2 automatic: the test of ticks on the
            // device needs that difference.
            core_completion_get_activities_completion_status: () => ({
                statuses: [
                    { cmid: 1, state: 0, timecompleted: 0, tracking: COMPLETION_TRACKING_MANUAL },
                    { cmid: 2, state: 0, timecompleted: 0, tracking: COMPLETION_TRACKING_AUTOMATIC },
                ],
                warnings: [],
            }),
        });
        siteId = await enter();
    });

    beforeEach(async () => {
        // Comes first, so that a spy such as the one that reports no connection can't reach into
        // the cleaning below or the next test.
        vi.restoreAllMocks();
        network.answer = answer;
        network.requests = [];
        onUpdate = () => ({ status: true, warnings: [] });
        // Some tests leave a tick on the device on purpose. Left there, it would break the next
        // test that expects an empty list.
        await Promise.all((await getWaiting()).map(({ cmid }) => CoreCourseOffline.deleteManualCompletion(cmid)));
    });

    describe('ticks', () => {
        // A row names only what differs from a working connection with an empty body. The second
        // row thus runs with isOnline true, status 503 and body ''.
        test.each([
            { name: 'no connection', isOnline: false },
            { name: 'a site that is busy', status: 503 },
            { name: 'a connection that breaks', status: 0 },
            { name: 'a site that answers with nothing', body: [] },
        ])('$name keeps the tick on the device', async ({ isOnline = true, status, body = '' }) => {
            vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(isOnline);
            // Only the sending of the tick fails; other calls still get the server's usual answer.
            network.answer = request => (request.body['wsfunction'] === UPDATE ? { status, body } : answer(request));

            const result = await CoreCourse.markCompletedManually(1, true, COURSE_ID);

            expect(result.offline).toBe(true);
            expect(await getWaiting()).toMatchObject([{ cmid: 1, completed: 1, courseid: COURSE_ID }]);
        });

        // Three shapes of refusal: an exception, a false status with a warning whose message is
        // passed on, and a false status without warnings, which falls back to a general text.
        test.each([
            { refusal: { exception: 'core_exception', errorcode: 'cannotmanual', message: 'No' }, message: 'No' },
            { refusal: { status: false, warnings: [{ warningcode: 'w', message: 'Locked' }] }, message: 'Locked' },
            { refusal: { status: false, warnings: [] }, message: 'Cannot change completion.' },
        ])('A refusal is told and not tried again: $message', async ({ refusal, message }) => {
            onUpdate = () => refusal;

            await expect(CoreCourse.markCompletedManually(1, true, COURSE_ID)).rejects.toThrow(message);

            // The tick was stored before it was sent, so an empty list shows that the refusal
            // removed it.
            expect(await getWaiting()).toEqual([]);
        });

        test('A tick takes the place of an older one that waits', async () => {
            // Stored only, never sent. The opposite tick that follows for the same module must
            // replace this row, or an outdated "false" would remain to be sent.
            await CoreCourseOffline.markCompletedManually(1, false, COURSE_ID);
            await CoreCourse.markCompletedManually(1, true, COURSE_ID);
            expect(await getWaiting()).toEqual([]);
        });

        test('What fails after the site has taken a tick does not make it unsent', async () => {
            // Makes a step that follows the site's acceptance fail. The tick must still count as
            // sent, without the offline mark and without a row that would send it a second time.
            vi.spyOn(CoreSites.getCurrentSite()!, 'invalidateWsCacheForKey').mockRejectedValue(new Error('Disk full'));

            const result = await CoreCourse.markCompletedManually(1, true, COURSE_ID);

            expect(result.offline).toBeUndefined();
            expect(await getWaiting()).toEqual([]);
        });

        test('A tick shows when the course is opened again', async () => {
            const getState = async () => (await CoreCourse.getSection(COURSE_ID, 1)).modules[0].completiondata?.state;
            const section = getSection(1, 1);
            await setSections(section);
            expect(await getState()).toBe(COMPLETION_INCOMPLETE);

            // The stub only replies that all went well, so the test itself changes what the server
            // will tell of the module.
            section.modules[0].completiondata!.state = COMPLETION_COMPLETE;
            await CoreCourse.markCompletedManually(1, true, COURSE_ID);

            expect(await getState()).toBe(COMPLETION_COMPLETE);
        });

        test('Ticks on the device show, but not where the site decides', async () => {
            await CoreCourseOffline.markCompletedManually(1, true, COURSE_ID);
            // The site tracks module 2 automatically, so this stored tick must not change its
            // state or mark it as offline.
            await CoreCourseOffline.markCompletedManually(2, true, COURSE_ID);

            const statuses = await CoreCourse.getActivitiesCompletionStatus(COURSE_ID);

            expect(statuses[1]).toMatchObject({ state: COMPLETION_COMPLETE, offline: true });
            expect(statuses[2].state).toBe(COMPLETION_INCOMPLETE);
            expect(statuses[2].offline).toBeUndefined();
        });
    });

    describe('contents', () => {
        test('Modules know where they belong', async () => {
            const [section] = await setSections(getSection(10, 1));

            // The course and the section id come from the request and the enclosing section. The
            // tracking matches the completion value of the fixture, whose completiondata held
            // nothing but a state.
            expect(section.modules).toMatchObject([
                {
                    id: 1,
                    course: COURSE_ID,
                    section: 10,
                    completiondata: { courseId: COURSE_ID, cmid: 1, tracking: COMPLETION_TRACKING_MANUAL },
                },
            ]);
            // An id that is not in the list rejects instead of resolving with undefined.
            await expect(CoreCourse.getSection(COURSE_ID, 11)).rejects.toThrow('Unknown section');
        });

        // The setting is a text, and both a missing and an empty one drop the last section: of 1
        // and 2 only 1 remains. With '1' both stay.
        test.each([
            { numsections: undefined, expected: [1] },
            { numsections: '', expected: [1] },
            { numsections: '1', expected: [1, 2] },
        ])('Site home with "$numsections" sections shows $expected', async ({ numsections, expected }) => {
            await setSections(getSection(1), getSection(2));
            const site = CoreSites.getRequiredCurrentSite();
            vi.spyOn(site, 'getStoredConfig').mockReturnValue(numsections as never);

            const getIds = async (courseId: number) => (await CoreCourse.getSections(courseId)).map(({ id }) => id);

            expect(await getIds(site.getSiteHomeId())).toEqual(expected);
            // The same setting leaves an ordinary course alone.
            expect(await getIds(COURSE_ID)).toEqual([1, 2]);
        });

        test('A site that has nothing to say of a course empties neither the course nor an activity', async () => {
            const read = (courseId: number) => CoreCourse.getSections(courseId, false, true);
            await setSections(getSection(1, 70));
            // Makes the stored sections outdated, so that the next read asks the site and meets
            // the empty answer.
            await CoreCourse.invalidateSections(COURSE_ID);
            const stay = network.answer;
            // The whole body is searched as text, so the function's name is found at whatever
            // depth it stands. Other requests pass through.
            network.answer = request =>
                JSON.stringify(request.body).includes('core_course_get_contents') ? { body: [] } : stay(request);

            // The empty list is not believed: the read falls back on the stored sections.
            expect(await read(COURSE_ID)).toMatchObject([{ id: 1 }]);
            // Nothing is stored of these.
            await expect(read(COURSE_ID + 1)).rejects.toMatchObject({ errorcode: 'invalidresponse' });
            await expect(CoreCourse.getModule(70, COURSE_ID)).rejects.toMatchObject({ errorcode: 'invalidresponse' });

            network.answer = stay;
            // Once the site answers properly the module is there, so the empty answer was not kept
            // in its place.
            expect(await CoreCourse.getModule(70, COURSE_ID)).toMatchObject({ id: 70 });
        });

        test('One read serves a download of many modules, also later without a connection', async () => {
            const ids = Array.from({ length: 40 }, (_, index) => index + 100);
            // The last argument is ignoreCache, so these 40 calls may not simply be served by what
            // an earlier test stored.
            const getAll = () =>
                Promise.all(ids.map(id => CoreCourse.getModule(id, COURSE_ID, undefined, false, true)));
            await setSections(getSection(1, ...ids));
            // Drops what was requested so far, so that only the reads of getAll are counted.
            network.requests = [];

            expect((await getAll()).map(({ id }) => id)).toEqual(ids);
            const reads = network.requests.filter(({ body }) =>
                JSON.stringify(body).includes('core_course_get_contents'),
            );
            // The 40 modules, 100 to 139, may take six reads at most; one read for each would give
            // 40.
            expect(reads.length).toBeLessThanOrEqual(6);

            // From here every request fails, so module 139 can only come from what the reads above
            // stored.
            network.answer = () => ({ status: 503 });
            expect(await CoreCourse.getModule(139, COURSE_ID)).toMatchObject({ id: 139, section: 1 });
        });

        test('One read serves all modules of a type, also one that the teacher added later', async () => {
            const getNotes = (id: number) =>
                CoreCourse.getModule(id, COURSE_ID, undefined, false, false, undefined, 'notes');
            // Counts the reads that filter by type, told by the name of their second option.
            const getReads = () => network.requests.filter(({ body }) => body['options[1][name]'] === 'modname').length;

            await setSections(getSection(1, 1, 2));
            await getNotes(1);
            await getNotes(2);
            expect(getReads()).toBe(1);

            // The stored list of the type holds 1 and 2 only. Asking for 3 leads to a second read,
            // whose answer then serves the repeated call, so the count stops at 2.
            await setSections(getSection(1, 1, 2, 3));
            expect(await getNotes(3)).toMatchObject({ id: 3, course: COURSE_ID, section: 1 });
            await getNotes(3);
            expect(getReads()).toBe(2);
            // A module that the site doesn't list either rejects.
            await expect(getNotes(4)).rejects.toThrow();
        });
    });

    // The second path differs in the course, the third in the page: it belongs to the course but
    // is not one of its tabs.
    test.each([
        { path: `/course/${COURSE_ID}/contents`, expected: true },
        { path: `/course/${COURSE_ID + 1}/contents`, expected: false },
        { path: `/course/${COURSE_ID}/list-mod-type`, expected: false },
    ])('Whether $path shows a tab of the course is $expected', async ({ path, expected }) => {
        // The parameter must be named courseId, since currentViewIsCourse reads it by that name.
        Router.resetConfig([
            { path: 'course/:courseId', loadChildren: () => getCourseRoutes(app.injector) },
            { path: '**', children: [] },
        ]);
        await CoreNavigator.navigate(path);

        expect(CoreCourse.currentViewIsCourse(COURSE_ID)).toBe(expected);
    });

    test('A link within an open course leads to its section or tab', async () => {
        Router.resetConfig([{ path: 'course/:courseId', loadChildren: () => getCourseRoutes(app.injector) }]);
        await CoreNavigator.navigate(`/course/${COURSE_ID}/contents`);
        const heard = vi.fn();
        const listener = CoreEvents.on(CoreEvents.SELECT_COURSE_TAB, heard);

        await CoreCourse.openCourse({ id: COURSE_ID }, { params: { sectionNumber: 2 } });
        await CoreCourse.openCourse({ id: COURSE_ID }, { params: { selectedTab: 'CoreUserParticipants' } });
        listener.off();

        // toEqual passes over properties that are undefined, so the parts of the event that were
        // not asked for need no mention.
        expect(heard.mock.calls.map(([data]) => data)).toEqual([
            { courseId: COURSE_ID, sectionNumber: 2 },
            { courseId: COURSE_ID, name: 'CoreUserParticipants' },
        ]);
        // The course was shown already, so both calls only sent events and did not navigate.
        expect(CoreNavigator.getCurrentPath()).toBe(`/course/${COURSE_ID}/contents`);
    });

    test('The modules opened last come first, each once', async () => {
        const heard: object[] = [];
        const listener = CoreEvents.on(CoreEvents.COURSE_MODULE_VIEWED, data => heard.push(data), siteId);
        await CoreCourse.storeModuleViewed(COURSE_ID, 1, { timeaccess: 100, sectionId: 5 });
        await CoreCourse.storeModuleViewed(COURSE_ID, 2, { timeaccess: 200 });
        // Module 1 is stored again with time 300, which moves it ahead of module 2 with 200 and
        // leaves one row, not two.
        await CoreCourse.storeModuleViewed(COURSE_ID, 1, { timeaccess: 300, sectionId: 6 });
        await CoreCourse.storeModuleViewed(COURSE_ID + 1, 3, { timeaccess: 400 });
        listener.off();

        expect((await CoreCourse.getViewedModules(COURSE_ID)).map(({ cmId }) => cmId)).toEqual([1, 2]);
        // Module 3 was viewed in the other course and is found all the same; 9 was never viewed
        // and has no entry.
        expect(Object.keys(await CoreCourse.getCertainModulesViewed([1, 3, 9]))).toEqual(['1', '3']);
        // Each of the four calls is announced, the repeated one included.
        expect(heard).toHaveLength(4);
        expect(heard[0]).toMatchObject({ courseId: COURSE_ID, cmId: 1, sectionId: 5, timeaccess: 100 });
    });

    test('What was opened last is so by the time of the site, after a month ahead as well', async () => {
        const { clock } = CoreSites.getRequiredCurrentSite();
        const start = Date.now();
        // The rows of the test before are still stored, so this one takes a course without any.
        const course = COURSE_ID + 2;
        const open = async (cmId: number, siteTime: number, deviceTime: number): Promise<void> => {
            vi.spyOn(Date, 'now').mockReturnValue(deviceTime);
            clock.hear(siteTime, deviceTime);
            await CoreCourse.storeModuleViewed(course, cmId);
        };

        // The device runs 30 days ahead of the site here. By device time module 1 would stay the
        // latest; by site time module 2, opened 60 seconds later, comes first.
        await open(1, start, start + 30 * 86_400_000);
        await open(2, start + 60_000, start + 60_000);
        vi.restoreAllMocks();
        // The clock has learned from made-up times, so it is set to agree with the device again
        // for the tests that follow.
        clock.hear(Date.now(), Date.now());

        expect((await CoreCourse.getViewedModules(course)).map(({ cmId }) => cmId)).toEqual([2, 1]);
    });

    test('A course download that fails brings back the status and the time of the one before', async () => {
        const { DOWNLOADED, DOWNLOADING, NOT_DOWNLOADED } = CoreConstants;
        const clock = vi.spyOn(CoreSites.getRequiredCurrentSite().clock, 'now');
        const set = async (seconds: number, status: string): Promise<void> => {
            // The clock counts in milliseconds and the stored times in seconds: 200 here becomes
            // 200000 and is stored as 200.
            clock.mockReturnValue(seconds * 1000);
            await CoreCourse.setCourseStatus(COURSE_ID, status);
        };
        const heard: unknown[] = [];
        const listener = CoreEvents.on(CoreEvents.COURSE_STATUS_CHANGED, data => heard.push(data), siteId);

        // Without a stored status there is nothing to go back to.
        await expect(CoreCourse.setCoursePreviousStatus(COURSE_ID)).rejects.toBeDefined();
        await set(100, DOWNLOADING);
        await set(110, DOWNLOADED);
        // The second download begins at 200. The first began at 100 and ended at 110, and the time
        // kept for it is 100, so a finished download keeps the time of its start.
        await set(200, DOWNLOADING);
        expect(await CoreCourse.getCourseStatusData(COURSE_ID)).toMatchObject({
            previous: DOWNLOADED,
            downloadTime: 200,
            previousDownloadTime: 100,
        });

        expect(await CoreCourse.setCoursePreviousStatus(COURSE_ID)).toBe(DOWNLOADED);
        expect((await CoreCourse.getCourseStatusData(COURSE_ID)).downloadTime).toBe(100);
        expect(await CoreCourse.getDownloadedCourseIds()).toEqual([COURSE_ID]);

        await CoreCourse.clearAllCoursesStatus();
        listener.off();
        expect(await CoreCourse.getCourseStatus(COURSE_ID)).toBe(NOT_DOWNLOADED);
        // Clearing is announced once for all courses, with the special id in place of a course's
        // own.
        expect(heard.at(-1)).toMatchObject({ courseId: CoreCourseProvider.ALL_COURSES_CLEARED });
    });

    test('Changes of a status that come at once follow each other', async () => {
        const { DOWNLOADED, DOWNLOADING } = CoreConstants;
        const change = (status: string): Promise<void> => CoreCourse.setCourseStatus(COURSE_ID, status);

        // Both start without waiting. If the second read the row before the first had written it,
        // its previous status would not be DOWNLOADED.
        await Promise.all([change(DOWNLOADED), change(DOWNLOADING)]);
        expect(await CoreCourse.getCourseStatusData(COURSE_ID)).toMatchObject({
            status: DOWNLOADING,
            previous: DOWNLOADED,
        });
        await CoreCourse.clearAllCoursesStatus();
    });
});
