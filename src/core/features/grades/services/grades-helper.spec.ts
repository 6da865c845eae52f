/*
 * Checks how the site's grades become tables, menus and course names, and which way people are
 * taken to them. Small builders make rows in the site's own form, and the services that would ask
 * the site are replaced by spies in each test that needs them. One account is signed in for the
 * whole suite. Before each test the spies are restored and the site counts as new, so a test for
 * an older site has to say so itself.
 */
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreCourse } from '@core/features/course/services/course';
import { CoreCourseHelper } from '@core/features/course/services/course-helper';
import { CoreCourses } from '@core/features/courses/services/courses';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { useAccounts } from '../../../../testing/unit/account';
import { CoreGrades } from './grades';
import { CoreGradesHelper } from './grades-helper';
import type { GradesRow, SiteGradesTableRow } from './types';

const category = (id: number, name: string, level: number, colspan: number): SiteGradesTableRow => ({
    itemname: { id: `row_${id}_2`, class: `level${level} category`, colspan, content: `<span>${name}</span>` },
});
const leader = (rowspan: number, level: number): SiteGradesTableRow => ({
    leader: { class: `level${level} baggb leader`, rowspan },
});
/**
 * Without a module the name is plain text. With one it has a link in escaped HTML: its ampersand
 * must be decoded before the id can be read, and the parameter in front must not be mistaken for
 * the id.
 */
const item = (id: number, level: number, cells: SiteGradesTableRow = {}, moduleId = 0): SiteGradesTableRow => ({
    itemname: {
        id: `row_${id}_2`,
        class: `level${level} item`,
        colspan: 1,
        content: moduleId
            ? `<span>Quiz</span><a class="gradeitemheader" href="https://a.example/mod/quiz/grade.php?a=1&amp;id=${moduleId}">Birds &amp; <b>more</b></a>`
            : 'By hand',
    },
    ...cells,
});
const cell = (content: string) => ({ content });

describe('CoreGradesHelper', () => {
    const { signIn } = useAccounts();
    const setVersion = (isNew: boolean) =>
        vi.spyOn(CoreSites.getRequiredCurrentSite(), 'isVersionGreaterEqualThan').mockReturnValue(isNew);

    beforeAll(signIn.bind(undefined, 'ana'));
    beforeEach(() => {
        // Restoring comes first, or it would undo the version that the next line sets.
        vi.restoreAllMocks();
        setVersion(true);
    });

    describe('shows as a table', () => {
        const format = async (...tabledata: SiteGradesTableRow[]) =>
            CoreGradesHelper.formatGradesTable({ maxdepth: 3, tabledata });
        // Puts each column into one word: percentage1- is named percentage, spans 1 and is hidden
        // on phones.
        const getColumns = async (...tabledata: SiteGradesTableRow[]): Promise<string> =>
            (await format(...tabledata)).columns
                .map(({ name, colspan, hiddenPhone }) => `${name}${colspan}${hiddenPhone ? '-' : ''}`)
                .join(' ');

        it('the columns of the first graded item, two of them on phones', async () => {
            const [grade, percentage] = [cell('7'), cell('70 %')];

            // The cells were given with the percentage first, yet the grade leads. The name spans
            // 3, the same as the table's maxdepth.
            expect(await getColumns(category(1, 'A', 1, 5), item(2, 2, { percentage, grade }))).toBe(
                'gradeitem3 grade1 percentage1-',
            );
            // The first item decides: the grade and the rank of the second add no column, and the
            // percentage stays on phones when there is no grade.
            expect(await getColumns(item(2, 2, { percentage }), item(3, 2, { grade, rank: cell('1') }))).toBe(
                'gradeitem3 percentage1',
            );
            expect(await getColumns(leader(2, 1), item(2, 2, { weight: cell('5 %') }))).toBe('gradeitem3 weight1-');
            expect(await getColumns(category(1, 'A', 1, 5), item(2, 2, { lettergrade: cell('B') }))).toBe(
                'gradeitem3 lettergrade1',
            );
            expect(await getColumns(leader(2, 1))).toBe('');
        });

        it('names, numbers and pictures', async () => {
            // The spaces around the paragraph have to go, the non-breaking one included, while the
            // paragraph and its picture stay.
            const feedback = cell(' <p>Good <img src="a.png"></p>&nbsp;');
            const { rows } = await format(
                category(
                    1,
                    '<span lang="en" class="multilang">A</span><span lang="de" class="multilang">B</span>',
                    1,
                    5,
                ),
                item(2, 2, { grade: cell('<span>7</span><br>of 10'), range: cell('&nbsp;'), feedback }, 4001),
                item(4, 2, { grade: cell('{mlang en}Good{mlang}{mlang de}Gut{mlang}') }),
                { ...item(3, 2, { grade: cell('-') }), itemname: { class: 'level2 baggb', content: 'Total', id: 'x' } },
            );

            expect(rows).toMatchObject([
                { id: 1, itemtype: 'category', gradeitem: 'A', expandable: false, colspan: 5 },
                {
                    id: 2,
                    itemtype: 'activity',
                    gradeitem: 'Birds & more',
                    grade: '7 of 10',
                    range: '',
                    feedback: '<p>Good <img src="a.png"></p>',
                    expandable: true,
                },
                { id: 4, grade: 'Good', expandable: true },
                { id: undefined, itemtype: 'total', rowclass: 'even core-bold' },
            ]);
        });

        // The number after level decides between even and odd and is read whole: 12 is even
        // although it begins with 1. No number counts as even. Bold needs category or baggt as a
        // whole word, so subcategory and baggx don't bring it.
        it.each([
            ['level2 item', 'even'],
            ['level3 category', 'odd core-bold'],
            ['a level12', 'even'],
            ['level', 'even'],
            ['level1 subcategory baggx', 'odd'],
            ['level1 baggt', 'odd core-bold'],
        ])('rows of "%s" as "%s"', (classes, expected) => {
            const row: GradesRow = { rowclass: '' };
            CoreGradesHelper.setRowStyleClasses(row, classes);

            expect(row.rowclass).toBe(expected);
        });

        it('categories that span their items', async () => {
            // The leader with rowspan 3 takes the 5 of the category before it, and that category
            // loses its border. The first leader has no category before it, and the last one spans
            // a single row: both end up without a colspan.
            const siteRows = [leader(9, 1), category(1, 'A', 1, 5), leader(3, 1), item(2, 2), category(3, 'B', 2, 4)];
            const rows = await CoreGradesHelper.formatGradesTableRows([...siteRows, leader(1, 2)]);

            expect(rows.map(({ colspan }) => colspan)).toEqual([undefined, 5, 5, 1, 4, undefined]);
            expect(rows.map(({ rowclass }) => rowclass.includes('no-border'))).toEqual([
                false,
                true,
                false,
                false,
                false,
                false,
            ]);
        });

        it('categories of a site before 4.1, whose names have the span themselves', async () => {
            setVersion(false);
            // In the old form the leader's cell and the name share one row, so the rowspan of 3
            // and the colspan of 4 land in the same result.
            const siteRow = { ...category(1, 'A', 1, 4), leader: { rowspan: 3 } };
            const [row] = await CoreGradesHelper.formatGradesTableRows([siteRow, item(2, 2, { grade: cell('1') })]);

            expect(row).toMatchObject({ gradeitem: 'A', itemtype: 'category', rowspan: 3, colspan: 4 });
        });
    });

    it('finds the rows and the items of one activity', async () => {
        const tabledata = [item(1, 2, {}, 4001), item(2, 2, {}, 4002), item(3, 2)];
        vi.spyOn(CoreGrades.instance, 'getCourseGradesTable').mockResolvedValue({ maxdepth: 1, tabledata });
        // Item 2 has no cmid and must be left out. Item 3 has it as a string and must still be
        // found, since the comparison is made between numbers.
        vi.spyOn(CoreGrades.instance, 'getGradeItems').mockResolvedValue([
            { id: 1, cmid: 4002, graderaw: 7 },
            { id: 2 },
            { id: 3, cmid: '4002' as never, feedback: 'Good' },
        ]);

        expect(await CoreGradesHelper.getModuleGrades(3, 4002)).toMatchObject([{ id: 2 }]);
        expect(await CoreGradesHelper.getModuleGrades(3, 5)).toEqual([]);
        expect(await CoreGradesHelper.getGradeModuleItems(3, 4002)).toMatchObject([
            { id: 1, grade: 7, graderaw: 7 },
            { id: 3, feedback: 'Good' },
        ]);
        expect(await CoreGradesHelper.getGradeItem(3, 2)).toMatchObject({
            itemname: 'Quiz<br>Birds & more',
            itemtype: 'activity',
            link: 'https://a.example/mod/quiz/grade.php?a=1&id=4002',
        });
    });

    it('names the courses of totals, and asks the site only for those that the device lacks', async () => {
        const own = vi
            .spyOn(CoreCourses.instance, 'getUserCourses')
            .mockResolvedValue([{ id: 2, fullname: 'A' }] as never);
        // Knows course 3 only, as the user's own list knows only course 2, so course 4 is known to
        // neither.
        const others = vi
            .spyOn(CoreCourses.instance, 'getCoursesByField')
            .mockResolvedValue([{ id: 3, fullname: 'B' }] as never);
        const name = async (...ids: number[]) =>
            (await CoreGradesHelper.getGradesCourseData(ids.map(courseid => ({ courseid })))).map(
                ({ courseFullName }) => courseFullName,
            );

        expect(await name(2)).toEqual(['A']);
        expect(others).not.toHaveBeenCalled();
        // All three ids are sent although course 2 was found at once. Course 4 gets no name and is
        // dropped, and the others keep the order of the totals.
        expect(await name(4, 3, 2)).toEqual(['B', 'A']);
        expect(others).toHaveBeenCalledExactlyOnceWith('ids', '4,3,2');
        own.mockRejectedValue(new Error());
        expect(await name(3)).toEqual(['B']);

        // Nothing is on the device when this is the first page that somebody opens.
        others.mockRejectedValue(new Error());
        // Fails from the cache alone but answers an ordinary call, which is what the fallback
        // makes once the request by ids has failed.
        own.mockImplementation(async (_, __, strategy) =>
            strategy === ReadingStrategy.ONLY_CACHE
                ? Promise.reject(new Error())
                : ([{ id: 2, fullname: 'A' }] as never),
        );
        // Course 2 gets its name from the fallback, and course 3 gets the general word so that its
        // total isn't lost.
        expect(await name(2, 3)).toEqual(['A', 'Course']);
        own.mockRejectedValue(new Error());
        expect(await name(3)).toEqual(['Course']);
    });

    // Points run down from the highest, here 2 to 0, after the default option. A scale counts up
    // from 1 with the spaces around its names trimmed, and its default option has 0 when the value
    // given is empty. With neither a module nor a text for the scale there is nothing to choose.
    it.each([
        ['no grade', [0], []],
        ['nothing known', [], []],
        ['points', [2, 0, 'None', -1], ['None=-1', '2 / 2=2', '1 / 2=1', '0 / 2=0']],
        ['a given scale', [-4, 0, 'None', '', 'Good , Better'], ['None=0', 'Good=1', 'Better=2']],
        ['the scale of an activity', [-4, 9], ['Poor=1', 'Fair=2']],
        ['a scale that nobody knows', [-4], []],
    ])('offers grades to choose from: %s', async (_, args, expected) => {
        vi.spyOn(CoreCourse.instance, 'getModuleBasicGradeInfo').mockResolvedValue({ scale: 'Poor,Fair' } as never);
        const options = await CoreGradesHelper.makeGradesMenu(
            ...(args as Parameters<typeof CoreGradesHelper.makeGradesMenu>),
        );

        expect(options.map(({ label, value }) => `${label}=${value}`)).toEqual(expected);
        expect(CoreGradesHelper.getGradeLabelFromValue(options, 1)).toBe(
            options.find(({ value }) => value === 1)?.label,
        );
    });

    describe('takes people', () => {
        // Three ways to the grades: the page on its own, a tab of the course that is open, and a
        // course that has to be opened first. The tests tell by their calls which one was taken.
        const table = vi.fn(async () => true);
        const tab = vi.fn();
        const course = vi.fn(async () => undefined);

        beforeEach(() => {
            // The outer hook has restored the services, so the three are put in place again before
            // each test, with their earlier calls forgotten.
            vi.clearAllMocks();
            vi.spyOn(CoreNavigator.instance, 'navigateToSitePath').mockImplementation(table);
            vi.spyOn(CoreCourse.instance, 'selectCourseTab').mockImplementation(tab);
            vi.spyOn(CoreCourseHelper.instance, 'getAndOpenCourse').mockImplementation(course);
            vi.spyOn(CoreGrades.instance, 'getGradeItems').mockResolvedValue([{ id: 5, cmid: 4001 }]);
        });

        // Module 4001 has item 5 and module 1 has none, so the last case opens the person's grades
        // without a row.
        it.each([
            ['to the row of an activity', [3, undefined, 4001], { gradeId: 5 }],
            ['to somebody else’s row of an activity', [3, 9999, 4001], { gradeId: 5, userId: 9999 }],
            ['to somebody else’s grades when the activity has none', [3, 9999, 1], { userId: 9999 }],
        ])('%s', async (_, args, params) => {
            await CoreGradesHelper.goToGrades(...(args as [number, number, number]));

            expect(table).toHaveBeenCalledExactlyOnceWith('/grades/3', {
                siteId: CoreSites.getCurrentSiteId(),
                params,
            });
            expect([tab, course].some(({ mock }) => mock.calls.length)).toBe(false);
            // Waits until the loading overlay has gone, so that the next test doesn't find it in
            // the document.
            await vi.waitFor(() => expect(document.querySelector('ion-loading')).toBeNull());
        });

        it('to the tab of the course, or else to the table alone', async () => {
            const isOpen = vi.spyOn(CoreCourse.instance, 'currentViewIsCourse').mockReturnValue(true);
            await CoreGradesHelper.goToGrades(3);
            expect(tab).toHaveBeenCalledExactlyOnceWith('CoreGrades');

            isOpen.mockReturnValue(false);
            // The reader's own id is treated like no id at all, so the course is opened instead of
            // the table.
            await CoreGradesHelper.goToGrades(3, CoreSites.getCurrentSiteUserId());
            expect(course).toHaveBeenCalledExactlyOnceWith(
                3,
                { selectedTab: 'CoreGrades' },
                CoreSites.getCurrentSiteId(),
            );
            expect(table).not.toHaveBeenCalled();

            course.mockRejectedValueOnce(new Error());
            await CoreGradesHelper.goToGrades(3);
            expect(table).toHaveBeenCalledOnce();
        });

        it('nowhere for an account that is not there, and says so', async () => {
            await expect(CoreGradesHelper.goToGrades(3, undefined, undefined, 'nobody')).rejects.toThrow();
            await vi.waitFor(() => expect(document.querySelector('ion-loading')).toBeNull());
        });
    });

    it.each([
        [{ type: 'courses_access_guest' }, { grades: true }, false],
        [{ type: 'courses_access_default' }, { grades: false }, false],
        [undefined, {}, true],
    ])('shows the grades to %j with %j: %s', async (access, options, expected) => {
        // The plugin is on in all three cases, so a false result can come only from the guest
        // access or from the option. With neither given, the plugin decides.
        vi.spyOn(CoreGrades.instance, 'isPluginEnabledForCourse').mockResolvedValue(true);

        expect(await CoreGradesHelper.showGradebook(3, access, options)).toBe(expected);
    });
});
