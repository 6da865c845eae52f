/** Names wikis among stored files, work that waits and reminders. */
export const WIKI_COMPONENT = 'zqaModWiki';
