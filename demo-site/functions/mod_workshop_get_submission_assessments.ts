/*
 * Lists the assessments a submission has received, for its author or for someone who teaches the
 * workshop. The permission is settled before any assessment is read.
 */
import { AddonModWorkshopPhase } from '../../src/core/site-protocol/workshop';
import { workshopAssessments } from '../content/activities/workshop';
import { noPermission } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { int, list, warnings } from '../kit/types';
import { assessmentRecord, describeAssessment, getSubmissionFor, teaches } from '../kit/workshop';

export default defineFunction({
    parameters: { submissionid: int() },
    answer: { assessments: list(assessmentRecord), warnings: warnings() },
    run({ submissionid }, call) {
        const { submission, workshop } = getSubmissionFor(call, submissionid);
        // Authors have to wait until the workshop is closed; before that they are refused like
        // anyone who doesn't teach it, not given an empty list.
        const isOwn = submission.user === call.user.id && workshop.phase === AddonModWorkshopPhase.PHASE_CLOSED;

        if (!isOwn && !teaches(call, workshop)) {
            throw noPermission('mod/workshop:viewallassessments');
        }

        return {
            assessments: call.site
                .rows(workshopAssessments)
                .where({ submission: submissionid })
                .map(assessment => describeAssessment(call, workshop, assessment)),
            warnings: [],
        };
    },
});
