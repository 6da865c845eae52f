/*
 * Records that the caller agrees to the site policy. Agreeing again changes nothing and gives a
 * false status with a warning, not an error.
 */
import { defineFunction } from '../kit/function';
import { bool, warnings } from '../kit/types';

export default defineFunction({
    parameters: {},
    answer: { status: bool(), warnings: warnings() },
    run(_, { user }) {
        if (user.policyagreed) {
            const message = 'The user has already agreed to the site policy';

            return {
                status: false,
                warnings: [{ item: 'user', itemid: user.id, warningcode: 'alreadyagreed', message }],
            };
        }

        user.policyagreed = true;

        return { status: true, warnings: [] };
    },
});
