/*
 * Finds an issued badge by its unique hash.
 */
import { issuedBadges } from '../content/badges';
import { describeBadge, issuedBadgeRecord } from '../kit/badge-records';
import { defineFunction } from '../kit/function';
import { list, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: { hash: text() },
    answer: { badge: list(issuedBadgeRecord), warnings: warnings() },
    run({ hash }, call) {
        const issued = call.site.rows(issuedBadges).where({ uniquehash: hash });

        // An unknown hash is no error: the list is empty and a warning says why. The badge is a
        // list even when there is just one.
        return {
            badge: issued.map(row => describeBadge(call, row)),
            warnings: issued.length ? [] : [{ warningcode: 'badgenotfound', message: 'This badge does not exist.' }],
        };
    },
});
