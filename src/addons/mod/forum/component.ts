/** Names forums among stored files, work that waits and reminders. */
export const FORUM_COMPONENT = 'zqaModForum';

/** Where a course that is nothing but a forum has the pages of its discussions, below its contents. */
export const PATH_IN_COURSE = 'mod_forum/';
