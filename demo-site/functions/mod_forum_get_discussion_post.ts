/*
 * Answers with a single forum post, described for the calling user. The post leads to its
 * discussion and forum, which both the check and the description need.
 */
import { posts } from '../content/activities/forum';
import { noPermission } from '../kit/errors';
import { canSeePost, describePost, getDiscussionFor, postFields } from '../kit/forum';
import { defineFunction } from '../kit/function';
import { int, record, warnings } from '../kit/types';

export default defineFunction({
    parameters: { postid: int() },
    answer: { post: record(postFields), warnings: warnings() },
    run({ postid }, call) {
        const post = call.site.rows(posts).get(postid);
        const { discussion, forum } = getDiscussionFor(call, post.discussion);

        // Finding the discussion is not enough: a post can be hidden from a user who sees others
        // in the same discussion.
        if (!canSeePost(call, post, forum)) {
            throw noPermission('forum:viewdiscussion');
        }

        return { post: describePost(call, post, discussion, forum), warnings: [] };
    },
});
