/*
 * Gathers the competencies linked to a course, each with its activities and outcome options, and
 * the totals over them. Access to the course is checked first, then the links become records, and
 * the totals are counted from those records. Whether the caller teaches the course decides what is
 * in them: a teacher gets no ratings, anybody else gets their own.
 */
import { competencies, courseCompetencies } from '../content/competencies';
import { getCourseFor, isTeacher } from '../kit/access';
import {
    competencyRecord,
    courseModuleRecord,
    describeCompetency,
    describeCourseModules,
    describeRating,
    ratingRecord,
} from '../kit/competency-records';
import { defineFunction } from '../kit/function';
import { bool, float, int, list, record, text } from '../kit/types';

/**
 * The position in this list is the value that is sent, so the order matters: 'Complete' goes out
 * as 3.
 */
const OUTCOMES = ['Do nothing', 'Attach evidence', 'Send for review', 'Complete'];

export default defineFunction({
    parameters: { courseid: int(), moduleid: int().default(0) },
    answer: {
        courseid: int(),
        competencies: list({
            competency: competencyRecord,
            coursemodules: list(courseModuleRecord),
            usercompetencycourse: ratingRecord.optional(),
            ruleoutcomeoptions: list({ value: int(), text: text(), selected: bool() }),
        }),
        settings: record({ courseid: int(), pushratingstouserplans: bool() }),
        statistics: record({
            competencycount: int(),
            proficientcompetencycount: int(),
            proficientcompetencypercentage: float(),
            canmanagecoursecompetencies: bool(),
            leastproficient: list(competencyRecord),
        }),
    },
    run({ courseid }, call) {
        const { site, user } = call;
        // Called for its check alone, before the links are read; its result isn't used.
        getCourseFor(site, user, courseid);

        const teacher = isTeacher(site, user, courseid);
        const linked = site
            .rows(courseCompetencies)
            .where({ course: courseid })
            .map(({ competency, activities, outcome }) => ({
                competency: describeCompetency(call, site.rows(competencies).get(competency)),
                coursemodules: describeCourseModules(call, activities),
                // Teachers aren't rated.
                ...(!teacher && { usercompetencycourse: describeRating(site, user, competency, courseid) }),
                ruleoutcomeoptions: OUTCOMES.map((text, value) => ({ value, text, selected: text === outcome })),
            }));
        // A teacher's records have no rating, so this is 0 for teachers. With 3 proficient of 4
        // linked the percentage below is 75; with none linked, the check on the length keeps 0 /
        // 0, which is NaN, out of the answer.
        const proficient = linked.filter(({ usercompetencycourse }) => usercompetencycourse?.proficiency).length;

        return {
            courseid,
            competencies: linked,
            settings: { courseid, pushratingstouserplans: true },
            statistics: {
                competencycount: linked.length,
                proficientcompetencycount: proficient,
                proficientcompetencypercentage: linked.length ? (proficient / linked.length) * 100 : 0,
                canmanagecoursecompetencies: teacher,
                leastproficient: teacher ? linked.slice(-1).map(({ competency }) => competency) : [],
            },
        };
    },
});
