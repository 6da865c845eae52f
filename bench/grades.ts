/*
 * Compares opening a grade table of 1,000 items with opening one of 20. Nothing is asked of the
 * site for the tables themselves: two responses for each course, the table and its grade items,
 * are made up and saved to the site's cache. The grades page is then opened by course id and
 * awaited until a row shows. Both courses must be stored before the comparison starts.
 */
import type { CoreSite } from '@core/classes/site/site';
import { CoreGradesCoursePage } from '@core/features/grades/pages/course/course';
import { CoreNavigator } from '@core/services/navigator';
import { signIn } from './kit/account';
import { compare, type Benchmark } from './kit/benchmark';
import { nextFrame, show } from './kit/screen';

/** Puts the grades of a course on the device, which has as many items as its id says. */
async function store(site: CoreSite, courseid: number): Promise<void> {
    const userid = site.getUserId();
    const name = (id: number): string =>
        `<span>quiz</span> <a class="gradeitemheader" href="${site.getURL()}/mod/quiz/grade.php?id=${id}">Quiz ${id}</a>`;
    // The course id doubles as the number of items: course 20 gets the ids 1 to 20, course 1000
    // those up to 1000.
    const ids = Array.from({ length: courseid }, (_, index) => index + 1);
    const tabledata = ids.map(id => ({
        itemname: { id: `row_${id}_2`, class: 'level2 item', colspan: 1, content: name(id) },
        weight: { content: '4.00 %' },
        grade: { content: '7.50' },
        range: { content: '0&ndash;10' },
        percentage: { content: '75.00 %' },
        feedback: { content: '<p>Well done. Next time, write down the place too.</p>' },
    }));
    // One grade item for each table row, with the same ids as in the rows' links.
    const gradeitems = ids.map(id => ({ id, itemtype: 'mod', graderaw: 7.5, gradedategraded: id }));
    // As they travel.
    const data = { courseid: String(courseid), userid: String(userid) };

    await site.saveToCache('gradereport_user_get_grades_table', data, { tables: [{ maxdepth: 2, tabledata }] }, {});
    // The second response is stored under the same parameters plus a group, which is 0 here.
    await site.saveToCache(
        'gradereport_user_get_grade_items',
        { ...data, groupid: '0' },
        { usergrades: [{ gradeitems }] },
        {},
    );
}

/**
 * Navigation counts towards the time on both sides, as the page takes its course from the
 * parameters.
 */
async function open(courseId: number): Promise<void> {
    // Any path will do: only what the page is opened with counts.
    await CoreNavigator.navigate('/reload', { params: { courseId } });

    const page = show(CoreGradesCoursePage);
    while (!page.element.querySelector('.core-loading-loaded tbody tr')) {
        // An empty box means that no row will come. Without this check the loop would wait for
        // ever instead of failing the measurement.
        if (page.element.querySelector('core-empty-box')) {
            throw new Error('The table was not found on the device.');
        }
        await nextFrame();
    }
    page.remove();
}

const benchmarks: Benchmark[] = [
    {
        name: 'Opening a stored table of grades until its first rows show: 1,000 items / 20',
        limit: 1.5,
        async measure() {
            const site = await signIn();
            // The number is course id and size in one, and has to match what is opened below.
            await store(site, 20);
            await store(site, 1000);

            return compare(
                () => open(1000),
                () => open(20),
            );
        },
    },
];

export default benchmarks;
