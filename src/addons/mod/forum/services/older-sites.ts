/*
 * Brings what sites send into the forms that the app works with: flat old posts into nested ones,
 * and the tags of posts into common tags. Both functions return a new object and leave the one
 * they got unchanged. Old posts are typed with common tags already, so translateTags isn't meant
 * for them.
 */
import type { RemoteFileInfo } from '@core/services/file-helper';
import { CoreUrlUtils } from '@core/services/utils/url';
import type { TagItem } from '@core/features/tag/services/types';
import type { ForumPostRecord } from './types';

/** A post as sites send it that lack `mod_forum_get_discussion_posts`. */
export interface OldPostRecord {
    id: number;
    discussion: number;
    /**
     * With 0 the post has no parent, and hasparent becomes false.
     */
    parent: number;
    userid: number;
    userfullname: string;
    userpictureurl?: string;
    created: number;
    subject: string;
    message: string;
    messageinlinefiles?: RemoteFileInfo[];
    attachments?: RemoteFileInfo[];
    canreply: boolean;
    /**
     * Turned round into unread, so a missing value counts as unread.
     */
    postread: boolean;
    isprivatereply?: boolean;
    tags?: TagItem[];
    /**
     * Becomes a group just where it is a string; with null the author gets no groups.
     */
    groupname?: unknown;
}

export function translateOldPost(post: OldPostRecord): ForumPostRecord {
    return {
        id: post.id,
        discussionid: post.discussion,
        parentid: post.parent,
        hasparent: !!post.parent,
        author: {
            id: post.userid,
            fullname: post.userfullname,
            urls: { profileimage: post.userpictureurl },
            ...(typeof post.groupname === 'string' && { groups: [{ name: post.groupname }] }),
        },
        timecreated: post.created,
        subject: post.subject,
        message: post.message,
        messageinlinefiles: post.messageinlinefiles,
        attachments: post.attachments,
        capabilities: { reply: !!post.canreply },
        unread: !post.postread,
        isprivatereply: !!post.isprivatereply,
        tags: post.tags ?? [],
    };
}

/** A tag as the functions for posts send it. */
interface PostTag {
    /** Of its use with this post. */
    id: number;
    /**
     * Becomes the id: a tag with id 40 and tagid 7 turns into id 7 with taginstanceid 40.
     */
    tagid: number;
    isstandard: boolean;
    displayname: string;
    flag: boolean;
    urls: { view?: string };
}

/** Gives the post's tags the form that all others have. */
export function translateTags(post: ForumPostRecord): ForumPostRecord {
    // The type claims the common form before the tags have it, hence the cast. A second pass over
    // the same post would fail, since translated tags have no urls.
    const tags = (post.tags ?? []) as unknown as PostTag[];

    return {
        ...post,
        tags: tags.map(tag => {
            // Collection and context are found just in the link: "?tc=1&from=25" gives 1 and 25. A
            // missing value becomes NaN and then undefined, and so does 0.
            const { tc, from } = CoreUrlUtils.extractUrlParams(tag.urls.view ?? '');

            return {
                id: tag.tagid,
                taginstanceid: tag.id,
                flag: Number(tag.flag),
                isstandard: tag.isstandard,
                rawname: tag.displayname,
                name: tag.displayname,
                tagcollid: Number(tc) || undefined,
                taginstancecontextid: Number(from) || undefined,
            };
        }),
    };
}
