/*
 * Answers with the pages of a lesson in the order the lesson holds them, each with its description
 * and the jumps of its answers. The lesson is looked up first and access is checked with the
 * caller's password before a page is described. Answer ids stay empty and the file figures stay
 * zero for each page.
 */
import { defineFunction } from '../kit/function';
import { getLessonFor, requireAccess } from '../kit/lessons/attempts';
import { getJump } from '../kit/lessons/pages';
import { describePage, pageRecord } from '../kit/lessons/records';
import { int, list, record, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: { lessonid: int(), password: text().default('') },
    answer: {
        pages: list({
            page: record(pageRecord),
            answerids: list(int()),
            jumps: list(int()),
            filescount: int(),
            filessizetotal: int(),
        }),
        warnings: warnings(),
    },
    run({ lessonid, password }, call) {
        const lesson = getLessonFor(call, lessonid);
        requireAccess(call, lesson, password, true);

        // A page without answers gets an empty list of jumps, not a missing one.
        return {
            pages: lesson.pages.map(page => ({
                page: describePage(call, lesson, page),
                answerids: [],
                jumps: (page.answers ?? []).map(answer => getJump(lesson, answer)),
                filescount: 0,
                filessizetotal: 0,
            })),
            warnings: [],
        };
    },
});
