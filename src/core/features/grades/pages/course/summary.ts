import { ignoreErrors } from '@core/utils/promises';
import { CoreGrades } from '../../services/grades';
import type { GradesRow } from '../../services/types';

/** How many of the newest grades stand above the table. */
const NEWEST = 3;

export interface NewestGrade {
    row: GradesRow;

    /** Seconds. */
    time: number;
}

/** The grade of a row in the way that the site shows it. Some sites show no more than letters. */
export function getGrade({ grade, percentage, lettergrade }: GradesRow): string {
    return grade || percentage || lettergrade || '';
}

/** Whether there are places for grades, and all are empty. */
export function isUngraded(rows: GradesRow[]): boolean {
    const grades = rows.flatMap(({ grade, percentage, lettergrade }) => [grade, percentage, lettergrade] as const);
    const places = grades.filter(grade => grade !== undefined);

    return !!places.length && places.every(grade => grade === '-');
}

/** The row that sums up the whole course: the widest of the totals, for it stands in no other category. */
export function findCourseTotal(rows: GradesRow[]): GradesRow | undefined {
    const totals = rows.filter(({ itemtype }) => itemtype === 'total');
    const total = totals.find(({ colspan = 0 }) => totals.every(other => (other.colspan ?? 0) <= colspan));

    return total && getGrade(total) ? total : undefined;
}

/** Which grades came last. Only newer sites tell when: others have none. */
export async function findNewestGrades(courseId: number, userId: number): Promise<{ id: number; time: number }[]> {
    const items = await ignoreErrors(CoreGrades.getGradeItems(courseId, userId), []);

    return items
        .filter(
            ({ gradedategraded, graderaw, itemtype = '' }) =>
                gradedategraded && typeof graderaw === 'number' && !['course', 'category'].includes(itemtype),
        )
        .map(({ id, gradedategraded }) => ({ id, time: Number(gradedategraded) }))
        .sort((a, b) => b.time - a.time);
}

/** What the table doesn't show is hidden from the reader. */
export function pickNewestGrades(newest: { id: number; time: number }[], rows: GradesRow[]): NewestGrade[] {
    const found: NewestGrade[] = [];

    for (const { id, time } of newest) {
        const row = rows.find(row => row.id === id);

        if (row) {
            found.push({ row, time });
        }
        if (found.length === NEWEST) {
            break;
        }
    }

    return found;
}
