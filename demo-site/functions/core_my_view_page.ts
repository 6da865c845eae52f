/*
 * Sets the caller's last access to the current time, whichever of the two pages was named.
 */
import { now } from '../kit/clock';
import { defineFunction } from '../kit/function';
import { bool, oneOf, warnings } from '../kit/types';

export default defineFunction({
    parameters: { page: oneOf('dashboard', 'my') },
    answer: { status: bool(), warnings: warnings() },
    run(_, { user }) {
        user.lastaccess = now();

        return { status: true, warnings: [] };
    },
});
