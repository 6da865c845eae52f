/*
 * Measures whether the next page of a stored lesson takes longer when the lesson is long. Both
 * lessons are downloaded while there is a connection, then the browser is made to report none, and
 * the same steps are walked in each. The result is the long lesson's time divided by the short
 * one's, so 1 means that the length costs nothing.
 */
import { AddonModLessonPlayerPage } from '../src/addons/mod/lesson/pages/player/player';
import { AddonModLessonPrefetchHandler } from '../src/addons/mod/lesson/services/handlers/prefetch';
import { AddonModLesson } from '../src/addons/mod/lesson/services/lesson';
import { AddonModLessonOffline } from '../src/addons/mod/lesson/services/lesson-offline';
import type { LessonRecord } from '../src/addons/mod/lesson/services/types';
import { CoreCourse } from '@core/features/course/services/course';
import { CoreNavigator } from '@core/services/navigator';
import { signIn } from './kit/account';
import { type Benchmark, findMedian } from './kit/benchmark';
import { nextFrame, show } from './kit/screen';

const COURSE = 10;

/** Lessons of the demo site with 300 pages, and with ten of the same kinds. */
const LONG_LESSON = 4;
const SHORT_LESSON = 5;

async function download(id: number): Promise<LessonRecord> {
    const lesson = await AddonModLesson.getLessonById(COURSE, id);
    await AddonModLessonPrefetchHandler.prefetch(await CoreCourse.getModule(lesson.coursemodule, COURSE), COURSE, true);

    return lesson;
}

/** Begins a stored lesson, and resolves with the time from its first page to the third, in milliseconds. */
async function walk({ coursemodule, id }: LessonRecord): Promise<number> {
    // Overwrites the place from the round before, so that each walk begins at the start of the
    // lesson.
    await AddonModLessonOffline.setPlace({ lessonid: id, retake: 0, timestart: 0, pageid: 0, drafts: null });
    await CoreNavigator.navigate('/reload', { params: { cmId: coursemodule, courseId: COURSE } });

    const { element, remove } = show(AddonModLessonPlayerPage);
    // Looks once a frame for an element whose trimmed text is exactly the given one. There is no
    // time limit, so the texts have to match those of the demo lessons.
    const waitFor = async (selector: string, text: string): Promise<HTMLElement> => {
        for (;;) {
            const found = [...element.querySelectorAll<HTMLElement>(selector)].find(
                ({ textContent }) => textContent?.trim() === text,
            );
            if (found) {
                return found;
            }
            await nextFrame();
        }
    };

    const next = await waitFor('ion-content ion-button', 'On');
    // The clock starts when the button of the first page is there, so opening the lesson does not
    // count. What counts is the way to the question, its answer and the heading of the third page.
    const start = performance.now();
    next.click();
    (await waitFor('ion-radio', 'True')).click();
    // Unlike `submit()`, this fires the submit event, on which the page's own handling depends.
    element.querySelector('form')!.requestSubmit();
    await waitFor('h2', 'Step 3');
    const time = performance.now() - start;
    remove();

    return time;
}

const benchmarks: Benchmark[] = [
    {
        name: 'The next page of a stored lesson without a connection: 300 pages / 10',
        limit: 1.5,
        async measure() {
            const site = await signIn();
            await site.write('enrol_self_enrol_user', { courseid: COURSE });
            const long = await download(LONG_LESSON);
            const short = await download(SHORT_LESSON);

            // Hides the getter of the browser's prototype behind one on the object itself; the
            // event then tells those who listen for it. The page counts as offline from here on,
            // so both downloads have to be finished.
            Object.defineProperty(navigator, 'onLine', { get: () => false });
            dispatchEvent(new Event('offline'));

            // Both walks belong to the same round, so a slow moment of the device is less likely
            // to shift the result. 60 ms against 50 ms gives 1.2.
            return findMedian(async () => (await walk(long)) / (await walk(short)));
        },
    },
];

export default benchmarks;
