/*
 * Gives the grades of the requested assignments, where a teacher of the course gets those of all
 * users and anyone else only their own. Grades are gathered per assignment first and then split:
 * assignments with grades form the answer, the others become warnings.
 */
import { ASSIGN_WARNINGS } from '../../src/core/site-protocol/assign';
import { assignGrades } from '../content/activities/assign';
import { isTeacher } from '../kit/access';
import { describeGrade, getAssignmentFor, gradeRecord, warn } from '../kit/assign';
import { defineFunction } from '../kit/function';
import { int, list, warnings } from '../kit/types';

export default defineFunction({
    parameters: { assignmentids: list(int()), since: int().default(0) },
    answer: { assignments: list({ assignmentid: int(), grades: list(gradeRecord) }), warnings: warnings() },
    run({ assignmentids, since }, call) {
        const { site, user } = call;
        const answer = assignmentids.map(id => {
            const assignment = getAssignmentFor(call, id);
            // The bound includes since itself: with since 100 a grade modified at 100 stays. The
            // default of 0 lets all through.
            const grades = site
                .rows(assignGrades)
                .where({ assignment: id })
                .filter(grade => grade.timemodified >= since)
                .filter(grade => grade.user === user.id || isTeacher(site, user, assignment.course));

            return { assignment, grades: grades.map(describeGrade) };
        });

        // An assignment whose grades were all filtered out counts as having none, so a student is
        // not told that others have been graded.
        return {
            assignments: answer
                .filter(({ grades }) => grades.length)
                .map(({ assignment, grades }) => ({ assignmentid: assignment.id, grades })),
            warnings: answer
                .filter(({ grades }) => !grades.length)
                .flatMap(({ assignment }) => warn(assignment, ASSIGN_WARNINGS.NO_GRADES, 'No grades found')),
        };
    },
});
