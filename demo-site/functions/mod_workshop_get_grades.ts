/*
 * Answers with the caller's two grades in a closed workshop: one for assessing others, one for the
 * own submission. Each comes as a number and as a text with its maximum.
 */
import { AddonModWorkshopPhase } from '../../src/core/site-protocol/workshop';
import { defineFunction } from '../kit/function';
import { float, int, text, warnings } from '../kit/types';
import { getGradingGrade, getOwnSubmission, getSubmissionGrade, getWorkshopFor } from '../kit/workshop';

export default defineFunction({
    parameters: { workshopid: int(), userid: int().default(0) },
    answer: {
        assessmentrawgrade: float().optional(),
        assessmentlongstrgrade: text().optional(),
        submissionrawgrade: float().optional(),
        submissionlongstrgrade: text().optional(),
        warnings: warnings(),
    },
    run({ workshopid }, call) {
        const workshop = getWorkshopFor(call, workshopid);
        // Until the workshop is closed, the grades are left out without an error.
        if (workshop.phase !== AddonModWorkshopPhase.PHASE_CLOSED) {
            return { warnings: [] };
        }

        const submission = getOwnSubmission(call, workshop);
        // An override wins over the computed grade, even if it is 0.
        const grade = submission && (submission.gradeover ?? getSubmissionGrade(call.site, workshop, submission));
        const gradinggrade = getGradingGrade(call.site, workshop, call.user.id);

        // A missing grade leaves out both its fields, while 0 is shown, as '0 / 80' for instance.
        // The looser check for grade also covers undefined, which stands for no submission.
        return {
            ...(gradinggrade !== null && {
                assessmentrawgrade: gradinggrade,
                assessmentlongstrgrade: `${gradinggrade} / ${workshop.gradinggrade}`,
            }),
            ...(grade != null && {
                submissionrawgrade: grade,
                submissionlongstrgrade: `${grade} / ${workshop.grade ?? 80}`,
            }),
            warnings: [],
        };
    },
});
