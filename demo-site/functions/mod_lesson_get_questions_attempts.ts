/*
 * Lists the stored answers one user gave in one try of a lesson. The user is settled first, then
 * the right to see the reports is checked, and only then are the rows read and renamed to the
 * answer's fields.
 */
import { lessonAttempts } from '../content/activities/lesson';
import { defineFunction } from '../kit/function';
import { getLessonFor, requireReports } from '../kit/lessons/attempts';
import { bool, int, list, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: {
        lessonid: int(),
        attempt: int(),
        correct: bool().default(false),
        pageid: int().optional(),
        userid: int().optional(),
    },
    answer: {
        attempts: list({
            id: int(),
            lessonid: int(),
            pageid: int(),
            userid: int(),
            answerid: int(),
            retry: int(),
            correct: int(),
            useranswer: text(),
            timeseen: int(),
        }),
        warnings: warnings(),
    },
    run({ lessonid, attempt: retry, userid }, call) {
        // Zero counts as no user, just like a missing id, so both mean the caller.
        const user = userid || call.user.id;
        // The result is not used, so this can stop the call only by throwing; it has to stand
        // before the rows are read.
        requireReports(call, getLessonFor(call, lessonid), user);

        return {
            attempts: call.site
                .rows(lessonAttempts)
                .where({ lesson: lessonid, user, retry })
                .map(({ id, page, answerid, correct, useranswer, timeseen }) => ({
                    ...{ id, lessonid, answerid, retry, useranswer, timeseen },
                    pageid: page,
                    userid: user,
                    correct: Number(correct),
                })),
            warnings: [],
        };
    },
});
