/*
 * Lists the timers of one user in a lesson, with one entry for each stored row. The user is
 * settled first, then the right to see the reports is checked, and only then are the rows read.
 * The offline time is zero in each entry.
 */
import { lessonTimers } from '../content/activities/lesson';
import { defineFunction } from '../kit/function';
import { getLessonFor, requireReports } from '../kit/lessons/attempts';
import { int, list, warnings } from '../kit/types';

export default defineFunction({
    parameters: { lessonid: int(), userid: int().optional() },
    answer: {
        timers: list({
            id: int(),
            lessonid: int(),
            userid: int(),
            starttime: int(),
            lessontime: int(),
            completed: int(),
            timemodifiedoffline: int(),
        }),
        warnings: warnings(),
    },
    run({ lessonid, userid }, call) {
        // A missing or zero id means the caller, so the same user is checked, searched for and
        // reported.
        const user = userid || call.user.id;
        requireReports(call, getLessonFor(call, lessonid), user);

        return {
            timers: call.site
                .rows(lessonTimers)
                .where({ lesson: lessonid, user })
                .map(({ id, starttime, lessontime, completed }) => ({
                    ...{ id, lessonid, starttime, lessontime },
                    userid: user,
                    completed: Number(completed),
                    timemodifiedoffline: 0,
                })),
            warnings: [],
        };
    },
});
