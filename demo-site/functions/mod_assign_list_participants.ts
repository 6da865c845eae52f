/*
 * Lists an assignment's participants for its teachers, with the state of their work. The list is
 * narrowed by group and name and cut to one page before getWork sees it, so work is looked up just
 * for the students returned. Blind assignments answer with a blind id and a made-up name, others
 * with profile, team and groups.
 */
import { fullName } from '../content/people';
import { groups } from '../content/groups';
import { isTeacher } from '../kit/access';
import { getAssignmentFor, getBlindId, getFlags, getParticipants, getTeam, getWork, isBlind } from '../kit/assign';
import { noPermission } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { getPictureUrl } from '../kit/people';
import { bool, int, list, text } from '../kit/types';

export default defineFunction({
    parameters: {
        assignid: int(),
        groupid: int(),
        filter: text(),
        skip: int().default(0),
        limit: int().default(0),
        onlyids: bool().default(false),
    },
    answer: list({
        id: int(),
        fullname: text(),
        profileimageurl: text().optional(),
        submitted: bool(),
        requiregrading: bool(),
        grantedextension: bool(),
        groupid: int().optional(),
        groupname: text().optional(),
        groups: list({ id: int(), name: text() }).optional(),
    }),
    run({ assignid, groupid, filter, skip, limit }, call) {
        const { site, user } = call;
        const assignment = getAssignmentFor(call, assignid);

        if (!isTeacher(site, user, assignment.course)) {
            throw noPermission('mod/assign:view');
        }

        // Filtering comes before slicing, so `skip` counts matching students. A limit of 0 means
        // no end: skip 20 with limit 10 takes indexes 20 to 29, while skip 20 with limit 0 takes
        // everything from index 20 on.
        const students = getParticipants(call, assignment, groupid)
            .filter(student => fullName(student).toLowerCase().includes(filter.toLowerCase()))
            .slice(skip, limit ? skip + limit : undefined);

        return getWork(site, assignment, students).map(({ student, isSubmitted, needsGrading }) => {
            const team = getTeam(site, assignment, student);
            const state = {
                submitted: isSubmitted,
                requiregrading: needsGrading,
                grantedextension: !!getFlags(site, assignment, student).extensionduedate,
            };

            // This branch has to return before the profile is built, as the real id, picture, team
            // or groups would tell the teacher who the student is.
            if (isBlind(assignment)) {
                const id = getBlindId(assignment, student.id);

                return { id, fullname: `Participant ${id}`, ...state };
            }

            // The team fields appear for team assignments only; there a student without a team
            // gets group 0 and an empty name.
            return {
                id: student.id,
                fullname: fullName(student),
                profileimageurl: getPictureUrl(site, student),
                ...state,
                ...(assignment.teamsubmission && {
                    groupid: team?.id ?? 0,
                    groupname: team ? call.html(team.name) : '',
                }),
                groups: site
                    .rows(groups)
                    .where({ course: assignment.course })
                    .filter(({ members }) => members.includes(student.id))
                    .map(({ id, name }) => ({ id, name: call.html(name) })),
            };
        });
    },
});
