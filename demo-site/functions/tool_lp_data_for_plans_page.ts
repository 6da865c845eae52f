/*
 * Lists the learning plans of one user. requireCompetenciesOf runs before the plans are read, so
 * nothing is listed if it throws; a user without plans gets an empty list.
 */
import { learningPlans } from '../content/competencies';
import { describePlan, planRecord, requireCompetenciesOf } from '../kit/competency-records';
import { defineFunction } from '../kit/function';
import { int, list, text } from '../kit/types';

export default defineFunction({
    parameters: { userid: int() },
    answer: { userid: int(), plans: list(planRecord), pluginbaseurl: text() },
    run({ userid }, call) {
        requireCompetenciesOf(call, call.site.users.get(userid));

        return {
            userid,
            plans: call.site
                .rows(learningPlans)
                .where({ user: userid })
                .map(plan => describePlan(call, plan)),
            pluginbaseurl: call.site.url,
        };
    },
});
