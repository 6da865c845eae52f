/*
 * Hands in the caller's submission for grading by setting its status, without touching its
 * content. Any problem found comes back as a warning and leaves the status alone.
 */
import { AddonModAssignSubmissionStatusValues } from '../../src/core/site-protocol/assign';
import { getAssignmentFor, getLock, getSubmission, hasContent, warn } from '../kit/assign';
import { now } from '../kit/clock';
import { defineFunction } from '../kit/function';
import { bool, int, warningList } from '../kit/types';

export default defineFunction({
    parameters: { assignmentid: int(), acceptsubmissionstatement: bool() },
    answer: warningList(),
    run({ assignmentid, acceptsubmissionstatement }, call) {
        const { site, user } = call;
        const assignment = getAssignmentFor(call, assignmentid);
        const submission = getSubmission(site, assignment, user);
        // The first check that yields a message wins, and later ones aren't evaluated. Each check
        // must give undefined when it passes, since `??` would stop at `false` and skip the rest.
        const problem =
            getLock(site, assignment, user) ??
            (hasContent(site, assignment, submission) ? undefined : 'There is nothing to submit.') ??
            (assignment.statement && !acceptsubmissionstatement ? 'Please accept the statement first.' : undefined);

        if (problem) {
            return warn(assignment, 'couldnotsubmitforgrading', problem);
        }

        Object.assign(submission, { status: AddonModAssignSubmissionStatusValues.SUBMITTED, timemodified: now() });

        return [];
    },
});
