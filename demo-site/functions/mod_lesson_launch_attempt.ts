/*
 * Begins or resumes the caller's work on a lesson by managing its timer row, and tells of a time
 * limit if there is one. Access is checked before a timer is touched, so a refused call changes
 * nothing here.
 */
import { lessonTimers } from '../content/activities/lesson';
import { now } from '../kit/clock';
import { defineFunction } from '../kit/function';
import { getLessonFor, getRetry, getTimer, requireAccess } from '../kit/lessons/attempts';
import { messages } from '../kit/lessons/records';
import { bool, int, text, warnings } from '../kit/types';

/** Who goes on from a page keeps the time that is left. */
export default defineFunction({
    parameters: {
        lessonid: int(),
        password: text().default(''),
        pageid: int().default(0),
        review: bool().default(false),
    },
    answer: { messages: messages(), warnings: warnings() },
    run({ lessonid, password, pageid, review }, call) {
        const { site, user } = call;
        const lesson = getLessonFor(call, lessonid);
        requireAccess(call, lesson, password, review);

        // Without a page, or without a timer to go on with, the clock starts anew. Otherwise the
        // row is left alone, and its starttime stands.
        if (!pageid || !getTimer(call, lesson)) {
            // Only unfinished timers go, so those of completed tries remain. Removing before
            // adding keeps a single unfinished timer for this user and lesson.
            site.rows(lessonTimers).remove({ lesson: lessonid, user: user.id, completed: false });
            site.rows(lessonTimers).add({
                lesson: lessonid,
                user: user.id,
                retry: getRetry(site, lesson, user.id),
                starttime: now(),
                lessontime: now(),
                completed: false,
            });
        }

        return {
            messages: lesson.timelimit
                ? [{ message: `This lesson has a time limit of ${lesson.timelimit} seconds.`, type: 'info' }]
                : [],
            warnings: [],
        };
    },
});
