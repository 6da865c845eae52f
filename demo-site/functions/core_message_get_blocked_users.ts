/*
 * Lists the people the caller has blocked, each with a name and a picture for display. The
 * relations are looked up from the caller in `call`, so userid serves just for the check by
 * requireOwn and does not choose whose list is read.
 */
import { fullName } from '../content/people';
import { defineFunction } from '../kit/function';
import { getRelated, requireOwn } from '../kit/messages';
import { getPictureUrl } from '../kit/people';
import { int, list, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: { userid: int() },
    answer: {
        users: list({ id: int(), fullname: text(), profileimageurl: text().optional() }),
        warnings: warnings(),
    },
    run({ userid }, call) {
        requireOwn(call, userid);

        return {
            users: getRelated(call, 'block').map(user => ({
                id: user.id,
                fullname: fullName(user),
                profileimageurl: getPictureUrl(call.site, user),
            })),
            warnings: [],
        };
    },
});
