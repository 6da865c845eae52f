/*
 * Trades the caller's private token for a key that signs a browser in, along with the address that
 * takes it. The token is compared with the caller's own, so another user's is refused too.
 */
import { refusal } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { text, warnings } from '../kit/types';

export default defineFunction({
    parameters: { privatetoken: text(/[a-z0-9]+/i) },
    answer: { key: text(), autologinurl: text(), warnings: warnings() },
    run({ privatetoken }, { site, user }) {
        if (privatetoken !== site.sessions.getPrivateToken(user)) {
            throw refusal('invalidprivatetoken', 'Invalid private token. Token should not be empty or passed via GET.');
        }

        return {
            key: site.sessions.createAutologinKey(user),
            autologinurl: `${site.url}/admin/tool/mobile/autologin.php`,
            warnings: [],
        };
    },
});
