/*
 * Checks the numbers that waiting attempts get behind those on the site, and which saved elements
 * count as a mere place in a package. Both functions are pure, so plain tables of input and result
 * suffice.
 */
import { findNumbers, isPlaceAlone } from './places';

const attempt = (number: number, timecreated: number, isIncomplete = false) => ({
    attempt: number,
    timecreated,
    isIncomplete,
});

// Numbers in the third column are pairs of old and new. An attempt that keeps its number yields no
// pair: in the last case 2 stays 2, and the unfinished 1 moves behind it to 3.
test.each([
    ['keep their numbers where they are free', [attempt(3, 10), attempt(4, 20)], 2, []],
    [
        'follow those on the site',
        [attempt(2, 10), attempt(3, 20)],
        3,
        [
            [2, 4],
            [3, 5],
        ],
    ],
    [
        'go by their beginning when that was after the last one',
        [attempt(2, 40), attempt(3, 30), attempt(5, 20)],
        5,
        [
            [5, 6],
            [3, 7],
            [2, 8],
        ],
    ],
    ['leave the end to the one that goes on', [attempt(1, 10, true), attempt(2, 20)], 1, [[1, 3]]],
])('Attempts that waited %s', (_, attempts, lastOnSite, numbers) => {
    // Spreading the map also compares the order of its entries, which is the order of the new
    // numbers.
    expect([...findNumbers(attempts, lastOnSite)]).toEqual(numbers);
});

const STATUS = 'cmi.core.lesson_status';

test.each([
    { element: 'cmi.suspend_data', value: 'page 2', isIncomplete: false, isPlace: true },
    { element: STATUS, value: 'incomplete', isIncomplete: true, isPlace: true },
    { element: STATUS, value: 'completed', isIncomplete: true, isPlace: true },
    { element: STATUS, value: 'completed', isIncomplete: false, isPlace: false },
    { element: 'cmi.core.score.raw', value: '60', isIncomplete: true, isPlace: false },
    { element: 'cmi.interactions.0.student_response', value: 'b', isIncomplete: true, isPlace: false },
    { element: 'cmi.comments', value: 'Too fast', isIncomplete: true, isPlace: false },
])(
    '$element "$value" is a place alone: $isPlace (something to do: $isIncomplete)',
    ({ isIncomplete, isPlace, ...track }) => {
        // With "passed" on the site, "completed" adds nothing while another part is still to be
        // done.
        const onSite = { 1: { scoid: 1, userdata: { [STATUS]: 'passed' }, defaultdata: {} } };

        expect(isPlaceAlone([{ scoid: 1, ...track }], onSite, isIncomplete)).toBe(isPlace);
    },
);
