/*
 * Lists the assessments a person gives in a workshop, by default those of the caller. Someone
 * else's are open to teachers.
 */
import { AddonModWorkshopPhase } from '../../src/core/site-protocol/workshop';
import { noPermission } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { int, list, warnings } from '../kit/types';
import { assessmentRecord, describeAssessment, getAssessmentsBy, getWorkshopFor, teaches } from '../kit/workshop';

export default defineFunction({
    parameters: { workshopid: int(), userid: int().default(0) },
    answer: { assessments: list(assessmentRecord), warnings: warnings() },
    run({ workshopid, userid }, call) {
        const workshop = getWorkshopFor(call, workshopid);

        // A userid of 0, or the caller's own id, needs no permission.
        if (userid && userid !== call.user.id && !teaches(call, workshop)) {
            throw noPermission('mod/workshop:viewallassessments');
        }

        // Before the assessment phase the list is empty, for teachers too. The comparison relies
        // on phase values that grow as the workshop proceeds.
        const assessments =
            workshop.phase < AddonModWorkshopPhase.PHASE_ASSESSMENT
                ? []
                : getAssessmentsBy(call.site, workshop, userid || call.user.id);

        return {
            assessments: assessments.map(assessment => describeAssessment(call, workshop, assessment)),
            warnings: [],
        };
    },
});
