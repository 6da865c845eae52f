/** How a forum's discussions are sorted. The site calls it "sortorder". */
export const FORUM_SORT_ORDERS = {
    LASTPOST_DESC: 1,
    LASTPOST_ASC: 2,
    CREATED_DESC: 3,
    CREATED_ASC: 4,
    REPLIES_DESC: 5,
    REPLIES_ASC: 6,
} as const;

/** The user's preference that holds one of them. */
export const FORUM_SORT_ORDER_PREFERENCE = 'forum_discussionlistsortorder';

/** The user's preference for the order of posts, see `FORUM_DISPLAY_MODES`. */
export const FORUM_DISPLAY_MODE_PREFERENCE = 'forum_displaymode';

export const FORUM_DISPLAY_MODES = {
    FLAT_NEWEST: -1,
    FLAT_OLDEST: 1,
    THREADED: 2,
    NESTED: 3,
} as const;

/** The group of what is written for everybody. */
export const FORUM_ALL_PARTICIPANTS = -1;

/** What the site wants to hear to lock a discussion, and to open it again. */
export const FORUM_LOCK_STATES = { LOCKED: 0, OPEN: 1 } as const;

/** The plug-in and the area that ratings of posts belong to. */
export const FORUM_RATINGS = { COMPONENT: 'mod_forum', AREA: 'post' } as const;

/** The kind of tagged things that posts are, as "component/type". */
export const FORUM_POST_TAG_AREA = 'mod_forum/forum_posts';
