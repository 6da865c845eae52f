/*
 * Records that the caller declares a course complete, at most once per user and course.
 */
import { getCourseFor } from '../kit/access';
import { now } from '../kit/clock';
import { getCourseCriteria, selfCompletions } from '../kit/course-completion';
import { refusal } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { bool, int, warnings } from '../kit/types';

export default defineFunction({
    parameters: { courseid: int() },
    answer: { status: bool(), warnings: warnings() },
    run({ courseid }, { site, user }) {
        getCourseFor(site, user, courseid);

        // A course without any criteria yields undefined here and is refused like one that lacks
        // the self criterion.
        if (!getCourseCriteria(courseid)?.includes('self')) {
            throw refusal('noselfcompletioncriteria', 'There is no self completion in this course.');
        }
        // Must precede the add, because the existing row is the only sign of an earlier call.
        if (site.rows(selfCompletions).first({ course: courseid, user: user.id })) {
            throw refusal('useralreadymarkedcomplete', 'You have marked this course complete already.');
        }

        site.rows(selfCompletions).add({ course: courseid, user: user.id, time: now() });

        return { status: true, warnings: [] };
    },
});
