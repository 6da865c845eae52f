/*
 * Fetches a student's gradebook once the caller has been checked, and turns single grades and
 * feedback into the text shown for them. The course is checked first, then the student, and only
 * then are the entries read that the formatting functions take one at a time.
 */
import type { Course } from '../content/courses';
import type { User } from '../content/people';
import { FEEDBACK_AREA } from '../content/gradebooks';
import { getCourseFor, isTeacher } from './access';
import type { Call } from './call';
import { contextId } from './contexts';
import { noPermission } from './errors';
import { type Entry, readGradebook } from './gradebook';
import { int } from './types';

/** Whose grades in which course. */
export const studentParameters = { courseid: int(), userid: int().default(0), groupid: int().default(0) };

/** Somebody's gradebook, for those who may read it. */
export function getGradeReport(
    call: Call,
    { courseid, userid }: { courseid: number; userid: number },
): { course: Course; student: User; entries: Entry[] } {
    const { site, user } = call;
    const course = getCourseFor(site, user, courseid);
    // A userid of 0, the default, stands for the caller.
    const student = site.users.get(userid || user.id);

    if (student.id !== user.id && !isTeacher(site, user, courseid)) {
        throw noPermission('gradereport/user:view');
    }

    // The last argument is the reader, who decides whether hidden items are listed.
    return { course, student, entries: readGradebook(site, courseid, student, user) };
}

export function getLetter(percentage: number): string {
    const letters: [string, number][] = [
        ['A', 90],
        ['B', 75],
        ['C', 60],
        ['D', 45],
    ];

    // Works only with the bounds in falling order: 75 gives B, 74.99 gives C, and anything below
    // 45 gives E.
    return letters.find(([, least]) => percentage >= least)?.[0] ?? 'E';
}

/** A grade the way people read it. */
export function formatGrade({ result: { grade }, item }: Entry): string {
    // Steps of a scale count from 1, so grade 2 shows scale[1]. Without a scale 12.5 reads
    // "12.50".
    return grade === null ? '-' : (item?.scale?.[grade - 1] ?? grade.toFixed(2));
}

export function formatFeedback(call: Call, courseId: number, { result: { feedback = '' } }: Entry): string {
    const { component, filearea } = FEEDBACK_AREA;

    return call.html(feedback, `${contextId('course', courseId)}/${component}/${filearea}/1`);
}
