/*
 * Describes one competency of one user. requireCompetenciesOf has to pass before anything is
 * described, and the rating is asked for without a course id, unlike in the summary for a course.
 */
import { describeRating, describeSummary, requireCompetenciesOf, summaryRecord } from '../kit/competency-records';
import { defineFunction } from '../kit/function';
import { int } from '../kit/types';

export default defineFunction({
    parameters: { userid: int(), competencyid: int() },
    answer: summaryRecord,
    run({ userid, competencyid }, call) {
        const student = call.site.users.get(userid);
        requireCompetenciesOf(call, student);

        return {
            ...describeSummary(call, student, competencyid),
            usercompetency: describeRating(call.site, student, competencyid),
        };
    },
});
