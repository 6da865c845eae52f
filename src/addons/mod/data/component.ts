/** Names databases among stored files, work that waits and reminders. */
export const DATA_COMPONENT = 'zqaModData';
