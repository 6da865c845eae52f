/*
 * Lists the discussions of a forum with their first and last posts, reply counts and unread
 * counts. Visible posts are grouped by discussion, each discussion is summed up in one record, and
 * the records are sorted, cut to a page and turned into the answer. Counts and sorting thus rest
 * on the posts that this user may see.
 */
import { FORUM_SORT_ORDERS } from '../../src/core/site-protocol/forum';
import { CoreTextFormat } from '../../src/core/site-protocol/text-format';
import { type Discussion, discussions, type Post, posts, readPosts } from '../content/activities/forum';
import { fullName } from '../content/people';
import { isTeacher } from '../kit/access';
import {
    canChange,
    canReply,
    canSeeDiscussion,
    canSeePost,
    getForumContext,
    getForumFor,
    isStarred,
} from '../kit/forum';
import { defineFunction } from '../kit/function';
import { getPictureUrl } from '../kit/people';
import { bool, int, list, text, warnings } from '../kit/types';

/**
 * Holds what sorting and the answer both need, so the posts of a discussion are gone through once
 * and not again in each comparison.
 */
interface Listed {
    discussion: Discussion;
    first: Post;
    last: Post;
    /**
     * Visible posts without the first one: four posts give 3.
     */
    replies: number;
    /**
     * Posts by others that the user has not read yet; own posts are left out.
     */
    unread: number;
}

const { LASTPOST_DESC, LASTPOST_ASC, CREATED_DESC, CREATED_ASC, REPLIES_DESC, REPLIES_ASC } = FORUM_SORT_ORDERS;

/**
 * Maps each sort order of the protocol to its comparison. These compare only the chosen value;
 * pinned discussions and ties are handled where the list is sorted.
 */
const SORTS: Record<number, (a: Listed, b: Listed) => number> = {
    [LASTPOST_DESC]: (a, b) => b.last.created - a.last.created,
    [LASTPOST_ASC]: (a, b) => a.last.created - b.last.created,
    [CREATED_DESC]: (a, b) => b.first.created - a.first.created,
    [CREATED_ASC]: (a, b) => a.first.created - b.first.created,
    [REPLIES_DESC]: (a, b) => b.replies - a.replies,
    [REPLIES_ASC]: (a, b) => a.replies - b.replies,
};

export default defineFunction({
    parameters: {
        forumid: int(),
        sortorder: int().default(LASTPOST_DESC),
        page: int().default(-1),
        perpage: int().default(0),
        groupid: int().default(0),
    },
    answer: {
        discussions: list({
            id: int(),
            name: text(),
            groupid: int(),
            timemodified: int(),
            usermodified: int(),
            discussion: int(),
            parent: int(),
            userid: int(),
            created: int(),
            subject: text(),
            message: text(),
            messageformat: int(),
            userfullname: text(),
            usermodifiedfullname: text(),
            userpictureurl: text(),
            usermodifiedpictureurl: text(),
            numreplies: int(),
            numunread: int(),
            pinned: bool(),
            locked: bool(),
            starred: bool(),
            canreply: bool(),
            canlock: bool(),
            canfavourite: bool(),
        }),
        warnings: warnings(),
    },
    run({ forumid, sortorder, page, perpage, groupid }, call) {
        const { site, user } = call;
        const forum = getForumFor(call, forumid);
        // Groups the posts in one pass, in the order of the rows. Posts of other forums may end up
        // in the map too, but they are not used, since only discussions of this forum are looked
        // up in it.
        const postsOf = new Map<number, Post[]>();
        for (const post of site.rows(posts).all.filter(post => canSeePost(call, post, forum))) {
            // The first post of a discussion finds no list and starts one; later posts are pushed
            // to that list, and setting it again changes nothing.
            const others = postsOf.get(post.discussion);
            others?.push(post);
            postsOf.set(post.discussion, others ?? [post]);
        }
        // Collected once as a set, so that counting unread posts does not search the rows again
        // for each post.
        const read = new Set(
            site
                .rows(readPosts)
                .where({ user: user.id })
                .map(({ post }) => post),
        );

        // A group id of 0 keeps all groups. Pinned discussions come first in every sort order,
        // with a missing pin counted as 0. Then the chosen order applies, and equal ones are
        // settled by the higher id, which keeps pages from overlapping when values are the same.
        const listed = site
            .rows(discussions)
            .where({ forum: forumid })
            .filter(discussion => canSeeDiscussion(call, discussion) && (!groupid || discussion.group === groupid))
            .map((discussion): Listed => {
                const own = postsOf.get(discussion.id) ?? [];

                // The first post is the earliest in row order, not by time, so an opening post has
                // to be stored before its replies. For the last post, equal times go to the later
                // row: with posts created at 10, 20 and 20, the third is taken.
                return {
                    discussion,
                    first: own[0],
                    last: own.reduce((last, post) => (post.created >= last.created ? post : last)),
                    replies: own.length - 1,
                    unread: own.filter(post => post.user !== user.id && !read.has(post.id)).length,
                };
            })
            .sort(
                (a, b) =>
                    Number(!!b.discussion.pinned) - Number(!!a.discussion.pinned) ||
                    SORTS[sortorder](a, b) ||
                    b.discussion.id - a.discussion.id,
            );
        // Pages count from 0: page 1 with 10 per page takes entries 10 to 19. A negative page or a
        // page size of 0, which are the defaults, gives the whole list.
        const shown = page >= 0 && perpage ? listed.slice(page * perpage, (page + 1) * perpage) : listed;

        return {
            discussions: shown.map(({ discussion, first, last, replies, unread }) => {
                const [author, lastAuthor] = [site.users.get(first.user), site.users.get(last.user)];

                // Here id is that of the first post, while discussion holds the id of the
                // discussion itself; clients need the second one to ask for its posts. Locking
                // needs both a teacher and the right to change the first post.
                return {
                    id: first.id,
                    name: call.html(first.subject),
                    groupid: discussion.group,
                    timemodified: last.created,
                    usermodified: last.user,
                    discussion: discussion.id,
                    parent: 0,
                    userid: first.user,
                    created: first.created,
                    subject: call.html(first.subject),
                    message: call.html(first.message, `${getForumContext(forum)}/mod_forum/post/${first.id}`),
                    messageformat: CoreTextFormat.FORMAT_HTML,
                    userfullname: fullName(author),
                    usermodifiedfullname: fullName(lastAuthor),
                    userpictureurl: getPictureUrl(site, author),
                    usermodifiedpictureurl: getPictureUrl(site, lastAuthor),
                    numreplies: replies,
                    numunread: unread,
                    pinned: !!discussion.pinned,
                    locked: !!discussion.locked,
                    starred: isStarred(call, discussion.id),
                    canreply: canReply(call, discussion, forum),
                    canlock: isTeacher(site, user, forum.course) && canChange(call, first, forum),
                    canfavourite: true,
                };
            }),
            warnings: [],
        };
    },
});
