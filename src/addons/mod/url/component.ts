/** Under which the activities' answers, views and reminders are kept. */
export const URL_COMPONENT = 'zqaModUrl';
