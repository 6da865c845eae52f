/** Which notifications a read asks for. Older sites don't know both at once. */
export const NOTIFICATIONS_READ_TYPE = { UNREAD: 0, READ: 1, BOTH: 2 } as const;

/** The site's page with all notifications. */
export const NOTIFICATIONS_PAGE = '/message/output/popup/notifications.php';

export const NOTIFICATION_PREFERENCES_PAGE = '/message/notificationpreferences.php';

/** The way of delivery that sends to phones. */
export const PUSH_PROCESSOR = 'airnotifier';
