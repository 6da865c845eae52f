/*
 * Starts the clock on the caller's submission to an assignment with a time limit. A refusal
 * answers with submission id 0 and a warning, and success with the real id and no warnings.
 */
import { AddonModAssignSubmissionStatusValues, ASSIGN_WARNINGS } from '../../src/core/site-protocol/assign';
import { getAssignmentFor, getLock, getSubmission, warn } from '../kit/assign';
import { now } from '../kit/clock';
import { defineFunction } from '../kit/function';
import { int, warnings } from '../kit/types';

export default defineFunction({
    parameters: { assignid: int() },
    answer: { submissionid: int(), warnings: warnings() },
    run({ assignid }, call) {
        const { site, user } = call;
        const assignment = getAssignmentFor(call, assignid);
        const lock = getLock(site, assignment, user);
        const submission = getSubmission(site, assignment, user);
        const refuse = (code: string, message: string) => ({
            submissionid: 0,
            warnings: warn(assignment, code, message),
        });

        if (!assignment.timelimit) {
            return refuse(ASSIGN_WARNINGS.NO_TIME_LIMIT, 'Time limit is not enabled for assignment.');
        }
        // The start time doubles as the sign that the attempt has begun, so a second call can't
        // reset the clock.
        if (submission.timestarted) {
            return refuse(ASSIGN_WARNINGS.ALREADY_STARTED, 'Open assignment submission already exists.');
        }
        // The lock is tested last, so a locked assignment without a time limit still reports the
        // missing limit.
        if (lock) {
            return refuse('submissionnotopen', lock);
        }

        Object.assign(submission, {
            timestarted: now(),
            timemodified: now(),
            status: AddonModAssignSubmissionStatusValues.NEW,
        });

        return { submissionid: submission.id, warnings: [] };
    },
});
