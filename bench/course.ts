import { CoreCourseContentsPage } from '@core/features/course/pages/contents/contents';
import { CoreCourseProvider } from '@core/features/course/services/course';
import { CoreNavigator } from '@core/services/navigator';
import { signIn } from './kit/account';
import { compare, type Benchmark } from './kit/benchmark';
import { nextFrame, show } from './kit/screen';

/** Courses of the demo site with 16 and with 500 activities. */
const SMALL_COURSE = 2;
const LARGE_COURSE = 6;

/** Shows a course with all its sections, until the name of its first activity can be read. */
async function open(id: number): Promise<void> {
    // Any path will do: only what the page is opened with counts.
    await CoreNavigator.navigate('/reload', {
        params: { course: { id }, sectionId: CoreCourseProvider.ALL_SECTIONS_ID, isGuest: false },
    });

    const page = show(CoreCourseContentsPage);
    while (!page.element.querySelector('core-course-module core-format-text:not(.core-loading)')) {
        await nextFrame();
    }
    page.remove();
}

const benchmarks: Benchmark[] = [
    {
        name: 'Opening a stored course until its first activities show: 500 activities / 16',
        limit: 1.5,
        async measure() {
            await signIn();

            return compare(
                () => open(LARGE_COURSE),
                () => open(SMALL_COURSE),
            );
        },
    },
];

export default benchmarks;
