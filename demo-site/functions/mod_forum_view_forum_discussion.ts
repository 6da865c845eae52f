/*
 * Marks the posts of a discussion as read by the calling user. The rows written here are the ones
 * that the unread counts of forums and discussions leave out.
 */
import { posts, readPosts } from '../content/activities/forum';
import { getDiscussionFor } from '../kit/forum';
import { defineFunction } from '../kit/function';
import { bool, int, warnings } from '../kit/types';

export default defineFunction({
    parameters: { discussionid: int() },
    answer: { status: bool(), warnings: warnings() },
    run({ discussionid }, call) {
        const { site, user } = call;
        getDiscussionFor(call, discussionid);

        for (const { id } of site.rows(posts).where({ discussion: discussionid })) {
            // Post and user together are the key, so each user has a separate read mark for a
            // post.
            site.rows(readPosts).put({ post: id, user: user.id }, { post: id, user: user.id });
        }

        return { status: true, warnings: [] };
    },
});
