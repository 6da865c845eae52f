/*
 * Describes a user's competency as seen from a course: the activities linked to it there, those of
 * the user's plans that contain it, and the rating in that course. The access to the course and to
 * the user's competencies is checked before anything is described, and the competency has to be
 * linked to the course.
 */
import { courseCompetencies, learningPlans } from '../content/competencies';
import { getCourseFor } from '../kit/access';
import {
    courseModuleRecord,
    describeCourseModules,
    describePlan,
    describeRating,
    describeSummary,
    planRecord,
    requireCompetenciesOf,
    summaryRecord,
} from '../kit/competency-records';
import { missingRecord } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { int, list } from '../kit/types';

export default defineFunction({
    parameters: { userid: int(), competencyid: int(), courseid: int() },
    answer: {
        coursemodules: list(courseModuleRecord),
        plans: list(planRecord),
        usercompetencysummary: summaryRecord,
    },
    run({ userid, competencyid, courseid }, call) {
        const { site, user } = call;
        const student = site.users.get(userid);
        // Looked up early but judged only after both checks, so a caller who fails those gets
        // their error and doesn't learn whether the link exists.
        const linked = site.rows(courseCompetencies).first({ course: courseid, competency: competencyid });

        getCourseFor(site, user, courseid);
        requireCompetenciesOf(call, student, courseid);
        if (!linked) {
            throw missingRecord('competency_coursecomp');
        }

        return {
            coursemodules: describeCourseModules(call, linked.activities),
            plans: site
                .rows(learningPlans)
                .where({ user: userid })
                .filter(({ competencies }) => competencies.includes(competencyid))
                .map(plan => describePlan(call, plan)),
            usercompetencysummary: {
                ...describeSummary(call, student, competencyid),
                usercompetencycourse: describeRating(site, student, competencyid, courseid),
            },
        };
    },
});
