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

/** The row that sums up the whole course: the widest of the totals, for it stands in no other category. */
export function findCourseTotal(rows: GradesRow[]): GradesRow | undefined {
    const totals = rows.filter(({ itemtype }) => itemtype === 'total');

    return totals.find(({ colspan = 0 }) => totals.every(other => (other.colspan ?? 0) <= colspan));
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
