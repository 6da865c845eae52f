/*
 * Pins or unpins a discussion for teachers of the forum's course. Pinned ones come first in the
 * list of discussions, whatever its sort order.
 */
import { isTeacher } from '../kit/access';
import { noPermission } from '../kit/errors';
import { getDiscussionFor } from '../kit/forum';
import { defineFunction } from '../kit/function';
import { bool, int } from '../kit/types';

export default defineFunction({
    parameters: { discussionid: int(), targetstate: int() },
    answer: { id: int(), pinned: bool() },
    run({ discussionid, targetstate }, call) {
        const { discussion, forum } = getDiscussionFor(call, discussionid);

        if (!isTeacher(call.site, call.user, forum.course)) {
            throw noPermission('forum:pindiscussions');
        }
        // Only 1 pins; every other number, such as 0 or 2, unpins.
        discussion.pinned = targetstate === 1;

        return { id: discussionid, pinned: discussion.pinned };
    },
});
