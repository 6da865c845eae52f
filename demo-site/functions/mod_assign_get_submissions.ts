/*
 * Lists what has been handed in for the requested assignments, for teachers of their courses. All
 * assignments are looked up first and then divided: those in courses the user teaches are
 * described with their submissions and grading status, the rest become warnings.
 */
import { ASSIGN_WARNINGS } from '../../src/core/site-protocol/assign';
import { isTeacher } from '../kit/access';
import {
    describeSubmission,
    getAssignmentFor,
    getGradingStatus,
    getStudents,
    getWork,
    submissionFields,
    warn,
} from '../kit/assign';
import { defineFunction } from '../kit/function';
import { int, list, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: {
        assignmentids: list(int()),
        status: text().default(''),
        since: int().default(0),
        before: int().default(0),
    },
    answer: {
        assignments: list({ assignmentid: int(), submissions: list(submissionFields) }),
        warnings: warnings(),
    },
    run({ assignmentids }, call) {
        const { site, user } = call;
        const all = assignmentids.map(id => getAssignmentFor(call, id));
        // Keeps the same objects as the full list, which is what lets includes find the remaining
        // ones for the warnings.
        const readable = all.filter(({ course }) => isTeacher(site, user, course));

        return {
            assignments: readable.map(assignment => {
                // Holds a row per student. Team members share a submission, and using that object
                // as the key of the map below folds them into one entry, with the last member as
                // the student whose grading status is sent.
                const work = getWork(site, assignment, getStudents(site, assignment));
                // A team has handed in once.
                const latest = new Map(work.map(({ submission, student }) => [submission, student]));

                // Students without a submission all fall under one undefined key, which the empty
                // list drops from the answer.
                return {
                    assignmentid: assignment.id,
                    submissions: [...latest].flatMap(([submission, student]) =>
                        submission
                            ? [
                                  {
                                      ...describeSubmission(call, assignment, submission),
                                      gradingstatus: getGradingStatus(site, assignment, student),
                                  },
                              ]
                            : [],
                    ),
                };
            }),
            warnings: all
                .filter(assignment => !readable.includes(assignment))
                .flatMap(assignment =>
                    warn(assignment, ASSIGN_WARNINGS.NO_PERMISSION, 'No access rights in module context'),
                ),
        };
    },
});
