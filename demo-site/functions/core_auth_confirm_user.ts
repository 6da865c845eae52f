import { refusal } from '../kit/errors';
import { definePublicFunction } from '../kit/function';
import { bool, text, warnings } from '../kit/types';

/** The secret that the confirmation e-mail would carry. The demo site sends none, so it is the same for everybody. */
const SECRET = 'confirm';

export default definePublicFunction({
    parameters: { username: text(), secret: text() },
    answer: { success: bool(), warnings: warnings() },
    run({ username, secret }, { site }) {
        const user = site.users.first({ username });

        if (!user || secret !== SECRET) {
            throw refusal('invalidconfirmdata', 'Invalid confirmation data');
        }
        if (user.confirmed) {
            const message = 'Registration has already been confirmed';

            return {
                success: false,
                warnings: [{ item: username, itemid: 0, warningcode: 'alreadyconfirmed', message }],
            };
        }

        user.confirmed = true;

        return { success: true, warnings: [] };
    },
});
