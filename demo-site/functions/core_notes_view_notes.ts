/*
 * Confirms that the caller can enter the course and holds the right to view notes there. It stores
 * nothing, so the answer only tells that both checks were passed.
 */
import { getCourseFor, requireCapability } from '../kit/access';
import { defineFunction } from '../kit/function';
import { bool, int, warnings } from '../kit/types';

export default defineFunction({
    parameters: { courseid: int(), userid: int().default(0) },
    answer: { status: bool(), warnings: warnings() },
    run({ courseid }, { site, user }) {
        getCourseFor(site, user, courseid);
        requireCapability(site, user, 'notes:view', courseid);

        return { status: true, warnings: [] };
    },
});
