/*
 * Turns the replies stored on the device into posts, so that a discussion can list them beside
 * those of the site. The rows are read and converted one by one, and each post keeps its row. The
 * negative id given on the way is what marks a post as waiting, and the kept row is what is later
 * compared with the site's posts.
 */
import { hasSameWords } from '@core/classes/outbox/same-text';
import { CoreUser } from '@core/features/user/services/user';
import { ignoreErrors } from '@core/utils/promises';
import type { ForumOfflineReplyRow } from '../services/database/offline';
import { AddonModForumOffline, readOptions } from '../services/forum-offline';
import type { ForumPostRecord } from '../services/types';

/** A reply that waits, in the form in which posts are shown. */
export interface OfflineReply extends ForumPostRecord {
    row: ForumOfflineReplyRow;
}

export function isOfflineReply(post: ForumPostRecord): post is OfflineReply {
    return post.id < 0;
}

export async function readOfflineReplies(discussionId: number): Promise<OfflineReply[]> {
    // A failed read counts as no replies, so the caller can still go on with the site's posts.
    const rows = await ignoreErrors(AddonModForumOffline.getDiscussionReplies(discussionId), []);

    return Promise.all(rows.map(convert));
}

/** Finds the post that a waiting reply has become on the site. */
export function findSentReply({ row }: OfflineReply, posts: ForumPostRecord[]): ForumPostRecord | undefined {
    // The site's id isn't known here, so parent, author and words have to match; of several
    // matches the last in the list is taken.
    return posts
        .filter(
            post =>
                !isOfflineReply(post) &&
                post.parentid === row.postid &&
                post.author.id === row.userid &&
                hasSameWords(post.message, row.message),
        )
        .at(-1);
}

async function convert(row: ForumOfflineReplyRow): Promise<OfflineReply> {
    const [files, author] = await Promise.all([
        ignoreErrors(AddonModForumOffline.getFiles(row), []),
        ignoreErrors(CoreUser.getProfile(row.userid, row.courseid, true)),
    ]);

    // A row created at 1700000000 gets the id -1700000000. With timecreated false, sortPosts puts
    // it behind all posts that have a time.
    return {
        row,
        id: -row.timecreated,
        discussionid: row.discussionid,
        parentid: row.postid,
        hasparent: true,
        author: {
            id: row.userid,
            fullname: author?.fullname,
            urls: { profileimage: author?.profileimageurl },
        },
        timecreated: false,
        subject: row.subject,
        message: row.message,
        attachments: files,
        capabilities: { reply: false, edit: true, delete: true },
        unread: false,
        isprivatereply: !!readOptions(row).private,
        tags: [],
    };
}
