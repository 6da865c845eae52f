/*
 * Answers a request for a new password, by username or e-mail address. It changes nothing and
 * sends no message; the status and notice are all there is.
 */
import { definePublicFunction } from '../kit/function';
import { invalidParameter } from '../kit/errors';
import { text, warnings } from '../kit/types';

export default definePublicFunction({
    parameters: { username: text().default(''), email: text().default('') },
    answer: { status: text(), notice: text(), warnings: warnings() },
    run({ username, email }, { site }) {
        // Both parameters default to an empty string, so their absence is noticed here and not by
        // the types.
        if (!username && !email) {
            throw invalidParameter('username or email => one of them is needed');
        }

        // Only a username is looked up. A request with just an e-mail address skips the next check
        // and gets the general answer.
        const user = username && site.users.first({ username });
        if (user && !user.email) {
            return {
                status: 'emailpasswordconfirmnoemail',
                notice: '<p>The user account you are attempting to access has no recorded email address.</p>',
                warnings: [],
            };
        }

        // The same for known and unknown people: nobody learns here who has an account.
        return {
            status: 'emailpasswordconfirmmaybesent',
            notice: '<p>If you supplied a correct username or email address then an email should have been sent to you.</p>',
            warnings: [],
        };
    },
});
