import type { SiteSchema } from '@core/services/sites/schemas';

export const DISCUSSIONS_TABLE = 'addon_mod_forum_discussions';
export const REPLIES_TABLE = 'addon_mod_forum_replies';

const COMMON_COLUMNS = [
    { name: 'forumid', type: 'INTEGER' },
    { name: 'name', type: 'TEXT' },
    { name: 'courseid', type: 'INTEGER' },
    { name: 'subject', type: 'TEXT' },
    { name: 'message', type: 'TEXT' },
    { name: 'options', type: 'TEXT' },
    { name: 'userid', type: 'INTEGER' },
    { name: 'timecreated', type: 'INTEGER' },
] as const;

/** Discussions and replies that wait to be sent: of each user, one reply to each post. */
export const OFFLINE_SITE_SCHEMA: SiteSchema = {
    name: 'AddonModForumOfflineProvider',
    version: 1,
    tables: [
        {
            name: DISCUSSIONS_TABLE,
            columns: [...COMMON_COLUMNS, { name: 'groupid', type: 'INTEGER' }],
            primaryKeys: ['forumid', 'userid', 'timecreated'],
        },
        {
            name: REPLIES_TABLE,
            columns: [
                ...COMMON_COLUMNS,
                { name: 'postid', type: 'INTEGER' },
                { name: 'discussionid', type: 'INTEGER' },
            ],
            primaryKeys: ['postid', 'userid'],
        },
    ],
};

type OfflinePostRow = {
    forumid: number;

    /** Of the forum. */
    name: string;
    courseid: number;
    subject: string;

    /** HTML. */
    message: string;

    /** `OfflinePostOptions` in JSON. */
    options: string;
    userid: number;

    /** Milliseconds. Tells discussions of the same forum apart. */
    timecreated: number;
};

export type ForumOfflineDiscussionRow = OfflinePostRow & { groupid: number };
export type ForumOfflineReplyRow = OfflinePostRow & {
    /** The post that it answers. */
    postid: number;
    discussionid: number;
};
