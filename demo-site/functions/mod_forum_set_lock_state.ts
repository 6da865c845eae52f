/*
 * Locks or unlocks a discussion, which only a teacher of the forum's course may do. The course
 * comes from the forum of the discussion that was looked up.
 */
import { FORUM_LOCK_STATES } from '../../src/core/site-protocol/forum';
import { isTeacher } from '../kit/access';
import { noPermission } from '../kit/errors';
import { getDiscussionFor } from '../kit/forum';
import { defineFunction } from '../kit/function';
import { bool, int, record } from '../kit/types';

export default defineFunction({
    parameters: { forumid: int(), discussionid: int(), targetstate: int() },
    answer: { id: int(), locked: bool(), times: record({ locked: int() }) },
    run({ discussionid, targetstate }, call) {
        const { discussion, forum } = getDiscussionFor(call, discussionid);

        if (!isTeacher(call.site, call.user, forum.course)) {
            throw noPermission('forum:lock');
        }
        // Changes the discussion object in place. Any target other than LOCKED unlocks, and the
        // result is a plain boolean that goes straight into the answer.
        discussion.locked = targetstate === FORUM_LOCK_STATES.LOCKED;

        return { id: discussionid, locked: discussion.locked, times: { locked: 0 } };
    },
});
