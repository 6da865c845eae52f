/*
 * Lists the badges issued to a user, the latest first, if wanted for one course only.
 */
import { badges, issuedBadges } from '../content/badges';
import { describeBadge, issuedBadgeRecord } from '../kit/badge-records';
import { defineFunction } from '../kit/function';
import { bool, int, list, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: {
        userid: int().default(0),
        courseid: int().default(0),
        page: int().default(0),
        perpage: int().default(0),
        search: text().default(''),
        onlypublic: bool().default(false),
    },
    answer: { badges: list(issuedBadgeRecord), warnings: warnings() },
    // A userid of 0 means the caller and a courseid of 0 means no filter by course. The course is
    // stored with the badge and not with its issue, hence the lookup in badges for each row.
    run: ({ userid, courseid }, call) => ({
        badges: call.site
            .rows(issuedBadges)
            .where({ user: userid || call.user.id })
            .filter(({ badge }) => !courseid || call.site.rows(badges).get(badge).course === courseid)
            .sort((a, b) => b.dateissued - a.dateissued)
            .map(issued => describeBadge(call, issued)),
        warnings: [],
    }),
});
