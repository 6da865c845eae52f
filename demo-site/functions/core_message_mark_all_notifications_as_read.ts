/*
 * Marks the caller's unread notifications as read, and refuses to do so for another user.
 */
import { notifications } from '../content/notifications';
import { now } from '../kit/clock';
import { noPermission } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { bool, int } from '../kit/types';

export default defineFunction({
    parameters: { useridto: int(), useridfrom: int().default(0), timecreatedto: int().default(0) },
    answer: bool(),
    run({ useridto }, { site, user }) {
        if (useridto !== user.id) {
            throw noPermission('Read the notifications of others');
        }

        // Selecting on timeread 0 keeps the times of notifications read earlier; without it they
        // would be overwritten with the current time.
        for (const notification of site.rows(notifications).where({ user: user.id, timeread: 0 })) {
            notification.timeread = now();
        }

        return true;
    },
});
