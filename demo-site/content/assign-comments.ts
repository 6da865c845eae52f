/*
 * Registers the comments on submissions, and refuses anybody who is neither the owner of the
 * submission nor a teacher of its course.
 */
import { ASSIGN_COMMENTS_AREA } from '../../src/core/site-protocol/assign';
import { ASSIGNMENT_COMMENTS_COMPONENT } from '../../src/core/site-protocol/comments';
import { isTeacher } from '../kit/access';
import { getTeam } from '../kit/assign';
import { defineCommentArea } from '../kit/comments';
import { noPermission } from '../kit/errors';
import { assignments, submissions } from './activities/assign';

/** What students and teachers write to each other about a submission. */
defineCommentArea(`${ASSIGNMENT_COMMENTS_COMPONENT}/${ASSIGN_COMMENTS_AREA}`, {
    getCourse({ itemid }, site, user) {
        const submission = site.rows(submissions).get(itemid);
        const assignment = site.rows(assignments).get(submission.assignment);
        // A submission without a user belongs to a team, so the caller's team is compared instead.
        // A caller without a team counts as group 0 and so matches a submission whose group is 0.
        const isOwn = submission.user
            ? submission.user === user.id
            : submission.group === (getTeam(site, assignment, user)?.id ?? 0);

        if (!isOwn && !isTeacher(site, user, assignment.course)) {
            throw noPermission('mod/assign:view');
        }

        return assignment.course;
    },
});
