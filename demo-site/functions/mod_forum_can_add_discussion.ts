/*
 * Tells a client what the user may do when starting a discussion in a forum. The group matters
 * only for the status, which uses the same check as adding a discussion; pinning depends on being
 * a teacher of the forum's course.
 */
import { FORUM_ALL_PARTICIPANTS } from '../../src/core/site-protocol/forum';
import { isTeacher } from '../kit/access';
import { canStartDiscussion, getForumFor } from '../kit/forum';
import { defineFunction } from '../kit/function';
import { bool, int, warnings } from '../kit/types';

export default defineFunction({
    parameters: { forumid: int(), groupid: int().default(FORUM_ALL_PARTICIPANTS) },
    answer: { status: bool(), canpindiscussions: bool(), cancreateattachment: bool(), warnings: warnings() },
    run({ forumid, groupid }, call) {
        const forum = getForumFor(call, forumid);

        return {
            status: canStartDiscussion(call, forum, groupid),
            canpindiscussions: isTeacher(call.site, call.user, forum.course),
            cancreateattachment: true,
            warnings: [],
        };
    },
});
