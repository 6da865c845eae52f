/*
 * Reports how one student stands with an assignment and, for a teacher, sums up the work of all
 * participants. Two separate questions shape the answer: being a teacher adds the figures from
 * summarize, and the chosen student taking part adds what describeWork finds. That covers the
 * current attempt, its feedback and, through describeAttempt, the earlier attempts. Parts that do
 * not apply are left out of the answer instead of being sent empty.
 */
import { AddonModAssignSubmissionStatusValues, ASSIGN_GROUP_WARNINGS } from '../../src/core/site-protocol/assign';
import { type Assignment, type Submission } from '../content/activities/assign';
import type { User } from '../content/people';
import { groups } from '../content/groups';
import { isTeacher } from '../kit/access';
import {
    describeFeedbackPlugins,
    describeGrade,
    describeSubmission,
    formatAssignGrade,
    getAssignmentFor,
    getAttempts,
    getFlags,
    getGrade,
    getGradingStatus,
    getLock,
    getParticipants,
    getStudent,
    getStudents,
    getSubmission,
    getTeam,
    getWork,
    gradeRecord,
    hasContent,
    isReleased,
    pluginRecord,
    submissionFields,
} from '../kit/assign';
import type { Call } from '../kit/call';
import { defineFunction } from '../kit/function';
import { bool, file, int, list, record, text, type Value, warnings } from '../kit/types';

/**
 * Stands apart from the answer because summarize takes its return type from it, which keeps the
 * two in step.
 */
const gradingSummary = {
    participantcount: int(),
    submissiondraftscount: int(),
    submissionsenabled: bool(),
    submissionssubmittedcount: int(),
    submissionsneedgradingcount: int(),
    warnofungroupedusers: text(),
};

export default defineFunction({
    parameters: { assignid: int(), userid: int().default(0), groupid: int().default(0) },
    answer: {
        gradingsummary: record(gradingSummary).optional(),
        lastattempt: record({
            submission: record(submissionFields).optional(),
            teamsubmission: record(submissionFields).optional(),
            submissiongroup: int().optional(),
            submissiongroupmemberswhoneedtosubmit: list(int()).optional(),
            submissionsenabled: bool(),
            locked: bool(),
            graded: bool(),
            canedit: bool(),
            cansubmit: bool(),
            extensionduedate: int().nullable(),
            timelimit: int(),
            blindmarking: bool(),
            gradingstatus: text(),
            usergroups: list(int()),
        }).optional(),
        feedback: record({
            grade: record(gradeRecord).optional(),
            gradefordisplay: text(),
            gradeddate: int(),
            plugins: list(pluginRecord),
        }).optional(),
        previousattempts: list({
            attemptnumber: int(),
            submission: record(submissionFields).optional(),
            grade: record(gradeRecord).optional(),
            feedbackplugins: list(pluginRecord).optional(),
        }).optional(),
        assignmentdata: record({
            attachments: record({ intro: list(file).optional(), activity: list(file).optional() }).optional(),
            activity: text().optional(),
            activityformat: int().optional(),
        }),
        warnings: warnings(),
    },
    run({ assignid, userid, groupid }, call) {
        const { site, user } = call;
        const assignment = getAssignmentFor(call, assignid);
        const isGrader = isTeacher(site, user, assignment.course);
        // A userid of 0 is passed on as undefined, which leaves the choice of student to
        // getStudent.
        const student = getStudent(call, assignment, userid || undefined);
        // The comparison is by identity, so getStudent and getStudents have to hand out the same
        // User objects.
        const takesPart = getStudents(site, assignment).includes(student);

        // Spreading false adds no keys, which is how the summary and the work disappear when their
        // condition fails.
        return {
            ...(isGrader && { gradingsummary: summarize(call, assignment, groupid) }),
            ...(takesPart && describeWork(call, assignment, student, isGrader)),
            assignmentdata: {},
            warnings: [],
        };
    },
});

/**
 * Describes the current attempt, the feedback on it and the attempts before it. Someone who is not
 * a grader learns of the current grade only after its release; until then graded is false, the
 * status reads 'notgraded' and there is no feedback.
 */
function describeWork(call: Call, assignment: Assignment, student: User, isGrader: boolean) {
    const { site, user } = call;
    const submission = getSubmission(site, assignment, student);
    // Relies on getAttempts listing the newest attempt first, since the one cut off here is
    // already described as the last attempt.
    const earlier = getAttempts(site, assignment, student).slice(1);
    // This lock decides whether the student can edit and submit, whereas the locked flag below is
    // only reported.
    const lock = getLock(site, assignment, student);
    // A student may have no such flags stored; the defaults then mean not locked and no extension.
    const { locked = false, extensionduedate = null } = getFlags(site, assignment, student);
    const isOwn = student.id === user.id;
    const isDone = submission.status === AddonModAssignSubmissionStatusValues.SUBMITTED;
    const maySeeGrades = isGrader || isReleased(site, assignment, student);
    // Asks for the grade of this very attempt, so a reopened attempt does not show the grade of
    // the one before.
    const grade = getGrade(site, assignment, student, submission.attempt);
    const team = getTeam(site, assignment, student);
    const described = describeSubmission(call, assignment, submission);

    // A grade below 0 does not count as graded. Submitting applies to drafts only: it needs
    // submissiondrafts, some content and a submission not yet handed in, while canedit ignores
    // whether it was. Team assignments answer with teamsubmission in place of submission, and with
    // group 0 for a student without a team. A grader gets the feedback part even before there is a
    // grade, with '-' for display.
    return {
        lastattempt: {
            ...(assignment.teamsubmission
                ? {
                      teamsubmission: described,
                      submissiongroup: team?.id ?? 0,
                      submissiongroupmemberswhoneedtosubmit: [],
                  }
                : { submission: described }),
            submissionsenabled: true,
            locked,
            graded: !!grade && grade.grade >= 0 && maySeeGrades,
            canedit: isOwn && !lock,
            cansubmit:
                isOwn && !lock && !isDone && !!assignment.submissiondrafts && hasContent(site, assignment, submission),
            extensionduedate,
            timelimit: assignment.timelimit ?? 0,
            blindmarking: !!assignment.blindmarking,
            gradingstatus: maySeeGrades ? getGradingStatus(site, assignment, student) : 'notgraded',
            usergroups: site
                .rows(groups)
                .where({ course: assignment.course })
                .filter(({ members }) => members.includes(student.id))
                .map(({ id }) => id),
        },
        ...((isGrader || (grade && maySeeGrades)) && {
            feedback: {
                ...(grade && { grade: describeGrade(grade) }),
                gradefordisplay: grade ? formatAssignGrade(assignment, grade) : '-',
                gradeddate: grade?.timemodified ?? 0,
                plugins: describeFeedbackPlugins(call, assignment, grade),
            },
        }),
        ...(earlier.length > 0 && {
            previousattempts: earlier.map(attempt => describeAttempt(call, assignment, student, attempt)),
        }),
    };
}

/**
 * Pairs an earlier submission with the grade for the same attempt number. Without such a grade,
 * both the grade and its feedback plugins are left out.
 */
function describeAttempt(call: Call, assignment: Assignment, student: User, submission: Submission) {
    const grade = getGrade(call.site, assignment, student, submission.attempt);

    return {
        attemptnumber: submission.attempt,
        submission: describeSubmission(call, assignment, submission),
        ...(grade && {
            grade: describeGrade(grade),
            feedbackplugins: describeFeedbackPlugins(call, assignment, grade),
        }),
    };
}

/**
 * Counts the participants and the state of their work, narrowed by the group id. For a team
 * assignment the figures are numbers of teams, not of students.
 */
function summarize(call: Call, assignment: Assignment, groupId: number): Value<typeof gradingSummary> {
    const { site } = call;
    // All figures are drawn from these rows, so they describe the same set of participants.
    const work = getWork(site, assignment, getParticipants(call, assignment, groupId));
    // A single student without a team is enough to raise the warning, and only in a team
    // assignment.
    const isUngrouped = assignment.teamsubmission && work.some(({ student }) => !getTeam(site, assignment, student));
    const { REQUIRED, OPTIONAL } = ASSIGN_GROUP_WARNINGS;
    // A team counts once.
    const count = (rows: typeof work): number =>
        assignment.teamsubmission
            ? new Set(rows.map(({ student }) => getTeam(site, assignment, student)?.id)).size
            : rows.length;

    // Two teams of three and two students without a team give a participantcount of 3, because the
    // missing team id is one more value in the set. The warning for ungrouped users is REQUIRED
    // when the assignment keeps them from submitting, OPTIONAL when it does not, and empty when it
    // does not apply.
    return {
        participantcount: count(work),
        submissiondraftscount: count(work.filter(({ isDraft }) => isDraft)),
        submissionsenabled: true,
        submissionssubmittedcount: count(work.filter(({ isSubmitted }) => isSubmitted)),
        submissionsneedgradingcount: count(work.filter(({ needsGrading }) => needsGrading)),
        warnofungroupedusers: isUngrouped ? (assignment.preventsubmissionnotingroup ? REQUIRED : OPTIONAL) : '',
    };
}
