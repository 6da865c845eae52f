/*
 * Records that the caller has viewed a lesson, by marking its course module as viewed. Access is
 * checked with the password first, so a refused call leaves no mark.
 */
import { getModuleFor } from '../kit/access';
import { getModuleId } from '../kit/activities';
import { markViewed } from '../kit/completion';
import { defineFunction } from '../kit/function';
import { getLessonFor, requireAccess } from '../kit/lessons/attempts';
import { bool, int, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: { lessonid: int(), password: text().default('') },
    answer: { status: bool(), warnings: warnings() },
    run({ lessonid, password }, call) {
        const { site, user } = call;
        requireAccess(call, getLessonFor(call, lessonid), password, true);
        // The lesson id is not the module id, so it is translated before the module is fetched.
        markViewed(site, user, getModuleFor(site, user, getModuleId('lesson', lessonid)));

        return { status: true, warnings: [] };
    },
});
