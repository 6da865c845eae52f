import { definePublicFunction } from '../kit/function';
import { invalidParameter } from '../kit/errors';
import { text, warnings } from '../kit/types';

export default definePublicFunction({
    parameters: { username: text().default(''), email: text().default('') },
    answer: { status: text(), notice: text(), warnings: warnings() },
    run({ username, email }) {
        if (!username && !email) {
            throw invalidParameter('username or email => one of them is needed');
        }

        // The same for known and unknown people: nobody learns here who has an account.
        return {
            status: 'emailpasswordconfirmmaybesent',
            notice: '<p>If you supplied a correct username or email address then an email should have been sent to you.</p>',
            warnings: [],
        };
    },
});
