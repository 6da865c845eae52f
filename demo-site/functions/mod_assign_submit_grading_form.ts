/*
 * Saves a teacher's grading form for one student or, on request, for the whole team. The form is
 * checked before anything is written; then saveGrade stores grade, workflow state and outcomes for
 * each person graded, and passes the grade on to the gradebook rows unless the marking workflow
 * still holds it back. A new attempt may be opened at the end.
 */
import {
    AddonModAssignGradingStates,
    ASSIGN_LAST_ATTEMPT,
    ASSIGN_WORKFLOW_STATES,
} from '../../src/core/site-protocol/assign';
import { assignGrades, type Assignment, userFlags } from '../content/activities/assign';
import { grades, outcomeGrades } from '../content/grades';
import type { User } from '../content/people';
import { isTeacher } from '../kit/access';
import { getModuleId } from '../kit/activities';
import {
    addAttempt,
    canReopen,
    getAssignmentFor,
    getGrade,
    getStudent,
    getStudents,
    getSubmission,
    getTeam,
    warn,
} from '../kit/assign';
import type { Call } from '../kit/call';
import { now } from '../kit/clock';
import { noPermission } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { int, text, warningList } from '../kit/types';

export default defineFunction({
    parameters: { assignmentid: int(), userid: int(), jsonformdata: text() },
    answer: warningList(),
    run({ assignmentid, userid, jsonformdata }, call) {
        const { site, user } = call;
        const assignment = getAssignmentFor(call, assignmentid);

        if (!isTeacher(site, user, assignment.course)) {
            throw noPermission('mod/assign:grade');
        }

        const student = getStudent(call, assignment, userid);
        // The parameter is a JSON string that itself holds a query string, such as
        // "grade=80&addattempt=0", so it is decoded twice.
        const form = new URLSearchParams(String(JSON.parse(jsonformdata)));
        // A missing field would become 0 here, because Number(null) is 0; that is why checkForm
        // tests for the field's presence too.
        const grade = Number(form.get('grade'));
        const problem = checkForm(assignment, form, grade);

        if (problem) {
            return warn(assignment, 'couldnotsavegrade', problem);
        }

        const team = assignment.teamsubmission && getTeam(site, assignment, student);
        // Only team members who are also among the assignment's students are graded. Without a
        // team, or without `applytoall`, it is the one student.
        const graded =
            team && form.get('applytoall') === '1'
                ? getStudents(site, assignment).filter(({ id }) => team.members.includes(id))
                : [student];
        // The id from the form goes along because the names of outcome fields contain it, even
        // when a teammate's grade is being saved.
        graded.forEach(person => saveGrade(call, assignment, person, form, grade, userid));

        // This has to follow the saving: saveGrade resolves "last attempt" through getSubmission,
        // so a new attempt opened earlier would receive the grade meant for the old one.
        const submission = getSubmission(site, assignment, student);
        if (form.get('addattempt') === '1' && canReopen(assignment, submission)) {
            addAttempt(site, assignment, student, submission.attempt + 1);
        }

        return [];
    },
});

/** What is wrong with the form, if anything. */
function checkForm({ grade: max = 100 }: Assignment, form: URLSearchParams, grade: number): string | undefined {
    const missing = ['grade', 'attemptnumber', 'addattempt', 'workflowstate', 'applytoall'].find(
        name => !form.has(name),
    );

    if (missing) {
        return `The form has no field "${missing}".`;
    }
    // NaN needs its own test, as comparing it with the maximum is always false. Negative grades
    // pass, and saveGrade turns them into null in the gradebook.
    if (Number.isNaN(grade) || grade > max) {
        return `The grade must be between 0 and ${max}.`;
    }

    return undefined;
}

/**
 * Writes everything the form says about one person. Saving the same attempt again keeps its
 * creation time, and also its comment and stamp when the form doesn't send them.
 */
function saveGrade(
    { site, user: grader }: Call,
    assignment: Assignment,
    student: User,
    form: URLSearchParams,
    grade: number,
    formUserId: number,
): void {
    const wanted = Number(form.get('attemptnumber'));
    // The last attempt is looked up per person, so teammates who are on different attempts are
    // each graded on their own latest one.
    const attempt = wanted === ASSIGN_LAST_ATTEMPT ? getSubmission(site, assignment, student).attempt : wanted;
    const former = getGrade(site, assignment, student, attempt);
    const cmid = getModuleId('assign', assignment.id);
    const workflowstate = form.get('workflowstate');
    const key = { assignment: assignment.id, user: student.id };

    site.rows(assignGrades).put(
        { ...key, attempt },
        {
            ...key,
            attempt,
            grader: grader.id,
            grade,
            comment: form.get('assignfeedbackcomments_editor[text]') ?? former?.comment ?? '',
            stamp: form.get('stamp') ?? former?.stamp,
            timecreated: former?.timecreated ?? now(),
            timemodified: now(),
        },
    );

    // The former flags are spread in first so that the others in the row survive the new state. A
    // state that isn't in the known list is ignored.
    if (assignment.markingworkflow && ASSIGN_WORKFLOW_STATES.some(state => state === workflowstate)) {
        site.rows(userFlags).put(key, {
            ...site.rows(userFlags).first(key),
            ...key,
            workflowstate: workflowstate!,
        });
    }
    // For form user 12, the field "outcome_7[12]" stores its value under outcome item 7; fields
    // for other user ids don't match.
    for (const [name, value] of form) {
        const item = new RegExp(`^outcome_(\\d+)\\[${formUserId}\\]$`).exec(name)?.[1];

        if (item) {
            const place = { cmid, user: student.id, item: Number(item) };
            site.rows(outcomeGrades).put(place, { ...place, value: Number(value) });
        }
    }
    // With a marking workflow the gradebook changes only when this form sets the released state.
    // The comment is read back from the row saved above, so one kept from an earlier save is
    // included. A grade of -1 is stored as null.
    if (!assignment.markingworkflow || workflowstate === AddonModAssignGradingStates.MARKING_WORKFLOW_STATE_RELEASED) {
        const place = { cmid, user: student.id };
        const comment = site.rows(assignGrades).first({ ...key, attempt })?.comment ?? '';
        site.rows(grades).put(place, {
            ...place,
            grade: grade < 0 ? null : grade,
            feedback: comment,
            timemodified: now(),
        });
    }
}
