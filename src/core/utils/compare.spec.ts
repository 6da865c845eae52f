/*
 * Pins down how two form values are matched: `basicLeftCompare` goes through members and reads
 * numbers loosely, `sameAtKeyMissingIsBlank` compares a single member as text.
 */
import { basicLeftCompare, sameAtKeyMissingIsBlank } from './compare';

describe('comparing what a form held before with what it holds now', () => {
    // A number beside a text is compared by the text's leading number, so 12 equals "12px". Two
    // texts must be numbers throughout: "3 pears" becomes NaN, which equals nothing, not even
    // another NaN. With three levels, the record that holds `d` is at level 3 and is no longer
    // opened.
    it.each([
        { left: { a: '2' }, right: { a: 2, b: 5 }, equal: true },
        { left: { a: 2, b: 5 }, right: { a: '2' }, equal: false },
        { left: { a: '2.0' }, right: { a: '2' }, equal: true },
        { left: { a: 12 }, right: { a: '12px' }, equal: true },
        { left: { a: '3 apples' }, right: { a: '3 pears' }, equal: false },
        { left: { a: '3' }, right: { a: '3 pears' }, equal: false },
        { left: { a: '' }, right: { a: '0' }, equal: false },
        { left: { a: null }, right: {}, equal: true },
        { left: { a: [1, { b: 'x' }] }, right: { a: [1, { b: 'y' }] }, equal: false },
        { left: { a: { b: { c: { d: 1 } } } }, right: { a: { b: { c: { d: 2 } } } }, equal: true },
        { left: { a: 1 }, right: null, equal: false },
        { left: { a: () => 1, $$hashKey: 1 }, right: { a: 1, $$hashKey: 2 }, equal: true },
    ])('$left and $right: $equal', ({ left, right, equal }) => {
        expect(basicLeftCompare(left, right, 3, 0, true)).toBe(equal);
    });

    it('can tell null from missing', () => {
        expect(basicLeftCompare(null, undefined, 0, 0, true)).toBe(true);
        expect(basicLeftCompare(null, undefined, 0, 0, false)).toBe(false);
    });

    // A missing member counts as '', but null stays null. Numbers and booleans become text, and
    // "1.0" isn't read as a number.
    it.each([
        [{}, { a: '' }, true],
        [{ a: 1 }, { a: '1' }, true],
        [{ a: true }, { a: 'true' }, true],
        [{ a: null }, { a: '' }, false],
        [{ a: null }, { a: null }, true],
        [{ a: '1' }, { a: '1.0' }, false],
    ])('one member of %o and %o: same %s', (left, right, same) => {
        expect(sameAtKeyMissingIsBlank(left, right, 'a')).toBe(same);
    });
});
