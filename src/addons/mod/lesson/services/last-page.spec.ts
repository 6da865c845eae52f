/*
 * Checks in a table of cases from which source `findLastPage` takes the page to go on with, and
 * when it finds none.
 */
import { LESSON_EOL } from '@core/site-protocol/lesson';
import { findLastPage } from './last-page';

const FIRST = 1;
const access = { canmanage: false, firstpageid: FIRST, lastpageseen: 3, leftduringtimedsession: true };
/**
 * The page numbers differ by source, so a result shows where it came from: 5 from this device, 4
 * from a waiting step, 3 from the site.
 */
const place = { pageid: 5, drafts: null };

// The columns are title, expected page, lesson, access information, waiting steps and the device's
// own place.
test.each([
    ['where this device was last', 5, {}, access, [{ pageid: 3, newpageid: 4 }], place],
    ['behind an answer that waits', 4, {}, access, [{ pageid: 3, newpageid: 4 }], undefined],
    ['where another device was last', 3, {}, access, [], undefined],
    ['where only the site knows it', 3, {}, access, [], { ...place, pageid: null }],
    [
        'at the end, which nobody has told',
        LESSON_EOL,
        {},
        { ...access, lastpageseen: 0 },
        [],
        { ...place, pageid: null },
    ],
    ['nowhere while time runs elsewhere', 0, { timelimit: 60 }, access, [], undefined],
    ['nowhere before the first answer', 0, {}, access, [], { ...place, pageid: FIRST }],
    ['on the first page with half an answer', FIRST, {}, access, [], { pageid: FIRST, drafts: '{"1":{}}' }],
])('A learner goes on %s', (_name, page, lesson, accessInfo, steps, ownPlace) => {
    expect(findLastPage(lesson, accessInfo, steps, ownPlace)).toBe(page);
});
