/*
 * Finds users whose full name contains the search text, ignoring case. The caller is left out, an
 * empty text matches everybody else, and being a contact is not required.
 */
import { fullName } from '../content/people';
import { defineFunction } from '../kit/function';
import { getPictureUrl } from '../kit/people';
import { bool, int, list, text } from '../kit/types';

export default defineFunction({
    parameters: { searchtext: text(), onlymycourses: bool().default(false) },
    answer: list({ id: int(), fullname: text(), profileimageurl: text().optional() }),
    run({ searchtext }, { site, user }) {
        return site.users.all
            .filter(other => other.id !== user.id && fullName(other).toLowerCase().includes(searchtext.toLowerCase()))
            .map(other => ({ id: other.id, fullname: fullName(other), profileimageurl: getPictureUrl(site, other) }));
    },
});
