/** Names workshops among stored files, work that waits and reminders. */
export const WORKSHOP_COMPONENT = 'zqaModWorkshop';
