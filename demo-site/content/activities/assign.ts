import { AddonModAssignSubmissionStatusValues } from '../../../src/core/site-protocol/assign';
import { defineActivityType, type Activity } from '../../kit/activities';
import { defineTable } from '../../kit/table';
import type { Site } from '../../site';
import { groups } from '../groups';

export interface Assignment extends Activity {
    duedate: number;
    allowsubmissionsfromdate?: number;
    cutoffdate?: number;
    /** Seconds. */
    timelimit?: number;
    /** What can be handed in: text and files unless given. */
    accepts?: { text?: boolean; files?: number; comments?: boolean; place?: boolean };
    wordlimit?: number;
    /** Such as ".pdf,image". */
    filetypes?: string;
    submissiondrafts?: boolean;
    /** What students have to agree to. HTML. */
    statement?: string;
    teamsubmission?: boolean;
    preventsubmissionnotingroup?: boolean;
    blindmarking?: boolean;
    markingworkflow?: boolean;
    /** One unless given; -1 for any number. */
    maxattempts?: number;
    /** One of `ASSIGN_REOPEN_METHODS`. */
    attemptreopenmethod?: string;
}

/** One attempt of a student, or of a team. */
export interface Submission {
    id: number;
    assignment: number;
    /** 0 for a team. */
    user: number;
    /** Of a team. 0 for those in none. */
    group: number;
    /** Counts from 0. */
    attempt: number;
    /** One of `AddonModAssignSubmissionStatusValues`. */
    status: string;
    /** HTML, with placeholders for its files. */
    text: string;
    /** What a plug-in asks for. */
    place?: string;
    timecreated: number;
    timemodified: number;
    timestarted?: number;
}

/** What a teacher has given for an attempt. */
export interface AssignGrade {
    id: number;
    assignment: number;
    user: number;
    attempt: number;
    grader: number;
    /** Below 0 for none. */
    grade: number;
    /** HTML. */
    comment: string;
    /** What a plug-in asks for. */
    stamp?: string;
    timecreated: number;
    timemodified: number;
}

/** What holds for a single student. */
export interface AssignUserFlags {
    id: number;
    assignment: number;
    user: number;
    locked?: boolean;
    extensionduedate?: number;
    /** One of `ASSIGN_WORKFLOW_STATES`. */
    workflowstate?: string;
}

export const assignments = defineActivityType<Assignment>('assign', {
    plural: 'Assignments',
    completionRule: (_rule, { id, teamsubmission }, user, site) => ({
        done: site
            .rows(submissions)
            .where({ assignment: id, status: AddonModAssignSubmissionStatusValues.SUBMITTED })
            .some(({ user: owner, group }) =>
                teamsubmission ? site.rows(groups).find(group)?.members.includes(user.id) : owner === user.id,
            ),
        description: 'Make a submission',
    }),
    dates: ({ allowsubmissionsfromdate, duedate }) => [
        ...(allowsubmissionsfromdate
            ? [{ label: 'Opened:', timestamp: allowsubmissionsfromdate, dataid: 'allowsubmissionsfromdate' }]
            : []),
        ...(duedate ? [{ label: 'Due:', timestamp: duedate, dataid: 'duedate' }] : []),
    ],
    updates: ({ id }, user, since, site) => [
        ...(site
            .rows(submissions)
            .where({ assignment: id, user: user.id })
            .some(({ timemodified }) => timemodified > since)
            ? [{ name: 'submissions' }]
            : []),
        ...(site
            .rows(assignGrades)
            .where({ assignment: id, user: user.id })
            .some(({ timemodified }) => timemodified > since)
            ? [{ name: 'grades' }]
            : []),
    ],
});

type Handed<Row> = (site: Site) => Omit<Row, 'id'>[];

function defineSources<Row extends { id: number }>(name: string) {
    const sources: Handed<Row>[] = [];
    const table = defineTable<Row>(name, site =>
        sources.flatMap(source => source(site)).map((row, index) => ({ ...row, id: index + 1 }) as Row),
    );

    return { table, add: (source: Handed<Row>): void => void sources.push(source) };
}

export const { table: submissions, add: addSubmissions } = defineSources<Submission>('assign_submission');
export const { table: assignGrades, add: addAssignGrades } = defineSources<AssignGrade>('assign_grades');
export const { table: userFlags, add: addUserFlags } = defineSources<AssignUserFlags>('assign_user_flags');
