/*
 * Reports how far one user has come in completing a course. Checks run from the caller to the
 * subject: course access, the right to see others, whether the course uses completion, and whether
 * the subject is a student there.
 */
import { NOT_TRACKED_ERROR } from '../../src/core/site-protocol/completion';
import { defineCapabilities, getCourseFor, getRole, requireCapability } from '../kit/access';
import { describeCourseCompletion } from '../kit/course-completion';
import { refusal } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { bool, int, list, record, text, warnings } from '../kit/types';

const SEE_OTHERS = 'report/completion:view';

// Registered at load time, before run can require it.
defineCapabilities({ [SEE_OTHERS]: ['editingteacher'] });

export default defineFunction({
    parameters: { courseid: int(), userid: int() },
    answer: {
        completionstatus: record({
            completed: bool(),
            aggregation: int(),
            completions: list({
                type: int(),
                title: text(),
                status: text(),
                complete: bool(),
                timecompleted: int().nullable(),
                details: record({ type: text(), criteria: text(), requirement: text(), status: text() }),
            }),
        }),
        warnings: warnings(),
    },
    run({ courseid, userid }, { site, user }) {
        const course = getCourseFor(site, user, courseid);
        const student = site.users.get(userid);

        // Comes before the completion checks, so a caller without the capability learns nothing
        // about the other user's enrolment.
        if (student.id !== user.id) {
            requireCapability(site, user, SEE_OTHERS, courseid);
        }
        if (!course.enablecompletion) {
            throw refusal('completionnotenabled', 'Completion is not enabled');
        }
        // Teachers asking about themselves are refused here as well, since only the student role
        // is tracked.
        if (getRole(site, student, courseid) !== 'student') {
            throw refusal(NOT_TRACKED_ERROR, 'You are not currently enrolled in this course');
        }

        return { completionstatus: describeCourseCompletion(site, courseid, student), warnings: [] };
    },
});
