/*
 * Checks how course lists are read, stored, completed with details, sorted and dated, against a
 * fake server that answers from a shared array. Each test starts with four fresh courses, an
 * invalidated list and an empty record of requests, so it can count what it asked for itself.
 * Tests that replace the array change what the site would say next, while the device may still
 * hold the earlier list. The last groups call the helper with courses made on the spot.
 */
import { toArray, lastValueFrom } from 'rxjs';
import { ReadingStrategy } from '@core/classes/site/types';
import { useAccounts } from '../../../../testing/unit/account';
import { CoreCourses, CoreCoursesProvider } from './courses';
import { CoreCoursesHelper } from './courses-helper';
import type { EnrolledCourseRecord } from './types';

/**
 * Asked as a second opinion when the list of the user's courses comes back empty.
 */
const OTHER_FUNCTION = 'core_course_get_enrolled_courses_by_timeline_classification';
const DAY = 86_400;
const now = Math.round(Date.now() / 1000);

const course = (members: Partial<EnrolledCourseRecord>): EnrolledCourseRecord => ({
    id: 1,
    fullname: `Course ${members.id ?? 1}`,
    shortname: 'c',
    summary: '',
    summaryformat: 1,
    ...members,
});

describe('lists of courses', () => {
    const { server, network, signIn } = useAccounts();
    let courses: EnrolledCourseRecord[];

    const getCalls = (name: string): Record<string, string>[] =>
        network.requests.map(({ body }) => body).filter(({ wsfunction }) => wsfunction === name);

    beforeAll(async () => {
        Object.assign(server.functions, {
            // Reads the variable at the time of the call, so a test changes the answer by
            // assigning another array.
            core_enrol_get_users_courses: () => courses,
            [OTHER_FUNCTION]: () => ({ courses, nextoffset: 0 }),
            core_course_get_courses_by_field: () => ({
                courses: [1, 2, 3].map(id => ({
                    id,
                    displayname: `Shown ${id}`,
                    categoryname: 'Art',
                    overviewfiles: [],
                })),
            }),
            core_course_get_user_navigation_options: () => ({
                courses: [{ id: 2, options: [{ name: 'grades', available: true }] }],
            }),
            core_course_get_user_administration_options: () => ({ courses: [] }),
            // Parameters arrive as text. Course 3 gets no usable answer, which the helper turns
            // into not completed.
            core_completion_get_course_completion_status: ({ courseid }: Record<string, string>) =>
                courseid === '3' ? undefined : { completionstatus: { completed: true, completions: [] } },
        });
        // Colours 1 and 8 belong to the remainders 0 and 7 of a course id; the others stay unset.
        server.settings = { core_admin_coursecolor1: '#111111', core_admin_coursecolor8: '#888888' };
        await signIn();
    });

    beforeEach(async () => {
        courses = [
            course({ id: 1, fullname: 'zoology', isfavourite: true, completed: false }),
            course({ id: 2, fullname: 'Éclairs', isfavourite: true }),
            course({ id: 3, fullname: 'Dance', isfavourite: true }),
            course({ id: 4, fullname: 'Algebra', isfavourite: false }),
        ];
        await CoreCourses.invalidateUserCourses();
        network.requests = [];
    });

    it('know what the user has starred and hidden, without asking the site again', async () => {
        await CoreCourses.getUserCourses();
        for (const state of [CoreCoursesProvider.STATE_FAVOURITE, CoreCoursesProvider.STATE_HIDDEN]) {
            await CoreCourses.storeChange({
                action: CoreCoursesProvider.ACTION_STATE_CHANGED,
                courseId: 4,
                state,
                value: true,
            });
        }

        // Number 4 is the fourth of the list. The second change mustn't undo the first, and the
        // single request shows that the stored list was changed.
        const [, , , changed] = await CoreCourses.getUserCourses();
        expect(changed).toMatchObject({ id: 4, isfavourite: true, hidden: true });
        expect(getCalls('core_enrol_get_users_courses')).toHaveLength(1);
    });

    it('have the course in front that was opened last, also without a connection', async () => {
        server.functions['core_course_get_recent_courses'] = () => [courses[2], courses[1]];
        // Both lists have to be stored before the connection goes. The recent ones are 3 and 2;
        // viewing 2 gives 2, 3, and viewing 4, known from the other list, gives 4, 2, 3.
        await Promise.all([CoreCourses.getUserCourses(), CoreCourses.getRecentCourses()]);
        const { answer } = network;
        network.answer = () => undefined;
        // Runs after a failure as well, so that later tests get their answers again.
        onTestFinished(() => void (network.answer = answer));

        for (const courseId of [2, 4]) {
            await CoreCourses.storeChange({ action: CoreCoursesProvider.ACTION_VIEW, courseId });
        }
        expect((await CoreCourses.getRecentCourses()).map(({ id }) => id)).toEqual([4, 2, 3]);
    });

    // A course in the other answer contradicts the empty list, and an answer without the expected
    // shape confirms nothing: both keep the stored courses. An empty list or an error from the
    // other function lets the list become empty.
    it.each([
        { other: { courses: [{ id: 1 }], nextoffset: 1 }, isTrue: false },
        { other: [], isTrue: false },
        { other: { courses: [], nextoffset: 0 }, isTrue: true },
        { other: { exception: 'core_exception', errorcode: 'nopermissions', message: 'No' }, isTrue: true },
    ])('become empty only when nothing else of the site says otherwise: $other', async ({ other, isTrue }) => {
        await CoreCourses.getUserCourses();
        await CoreCourses.invalidateUserCourses();
        const stored = courses;
        courses = [];
        vi.spyOn(server.functions, OTHER_FUNCTION).mockReturnValueOnce(other);

        expect(await CoreCourses.getUserCourses()).toHaveLength(isTrue ? 0 : stored.length);
    });

    it('have what a screen shows of each course, and ask only about those', async () => {
        const list = await CoreCoursesHelper.getUserCoursesWithOptions('fullname', 3, 'isfavourite', true);

        expect(list).toMatchObject([
            // The site couldn't tell whether it is completed.
            { id: 3, displayname: 'Shown 3', completed: false },
            { id: 2, displayname: 'Shown 2', categoryname: 'Art', navOptions: { grades: true }, completed: true },
            { id: 1, completed: false },
        ]);
        // Course 1 already says whether it is completed and 4 isn't starred, which leaves 2 and 3.
        // They are sorted because the order of the requests doesn't matter.
        const asked = getCalls('core_completion_get_course_completion_status').map(({ courseid }) => courseid);
        expect(asked.sort()).toEqual(['2', '3']);
    });

    it('come from the device first, and again when the site has others', async () => {
        await CoreCoursesHelper.getUserCoursesWithOptions();
        courses = [course({ id: 1, fullname: 'Botany' })];
        await CoreCourses.invalidateUserCourses();

        // Collects every list until the observable completes: first the stored four, then the one
        // from the site.
        const lists = await lastValueFrom(
            CoreCoursesHelper.getUserCoursesWithOptionsObservable({
                readingStrategy: ReadingStrategy.STALE_WHILE_REVALIDATE,
            }).pipe(toArray()),
        );

        expect(lists.map(list => list.map(({ fullname }) => fullname))).toEqual([
            ['Algebra', 'Dance', 'Éclairs', 'zoology'],
            ['Botany'],
        ]);
    });

    it('are empty for people without courses as soon as a second function says so too', async () => {
        courses = [];
        await CoreCourses.getUserCourses();
        await CoreCourses.invalidateUserCourses();
        network.requests = [];

        expect(await CoreCoursesHelper.getUserCoursesWithOptions()).toEqual([]);
        // No details, options or completion are asked for, since an empty list is returned before
        // those requests.
        expect(network.requests.map(({ body }) => body['wsfunction'])).toEqual([
            'core_enrol_get_users_courses',
            OTHER_FUNCTION,
        ]);
    });

    // A missing lastaccess counts as 0, so 9, 5, 0 gives 2, 1, 3; names ignore case, so A, b, C
    // gives 3, 1, 2; an unknown name sorts nothing.
    it.each([
        ['lastaccess', [2, 1, 3]],
        ['shortname', [3, 1, 2]],
        ['the order of the site', [1, 2, 3]],
    ])('can be sorted by %s', (sort, ids) => {
        // Made anew in each run, because without a filter the helper sorts the given array itself.
        const list = [
            course({ id: 1, shortname: 'b', lastaccess: 5 }),
            course({ id: 2, shortname: 'C', lastaccess: 9 }),
            course({ id: 3, shortname: 'A' }),
        ];

        expect(CoreCoursesHelper.filterAndSortCoursesWithOptions(list, { sort }).map(({ id }) => id)).toEqual(ids);
    });

    // The colour number is the id modulo 10: 20 gives 0 and the first colour, 7 gives the eighth,
    // and 5 the sixth, which the site hasn't set. A picture sent as data gives way to the first
    // file.
    it.each<[string, Partial<EnrolledCourseRecord>, object]>([
        ['its picture', { courseimage: 'https://a.example/1.png' }, { courseImage: 'https://a.example/1.png' }],
        [
            'the first file of its summary',
            { courseimage: 'data:image/svg+xml,x', overviewfiles: [{ fileurl: 'https://a.example/2.png' }] as never },
            { courseimage: 'https://a.example/2.png' },
        ],
        ["the site's colour", { id: 20 }, { colorNumber: 0, color: '#111111' }],
        ["the site's colour of another number", { id: 7 }, { colorNumber: 7, color: '#888888' }],
        ["the app's own colour", { id: 5 }, { colorNumber: 5, color: undefined }],
    ])('show a course by %s', async (_, members, expected) => {
        const shown = course(members);
        await CoreCoursesHelper.loadCourseColorAndImage(shown);

        expect(shown).toMatchObject(expected);
    });

    // The two numbers are days of grace after the end and before the start. An end two days ago
    // plus 3 lies a day ahead, so the course is still on; a start in two days less 3 lies a day
    // back, so it has begun. A date of 0 counts as none.
    it.each<[string, Partial<EnrolledCourseRecord>, 'past' | 'future' | 'now', number?, number?]>([
        ['completed before its end', { completed: true, enddate: now + DAY }, 'past'],
        ['without dates', { startdate: 0, enddate: 0 }, 'now'],
        ['that ended', { enddate: now - 2 * DAY }, 'past'],
        ['that ended within the days of grace', { enddate: now - 2 * DAY }, 'now', 3],
        ['yet to start', { startdate: now + 2 * DAY }, 'future'],
        ['that starts within the days of grace', { startdate: now + 2 * DAY }, 'now', 0, 3],
    ])('know when a course is: one %s', (_, members, expected, after, before) => {
        const isPast = CoreCoursesHelper.isPastCourse(course(members), after);
        const isFuture = CoreCoursesHelper.isFutureCourse(course(members), after, before);

        // Compares both answers at once, so 'now' means neither past nor future.
        expect({ isPast, isFuture }).toEqual({ isPast: expected === 'past', isFuture: expected === 'future' });
    });
});
