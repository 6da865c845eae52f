/** Under which the activities' answers, views and reminders are kept. */
export const BBB_COMPONENT = 'zqaModBigbluebuttonbn';
