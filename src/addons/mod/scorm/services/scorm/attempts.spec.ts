/*
 * Checks with tables of cases which attempt and mode somebody ends up in, and how scores become
 * grades, first within one attempt and then over several. The functions under test compute from
 * their arguments alone, so partial records and small maps are enough and no app or site is set
 * up. Each table stands by itself and shares no state with the others.
 */
import { SCORM_COUNTED_ATTEMPTS, SCORM_FORCED_ATTEMPTS, SCORM_GRADE_METHODS } from '@core/site-protocol/scorm';
import type { ScormAttemptUserData, ScormRecord } from '../types';
import { determineAttemptAndMode } from './attempts';
import { calculateScormGrade, getAttemptGrade } from './grades';

const { AFTER_LAST, ALWAYS } = SCORM_FORCED_ATTEMPTS;

// After the title come the settings, the wanted mode, the last attempt's number, then whether a
// new attempt is wanted, the last is unfinished, and saving is allowed. ALWAYS turns even an
// unfinished attempt 3 into 4, because it is checked before anything unfinished; without it, an
// unfinished attempt 2 wins over the wish for another.
test.each([
    ['may not save anything', { hidebrowse: true }, 'browse', 2, false, false, false, ['normal', 2, false]],
    ['looks before the first attempt', {}, 'browse', 0, false, false, true, ['browse', 1, true]],
    ['has to begin anew each time', { forcenewattempt: ALWAYS }, 'normal', 3, false, true, true, ['normal', 4, true]],
    ['begins', {}, 'normal', 0, false, false, true, ['normal', 1, true]],
    ['wants another attempt too early', {}, 'normal', 2, true, true, true, ['normal', 2, false]],
    ['has to begin again', { forcenewattempt: AFTER_LAST }, 'normal', 2, false, false, true, ['normal', 3, true]],
    ['looks back', {}, 'normal', 2, false, false, true, ['review', 2, false]],
    ['has no attempt left', { maxattempt: 3 }, 'normal', 3, true, false, true, ['review', 3, false]],
])('Somebody who %s', (_, scorm, mode, last, isWanted, isIncomplete, canSave, expected) => {
    const result = determineAttemptAndMode(scorm as ScormRecord, mode, last, isWanted, isIncomplete, canSave);

    expect([result.mode, result.attempt, result.newAttempt]).toEqual(expected);
});

test.each([
    [SCORM_GRADE_METHODS.HIGHEST, 80],
    [SCORM_GRADE_METHODS.AVERAGE, 70],
    [SCORM_GRADE_METHODS.SUM, 140],
    [SCORM_GRADE_METHODS.PARTS, 1],
])('The grade method %i makes %i of two parts', (grademethod, grade) => {
    // The third part has a blank score, which is dropped because the record has no `scormtype`. If
    // it counted, the average would be 140 / 3 instead of 140 / 2 = 70.
    const userData: ScormAttemptUserData = {
        1: { scoid: 1, userdata: { status: 'completed', score_raw: '80' }, defaultdata: {} },
        2: { scoid: 2, userdata: { status: 'incomplete', score_raw: '60' }, defaultdata: {} },
        3: { scoid: 3, userdata: { status: '', score_raw: '' }, defaultdata: {} },
    };

    expect(getAttemptGrade({ grademethod } as ScormRecord, userData)).toBe(grade);
});

// The average is 72.5, rounded up to 73. There is no attempt 1, so the rule for the first one
// gives -1 and doesn't fall back on attempt 2.
test.each([
    [SCORM_COUNTED_ATTEMPTS.HIGHEST, 75],
    [SCORM_COUNTED_ATTEMPTS.AVERAGE, 73],
    [SCORM_COUNTED_ATTEMPTS.FIRST, -1],
    [SCORM_COUNTED_ATTEMPTS.LAST, 70],
])('Of the attempts 2 and 3, the rule %i counts %i', (whatgrade, grade) => {
    const grades = new Map([
        [2, 75],
        [3, 70],
    ]);

    expect(calculateScormGrade({ whatgrade } as ScormRecord, grades)).toBe(grade);
});

// Only the last attempt's grade can be told without the unread one: the highest might lie above
// 80, and the average needs both.
test.each([
    [SCORM_COUNTED_ATTEMPTS.HIGHEST, undefined],
    [SCORM_COUNTED_ATTEMPTS.AVERAGE, undefined],
    [SCORM_COUNTED_ATTEMPTS.FIRST, undefined],
    [SCORM_COUNTED_ATTEMPTS.LAST, 80],
])('While the first of two attempts can’t be read, the rule %i tells %s', (whatgrade, grade) => {
    const grades = new Map([
        [1, undefined],
        [2, 80],
    ]);

    expect(calculateScormGrade({ whatgrade } as ScormRecord, grades)).toBe(grade);
});
