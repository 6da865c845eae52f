import type { RatingInfo } from '@core/features/rating/services/types';
import type { TagItem } from '@core/features/tag/services/types';
import type { ActivityInstance } from '@core/features/course/classes/activity-service';
import type { FileItem, RemoteFileInfo } from '@core/services/file-helper';
import type { ForumOfflineDiscussionRow } from './database/offline';

export interface ForumRecord extends ActivityInstance {
    cmid: number;

    /** Such as "news" for announcements, "single" for one discussion only, or "qanda" for questions. */
    type: string;

    /** Seconds; 0 for none. */
    duedate?: number;

    /** Seconds; 0 for none. Nobody can write after it. */
    cutoffdate?: number;

    /** Whether the site keeps which posts the user has read. Older sites don't tell. */
    istracked?: boolean;
    unreadpostscount?: number;
    cancreatediscussions?: boolean;

    /** How many files a post may have, and how many bytes each. 0 bytes for the course's own limit. */
    maxattachments?: number;
    maxbytes?: number;

    /** Of the ratings of posts: their scale, and what becomes of them. */
    scale?: number;
    assessed?: number;
}

/** A discussion as its forum lists it. */
export interface ForumDiscussionRecord {
    /** Of its first post. */
    id: number;

    /** The discussion's own id. */
    discussion: number;
    parent: number;
    subject: string;

    /** Markup. */
    message?: string;
    userid: number;
    userfullname: string | false;
    userpictureurl?: string;

    /** Who has written last, and when, in seconds. */
    usermodified: number;
    usermodifiedfullname: string;
    usermodifiedpictureurl?: string;
    timemodified: number;
    created?: number;
    groupid: number;
    groupname?: string;
    numreplies: number;
    numunread: number;
    pinned: boolean;
    locked: boolean;
    starred?: boolean;
    canreply?: boolean;
    canlock?: boolean;
    canfavourite?: boolean;
}

export interface ForumPostRecord {
    /** Negative for a reply that the site doesn't have yet. */
    id: number;
    discussionid: number;

    /** The post that it answers. */
    parentid?: number;
    hasparent: boolean;
    author: {
        id?: number;
        fullname?: string;
        urls?: { profileimage?: string };
        groups?: { id?: number; name: string }[];
    };

    /** Seconds. */
    timecreated: number | false;
    subject: string;

    /** What the site proposes for answers. */
    replysubject?: string;

    /** Markup. */
    message: string;
    messageinlinefiles?: RemoteFileInfo[];

    /** Files of the device only where the post waits to be sent. */
    attachments?: FileItem[];
    capabilities: { reply: boolean; edit?: boolean; delete?: boolean; canreplyprivately?: boolean };
    unread: boolean;

    /** Only its author, its reader and the teachers see it. */
    isprivatereply: boolean;
    isdeleted?: boolean;
    tags: TagItem[];
}

export interface ForumPosts {
    posts: ForumPostRecord[];

    /** Where the discussion is. Older sites don't tell. */
    forumid?: number;
    courseid?: number;
    ratinginfo?: RatingInfo;
}

/** What the user may do in a forum. Empty on sites that don't tell. */
export type ForumAccessInformation = Partial<Record<`can${string}`, boolean>>;

export interface ForumCanAddDiscussionResult {
    status: boolean;
    canpindiscussions: boolean;
    cancreateattachment: boolean;
}

/** Missing as long as the site hasn't told them. */
export type ForumRights = [permissions?: ForumCanAddDiscussionResult, access?: ForumAccessInformation];

export interface ForumSortOrder {
    /** Language key. */
    label: string;
    value: number;
}

export interface ForumDiscussionsPage {
    discussions: ForumDiscussionRecord[];
    canLoadMore: boolean;
}

/** Which discussion something is about. */
export interface ForumDiscussionRef {
    forumId: number;
    discussionId: number;
    cmId: number;
}

declare module '@core/singletons/events' {
    interface CoreEventsData {
        /** The user has started a discussion, or taken one back. */
        addon_mod_forum_new_discussion: {
            forumId: number;
            cmId: number;

            /** Those that the site has already. */
            discussionIds?: number[];

            /** Of the one that waits on the device, in milliseconds. */
            discTimecreated?: number;

            /** Missing for all participants, and for several groups. */
            groupId?: number;
        };
        /** The user has written, changed or taken back a reply. */
        addon_mod_forum_reply_discussion: ForumDiscussionRef;
        addon_mod_forum_change_discussion_status: ForumDiscussionRef & {
            locked?: boolean;
            pinned?: boolean;
            starred?: boolean;
            deleted?: boolean;
            post?: ForumPostRecord;
        };
        /** The site has a discussion that was on the device. */
        addon_mod_forum_discussion_sent: { row: ForumOfflineDiscussionRow; discussionId?: number };
        addon_mod_forum_autom_synced: {
            siteId: string;
            syncId: string;
            forumId: number;
            userId: number;

            /** Missing for new discussions. */
            discussionId?: number;
            warnings: string[];
        };
        addon_mod_forum_mark_read: { courseId: number; moduleId: number; discussionId: number };
    }
}
