/*
 * Checks that the caller may review the whole activity, then collects the students enrolled in its
 * course and describes the attempts of the requested page.
 */
import { enrolments } from '../content/courses';
import { defineFunction } from '../kit/function';
import { describeUserAttempts, getH5PActivityFor, requireReviewer, userAttempts } from '../kit/h5p';
import { int, list, text, warnings } from '../kit/types';

/** All participants of a course, page by page. */
export default defineFunction({
    parameters: {
        h5pactivityid: int(),
        sortorder: text().default('id ASC'),
        page: int().default(-1),
        perpage: int().default(0),
        firstinitial: text().default(''),
        lastinitial: text().default(''),
    },
    answer: { activityid: int(), usersattempts: list(userAttempts), warnings: warnings() },
    run({ h5pactivityid, page, perpage }, call) {
        const activity = getH5PActivityFor(call, h5pactivityid);
        // No user id is passed, as the question here is about everyone's attempts.
        requireReviewer(call, activity);

        const ids = call.site
            .rows(enrolments)
            .where({ course: activity.course, role: 'student' })
            .map(({ user }) => user);
        // The default page of -1 counts as 0. Page 2 with 10 per page starts at 20 and ends before
        // 30, while a perpage of 0 turns paging off.
        const start = Math.max(0, page) * perpage;

        return {
            activityid: activity.id,
            usersattempts: (perpage ? ids.slice(start, start + perpage) : ids).map(id =>
                describeUserAttempts(call.site, activity, id),
            ),
            warnings: [],
        };
    },
});
