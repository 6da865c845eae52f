/*
 * Deletes a submission together with its assessments, for its author or for someone who teaches
 * the workshop.
 */
import { AddonModWorkshopPhase } from '../../src/core/site-protocol/workshop';
import { workshopAssessments, workshopSubmissions } from '../content/activities/workshop';
import { noPermission } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { bool, int, warnings } from '../kit/types';
import { getSubmissionFor, teaches } from '../kit/workshop';

export default defineFunction({
    parameters: { submissionid: int() },
    answer: { status: bool(), warnings: warnings() },
    run({ submissionid }, call) {
        const { submission, workshop } = getSubmissionFor(call, submissionid);
        // Authors may delete during the submission phase; teachers aren't bound to a phase.
        const isOwn = submission.user === call.user.id && workshop.phase === AddonModWorkshopPhase.PHASE_SUBMISSION;

        if (!isOwn && !teaches(call, workshop)) {
            throw noPermission('mod/workshop:deletesubmissions');
        }
        // Removed along with the submission, so no assessment refers to a missing row, through
        // which the grades report looks up the author.
        call.site.rows(workshopAssessments).remove({ submission: submissionid });
        call.site.rows(workshopSubmissions).remove({ id: submissionid });

        return { status: true, warnings: [] };
    },
});
