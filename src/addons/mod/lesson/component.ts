/** Names lessons among stored files, answers that wait, blocks and reminders. */
export const LESSON_COMPONENT = 'zqaModLesson';
