/*
 * Holds the rules that the functions for assignments share: whom a grader means, which attempt
 * counts, what locks a submission, and how work and grades are put into records. getAttempts
 * settles whether a student or a team owns the work and returns the latest attempt first;
 * getSubmission, getLock and getGradingStatus rely on that order. getWork applies the same
 * ownership to many students at once. All state is in the tables of the site, and getSubmission
 * may add to it.
 */
import {
    AddonModAssignGradingStates,
    AddonModAssignSubmissionStatusValues,
    ASSIGN_REOPEN_METHODS,
    ASSIGN_UNLIMITED_ATTEMPTS,
} from '../../src/core/site-protocol/assign';
import { CoreTextFormat } from '../../src/core/site-protocol/text-format';
import {
    type AssignGrade,
    assignGrades,
    type Assignment,
    assignments,
    type AssignUserFlags,
    type Submission,
    submissions,
    userFlags,
} from '../content/activities/assign';
import { enrolments } from '../content/courses';
import { getFileSize, getMimeType, type StoredFile } from '../content/files';
import { type Group, groups } from '../content/groups';
import { fullName, type User } from '../content/people';
import type { Site } from '../site';
import { getModuleFor, isTeacher } from './access';
import { getModuleId } from './activities';
import type { Call } from './call';
import { now } from './clock';
import { contextId } from './contexts';
import { noPermission } from './errors';
import { file, int, list, text, type Value, type Warning } from './types';

const { NEW, DRAFT, SUBMITTED, REOPENED } = AddonModAssignSubmissionStatusValues;
const { GRADED, NOT_GRADED, MARKING_WORKFLOW_STATE_RELEASED: RELEASED } = AddonModAssignGradingStates;

/** Where the files of submissions and of feedback are. Their items are submissions and grades. */
export const ASSIGN_AREAS = {
    TEXT: { component: 'assignsubmission_onlinetext', filearea: 'submissions_onlinetext' },
    FILES: { component: 'assignsubmission_file', filearea: 'submission_files' },
    FEEDBACK_FILES: { component: 'assignfeedback_file', filearea: 'feedback_files' },
    ANNOTATED: { component: 'assignfeedback_editpdf', filearea: 'download' },
} as const;

type Area = (typeof ASSIGN_AREAS)[keyof typeof ASSIGN_AREAS];

/**
 * Files belong to the context of the module, so the instance id is turned into a module id first.
 */
export const getAssignContext = ({ id }: Pick<Assignment, 'id'>): number =>
    contextId('module', getModuleId('assign', id));

export function getArea(assignment: Pick<Assignment, 'id'>, area: Area, itemid: number) {
    // The result is used as a filter on the stored files, so its keys have to be named like their
    // fields.
    return { contextid: getAssignContext(assignment), ...area, itemid };
}

/** An assignment that the user may open. */
export function getAssignmentFor({ site, user }: Call, id: number): Assignment {
    // Called for its refusal alone: it throws if the user may not open the activity, before the
    // row is read.
    getModuleFor(site, user, getModuleId('assign', id));

    return site.rows(assignments).get(id);
}

/** The warning that the site answers in place of doing something. */
export function warn(assignment: Assignment, warningcode: string, message: string): Warning[] {
    return [{ item: 'module', itemid: assignment.id, warningcode, message }];
}

// People.

export function getStudents(site: Site, { course }: Assignment): User[] {
    return site
        .rows(enrolments)
        .where({ course, role: 'student' })
        .map(({ user }) => site.users.get(user));
}

export function isBlind({ blindmarking }: Assignment): boolean {
    return !!blindmarking;
}

/** Tells nothing of the user, and is unlike the ids of people. */
export const getBlindId = ({ id }: Assignment, userId: number): number => 50_000 + id * 1000 + (userId ^ 85);

/** The student whom a grader means. Students only mean themselves. */
export function getStudent({ site, user }: Call, assignment: Assignment, id = user.id): User {
    const graderSees = isTeacher(site, user, assignment.course);
    // Graders of a blind assignment send blind ids. Their own id is the exception and is taken as
    // it is.
    const isHidden = graderSees && isBlind(assignment) && id !== user.id;
    // A blind id is found by working out that of each student and comparing. In assignment 3, user
    // 2 has 50000 + 3000 + (2 ^ 85 = 87) = 53087. The plain id of a student matches nobody here
    // and is refused below.
    const student = isHidden
        ? getStudents(site, assignment).find(person => getBlindId(assignment, person.id) === id)
        : site.users.get(id);

    // Somebody unknown and somebody whom the user may not see are refused alike.
    if (!student || (student.id !== user.id && !graderSees)) {
        throw noPermission('mod/assign:grade');
    }

    return student;
}

/** The only group of a student. Without one, or with several, they are in the default team. */
export function getTeam(site: Site, { course }: Assignment, user: User): Group | undefined {
    const own = site
        .rows(groups)
        .where({ course })
        .filter(({ members }) => members.includes(user.id));

    // Membership in two groups is as good as none: both lead to undefined, which callers store as
    // group 0.
    return own.length === 1 ? own[0] : undefined;
}

export function getFlags(site: Site, assignment: Assignment, user: User): Partial<AssignUserFlags> {
    // The empty object lets callers destructure with defaults where no flags have been set.
    return site.rows(userFlags).first({ assignment: assignment.id, user: user.id }) ?? {};
}

// Submissions.

/** All attempts of a student, or of their team, the latest first. */
export function getAttempts(site: Site, assignment: Assignment, user: User): Submission[] {
    // Work of a team is kept under user 0 and the id of the group, so its members share the same
    // rows. All students without a single group share those of group 0.
    const owner = assignment.teamsubmission
        ? { user: 0, group: getTeam(site, assignment, user)?.id ?? 0 }
        : { user: user.id };

    return site
        .rows(submissions)
        .where({ assignment: assignment.id, ...owner })
        .sort((a, b) => b.attempt - a.attempt);
}

/** The attempt that a student works on, made if there is none. */
export function getSubmission(site: Site, assignment: Assignment, user: User): Submission {
    // Not a mere look-up: the first call for a student adds a row with attempt 0. Use getAttempts
    // where reading must leave no trace.
    return getAttempts(site, assignment, user)[0] ?? addAttempt(site, assignment, user, 0, NEW);
}

export function addAttempt(
    site: Site,
    assignment: Assignment,
    user: User,
    attempt: number,
    status: string = REOPENED,
): Submission {
    const { teamsubmission } = assignment;

    // User and group have to be filled by the same rule that getAttempts filters by, or the new
    // row would not be found again. The attempt number is taken as given; counting up is left to
    // the caller.
    return site.rows(submissions).add({
        assignment: assignment.id,
        user: teamsubmission ? 0 : user.id,
        group: teamsubmission ? (getTeam(site, assignment, user)?.id ?? 0) : 0,
        attempt,
        status,
        text: '',
        timecreated: now(),
        timemodified: now(),
    });
}

/** Why nothing can be handed in, if so. */
export function getLock(site: Site, assignment: Assignment, user: User): string | undefined {
    // The checks run from top to bottom and the first that applies gives the reason. Dates that
    // aren't set count as 0.
    const { locked, extensionduedate = 0 } = getFlags(site, assignment, user);
    const { allowsubmissionsfromdate = 0, cutoffdate = 0, preventsubmissionnotingroup, submissiondrafts } = assignment;

    if (locked) {
        return 'The submissions of this student are locked.';
    }
    if (now() < allowsubmissionsfromdate) {
        return 'Submissions are not open yet.';
    }
    // The later of the two dates decides: with a cut-off at 1000 and an extension to 1500, handing
    // in works up to and including 1500. An extension before the cut-off changes nothing, and
    // without a cut-off there is no end.
    if (cutoffdate && now() > Math.max(cutoffdate, extensionduedate)) {
        return 'Submissions are closed.';
    }
    // Students in several groups are locked as well, since getTeam gives them no team.
    if (preventsubmissionnotingroup && !getTeam(site, assignment, user)) {
        return 'You are not a member of any group.';
    }
    // Applies to assignments with drafts. Without drafts, submitted work doesn't lock itself.
    if (submissiondrafts && getAttempts(site, assignment, user).at(0)?.status === SUBMITTED) {
        return 'This submission has been submitted for grading already.';
    }

    return undefined;
}

export function hasContent(site: Site, assignment: Assignment, { id, text }: Submission): boolean {
    // Looks for a text first, then for at least one file under the id of the submission.
    return !!text || !!site.files.first(getArea(assignment, ASSIGN_AREAS.FILES, id));
}

export const pluginRecord = {
    type: text(),
    name: text(),
    fileareas: list({ area: text(), files: list(file).optional() }).optional(),
    editorfields: list({ name: text(), description: text(), text: text(), format: int() }).optional(),
};

type PluginRecord = Value<typeof pluginRecord>;

export const submissionFields = {
    id: int(),
    userid: int(),
    blindid: int().optional(),
    groupid: int(),
    assignment: int(),
    attemptnumber: int(),
    latest: int(),
    status: text(),
    gradingstatus: text().optional(),
    timecreated: int(),
    timemodified: int(),
    timestarted: int().nullable().optional(),
    plugins: list(pluginRecord).optional(),
};

export function describeSubmission(
    call: Call,
    assignment: Assignment,
    submission: Submission,
): Value<typeof submissionFields> {
    const { id, user, group, attempt, status, timecreated, timemodified, timestarted } = submission;
    // Graders of a blind assignment get 0 as the user and the blind id beside it. Students get the
    // real id, as isTeacher is false for them.
    const isHidden = isBlind(assignment) && isTeacher(call.site, call.user, assignment.course);

    return {
        id,
        userid: isHidden ? 0 : user,
        ...(isHidden && { blindid: getBlindId(assignment, user) }),
        groupid: group,
        assignment: assignment.id,
        attemptnumber: attempt,
        latest: 1,
        ...{ status, timecreated, timemodified },
        timestarted: timestarted ?? null,
        plugins: describeSubmissionPlugins(call, assignment, submission),
    };
}

function describeSubmissionPlugins(
    call: Call,
    assignment: Assignment,
    { id, text, place = '' }: Submission,
): PluginRecord[] {
    const { TEXT, FILES } = ASSIGN_AREAS;
    // The default stands in for the whole object: an assignment that sets accepts to the text
    // alone takes no files.
    const { accepts = { text: true, files: 3 } } = assignment;
    const context = getAssignContext(assignment);

    return [
        ...(accepts.text
            ? [
                  {
                      type: 'onlinetext',
                      name: 'Online text',
                      fileareas: [describeArea(call, assignment, TEXT, id)],
                      editorfields: [
                          {
                              name: 'onlinetext',
                              description: 'Online text',
                              text: call.html(text, `${context}/${TEXT.component}/${TEXT.filearea}/${id}`),
                              format: CoreTextFormat.FORMAT_HTML,
                          },
                      ],
                  },
              ]
            : []),
        ...(accepts.files
            ? [{ type: 'file', name: 'File submissions', fileareas: [describeArea(call, assignment, FILES, id)] }]
            : []),
        ...(accepts.place
            ? [
                  {
                      type: 'place',
                      name: 'Place',
                      editorfields: [
                          { name: 'place', description: 'Place', text: place, format: CoreTextFormat.FORMAT_HTML },
                      ],
                  },
              ]
            : []),
        ...(accepts.comments ? [{ type: 'comments', name: 'Submission comments' }] : []),
    ];
}

function describeArea(call: Call, assignment: Assignment, area: Area, itemid: number) {
    return {
        area: area.filearea,
        files: call.site.files.where(getArea(assignment, area, itemid)).map(stored => describeFile(call, stored)),
    };
}

export function describeFile(call: Call, stored: StoredFile): Value<typeof file> {
    return {
        filename: stored.filename,
        filepath: stored.filepath,
        filesize: getFileSize(stored),
        fileurl: call.fileUrl(stored),
        timemodified: stored.timemodified,
        mimetype: getMimeType(stored.filename),
        isexternalfile: false,
    };
}

// Grades.

export function getGrade(site: Site, assignment: Assignment, user: User, attempt: number): AssignGrade | undefined {
    // Grades are kept for each student, even where a team has handed in one submission together.
    return site.rows(assignGrades).first({ assignment: assignment.id, user: user.id, attempt });
}

/**
 * A row may exist without a grade in it: a negative number stands for none, while 0 is a grade.
 */
export const isGraded = (grade?: AssignGrade): boolean => !!grade && grade.grade >= 0;

/** With a marking workflow, its step. */
export function getGradingStatus(site: Site, assignment: Assignment, user: User): string {
    // The workflow takes precedence: its step is returned whether or not there is a grade.
    if (assignment.markingworkflow) {
        return getFlags(site, assignment, user).workflowstate ?? 'notmarked';
    }

    // Without any attempt, the grade of attempt 0 is looked for, so students who have handed in
    // nothing can count as graded.
    const attempt = getAttempts(site, assignment, user).at(0)?.attempt ?? 0;

    return isGraded(getGrade(site, assignment, user, attempt)) ? GRADED : NOT_GRADED;
}

/** Whether students see their grades. */
export function isReleased(site: Site, assignment: Assignment, user: User): boolean {
    // Without a workflow nothing holds grades back.
    return !assignment.markingworkflow || getGradingStatus(site, assignment, user) === RELEASED;
}

export const gradeRecord = {
    id: int(),
    assignment: int(),
    userid: int(),
    attemptnumber: int(),
    timecreated: int(),
    timemodified: int(),
    grader: int(),
    grade: text(),
};

/**
 * The grade leaves as text with five decimals: 7.5 becomes "7.50000".
 */
export const describeGrade = ({ attempt, user, grade, ...row }: AssignGrade): Value<typeof gradeRecord> => ({
    id: row.id,
    assignment: row.assignment,
    userid: user,
    attemptnumber: attempt,
    timecreated: row.timecreated,
    timemodified: row.timemodified,
    grader: row.grader,
    grade: grade.toFixed(5),
});

export function describeFeedbackPlugins(call: Call, assignment: Assignment, grade?: AssignGrade): PluginRecord[] {
    const { FEEDBACK_FILES, ANNOTATED } = ASSIGN_AREAS;
    // Without a grade the same plug-ins are listed, with an empty comment and the files of item 0.
    const id = grade?.id ?? 0;

    return [
        {
            type: 'comments',
            name: 'Feedback comments',
            fileareas: [],
            editorfields: [
                {
                    name: 'comments',
                    description: 'Feedback comments',
                    text: call.html(grade?.comment ?? ''),
                    format: CoreTextFormat.FORMAT_HTML,
                },
            ],
        },
        { type: 'editpdf', name: 'Annotate PDF', fileareas: [describeArea(call, assignment, ANNOTATED, id)] },
        { type: 'file', name: 'Feedback files', fileareas: [describeArea(call, assignment, FEEDBACK_FILES, id)] },
        ...(call.site.hasPlugins ? [describeStamp(grade)] : []),
    ];
}

function describeStamp(grade?: AssignGrade): PluginRecord {
    const field = { name: 'stamp', description: 'Stamp', text: grade?.stamp ?? '', format: CoreTextFormat.FORMAT_HTML };

    return { type: 'stamp', name: 'Stamp', editorfields: [field] };
}

/** A grade the way people read it. HTML. */
export function formatAssignGrade({ grade: max = 100, gradeScale }: Assignment, { grade }: AssignGrade): string {
    if (grade < 0) {
        return '-';
    }

    // Steps of a scale count from 1, so grade 2 reads the entry at index 1; a grade outside the
    // scale gives a dash. Points show two decimals and the maximum, joined by spaces that don't
    // break, which is why the result is HTML.
    return gradeScale ? (gradeScale[grade - 1] ?? '-') : `${grade.toFixed(2)}&nbsp;/&nbsp;${max.toFixed(2)}`;
}

/** Whether a teacher may give another attempt. */
export function canReopen({ attemptreopenmethod, maxattempts = 1 }: Assignment, { attempt }: Submission): boolean {
    // Attempts count from 0. With two allowed, attempt 0 can be followed by another (0 + 1 < 2),
    // attempt 1 can't. The default of one allows no second.
    return (
        !!attemptreopenmethod &&
        attemptreopenmethod !== ASSIGN_REOPEN_METHODS.NONE &&
        (maxattempts === ASSIGN_UNLIMITED_ATTEMPTS || attempt + 1 < maxattempts)
    );
}

// Lists.

/** Those whom a grader sees of a group: of all with 0. */
export function getParticipants(call: Call, assignment: Assignment, groupId: number): User[] {
    // Group 0 makes this 0 and skips the look-up, and the filter below then lets everybody
    // through.
    const members = groupId && call.site.rows(groups).get(groupId).members;

    // With blind marking the order goes by id, as an alphabetical one would give hints about
    // names.
    return getStudents(call.site, assignment)
        .filter(({ id }) => !members || members.includes(id))
        .sort((a, b) => (isBlind(assignment) ? a.id - b.id : fullName(a).localeCompare(fullName(b))));
}

/** What each of some students has handed in last, found in one go: there may be hundreds. */
export function getWork(
    site: Site,
    assignment: Assignment,
    students: User[],
): { student: User; submission?: Submission; isDraft: boolean; isSubmitted: boolean; needsGrading: boolean }[] {
    // Keyed by the owner: the id of the group for teams, otherwise that of the student.
    const latest = new Map<number, Submission>();
    const gradeOf = new Map<string, AssignGrade>();

    for (const submission of site.rows(submissions).where({ assignment: assignment.id })) {
        const owner = assignment.teamsubmission ? submission.group : submission.user;

        // Starting from -1 lets attempt 0 count as the first, and comparing numbers makes the
        // order of the rows irrelevant.
        if ((latest.get(owner)?.attempt ?? -1) < submission.attempt) {
            latest.set(owner, submission);
        }
    }
    for (const grade of site.rows(assignGrades).where({ assignment: assignment.id })) {
        gradeOf.set(`${grade.user}/${grade.attempt}`, grade);
    }

    return students.map(student => {
        // Team mates arrive at the same submission here, but each has a grade of their own below.
        const owner = assignment.teamsubmission ? (getTeam(site, assignment, student)?.id ?? 0) : student.id;
        const submission = latest.get(owner);
        // Without a submission the key ends in "undefined", which no stored grade has.
        const grade = gradeOf.get(`${student.id}/${submission?.attempt}`);
        const isSubmitted = submission?.status === SUBMITTED;

        // Submitted work needs grading when it has no grade or was changed after it: graded at 100
        // and modified at 150 means again. Equal times count as graded, and drafts are never due.
        return {
            student,
            submission,
            isDraft: submission?.status === DRAFT,
            isSubmitted,
            needsGrading: isSubmitted && (!isGraded(grade) || grade!.timemodified < submission.timemodified),
        };
    });
}
