import { enrolments } from '../content/courses';
import { groups } from '../content/groups';
import { fullName } from '../content/people';
import { refusal } from '../kit/errors';
import { getFeedbackFor, getFinished, getUnfinished, requireReports } from '../kit/feedback';
import { defineFunction } from '../kit/function';
import { bool, int, list, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: {
        feedbackid: int(),
        groupid: int().default(0),
        sort: text().default('lastaccess'),
        page: int().default(0),
        perpage: int().default(0),
        courseid: int().optional(),
    },
    answer: {
        users: list({ courseid: int(), userid: int(), fullname: text(), started: bool() }),
        total: int(),
        warnings: warnings(),
    },
    run({ feedbackid, groupid, page, perpage }, call) {
        const { site } = call;
        const feedback = getFeedbackFor(call, feedbackid);
        requireReports(call, feedback);
        if (feedback.anonymous) {
            throw refusal('anonymous', 'Nobody learns who has answered.');
        }

        const members = groupid ? site.rows(groups).get(groupid).members : undefined;
        const missing = site
            .rows(enrolments)
            .where({ course: feedback.course, role: 'student' })
            .filter(({ user }) => !members || members.includes(user))
            .map(({ user }) => site.users.get(user))
            .filter(user => !getFinished(site, feedback, user));

        return {
            users: (perpage ? missing.slice(page * perpage, (page + 1) * perpage) : missing).map(user => ({
                courseid: feedback.course,
                userid: user.id,
                fullname: fullName(user),
                started: !!getUnfinished(site, feedback, user),
            })),
            total: missing.length,
            warnings: [],
        };
    },
});
