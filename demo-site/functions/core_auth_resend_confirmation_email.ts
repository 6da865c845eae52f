/*
 * Accepts a request to send the confirmation message again, for somebody who has registered but
 * not confirmed. No message is sent.
 */
import { refusal } from '../kit/errors';
import { definePublicFunction } from '../kit/function';
import { bool, text, warnings } from '../kit/types';

export default definePublicFunction({
    parameters: { username: text(), password: text(), redirect: text().default('') },
    answer: { status: bool(), warnings: warnings() },
    run({ username, password }, { site }) {
        // Both values must match the same user, so an unknown name and a wrong password get the
        // same refusal.
        const user = site.users.first({ username, password });

        if (!user) {
            throw refusal('invalidlogin', 'Invalid login, please try again');
        }
        if (user.confirmed) {
            throw refusal('alreadyconfirmed', 'Registration has already been confirmed');
        }

        return { status: true, warnings: [] };
    },
});
