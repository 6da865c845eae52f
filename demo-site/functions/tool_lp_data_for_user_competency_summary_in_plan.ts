/*
 * Describes one competency within a learning plan, together with the plan. The user described is
 * the plan's owner, whoever calls.
 */
import {
    describePlan,
    describePlanRating,
    describeSummary,
    getPlanFor,
    planRecord,
    summaryRecord,
} from '../kit/competency-records';
import { missingRecord } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { int } from '../kit/types';

export default defineFunction({
    parameters: { planid: int(), competencyid: int() },
    answer: { plan: planRecord, usercompetencysummary: summaryRecord },
    run({ planid, competencyid }, call) {
        const plan = getPlanFor(call, planid);

        // A competency that the plan doesn't list is refused before anything is described.
        if (!plan.competencies.includes(competencyid)) {
            throw missingRecord('competency_plancomp');
        }

        // The plan's rating is spread last, so its fields win over those of the same name in the
        // summary.
        return {
            plan: describePlan(call, plan),
            usercompetencysummary: {
                ...describeSummary(call, call.site.users.get(plan.user), competencyid),
                ...describePlanRating(call.site, plan, competencyid),
            },
        };
    },
});
