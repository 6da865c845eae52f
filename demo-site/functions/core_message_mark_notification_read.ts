/*
 * Marks one notification as read, provided that it belongs to the caller.
 */
import { notifications } from '../content/notifications';
import { now } from '../kit/clock';
import { noPermission } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { int, warnings } from '../kit/types';

export default defineFunction({
    parameters: { notificationid: int(), timeread: int().default(0) },
    answer: { notificationid: int(), warnings: warnings() },
    run({ notificationid, timeread }, { site, user }) {
        const notification = site.rows(notifications).get(notificationid);

        if (notification.user !== user.id) {
            throw noPermission('Read the notifications of others');
        }

        // The first reading wins: a time already set is kept. Otherwise the given time is used,
        // and a timeread of 0 means now.
        notification.timeread ||= timeread || now();

        return { notificationid, warnings: [] };
    },
});
