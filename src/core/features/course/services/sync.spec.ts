/*
 * Checks how ticks and reports of views are stored, sent, kept or dropped, against a simulated
 * site. A test steers three things: the server's functions decide what the site says,
 * network.answer decides what happens on the way, and a spy on isOnline takes the connection away.
 * What went out is read back from network.requests. One account serves nearly all tests, so the
 * beforeEach blocks put the answers back and empty the queues; the test that signs in a second
 * account stands at the end.
 */
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CoreEvents } from '@core/singletons/events';
import { CoreCourse } from './course';
import { CoreCourseOffline } from './course-offline';
import { CoreCourseLogHelper } from './log-helper';
import { COURSE_ID, useCourse } from '../../../../testing/unit/course';
import { CoreCourseSync, CoreCourseSyncProvider } from './sync';
import type { CourseModuleRecord, CourseSectionRecord, ModuleCompletionData } from './types';

describe('what was done in courses without a connection', () => {
    const { server, network, enter, setSections } = useCourse();
    // Taken before a test replaces network.answer, so that it can be put back, and so that
    // replacements can pass on the requests they don't handle themselves.
    const answer = server.answer;
    let siteId: string;

    // Lasts until the mocks are restored, which the next test's beforeEach does.
    const goOffline = () => vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(false);
    // Counts attempts, not successes: a request that was answered with an error is listed too.
    const getSent = (name: string): Record<string, string>[] =>
        network.requests.filter(({ body }) => body['wsfunction'] === name).map(({ body }) => body);

    beforeAll(async () => {
        Object.assign(server.functions, {
            // The test ticks are stored without a course name, and TICKS then looks the name up
            // among the user's courses.
            core_enrol_get_users_courses: () => [{ id: COURSE_ID, fullname: 'Botany', displayname: 'Botany' }],
        });
        siteId = await enter();
    });

    beforeEach(() => {
        // Ends a spy on isOnline that the test before may have left, which would keep this one
        // offline.
        vi.restoreAllMocks();
        network.requests = [];
        network.answer = answer;
    });

    describe('ticks', () => {
        const UPDATE = 'core_completion_update_activity_completion_status_manually';
        let statuses: object[];
        let onUpdate: (cmId: number) => unknown;

        // Writes straight to the offline store, so nothing is sent until a test starts a sync.
        const tick = (cmId: number, completed = true) =>
            CoreCourseOffline.markCompletedManually(cmId, completed, COURSE_ID, undefined, siteId);
        const getWaiting = async (): Promise<number[]> =>
            (await CoreCourseOffline.getAllManualCompletions(siteId)).map(({ cmid }) => cmid).sort();
        // Here timecompleted is in seconds, as the site gives it, while a stored tick has
        // milliseconds.
        const getStatus = (cmid: number, state: number, timecompleted = 0): object => ({
            cmid,
            state,
            timecompleted,
            tracking: 1,
            modname: 'notes',
            instance: cmid,
        });

        beforeAll(() => {
            server.functions['core_completion_get_activities_completion_status'] = () => ({ statuses, warnings: [] });
            // Looks onUpdate up at each request, so a test can replace it although the function is
            // registered once.
            server.functions[UPDATE] = ({ cmid }) => onUpdate(Number(cmid));
        });

        beforeEach(async () => {
            // On the site nothing is completed and the times are 0, so no status counts as newer
            // than a tick unless a test sets one.
            statuses = [1, 2, 3, 4, 5].map(cmid => getStatus(cmid, 0));
            onUpdate = () => ({ status: true, warnings: [] });
            // Warnings and ticks outlast a test in the site's storage, so both are cleared here.
            await CoreCourseSync.setSyncWarnings(COURSE_ID, [], siteId);
            await Promise.all((await getWaiting()).map(cmId => CoreCourseOffline.deleteManualCompletion(cmId, siteId)));
        });

        test('Five ticks of a course are sent, and its page hears of it once', async () => {
            for (const cmId of [1, 2, 3, 4, 5]) {
                await tick(cmId);
            }
            const heard: object[] = [];
            const listener = CoreEvents.on(CoreCourseSyncProvider.AUTO_SYNCED, data => heard.push(data));

            // The second run finds nothing waiting; it must neither send a tick again nor raise
            // another event.
            await CoreCourseSync.syncAllCourses(siteId, true);
            await CoreCourseSync.syncAllCourses(siteId, true);
            listener.off();

            expect(getSent(UPDATE)).toHaveLength(5);
            expect(await getWaiting()).toEqual([]);
            // An array matches only at equal length, so this also proves that five ticks gave a
            // single event.
            expect(heard).toMatchObject([{ courseId: COURSE_ID, warnings: [], siteId }]);
        });

        test('A tick stays when the connection ends right after the site has taken it', async () => {
            const completiondata = { state: 0, timecompleted: 0, tracking: 1 } as ModuleCompletionData;
            const modules = [{ id: 1, modname: 'notes', name: 'Moss', completiondata }] as CourseModuleRecord[];
            await setSections({ id: 1, name: 'Plants', modules } as CourseSectionRecord);
            // Both reads store answers in which the module is not completed; the tick has to
            // correct each of them.
            await CoreCourse.getSections(COURSE_ID);
            await CoreCourse.getActivitiesCompletionStatus(COURSE_ID);
            expect(await CoreCourse.markCompletedManually(1, true, COURSE_ID)).toEqual({ status: true });

            // From here on the network gives no reply, so the state can only come from what is
            // stored.
            goOffline();
            network.answer = () => undefined;
            const [section] = await CoreCourse.getSections(COURSE_ID);
            expect(section.modules[0].completiondata?.state).toBe(1);
            expect((await CoreCourse.getActivitiesCompletionStatus(COURSE_ID))[1].state).toBe(1);
        });

        test('The site hears last what was ticked last', async () => {
            await tick(1);
            const arrived: string[] = [];
            let newer: Promise<unknown> | undefined;
            network.answer = async request => {
                if (request.body['wsfunction'] === UPDATE) {
                    // True for the first update alone: newer is assigned before anything is
                    // awaited, so the second update goes straight to the push below.
                    if (!newer) {
                        // Starts the newer tick while the older one is still on its way. If the
                        // newer overtook, it would push "0" first and end the wait early; if it
                        // queues properly, the wait runs out after 500 ms and the catch lets the
                        // older one go on.
                        newer = CoreCourse.markCompletedManually(1, false, COURSE_ID, 'Botany', siteId);
                        // The newer one has time to overtake.
                        await vi.waitUntil(() => arrived.length, 500).catch(() => undefined);
                    }
                    arrived.push(request.body['completed']);
                }

                return answer(request);
            };

            await CoreCourseSync.syncCourse(COURSE_ID, siteId);
            await newer;

            expect(arrived).toEqual(['1', '0']);
            expect(await getWaiting()).toEqual([]);
        });

        // None of these replies comes from the site's function, so they say nothing about the tick
        // itself: the sync has to reject and the tick has to stay.
        test.each([403, 408, 429, 500, 503, 522, 0])('Status %i keeps the tick for the next run', async status => {
            await tick(1);
            network.answer = request =>
                request.body['wsfunction'] === UPDATE ? { status, body: '' } : answer(request);

            await expect(CoreCourseSync.syncCourse(COURSE_ID, siteId)).rejects.toBeDefined();

            expect(await getWaiting()).toEqual([1]);
        });

        // Even without a text from the site the user gets one warning, and the tick isn't tried
        // again.
        test('A refusal without a reason is one all the same', async () => {
            await tick(1);
            onUpdate = () => ({ status: false, warnings: [] });

            const { warnings } = await CoreCourseSync.syncCourse(COURSE_ID, siteId);

            expect(warnings).toHaveLength(1);
            expect(await getWaiting()).toEqual([]);
        });

        test('What the site refuses or knows better is dropped, and the user is told', async () => {
            await tick(1);
            await tick(2);
            await tick(3, false);
            // Tick 1 is open on the site, so it is sent and refused. Tick 2 agrees with the site
            // and gives no warning. Tick 3 removes a completion that the site dates a minute
            // ahead, so the site's state wins. That makes two warnings for three ticks.
            statuses = [getStatus(1, 0), getStatus(2, 1), getStatus(3, 1, Date.now() / 1000 + 60)];
            onUpdate = () => ({ exception: 'core_exception', errorcode: 'cannotmanual', message: 'Not by hand' });

            const { updated, warnings } = await CoreCourseSync.syncCourse(COURSE_ID, siteId);

            expect(updated).toBe(true);
            expect(warnings.sort()).toEqual([
                expect.stringContaining('Not by hand'),
                expect.stringContaining('changed on the site'),
            ]);
            // The warnings are stored as well, so they can be shown after the sync has ended.
            expect(await CoreCourseSync.getSyncWarnings(COURSE_ID, siteId)).toHaveLength(2);
            expect(await getWaiting()).toEqual([]);
        });

        test('Offline nothing is tried, and the tick shows as unsent', async () => {
            goOffline();
            expect(await CoreCourse.markCompletedManually(1, true, COURSE_ID, 'Botany', siteId)).toMatchObject({
                offline: true,
            });

            // The text is the name that syncAllCourses hands to syncOnSites.
            await expect(CoreCourseSync.syncAllCourses()).rejects.toThrow('courses');
            expect(await getWaiting()).toEqual([1]);
        });
    });

    describe('reports of views', () => {
        const VIEW = 'mod_notes_view_notes';
        const log = (data: Record<string, unknown>) => CoreCourseLogHelper.log(VIEW, data, 'Notes', 9, siteId);
        const getWaiting = async (): Promise<string[]> =>
            (await CoreCourseLogHelper.getAllLogs(siteId)).map(({ data }) => data).sort();

        /** Stores reports as if each was made in another second. */
        const storeLater = async (...chapters: number[]): Promise<void> => {
            // Read once, before the first spy. Inside the loop it would return the mocked time,
            // and the offsets would grow to 0, 1 and 3 seconds instead of 0, 1 and 2.
            const now = Date.now();
            for (const [index, chapter] of chapters.entries()) {
                vi.spyOn(Date, 'now').mockReturnValue(now + index * 1000);
                await CoreCourseLogHelper.storeOffline(VIEW, { id: 9, chapter }, 'Notes', 9, siteId);
            }
            // Removes other spies too, so a test has to call goOffline after this and not before.
            vi.restoreAllMocks();
        };

        beforeAll(() => {
            server.functions[VIEW] = ({ chapter }) =>
                chapter === '6'
                    ? { status: false, warnings: [{ warningcode: 'nochapter', message: 'No such chapter' }] }
                    : { status: true, warnings: [] };
        });

        beforeEach(async () => {
            await CoreCourseLogHelper.deleteLogs('Notes', 9, siteId);
        });

        test('One that can not be sent waits, and goes with the next equal one', async () => {
            network.answer = () => ({ status: 503, body: '' });
            await log({ id: 9, chapter: 1 });
            // The keys are stored in sorted order although id was given first, which makes equal
            // reports comparable as text.
            expect(await getWaiting()).toEqual(['{"chapter":1,"id":9}']);

            network.answer = answer;
            // The other order of keys is deliberate: it must still count as the same report, and
            // sending it clears the waiting one.
            await log({ chapter: 1, id: 9 });
            expect(await getWaiting()).toEqual([]);
        });

        test('One that the site refuses is not kept', async () => {
            // The refusal goes to the caller, in contrast to the 503 above, which log keeps to
            // itself.
            await expect(log({ id: 9, chapter: 6 })).rejects.toThrow('No such chapter');
            expect(await getWaiting()).toEqual([]);
        });

        test('Equal ones are sent once; of the others each stays until the site has it', async () => {
            await storeLater(1, 2, 1, 6);
            network.answer = request => (request.body['chapter'] === '2' ? { status: 504 } : answer(request));

            // Both runs start before either is awaited; if they didn't share the work, chapters
            // would be requested twice.
            const syncs = [CoreCourseLogHelper.syncSite(siteId, true), CoreCourseLogHelper.syncSite(siteId, true)];
            // Both expectations are attached at once, so neither rejection is left unhandled while
            // the other is awaited.
            await Promise.all(syncs.map(sync => expect(sync).rejects.toBeDefined()));

            expect(
                getSent(VIEW)
                    .map(({ chapter }) => chapter)
                    .sort(),
            ).toEqual(['1', '2', '6']);
            // Chapter 1 was accepted and 6 refused by the site itself, so both are gone; 2 met a
            // 504 and waits.
            expect(await getWaiting()).toEqual(['{"chapter":2,"id":9}']);
        });
    });

    // The tick is stored for the first account before the second signs in, so the empty list shows
    // that the two stores are separate.
    test('Another account keeps its own ticks', async () => {
        await CoreCourseOffline.markCompletedManually(1, true, COURSE_ID, undefined, siteId);
        const otherId = await enter('bo');

        expect(await CoreCourseOffline.getAllManualCompletions(otherId)).toEqual([]);
        expect(CoreSites.getCurrentSiteId()).toBe(otherId);
    });
});
