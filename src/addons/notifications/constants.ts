/** Path of the list in the main menu. */
export const NOTIFICATIONS_PAGE_NAME = 'notifications';

/** Below it: one that doesn't come from the list, such as a push. */
export const SINGLE_PAGE_NAME = 'notification';

/** Under which the pictures in notifications are kept. */
export const NOTIFICATIONS_COMPONENT = 'AddonNotifications';
