/** Names forums among stored files, work that waits and reminders. */
export const FORUM_COMPONENT = 'zqaModForum';
