import { CoreRefusedWork, type RefusedPiece } from '@core/services/refused-work';
import { type StoredGrade, SUBMISSIONS_GRADES_TABLE } from './database/assign';

/** A grade that the site has refused, for another attempt than the one in the form. */
export interface RefusedGrade {
    work: RefusedPiece;

    /** Counts from 0. */
    attempt: number;
    grade: number;
}

/**
 * What a teacher has given for other attempts of a student. The form has no place for it.
 *
 * @param isBlind Whether the id hides the student.
 * @param attempt The one in the form.
 */
export async function findOtherRefusedGrades(
    assignId: number,
    userId: number,
    isBlind: boolean,
    attempt: number,
    siteId: string,
): Promise<RefusedGrade[]> {
    return (await CoreRefusedWork.getAll(siteId))
        .filter(({ source }) => source === SUBMISSIONS_GRADES_TABLE)
        .map(work => ({ work, row: JSON.parse(work.row) as StoredGrade }))
        .filter(({ row }) => row.assignid === assignId && row.userid === userId && (isBlind || !row.isblind))
        .map(({ work, row }) => ({ work, attempt: Math.max(row.attemptnumber, 0), grade: row.grade }))
        .filter(refused => refused.attempt !== attempt);
}
