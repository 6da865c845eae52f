/*
 * Works out, for each page of a lesson, where the caller would land with each jump that page
 * offers. The walker carries the caller's state and is built once; each page then gets a copy in
 * which it counts as answered. The jumps come from the page's answers plus the one to the next
 * page.
 */
import { LESSON_NEXTPAGE } from '../../src/core/site-protocol/lesson';
import { defineFunction } from '../kit/function';
import { getLessonFor, getWalker } from '../kit/lessons/attempts';
import { getJump, getPageId, walk } from '../kit/lessons/pages';
import { int, list, warnings } from '../kit/types';

export default defineFunction({
    parameters: { lessonid: int() },
    answer: {
        jumps: list({ pageid: int(), answerid: int(), jumpto: int(), calculatedjump: int() }),
        warnings: warnings(),
    },
    run({ lessonid }, call) {
        const lesson = getLessonFor(call, lessonid);
        const walker = getWalker(call, lesson);

        return {
            jumps: lesson.pages.flatMap(page => {
                const pageid = getPageId(lesson, page);
                // The new set leaves the walker's own untouched; adding to that one would make
                // later pages see earlier ones as answered.
                const here = { ...walker, answered: new Set([...walker.answered, pageid]) };
                // The set built from these drops duplicates: answers that jump to 5, 5 and the
                // next page give two entries.
                const own = (page.answers ?? []).map(answer => getJump(lesson, answer));

                // Who has no tries left goes to the next page, wherever the answers lead.
                return [...new Set([...own, LESSON_NEXTPAGE])].map(jumpto => ({
                    pageid,
                    answerid: 0,
                    jumpto,
                    calculatedjump: walk(here, page, jumpto),
                }));
            }),
            warnings: [],
        };
    },
});
