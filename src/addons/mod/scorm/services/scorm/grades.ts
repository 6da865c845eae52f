/*
 * Turns the scores of an attempt's parts into one number, combines the numbers of several attempts
 * into the grade of the activity, and puts the result into words. Between these steps a grade is a
 * plain number, with -1 for none and undefined for one that can't be told, and `formatGrade`
 * relies on that distinction. Nothing is loaded or stored here; the caller supplies the records
 * and the grades.
 */
import { CoreTextUtils } from '@core/services/utils/text';
import { SCORM_COUNTED_ATTEMPTS, SCORM_GRADE_METHODS } from '@core/site-protocol/scorm';
import { Translate } from '@core/singletons/translate';
import { formatFloat } from '@core/utils/numbers';
import type { ScormAttemptUserData, ScormRecord } from '../types';

const ATTEMPT_TEXTS: Record<number, string> = {
    [SCORM_GRADE_METHODS.HIGHEST]: 'gradehighest',
    [SCORM_GRADE_METHODS.AVERAGE]: 'gradeaverage',
    [SCORM_GRADE_METHODS.SUM]: 'gradesum',
    [SCORM_GRADE_METHODS.PARTS]: 'gradescoes',
};

const ACTIVITY_TEXTS: Record<number, string> = {
    [SCORM_COUNTED_ATTEMPTS.HIGHEST]: 'highestattempt',
    [SCORM_COUNTED_ATTEMPTS.AVERAGE]: 'averageattempt',
    [SCORM_COUNTED_ATTEMPTS.FIRST]: 'firstattempt',
    [SCORM_COUNTED_ATTEMPTS.LAST]: 'lastattempt',
};

/** How the grade comes about. With a single attempt, that is a question of its parts. */
export function getScormGradeMethod({ maxattempt, grademethod = 0, whatgrade = 0 }: ScormRecord): string {
    const key = maxattempt === 1 ? ATTEMPT_TEXTS[grademethod] : ACTIVITY_TEXTS[whatgrade];

    // A method that isn't in the table gives an empty text, so that no key ending in "undefined"
    // is looked up.
    return key ? Translate.instant(`addon.mod_scorm.${key}`) : '';
}

/** What somebody has reached in an attempt. */
export function getAttemptGrade({ grademethod, scormtype }: ScormRecord, userData: ScormAttemptUserData): number {
    const parts = Object.values(userData).map(({ userdata }) => userdata);
    // A blank score is left out, except in a package of type `sco`, where it counts as 0: '80' and
    // '' average 40 there, but 80 elsewhere. The text '0' counts in both cases, and text that
    // isn't a number becomes 0 instead of spoiling the sum with NaN.
    const scores = parts
        .map(({ score_raw: score }) => score)
        .filter(score => !!score || (scormtype === 'sco' && score !== undefined))
        .map(score => parseFloat(String(score)) || 0);
    const sum = scores.reduce((total, score) => total + score, 0);

    switch (grademethod) {
        case SCORM_GRADE_METHODS.AVERAGE:
            return scores.length ? sum / scores.length : 0;
        case SCORM_GRADE_METHODS.SUM:
            return sum;
        case SCORM_GRADE_METHODS.PARTS:
            // This is a number of parts, not of points, and ignores the scores; `formatGrade`
            // therefore never shows it as a percentage.
            return parts.filter(({ status }) => status === 'completed' || status === 'passed').length;
        default:
            // Also serves unknown methods. The 0 matters when there are no scores, as `Math.max()`
            // alone would give -Infinity.
            return Math.max(0, ...scores);
    }
}

/**
 * The grade of the whole activity: -1 for none, and nothing while it can't be told.
 *
 * @param grades Those of the attempts on the site, by their numbers. Nothing for one that couldn't be read.
 */
export function calculateScormGrade(
    { whatgrade }: ScormRecord,
    grades: ReadonlyMap<number, number | undefined>,
): number | undefined {
    const reached = [...grades.values()].filter(grade => grade !== undefined);
    // Has to come before the rules: with an empty map, the last attempt would come out as
    // undefined and the average as NaN.
    if (!grades.size) {
        return -1;
    }

    switch (whatgrade) {
        case SCORM_COUNTED_ATTEMPTS.FIRST:
            // `has` tells a missing first attempt, which gives -1, from one that couldn't be read,
            // which stays undefined.
            return grades.has(1) ? grades.get(1) : -1;
        case SCORM_COUNTED_ATTEMPTS.LAST:
            // Goes by the highest number, so the order in which the map was filled doesn't matter.
            return grades.get(Math.max(...grades.keys()));
        case SCORM_COUNTED_ATTEMPTS.HIGHEST:
            // One unread attempt is enough to leave the result open, since it could be the best.
            return reached.length < grades.size ? undefined : Math.max(0, ...reached);
        case SCORM_COUNTED_ATTEMPTS.AVERAGE:
            return reached.length < grades.size
                ? undefined
                : Math.round(reached.reduce((sum, grade) => sum + grade, 0) / reached.length);
        default:
            return -1;
    }
}

export function formatGrade({ grademethod, maxgrade }: ScormRecord, grade?: number): string {
    if (grade === undefined) {
        return Translate.instant('addon.mod_scorm.cannotcalculategrade');
    }
    if (grade < 0) {
        return Translate.instant('core.none');
    }

    // With a `maxgrade` of 20, a grade of 15 is shown as 75 percent. Without a maximum, or with 0,
    // the bare number is shown, which also avoids dividing by zero.
    const isShare = grademethod !== SCORM_GRADE_METHODS.PARTS && !!maxgrade;
    const text = formatFloat(CoreTextUtils.roundToDecimals(isShare ? (grade * 100) / maxgrade : grade, 2));

    return isShare ? Translate.instant('core.percentagenumber', { $a: text }) : text;
}
