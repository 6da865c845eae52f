import { findNumbers } from './places';

const attempt = (number: number, timecreated: number, isIncomplete = false) => ({
    attempt: number,
    timecreated,
    isIncomplete,
});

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
    expect([...findNumbers(attempts, lastOnSite)]).toEqual(numbers);
});
