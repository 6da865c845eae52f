/*
 * Counts the caller's unread notifications, which are the rows whose timeread is still 0. Asking
 * for any other user is refused, even for an administrator.
 */
import { notifications } from '../content/notifications';
import { noPermission } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { int } from '../kit/types';

export default defineFunction({
    parameters: { useridto: int() },
    answer: int(),
    run({ useridto }, { site, user }) {
        if (useridto !== user.id) {
            throw noPermission('Count the notifications of others');
        }

        return site.rows(notifications).where({ user: user.id, timeread: 0 }).length;
    },
});
