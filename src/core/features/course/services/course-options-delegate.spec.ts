/*
 * Exercises the course options delegate against a fake server, with one set of handlers registered
 * for the whole suite. The tests steer the 'slow' handler by replacing `isEnabledForCourse`, and
 * `tests` counts how often it was asked, which shows whether the delegate reused a result or
 * tested again. Course 5 has options on the server; course 6 is used where another account's
 * answer must not leak in.
 */
import type { CoreSite } from '@core/classes/site/site';
import { CoreCourses } from '@core/features/courses/services/courses';
import { CoreSites } from '@core/services/sites';
import { CoreEvents } from '@core/singletons/events';
import { useAccounts } from '../../../../testing/unit/account';
import { CorePromisedValue } from '@core/utils/promised-value';
import { CoreCourseProvider } from './course';
import { CoreCourseOptionsDelegate, type CourseTabHandler } from './course-options-delegate';

const GUEST = { type: CoreCourseProvider.ACCESS_GUEST };
const MEMBER = { type: CoreCourseProvider.ACCESS_DEFAULT };

describe('options of courses', () => {
    const { server, signIn } = useAccounts();
    let isEnabledForCourse: CourseTabHandler['isEnabledForCourse'];
    let tests = 0;

    const makeTab = (name: string, members: Partial<CourseTabHandler> = {}): CourseTabHandler => ({
        name,
        isEnabled: () => true,
        isEnabledForCourse: () => true,
        getDisplayData: () => ({ title: name, page: name }),
        ...members,
    });

    beforeAll(async () => {
        Object.assign(server.functions, {
            core_enrol_get_users_courses: () => [],
            core_course_get_user_navigation_options: () => ({
                courses: [{ id: 5, options: [{ name: 'participants', available: true }] }],
                warnings: [],
            }),
            core_course_get_user_administration_options: () => ({ courses: [{ id: 5, options: [] }], warnings: [] }),
        });
        await signIn();

        // Registered out of priority order on purpose, so that a sorted result can be told from
        // the order of registration.
        for (const handler of [
            makeTab('last'),
            makeTab('low', { priority: 100 }),
            makeTab('high', { priority: 300 }),
            makeTab('broken', { priority: 900, getDisplayData: () => Promise.reject(new Error('No data')) }),
            makeTab('participants', {
                priority: 200,
                // Depends on the options passed along, so calls of `getHandlersForAccess` without
                // options leave this tab out.
                isEnabledForCourse: (_, __, navOptions) => !!navOptions?.['participants'],
            }),
            makeTab('menu', {
                isMenuHandler: true,
                getMenuDisplayData: () => ({ title: 'Menu', page: 'menu', icon: 'fas-bars' }),
            }),
            makeTab('slow', {
                getDisplayData: undefined,
                // Looks the variable up at each call, which lets a test swap the answer after
                // registration. Without display data this handler counts as a tab but yields no
                // entry to show.
                isEnabledForCourse: (...args) => {
                    tests++;

                    return isEnabledForCourse(...args);
                },
            }),
        ]) {
            CoreCourseOptionsDelegate.registerHandler(handler);
        }
        await CoreCourseOptionsDelegate.updateHandlers();
    });

    beforeEach(() => {
        // Forgets courses whose test has finished; one still under way would stay and be shared
        // with the next test.
        CoreCourseOptionsDelegate.clearCoursesHandlers();
        isEnabledForCourse = () => true;
        tests = 0;
    });

    it('come by priority, without those that fail', async () => {
        const course = { id: 5 };
        const [tabs, menu] = await Promise.all([
            CoreCourseOptionsDelegate.getHandlersToDisplay(course),
            CoreCourseOptionsDelegate.getMenuHandlersToDisplay(course),
        ]);

        // The priorities are 300, 200, 100 and, by default, 0. 'broken' would lead with 900, but
        // its display data rejects, so its entry is dropped.
        expect(tabs.map(({ name }) => name)).toEqual(['high', 'participants', 'low', 'last']);
        expect(menu.map(({ data }) => data.page)).toEqual(['menu']);
        // Tabs and menu come out of the same test, since both calls ask for the same course and
        // access.
        expect(tests).toBe(1);
    });

    it('are tested again for guests, and answer both who asked', async () => {
        isEnabledForCourse = async (_, { type }) => type === GUEST.type;
        // The guest's call finds a pending test for another access type and replaces it in the
        // map, while the member still awaits the promise he was given.
        const [asMember, asGuest] = await Promise.all([
            CoreCourseOptionsDelegate.getHandlersForAccess(5, false, MEMBER),
            CoreCourseOptionsDelegate.getHandlersForAccess(5, false, GUEST),
        ]);
        const has = (handlers: CourseTabHandler[]): boolean => handlers.some(({ name }) => name === 'slow');

        expect([has(asMember), has(asGuest)]).toEqual([false, true]);
        // The later test is the one that is kept.
        expect(has(await CoreCourseOptionsDelegate.getHandlersForAccess(5, false, GUEST))).toBe(true);
        // One test for the member and one for the guest; the third call reuses the guest's.
        expect(tests).toBe(2);
    });

    it('are tested again when one of them could not tell', async () => {
        const getNames = async (): Promise<string[]> =>
            (await CoreCourseOptionsDelegate.getHandlersForAccess(5, false, MEMBER)).map(({ name }) => name);

        isEnabledForCourse = () => Promise.reject(new Error('No connection'));
        // This list is not sorted, so it follows the registration. 'broken' is in it because its
        // test succeeds and only its display data fails.
        expect(await getNames()).toEqual(['last', 'low', 'high', 'broken']);

        // The rejection marked the result as incomplete, so the next call tests again. That one is
        // complete and serves the call after it, which makes two tests.
        isEnabledForCourse = () => true;
        expect(await getNames()).toContain('slow');
        await getNames();
        expect(tests).toBe(2);
    });

    it('are refreshed only once they are known', async () => {
        await Promise.all([
            CoreCourseOptionsDelegate.getHandlersForAccess(5, false, MEMBER),
            CoreCourseOptionsDelegate.getHandlersForAccess(5, true, MEMBER),
        ]);
        // A refresh that arrives while the first test is pending joins it instead of starting
        // another.
        expect(tests).toBe(1);

        await CoreCourseOptionsDelegate.getHandlersForAccess(5, true, MEMBER);
        expect(tests).toBe(2);

        CoreCourseOptionsDelegate.clearCoursesHandlers(5);
        await CoreCourseOptionsDelegate.getHandlersForAccess(5, false, MEMBER);
        expect(tests).toBe(3);
    });

    it('that were asked for by the last account don’t decide for the next', async () => {
        type Options = Awaited<ReturnType<typeof CoreCourses.getCoursesAdminAndNavOptions>>;
        // Holds the options back until the account has changed.
        const answer = new CorePromisedValue<Options>();
        const read = vi.spyOn(CoreCourses.instance, 'getCoursesAdminAndNavOptions').mockReturnValue(answer);
        const late = CoreCourseOptionsDelegate.getHandlersToDisplay({ id: 6 });

        await signIn('bo');
        await CoreCourseOptionsDelegate.updateHandlers();
        // The late call took hold of the session's map before it waited, so its result, with
        // 'participants' enabled, goes into the old map.
        answer.resolve({ navOptions: { 6: { participants: true } }, admOptions: { 6: {} } });
        await late;
        read.mockRestore();

        // Asks for the same course and access, so a leaked result would be reused here and bring
        // 'participants' along.
        const tabs = await CoreCourseOptionsDelegate.getHandlersToDisplay({ id: 6 });
        expect(tabs.map(({ name }) => name)).not.toContain('participants');
    });

    it("belong to the session: a test that never ends doesn't hold up the next account's", async () => {
        isEnabledForCourse = () => new Promise(() => undefined);
        // Not awaited, as it never settles. The handler is called before this line returns, so the
        // later swap doesn't reach it.
        void CoreCourseOptionsDelegate.getHandlersForAccess(5, false, MEMBER);

        // Clearing the courses wouldn't drop a pending test; logging out replaces the whole map.
        CoreEvents.trigger(CoreEvents.LOGOUT, {}, (CoreSites.getCurrentSite() as CoreSite).getId());
        await CoreCourseOptionsDelegate.updateHandlers();
        isEnabledForCourse = () => true;

        // Resolving at all is the point: joining the old test would hang until the time limit.
        expect(await CoreCourseOptionsDelegate.hasHandlersForDefault(5)).toBe(true);
    });
});
