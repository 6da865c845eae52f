/*
 * Runs the score calculation through a table of grade methods and attempts, including the cases
 * that give no score at all.
 */
import { H5P_GRADE_METHODS } from '@core/site-protocol/h5p';
import type { H5PActivityAttempt } from '../services/types';
import { calculateScore } from './scores';

/**
 * Only the two fields that the calculation reads are filled in; the cast covers the rest.
 */
const reach = (rawscore: number, maxscore: number): H5PActivityAttempt =>
    ({ rawscore, maxscore }) as H5PActivityAttempt;

const { AVERAGE, HIGHEST, MANUAL } = H5P_GRADE_METHODS;

// One of 8 points is 12.5 percent, which rounds to 13.
it.each([
    ['the average of all', AVERAGE, [reach(1, 3), reach(2, 3)], [], 50],
    ['halves rounded up', HIGHEST, [], [reach(1, 8)], 13],
    ['nothing without an attempt', AVERAGE, [], [], undefined],
    ['nothing where the teacher decides', MANUAL, [reach(1, 1)], [reach(1, 1)], undefined],
    ['none of a content without points', HIGHEST, [], [reach(0, 0)], 0],
])('counts %s', (_, method, attempts, scored, expected) => {
    expect(calculateScore({ attempts, scored: { attempts: scored } }, method)).toBe(expected);
});
