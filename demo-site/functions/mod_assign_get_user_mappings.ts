/*
 * Pairs blind ids with real user ids for the requested assignments, but only where the caller is a
 * teacher of the course. Those assignments yield one mapping for each student; the others become
 * permission warnings, so lacking rights in one course doesn't cost the caller the mappings of
 * another.
 */
import { ASSIGN_WARNINGS } from '../../src/core/site-protocol/assign';
import { isTeacher } from '../kit/access';
import { getAssignmentFor, getBlindId, getStudents, warn } from '../kit/assign';
import { defineFunction } from '../kit/function';
import { int, list, warnings } from '../kit/types';

export default defineFunction({
    parameters: { assignmentids: list(int()) },
    answer: {
        assignments: list({ assignmentid: int(), mappings: list({ id: int(), userid: int() }) }),
        warnings: warnings(),
    },
    run({ assignmentids }, call) {
        const { site, user } = call;
        const all = assignmentids.map(id => getAssignmentFor(call, id));
        // The warnings below pick out the refused assignments by object identity, which works
        // because `filter` keeps the very objects held in `all`.
        const readable = all.filter(({ course }) => isTeacher(site, user, course));

        return {
            assignments: readable.map(assignment => ({
                assignmentid: assignment.id,
                mappings: getStudents(site, assignment).map(({ id }) => ({
                    id: getBlindId(assignment, id),
                    userid: id,
                })),
            })),
            warnings: all
                .filter(assignment => !readable.includes(assignment))
                .flatMap(assignment =>
                    warn(assignment, ASSIGN_WARNINGS.NO_PERMISSION, 'No access rights in module context'),
                ),
        };
    },
});
