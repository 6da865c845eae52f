/** Names choices among stored files, work that waits and reminders. */
export const CHOICE_COMPONENT = 'zqaModChoice';
