/*
 * Stars a discussion for the calling user or takes the star away. A star is a row that joins a
 * discussion and a user, so there is no flag to change.
 */
import { stars } from '../content/activities/forum';
import { getDiscussionFor } from '../kit/forum';
import { defineFunction } from '../kit/function';
import { bool, int, record } from '../kit/types';

export default defineFunction({
    parameters: { discussionid: int(), targetstate: bool() },
    answer: { id: int(), userstate: record({ subscribed: bool(), favourited: bool() }) },
    run({ discussionid, targetstate }, call) {
        // The result is not needed; the lookup runs for the caller before any star is written.
        getDiscussionFor(call, discussionid);

        const star = { discussion: discussionid, user: call.user.id };
        if (targetstate) {
            // The pair is both key and content of the row.
            call.site.rows(stars).put(star, star);
        } else {
            call.site.rows(stars).remove(star);
        }

        return { id: discussionid, userstate: { subscribed: true, favourited: targetstate } };
    },
});
