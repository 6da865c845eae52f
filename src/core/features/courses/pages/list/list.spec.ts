/*
 * Drives the course list page against a fake server, from the route's mode to the courses that end
 * up in the list. The server's functions are set up once and shared by the tests, which vary the
 * answers through two variables: one holds back a search, the other changes the names. A test
 * opens the page in some mode, waits for the first load or starts a search, and then reads the
 * ids.
 */
import type { ComponentRef } from '@angular/core';
import { CoreFilterDelegate } from '@core/features/filter/services/filter-delegate';
import { CoreNavigator } from '@core/services/navigator';
import { NgZone } from '@core/singletons/angular';
import { CorePromisedValue } from '@core/utils/promised-value';
import { useAccounts } from '../../../../../testing/unit/account';
import { render } from '../../../../../testing/unit/render';
import { CoreCoursesListPage } from './list';

describe('the list of courses', () => {
    const { app, network, server, signIn } = useAccounts();
    let page: ComponentRef<CoreCoursesListPage>;
    /** What the answer to a search waits for. */
    let answers: Record<string, PromiseLike<void>>;

    // Read anew by each makeCourse call, so a test can rename the courses between two answers of
    // the server.
    let title = 'Course';

    const makeCourse = (id: number): object => ({
        id,
        sortorder: id,
        fullname: `${title} ${id}`,
        displayname: `${title} ${id}`,
        summary: '',
        enrollmentmethods: [],
        overviewfiles: [],
    });
    const open = (mode: string): CoreCoursesListPage => {
        // The mock gives the same value for every parameter: in search mode the initial search
        // text is the word 'search' too.
        vi.spyOn(CoreNavigator.instance, 'getRouteParam').mockReturnValue(mode);
        page = NgZone.run(() => render(app, CoreCoursesListPage));

        return page.instance;
    };
    const getIds = (list: CoreCoursesListPage): number[] => list.courses.items.map(({ id }) => id);

    beforeAll(async () => {
        answers = {};
        Object.assign(server.functions, {
            core_enrol_get_users_courses: () => [{ ...makeCourse(2), progress: 50 }],
            // Ids 1 to 23, where 1 is the front page: 22 are left, 20 on the first page and 2 on
            // the next.
            core_course_get_courses_by_field: () => ({
                courses: Array.from({ length: 23 }, (_, i) => makeCourse(i + 1)),
            }),
            core_filters_get_available_in_context: () => ({ filters: [], warnings: [] }),
            // The site counts one that it doesn't give.
            core_course_search_courses: ({ criteriavalue, page }: Record<string, string>) => ({
                total: 2,
                courses: page === '0' ? [makeCourse(criteriavalue === 'old' ? 8 : 9)] : [],
            }),
        });
        network.answer = async request => {
            // Requests without an entry in answers await undefined and go on at once.
            await answers[request.body['criteriavalue']];

            return server.answer(request);
        };
        await signIn();
        await CoreFilterDelegate.updateHandlers();
    });

    beforeEach(() => {
        answers = {};
    });

    afterEach(() => {
        page.destroy();
        vi.restoreAllMocks();
    });

    it('shows all courses but the front page, some at a time', async () => {
        const list = open('all');
        await vi.waitFor(() => expect(getIds(list)).toEqual(Array.from({ length: 20 }, (_, index) => index + 2)));
        expect(list.courses.completed).toBe(false);

        await list['loader'].loadMore();
        expect(getIds(list)).toHaveLength(22);
        expect(list.courses.completed).toBe(true);
    });

    it('shows new names after a refresh, however many courses there are', async () => {
        const list = open('all');
        await vi.waitFor(() => expect(getIds(list)).toHaveLength(20));
        await list['loader'].loadMore();

        title = 'Lesson';
        await list['loader'].refresh();
        // Put back before the check, so that a failing one doesn't leave the new names to later
        // tests.
        title = 'Course';

        // The first is the user's own.
        expect(list.courses.items.slice(0, 2).map(({ displayname }) => displayname)).toEqual(['Lesson 2', 'Lesson 3']);
    });

    it("shows the user's own courses by default", async () => {
        const list = open('');

        await vi.waitFor(() => expect(getIds(list)).toEqual([2]));
    });

    it('shows what the last search has found, however late an older one ends', async () => {
        const late = new CorePromisedValue<void>();
        answers = { old: late };
        const list = open('search');

        // Not awaited yet: its answer hangs on the promise that is resolved further down, so
        // waiting here would never end.
        const older = list.search('old');
        await list.search('new');
        late.resolve();
        await older;

        expect(getIds(list)).toEqual([9]);
    });

    it('stops asking when the site has no more than it said', async () => {
        const list = open('search');
        await list.search('new');
        // One course of a total of 2 has come, and 0 + 1 < 2 promises more; the empty second page
        // ends that although the total isn't reached.
        expect(list.courses.completed).toBe(false);

        await list['loader'].loadMore();

        expect(list.courses.completed).toBe(true);
        expect(getIds(list)).toEqual([9]);
    });
});
