/*
 * Checks the page with a course's grades against a small table, with the services that read and
 * log grades replaced by mocks. `open` navigates to an address, renders the page and waits for its
 * first load; the tests then look at the page's rows or at the text on the screen. The page under
 * test is kept in `ref`, which `open` overwrites and `afterEach` destroys.
 */
import { Component, type ComponentRef } from '@angular/core';
import { provideRouter } from '@angular/router';
import { CoreSites } from '@core/services/sites';
import { CoreDom } from '@core/singletons/dom';
import { Router } from '@core/singletons/angular';
import { useAccounts } from '../../../../../testing/unit/account';
import { render } from '../../../../../testing/unit/render';
import { CoreGrades } from '../../services/grades';
import type { SiteGradesTableRow } from '../../services/types';
import { CoreGradesCoursePage } from './course';

/**
 * Gives the router something to show at any address; the page under test is rendered separately.
 */
@Component({ template: '' })
class AnyPage {}

/**
 * The number in the row's id is what the tests look rows up by: `row_3_2` becomes the row with id
 * 3.
 */
const name = (id: number, text: string, colspan: number, kind = 'item') => ({
    itemname: { id: `row_${id}_2`, class: `level2 ${kind}`, colspan, content: text },
});
const item = (id: number, colspan: number, grade = '5', kind?: string): SiteGradesTableRow => ({
    ...name(id, `Item ${id}`, colspan, kind),
    grade: { content: grade },
    range: { content: '0 to 10' },
    feedback: { content: '' },
});
/**
 * A row without a name or grade, carrying just the height of a category's cell.
 */
const leader = (rowspan: number): SiteGradesTableRow => ({ leader: { rowspan } });

/** Two categories, one in the other, and another one beside. The table has four columns, and items three levels. */
const TABLE = {
    maxdepth: 3,
    tabledata: [
        name(1, 'Course', 6),
        leader(9),
        name(2, 'Birds', 5),
        leader(3),
        item(3, 1),
        item(4, 1, '7', 'baggb'),
        name(5, 'Tests', 5),
        leader(2),
        item(6, 1),
        item(7, 2, '81', 'baggb'),
    ],
};

describe('The grades of a course', () => {
    const { app, signIn } = useAccounts([provideRouter([{ path: '**', component: AnyPage }])]);
    let ref: ComponentRef<CoreGradesCoursePage>;
    const readTable = vi.fn();
    const readItems = vi.fn();

    // The address has to be in place before the page is made, since the page takes course, user
    // and grade from it.
    const open = async (query = 'courseId=3'): Promise<CoreGradesCoursePage> => {
        await Router.navigateByUrl(`/any?${query}`);
        ref = render(app, CoreGradesCoursePage);
        await vi.waitFor(() => expect(ref.instance['loader'].isWaiting).toBe(false));

        return ref.instance;
    };
    // Runs of white space become one space, so the expected texts do not depend on the layout.
    const getText = (): string => (ref.location.nativeElement as HTMLElement).innerText.replace(/\s+/g, ' ');

    beforeAll(async () => void (await signIn()));
    beforeEach(() => {
        // Must come before the spies are set up again below; it also takes back those that single
        // tests put on the page's prototype.
        vi.restoreAllMocks();
        readTable.mockReset().mockResolvedValue(TABLE);
        readItems.mockReset().mockResolvedValue([]);
        vi.spyOn(CoreGrades.instance, 'getCourseGradesTable').mockImplementation(readTable);
        vi.spyOn(CoreGrades.instance, 'getGradeItems').mockImplementation(readItems);
        vi.spyOn(CoreGrades.instance, 'logCourseGradesView').mockResolvedValue();
        vi.spyOn(CoreSites.getRequiredCurrentSite(), 'isVersionGreaterEqualThan').mockReturnValue(true);
    });
    afterEach(() => ref.destroy());

    it('begin with the total and the newest ones that the reader may see', async () => {
        const graded = (id: number, gradedategraded: number | null, itemtype = 'mod') => ({
            id,
            itemtype,
            graderaw: 5,
            gradedategraded,
        });
        // Item 6 with date 20 is expected before item 3 with date 10. Item 7 is newer but of type
        // `course`, 99 has no row in the table, and 4 has no date. The total of 81 comes from the
        // table, not from this list.
        readItems.mockResolvedValue([
            graded(3, 10),
            graded(6, 20),
            graded(7, 30, 'course'),
            graded(99, 40),
            graded(4, null),
        ]);
        await open();

        expect(getText()).toMatch(/^\s*Course total 81 Newest grades Item 6 .* 5 Item 3 .* 5 Graded item/);
    });

    // A lone dash counts as not graded, whereas a table that shows only feedback does not make the
    // course ungraded.
    it.each<[string, SiteGradesTableRow, string, boolean]>([
        ['only letters', { lettergrade: { content: 'B+' } }, 'Course total B+', false],
        ['letters that nobody has got yet', { lettergrade: { content: '-' } }, 'Nothing is graded', true],
        ['only feedback', { feedback: { content: 'Well done' } }, 'Graded item', false],
    ])('tell what the site shows of them: %s', async (_, cells, beginning, isUngraded) => {
        readTable.mockResolvedValue({ maxdepth: 1, tabledata: [{ ...name(1, 'Total', 1, 'baggb'), ...cells }] });
        const page = await open();

        expect(page['isUngraded']).toBe(isUngraded);
        expect(getText().trim()).toContain(beginning);
    });

    it('keep the cells of the categories around an item as high as what is in them', async () => {
        const page = await open();
        // Rows without a `rowspan` drop out, which leaves the heights of the three categories from
        // the outermost inwards: 9, 3 and 2 in the table.
        const getHeights = (): unknown => page.rows.flatMap(({ rowspan }) => rowspan ?? []);
        const row = page.rows.find(({ id }) => id === 3)!;

        // Item 3 lies in Birds and thereby in Course, so opening it adds one to both: 10 and 4.
        // Tests stays at 2.
        page.toggleRow(row);
        expect(getHeights()).toEqual([10, 4, 2]);
        // With `true` an open row stays open, so nothing may be added a second time.
        page.toggleRow(row, true);
        expect(getHeights()).toEqual([10, 4, 2]);
        // Item 7 lies directly in Course, so only the outermost height grows, to 11. Closing item
        // 3 afterwards takes one from Course and Birds: 10 and 3.
        page.toggleRow(page.rows.find(({ id }) => id === 7)!);
        expect(getHeights()).toEqual([11, 4, 2]);
        page.toggleRow(row);
        expect(getHeights()).toEqual([10, 3, 2]);
    });

    it('stay in their columns when one of them is looked for where all columns have room', async () => {
        // Replaced on the prototype before the page exists, so that its first rendering already
        // follows it.
        vi.spyOn(CoreGradesCoursePage.prototype, 'showSummary', 'get').mockReturnValue(false);
        const page = await open();
        const getPlaces = (): number[] =>
            [...(ref.location.nativeElement as HTMLElement).querySelectorAll('tbody th')].map(
                cell => cell.getBoundingClientRect().left,
            );
        const places = getPlaces();

        page.toggleRow(
            page.rows.find(({ id }) => id === 3)!,
            true,
        );
        // The row was toggled from outside the template, so the page has to be rendered again
        // before its cells are measured.
        ref.changeDetectorRef.detectChanges();
        // Guards against an empty success: if all cells began at the same place, equal places
        // would prove nothing about columns.
        expect(new Set(places).size).toBeGreaterThan(1);
        expect(getPlaces()).toEqual(places);
    });

    it('show as many rows as fill the window, then more', async () => {
        // Set before the page opens, because the first number of rows depends on it: ten of fifty
        // here, and ten more with the next load.
        vi.stubGlobal('innerHeight', 440);
        readTable.mockResolvedValue({ maxdepth: 1, tabledata: Array.from({ length: 50 }, (_, id) => item(id + 1, 1)) });
        const page = await open();
        const complete = vi.fn();

        expect(page.rowsOnView).toBe(10);
        page.loadMore(complete);
        expect(page.rowsOnView).toBe(20);
        expect(complete).toHaveBeenCalledOnce();
        // Restoring the mocks does not take back stubbed globals, so the window's height is given
        // back here.
        vi.unstubAllGlobals();
    });

    // Row 45 lies beyond the ten rows that first fill this window, so the page has to show more
    // before it can scroll there. An id without a row must not scroll at all.
    it.each([
        ['courseId=3&gradeId=45', 45, 1],
        ['courseId=3&gradeId=99', 0, 0],
    ])('open with the row that the address names: %s', async (query, id, scrolls) => {
        vi.stubGlobal('innerHeight', 440);
        readTable.mockResolvedValue({ maxdepth: 1, tabledata: Array.from({ length: 50 }, (_, id) => item(id + 1, 1)) });
        const scroll = vi.spyOn(CoreDom, 'scrollToElement').mockResolvedValue(true);
        const page = await open(query);
        // The refresh shows that the page scrolls once and does not jump back to the row later.
        await page['loader'].refresh();
        vi.unstubAllGlobals();

        expect(scroll).toHaveBeenCalledTimes(scrolls);
        expect(scroll.mock.lastCall?.[1]).toBe(id ? `#grade-${id}` : undefined);
    });

    it('stay when a refresh fails, and are missing when the first load does', async () => {
        const page = await open();
        const complete = vi.fn();
        readTable.mockRejectedValue(new TypeError('No'));
        // The rows on the screen survive the failure, and the refresh event is completed all the
        // same, so its spinner can end.
        await page['loader'].refresh({ complete } as never);
        expect(page.rows).toHaveLength(TABLE.tabledata.length);
        expect(complete).toHaveBeenCalledOnce();

        // `open` is about to overwrite `ref`, and `afterEach` would then miss this first page. The
        // mock still rejects, so the next page fails in its very first load.
        ref.destroy();
        const failed = await open();
        expect(failed.columns).toEqual([]);
        expect(failed['loader'].failure).toBe('The course could not be loaded. Please try again.');
    });

    it('change with the person when a link leads to the same course', async () => {
        const page = await open('courseId=3&userId=8');
        // No new page is rendered: the existing one has to notice the changed `userId` and read
        // the table again.
        await Router.navigateByUrl('/any?courseId=3&userId=9');

        await vi.waitFor(() => expect(readTable).toHaveBeenLastCalledWith(3, 9));
        expect(page.userId).toBe(9);
    });
});
