/** Names of the feature's events. They stand apart, for those who only listen. */
export const AddonNotificationsEvents = {
    /** Some were read: the one with the id, or all of them. */
    READ_CHANGED: 'addon_notifications_read_changed_event',

    /** It is time to look for new ones. */
    READ_CRON: 'addon_notifications_read_cron_event',
} as const;

export interface NotificationsReadData {
    id?: number;

    /** Seconds. */
    time: number;
    siteId?: string;
}
