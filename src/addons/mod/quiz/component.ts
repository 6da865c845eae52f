/** Names quizzes among stored files, answers that wait, blocks and reminders. */
export const QUIZ_COMPONENT = 'zqaModQuiz';
