/*
 * Checks where links to modules and courses lead, and what users read when something is closed or
 * gone. A simulated site answers from variables that each test fills in, and one registered
 * activity type records its openings in a shared spy. Navigation is replaced by a spy where a test
 * expects it, so no page really changes. Tests sign in themselves, since some need a second
 * account or particular answers. Cached answers of the site outlive a single test, so those that
 * change the answers invalidate the cache first.
 */
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { COURSE_ID, useCourse } from '../../../../../testing/unit/course';
import { CoreCourseHelper } from '../course-helper';
import { CoreCourseModuleDelegate } from '../module-delegate';
import type { CourseModuleRecord } from '../types';

describe('opening modules and courses', () => {
    const { server, setModules, setSections, enter } = useCourse();
    const open = vi.fn();
    let courses: object[];
    let visibleCourses: object[];
    let guestAccess: object;

    // Resolves to true as a navigation that worked, and keeps the paths and parameters for the
    // checks.
    const spyOnNavigation = () => vi.spyOn(CoreNavigator.instance, 'navigateToSitePath').mockResolvedValue(true);

    beforeAll(() => {
        Object.assign(server.functions, {
            core_enrol_get_users_courses: () => courses,
            core_course_get_courses: () => visibleCourses,
            // Knows just the one test course. Any other id gives an empty list, which lets a test
            // ask for a course that can't be read.
            core_course_get_courses_by_field: ({ value }: Record<string, string>) => ({
                courses: value === String(COURSE_ID) ? [{ id: COURSE_ID, fullname: 'Open to see' }] : [],
                warnings: [],
            }),
            // The guest method comes second, so code that simply took the first one would ask
            // about the wrong method.
            core_enrol_get_course_enrolment_methods: () => [
                { id: 1, type: 'self' },
                { id: 2, type: 'guest' },
            ],
            // Reads guestAccess at the time of the request, so each row of the table at the end
            // can give its own answer.
            enrol_guest_get_instance_info: () => ({ instanceinfo: { id: 2, ...guestAccess }, warnings: [] }),
        });
        CoreCourseModuleDelegate.registerHandler({
            name: 'Notes',
            modName: 'notes',
            isEnabled: async () => true,
            // The spy is the module's action, so a call to it means that the module opened on its
            // own screen.
            getData: ({ name }) => ({ title: name, action: open }),
        });
    });

    beforeEach(() => {
        vi.restoreAllMocks();
        // Cleared separately, because this one spy is created once and shared by the tests.
        open.mockClear();
        // The user is in the test course unless a test says otherwise.
        courses = [{ id: COURSE_ID, fullname: 'Botany' }];
        visibleCourses = [];
    });

    // The handlers are updated after entering and before the site id is returned, so a test can
    // open modules right away.
    const signIn = async (username?: 'ana' | 'bo'): Promise<string> => {
        const siteId = await enter(username);
        await CoreCourseModuleDelegate.updateHandlers();

        return siteId;
    };

    test('A module opens on its own screen, that of another account in its course there', async () => {
        const navigate = spyOnNavigation();
        // The order matters: "ana" enters last and is the current account, which makes the site of
        // "bo" another one.
        const otherSite = await signIn('bo');
        await signIn('ana');
        await setModules(1);
        const modNavOptions = { params: { discussion: 4 } };

        await CoreCourseHelper.navigateToModule(1, { modNavOptions });
        // The navigation options must arrive at the action unchanged, along with the module's
        // course and section.
        expect(open).toHaveBeenCalledExactlyOnceWith(
            expect.any(Event),
            expect.objectContaining({ id: 1, section: 1 }),
            COURSE_ID,
            modNavOptions,
        );
        // A module of the current account opens by its action alone, without a detour through the
        // course.
        expect(navigate).not.toHaveBeenCalled();

        await CoreCourseHelper.navigateToModule(1, { siteId: otherSite });
        // Still 1 from the first call: for another account the action must not run, and the course
        // page gets the module instead.
        expect(open).toHaveBeenCalledTimes(1);
        expect(navigate).toHaveBeenCalledExactlyOnceWith(
            `course/${COURSE_ID}`,
            expect.objectContaining({
                siteId: otherSite,
                params: expect.objectContaining({
                    course: expect.objectContaining({ fullname: 'Botany' }),
                    module: expect.objectContaining({ id: 1 }),
                }),
            }),
        );
    });

    test('A module that is gone is told, once', async () => {
        const error = vi.spyOn(CoreDomUtils.instance, 'showErrorModalDefault').mockResolvedValue(null);
        await signIn();
        await setModules(1);

        // The course holds only module 1, so 99 is found neither directly nor by searching the
        // user's courses.
        await CoreCourseHelper.navigateToModule(99);

        // The search tries several ways, but the user should get a single message.
        expect(error).toHaveBeenCalledTimes(1);
        expect(open).not.toHaveBeenCalled();
    });

    test.each([
        {
            what: 'a closed module',
            module: { id: 1, uservisible: false, availabilityinfo: 'Opens at ten' },
            section: {},
        },
        { what: 'one in a closed section', section: { uservisible: false, availabilityinfo: 'Opens at ten' } },
    ])('Whoever follows a link to $what reads when it opens', async ({ module, section }) => {
        const error = vi.spyOn(CoreDomUtils.instance, 'showErrorModalDefault').mockResolvedValue(null);
        // Kept so that it can be put back, since the loop below swaps the function on the shared
        // server.
        const getInfo = server.functions['core_course_get_course_module'];
        const refuse = () => ({ exception: 'core_exception', errorcode: 'requireloginerror', message: 'Hidden' });
        // With a closed section the modules stay empty: the section is listed, but not what is in
        // it.
        const modules = module ? [{ name: 'Notes', modname: 'notes', ...module } as CourseModuleRecord] : [];
        await signIn();
        await setSections({ id: 1, name: 'Week 1', summary: '', summaryformat: 1, modules, ...section });

        // The app may know the module from the time before it was closed.
        for (const answer of module ? [getInfo, refuse] : [getInfo]) {
            server.functions['core_course_get_course_module'] = answer;
            // Without this the second round could be answered from the cache of the first and
            // never meet the refusal.
            await (await CoreSites.getSite()).invalidateWsCache();
            await CoreCourseHelper.navigateToModule(1);
            // Looks at the latest call, so each round is checked by itself. The text is the
            // course's own explanation and not the "Hidden" of the refusal.
            expect(error).toHaveBeenLastCalledWith(
                expect.objectContaining({ message: 'Opens at ten' }),
                expect.anything(),
                true,
            );
        }

        // Later tests use the same server and need the real answer again.
        server.functions['core_course_get_course_module'] = getInfo;
        expect(open).not.toHaveBeenCalled();
    });

    test('A record without functions, as after a reload of the page, opens all the same', async () => {
        await signIn();
        const [module] = await setModules(1);
        // Turning the record into JSON and back drops functions. What remains is handler data with
        // a title but no action, and openModule has to fetch it anew.
        const stored = JSON.parse(JSON.stringify({ ...module, handlerData: { title: 'Notes' } })) as CourseModuleRecord;

        expect(await CoreCourseHelper.openModule(stored, COURSE_ID)).toBe(true);
        expect(open).toHaveBeenCalledTimes(1);
    });

    test('A course opens also for those who are not in it, and when nothing can be read of it', async () => {
        const navigate = spyOnNavigation();
        await signIn();
        // With no courses of their own, the user's course list can't supply the record, and the
        // lookup by id has to.
        courses = [];

        await CoreCourseHelper.getAndOpenCourse(COURSE_ID);
        await CoreCourseHelper.getAndOpenCourse(99);

        // The first course is found by its id although the user isn't in it. For 99 both lookups
        // fail, and the page still opens with a record that holds nothing but the id.
        expect(navigate.mock.calls.map(([path, options]) => [path, options?.params?.['course']])).toEqual([
            [`course/${COURSE_ID}`, expect.objectContaining({ fullname: 'Open to see' })],
            ['course/99', { id: 99 }],
        ]);
    });

    // The rows follow the order of the checks: in the course, able to see it, then the answers of
    // the guest method. A closed method and a missing password each lead to no access, but only
    // the latter says that a password is required.
    test.each([
        { name: 'is in the course', isEnrolled: true, expected: { guestAccess: false } },
        { name: 'may see all courses', canSee: true, expected: { guestAccess: false } },
        { name: 'is a guest', info: { status: true, passwordrequired: false }, expected: { guestAccess: true } },
        { name: 'finds the door closed', info: { status: false }, expected: { guestAccess: false } },
        {
            name: 'needs a password that the app can not check',
            info: { status: true, passwordrequired: true },
            expected: { guestAccess: false, passwordRequired: true },
        },
    ])('Guest access of somebody who $name', async ({ isEnrolled, canSee, info = {}, expected }) => {
        courses = isEnrolled ? [{ id: COURSE_ID }] : [];
        visibleCourses = canSee ? [{ id: COURSE_ID }] : [];
        guestAccess = info;
        const siteId = await signIn();
        // The rows ask the same questions with different answers, so a cached answer from the row
        // before would spoil the result.
        await (await CoreSites.getSite(siteId)).invalidateWsCache();

        // Only the listed fields are compared, so rows that don't care about the password may
        // leave it out.
        expect(await CoreCourseHelper.courseUsesGuestAccessInfo(COURSE_ID)).toMatchObject(expected);
    });
});
