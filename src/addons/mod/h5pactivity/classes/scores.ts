/*
 * Works out a user's percentage from their attempts, by the activity's grade method.
 */
import { H5P_GRADE_METHODS } from '@core/site-protocol/h5p';
import type { H5PActivityAttempt, H5PActivityUserAttempts } from '../services/types';

/** What somebody has reached, in percent. Nothing where no attempt counts. */
export function calculateScore(
    { attempts, scored }: Pick<H5PActivityUserAttempts, 'attempts' | 'scored'>,
    gradeMethod?: number,
): number | undefined {
    if (gradeMethod === H5P_GRADE_METHODS.MANUAL) {
        return undefined;
    }

    // Averaging takes all attempts; any other method, even an undefined one, takes just the first
    // scored attempt.
    const counted = gradeMethod === H5P_GRADE_METHODS.AVERAGE ? attempts : (scored?.attempts ?? []).slice(0, 1);
    // An attempt with a maximum of 0 adds 0 but still counts in the divisor.
    const sum = counted.reduce((total, attempt) => total + getPercent(attempt), 0);

    // Rounding comes last: 1/3 and 2/3 give 50.
    return counted.length ? Math.round(sum / counted.length) : undefined;
}

/** Some contents have no points. */
const getPercent = ({ rawscore, maxscore }: H5PActivityAttempt): number => (maxscore ? (rawscore * 100) / maxscore : 0);
