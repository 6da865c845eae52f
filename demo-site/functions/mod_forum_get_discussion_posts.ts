/*
 * Lists the posts of one discussion that the user may see, ordered by creation time. Posts are
 * filtered first, and both the descriptions and the ratings are built from that same filtered
 * list.
 */
import { posts } from '../content/activities/forum';
import { canSeePost, describePost, getDiscussionFor, getForumContext, postFields, RATINGS } from '../kit/forum';
import { defineFunction } from '../kit/function';
import { describeRatings, ratingInfo } from '../kit/ratings';
import { int, list, oneOf, warnings } from '../kit/types';

export default defineFunction({
    parameters: {
        discussionid: int(),
        sortby: oneOf('id', 'created', 'modified').default('created'),
        sortdirection: oneOf('ASC', 'DESC').default('DESC'),
    },
    answer: { posts: list(postFields), forumid: int(), courseid: int(), ratinginfo: ratingInfo, warnings: warnings() },
    run({ discussionid, sortdirection }, call) {
        const { discussion, forum } = getDiscussionFor(call, discussionid);
        // Newest posts come first unless ASC is asked for. For posts created at 10 and 30 the
        // difference is -20, which puts 10 first; DESC turns it into 20 and puts 30 first.
        const shown = call.site
            .rows(posts)
            .where({ discussion: discussionid })
            .filter(post => canSeePost(call, post, forum))
            .sort((a, b) => (a.created - b.created) * (sortdirection === 'ASC' ? 1 : -1));

        // Rating details are added only for a forum with a non-zero assessed value, as spreading 0
        // or undefined adds no key. They cover the ids of the shown posts, so hidden posts are
        // left out.
        return {
            posts: shown.map(post => describePost(call, post, discussion, forum)),
            forumid: forum.id,
            courseid: forum.course,
            ...(forum.assessed && {
                ratinginfo: describeRatings(
                    call,
                    RATINGS,
                    shown.map(({ id }) => id),
                    getForumContext(forum),
                ),
            }),
            warnings: [],
        };
    },
});
