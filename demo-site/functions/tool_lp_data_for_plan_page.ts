/*
 * Gathers a learning plan with its competencies, their ratings and the totals. The plan is fetched
 * for the caller first, and its list of ids drives the rest, so the competencies keep the plan's
 * order.
 */
import { competencies } from '../content/competencies';
import {
    competencyRecord,
    describeCompetency,
    describePlan,
    describePlanRating,
    getPlanFor,
    planRecord,
    ratingRecord,
} from '../kit/competency-records';
import { defineFunction } from '../kit/function';
import { float, int, list } from '../kit/types';

export default defineFunction({
    parameters: { planid: int() },
    answer: {
        plan: planRecord,
        competencies: list({
            competency: competencyRecord,
            usercompetency: ratingRecord.optional(),
            usercompetencyplan: ratingRecord.optional(),
        }),
        competencycount: int(),
        proficientcompetencycount: int(),
        proficientcompetencypercentage: float(),
    },
    run({ planid }, call) {
        const plan = getPlanFor(call, planid);
        const rated = plan.competencies.map(id => ({
            competency: describeCompetency(call, call.site.rows(competencies).get(id)),
            ...describePlanRating(call.site, plan, id),
        }));
        // The rating of the plan goes first, and the other is read only where that is missing;
        // without either, the competency counts as not proficient. With 1 of 4 proficient the
        // percentage is 25, and an empty plan gives 0 instead of NaN.
        const proficient = rated.filter(({ usercompetency, usercompetencyplan }) =>
            Boolean((usercompetencyplan ?? usercompetency)?.proficiency),
        ).length;

        return {
            plan: describePlan(call, plan),
            competencies: rated,
            competencycount: rated.length,
            proficientcompetencycount: proficient,
            proficientcompetencypercentage: rated.length ? (proficient / rated.length) * 100 : 0,
        };
    },
});
