import type { ActivityWsOptions } from '@core/features/course/services/types';
import { AddonModAssign } from './assign';
import { AddonModAssignHelper } from './assign-helper';
import { getFeedbackOfAttempt } from './arrived';
import { getTeamId } from './participants';
import { isBlindMarking } from './rules';
import type { AssignGradeRecord, AssignRecord, AssignSubmissionStatusRecord } from './types';

/** Seconds that a site may take to give a grade to everybody in a team. */
const TOGETHER = 10;

/** A grade that somebody in a team has got apart from another member. */
export interface GradeInTeam {
    fullname: string;
    grade: AssignGradeRecord;
}

/**
 * What others in a student's team would lose with a grade for the whole team. Resolves with nothing where names are hidden:
 * grades tell them.
 */
export async function findOtherGradesInTeam(
    assign: AssignRecord,
    userId: number,
    attempt: number,
    options?: ActivityWsOptions,
): Promise<GradeInTeam[] | undefined> {
    if (isBlindMarking(assign)) {
        return undefined;
    }

    const [participants, grades] = await Promise.all([
        AddonModAssignHelper.getParticipants(assign, 0, options),
        AddonModAssign.getAssignmentGrades(assign.id, { cmId: assign.cmid, ...options }),
    ]);
    // Sites make one without a grader when somebody only looks.
    const given = grades.filter(({ attemptnumber, grader }) => attemptnumber === attempt && grader > 0);
    const own = given.find(({ userid }) => userid === userId);
    const student = participants.find(({ id }) => id === userId);

    return participants.flatMap(participant => {
        const { id, fullname } = participant;
        const grade = given.find(({ userid }) => userid === id);

        return id !== userId && grade && getTeamId(participant) === getTeamId(student) && !isSameGift(grade, own)
            ? { fullname, grade }
            : [];
    });
}

function isSameGift(one: AssignGradeRecord, other?: AssignGradeRecord): boolean {
    return (
        one.grader === other?.grader &&
        Number(one.grade) === Number(other.grade) &&
        Math.abs(one.timemodified - other.timemodified) <= TOGETHER
    );
}

/**
 * With a marking workflow, sites can leave the feedback out until the student may see it. Then the list of grades tells markers
 * the grade and its time. Where names are hidden it has other user ids.
 */
export async function addHiddenGrade(
    status: AssignSubmissionStatusRecord,
    assign: AssignRecord,
    userId: number,
    attempt: number,
    options: ActivityWsOptions,
): Promise<AssignSubmissionStatusRecord> {
    if (!assign.markingworkflow || isBlindMarking(assign) || getFeedbackOfAttempt(status, attempt).grade) {
        return status;
    }

    const grades = await AddonModAssign.getAssignmentGrades(assign.id, { cmId: assign.cmid, ...options });
    const grade = grades.find(
        ({ attemptnumber, userid }) => userid === userId && attemptnumber === Math.max(attempt, 0),
    );

    // Sites make one without a grader when somebody only looks.
    return !grade || grade.grader <= 0
        ? status
        : { ...status, feedback: { grade, gradeddate: grade.timemodified, gradefordisplay: '' } };
}
