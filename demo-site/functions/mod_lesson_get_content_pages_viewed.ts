/*
 * Lists the content pages a user saw in one attempt at a lesson, after checking the caller's right
 * to that user's reports.
 */
import { lessonViews } from '../content/activities/lesson';
import { defineFunction } from '../kit/function';
import { getLessonFor, requireReports } from '../kit/lessons/attempts';
import { int, list, warnings } from '../kit/types';

export default defineFunction({
    parameters: { lessonid: int(), lessonattempt: int(), userid: int().optional() },
    answer: {
        pages: list({
            id: int(),
            lessonid: int(),
            pageid: int(),
            userid: int(),
            retry: int(),
            flag: int(),
            timeseen: int(),
            nextpageid: int(),
        }),
        warnings: warnings(),
    },
    run({ lessonid, lessonattempt: retry, userid }, call) {
        // A user id of 0 means the caller too, which ?? would not cover.
        const user = userid || call.user.id;
        // The check gets the resolved user, so it covers the same person whose rows are read
        // below.
        requireReports(call, getLessonFor(call, lessonid), user);

        // Stored rows name the page and user differently, so both are renamed for the answer.
        return {
            pages: call.site
                .rows(lessonViews)
                .where({ lesson: lessonid, user, retry })
                .map(({ id, page, timeseen, nextpageid }) => ({
                    ...{ id, lessonid, retry, timeseen, nextpageid },
                    pageid: page,
                    userid: user,
                    flag: 0,
                })),
            warnings: [],
        };
    },
});
