/** Names assignments among stored files, work that waits and reminders. */
export const ASSIGN_COMPONENT = 'zqaModAssign';
