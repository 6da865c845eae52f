/*
 * Tells the caller what they may do in a lesson and where they left it. Rights follow from being a
 * teacher of the course, and the place comes from the answers and page views of the current retry.
 */
import { lessonAttempts, lessonViews } from '../content/activities/lesson';
import { isTeacher } from '../kit/access';
import { defineFunction } from '../kit/function';
import { getLessonFor, getReasons, getRetry } from '../kit/lessons/attempts';
import { getPageId } from '../kit/lessons/pages';
import { bool, int, list, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: { lessonid: int() },
    answer: {
        canmanage: bool(),
        cangrade: bool(),
        canviewreports: bool(),
        reviewmode: bool(),
        attemptscount: int(),
        lastpageseen: int(),
        leftduringtimedsession: bool(),
        firstpageid: int(),
        preventaccessreasons: list({ reason: text(), data: text(), message: text() }),
        warnings: warnings(),
    },
    run({ lessonid }, call) {
        const { site, user } = call;
        const lesson = getLessonFor(call, lessonid);
        const teaches = isTeacher(site, user, lesson.course);
        const retry = getRetry(site, lesson, user.id);
        const own = { lesson: lesson.id, user: user.id, retry };
        const answers = site.rows(lessonAttempts).where(own);
        // Answers and views are merged, newest first, and the first one is taken. An answer
        // without a next page counts as staying on its page. If an answer at time 50 led to page 3
        // and a view at 80 led to page 4, the last page is 4. With neither, last is undefined.
        const [last] = [
            ...answers.map(({ page, nextpageid = page, timeseen }) => ({ page: nextpageid, timeseen })),
            ...site
                .rows(lessonViews)
                .where(own)
                .map(({ nextpageid: page, timeseen }) => ({ page, timeseen })),
        ].sort((a, b) => b.timeseen - a.timeseen);

        // A negative next page isn't a real page and is reported as 0, as is a missing one.
        return {
            canmanage: teaches,
            cangrade: teaches,
            canviewreports: teaches,
            reviewmode: false,
            attemptscount: retry,
            lastpageseen: Math.max(last?.page ?? 0, 0),
            leftduringtimedsession: !!last,
            firstpageid: lesson.pages.length ? getPageId(lesson, lesson.pages[0]) : 0,
            preventaccessreasons: getReasons(call, lesson).map(reason => ({ ...reason, data: '' })),
            warnings: [],
        };
    },
});
