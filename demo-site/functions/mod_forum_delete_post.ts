/*
 * Deletes a forum post together with all replies below it. If the post opened its discussion, the
 * discussion goes too.
 */
import { discussions, type Post, posts } from '../content/activities/forum';
import { noPermission } from '../kit/errors';
import { canChange, getDiscussionFor } from '../kit/forum';
import { defineFunction } from '../kit/function';
import { bool, int, warnings } from '../kit/types';

export default defineFunction({
    parameters: { postid: int() },
    answer: { status: bool(), warnings: warnings() },
    run({ postid }, call) {
        const rows = call.site.rows(posts);
        const post = rows.get(postid);
        const { discussion, forum } = getDiscussionFor(call, post.discussion);
        // Works from the bottom up: for post 5 with reply 6, which has reply 7, the rows go in the
        // order 7, 6, 5.
        const remove = ({ id }: Post): void => {
            rows.where({ parent: id }).forEach(remove);
            rows.remove({ id });
        };

        if (!canChange(call, post, forum)) {
            throw noPermission('forum:deleteanypost');
        }
        remove(post);
        // A parent of 0 means the opening post, so no posts of the thread remain under it and the
        // discussion row would be left empty.
        if (!post.parent) {
            call.site.rows(discussions).remove({ id: discussion.id });
        }

        return { status: true, warnings: [] };
    },
});
