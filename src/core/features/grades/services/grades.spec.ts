/*
 * Checks the grades service against a server whose functions are stubs. One account signs in for
 * all the tests, which look at the parameters sent, at how often the server is asked when answers
 * are stored or forgotten, and at the errors and booleans made from its answers.
 */
import { CoreCourseProvider } from '@core/features/course/services/course';
import { CoreCourses } from '@core/features/courses/services/courses';
import { CoreSites } from '@core/services/sites';
import { useAccounts } from '../../../../testing/unit/account';
import { CoreGrades, CoreGradesProvider } from './grades';
import { CoreGradesCourseOptionHandler } from './handlers/course-option';

describe('The grades of a site', () => {
    const { server, signIn } = useAccounts();
    let userId: number;

    beforeAll(async () => {
        Object.assign(server.functions, {
            gradereport_user_get_grade_items: vi.fn(() => ({ usergrades: [{ gradeitems: [{ id: 5 }] }] })),
            gradereport_user_get_grades_table: vi.fn(() => ({ tables: [{ maxdepth: 1, tabledata: [] }] })),
            gradereport_overview_get_course_grades: vi.fn(() => ({ grades: [{ courseid: 3, grade: '7' }] })),
            gradereport_user_get_access_information: vi.fn(() => ({ canviewallgrades: true })),
            gradereport_overview_view_grade_report: vi.fn(() => ({ status: true })),
        });
        userId = (await signIn()).getUserId();
    });
    // Recorded calls are dropped before each test, so lastCall and the counts belong to that test
    // alone. The stubs keep their answers.
    beforeEach(() => vi.clearAllMocks());

    const ask = (name: string) => vi.mocked(server.functions[name]);

    it('are the user’s own unless somebody else is named', async () => {
        expect(await CoreGrades.getGradeItems(3)).toEqual([{ id: 5 }]);
        await CoreGrades.getCourseGradesTable(3, 9);

        // Numbers reach the server as strings, and a group left out is sent as '0'.
        expect(ask('gradereport_user_get_grade_items').mock.lastCall?.at(0)).toMatchObject({
            courseid: '3',
            userid: String(userId),
            groupid: '0',
        });
        expect(ask('gradereport_user_get_grades_table').mock.lastCall?.at(0)).toMatchObject({
            courseid: '3',
            userid: '9',
        });
    });

    it('of a course are all read anew once they are forgotten, and those of other courses not', async () => {
        // Two reads of items and one of a table for each course: the user's own items, and user
        // 9's items in group 4 and table.
        const readAll = async (courseId: number): Promise<void> => {
            await CoreGrades.getGradeItems(courseId);
            await CoreGrades.getGradeItems(courseId, 9, 4);
            await CoreGrades.getCourseGradesTable(courseId, 9);
        };
        const count = (): number[] => [
            ask('gradereport_user_get_grade_items').mock.calls.length,
            ask('gradereport_user_get_grades_table').mock.calls.length,
        ];
        await readAll(4);
        await readAll(44);
        // Two courses with two item reads and one table read each make 4 and 2.
        expect(count()).toEqual([4, 2]);

        await readAll(4);
        // Still the same counts, since the repeated reads are answered from what was stored.
        expect(count()).toEqual([4, 2]);
        // Forgets one entry only, the user's own items in group 0, so the next round adds a single
        // call.
        await CoreGrades.invalidateCourseGradesItemsData(4, userId);
        await readAll(4);
        expect(count()).toEqual([5, 2]);
        // Forgets both item entries and the table of course 4. Reading them again adds 2 and 1,
        // giving 7 and 3, while course 44 is still answered from its stored entries.
        await CoreGrades.invalidateAllCourseGradesData(4);
        await readAll(4);
        await readAll(44);
        expect(count()).toEqual([7, 3]);
    });

    it('are refused when the answer has none', async () => {
        // Each stub gives its poor answer once: two empty lists, and an answer in which the list
        // is missing altogether.
        ask('gradereport_user_get_grade_items').mockReturnValueOnce({ usergrades: [] });
        ask('gradereport_user_get_grades_table').mockReturnValueOnce({ tables: [] });
        ask('gradereport_overview_get_course_grades').mockReturnValueOnce({ warnings: [] } as never);

        await expect(CoreGrades.getGradeItems(5)).rejects.toThrow("Couldn't get course grades items");
        await expect(CoreGrades.getCourseGradesTable(5)).rejects.toThrow("Couldn't get course grades table");
        await expect(CoreGrades.getCoursesGrades()).rejects.toThrow("Couldn't get course grades");
    });

    it('never come from the device when that is asked for', async () => {
        // Stores an answer first, so that there is one to fall back on when the next request
        // fails.
        await CoreGrades.getGradeItems(6);
        ask('gradereport_user_get_grade_items').mockImplementationOnce(() => {
            throw new Error();
        });

        // An undefined user and group 0 lead to the same cache key as the read above, so the
        // rejection shows that the stored answer was passed over.
        await expect(CoreGrades.getGradeItems(6, undefined, 0, undefined, true)).rejects.toThrow();
    });

    it.each([
        [undefined, false],
        ['', false],
        ['https://school.example/grade/report/user/index.php', false],
        ['https://school.example/grade/report/overview/index.php', true],
    ])('have a page for all courses where the site leads there: %s', async (mygradesurl, expected) => {
        const site = CoreSites.getRequiredCurrentSite();
        vi.spyOn(site, 'getStoredConfig').mockReturnValueOnce(mygradesurl as never);

        expect(await CoreGrades.isCourseGradesEnabled()).toBe(expected);
    });

    it.each([
        [{ showgrades: 0 }, false],
        [{ showgrades: true }, true],
        [{}, true],
    ])('show in a course with %j: %s', async (course, expected) => {
        const read = vi.spyOn(CoreCourses.instance, 'getUserCourse').mockResolvedValue(course as never);

        expect(await CoreGrades.isPluginEnabledForCourse(3)).toBe(expected);
        // The check above has called the mock, which must be clean for the last expectation to
        // mean anything.
        read.mockClear();
        // Id 0 is turned down before the course is looked up.
        expect(await CoreGrades.isPluginEnabledForCourse(0)).toBe(false);
        expect(read).not.toHaveBeenCalled();
    });

    it('of everybody are asked about only where the site knows the question', async () => {
        expect(await CoreGrades.canViewAllGrades(3)).toBe(true);
        vi.spyOn(CoreSites.getRequiredCurrentSite(), 'wsAvailable').mockReturnValueOnce(false);
        // Forgets the true stored by the first question, so the single call counted below is not
        // owed to the cache.
        await CoreGrades.invalidateCourseGradesPermissionsData(3);

        expect(await CoreGrades.canViewAllGrades(3)).toBe(false);
        expect(ask('gradereport_user_get_access_information')).toHaveBeenCalledOnce();
    });

    it('have their tab in a course also while the site says nothing of who sees everybody’s', async () => {
        // An empty array has no canviewallgrades in it.
        ask('gradereport_user_get_access_information').mockReturnValue([]);
        const access = { type: CoreCourseProvider.ACCESS_DEFAULT };

        // Course 12 is not asked about in the other tests, so no stored permission can answer for
        // it.
        expect(await CoreGradesCourseOptionHandler.isEnabledForCourse(12, access, { grades: true })).toBe(true);
    });

    it('are seen in the site’s own course when no course is named', async () => {
        await CoreGrades.logCoursesGradesView();

        // The missing id is replaced by that of the site's home course.
        expect(ask('gradereport_overview_view_grade_report').mock.lastCall?.at(0)).toMatchObject({
            courseid: String(CoreSites.getCurrentSiteHomeId()),
        });
        expect(CoreGradesProvider.TYPE_NONE).toBe(0);
    });
});
