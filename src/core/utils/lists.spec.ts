/*
 * Checks the list helpers and the menu of grades with small samples. The expected values pin down
 * the order of results, the comparison by text and the numbering of options.
 */
import { arrayToObject, arrayToObjectMultiple, indexOfRegexp, uniqueArray } from './lists';
import { makeMenuFromList } from './menus';

describe('lists', () => {
    const entries = [
        { id: 10, field: 'a' },
        { id: 2, field: 'b' },
        { id: 7, field: 'a' },
    ];

    it('are indexed and grouped by a member, or by their values', () => {
        // Passed as the record to fill, so its entry stays. Keys that look like whole numbers are
        // listed in ascending order, hence 1, 2, 7, 10 and not the order of insertion.
        const known = { 1: { id: 1, field: 'c' } };

        expect(Object.values(arrayToObject(entries, 'id', known)).map(({ id }) => id)).toEqual([1, 2, 7, 10]);
        expect(arrayToObject(['x', 'y'], undefined, {})).toEqual({ x: 'x', y: 'y' });
        expect(arrayToObjectMultiple(entries, 'field', {})).toEqual({ a: [entries[0], entries[2]], b: [entries[1]] });
    });

    it('keep the first of equal texts', () => {
        // 'toString' must survive: a lookup in a plain object would take the inherited method for
        // a known entry.
        expect(uniqueArray([1, '1', 2, 1, 'toString'])).toEqual([1, 2, 'toString']);
        expect(uniqueArray(entries, 'field')).toEqual([entries[0], entries[1]]);
    });

    it('are searched by patterns, global ones too', () => {
        // With `test`, the match in 'xb' would leave `lastIndex` at 2, and the next search, in
        // 'b', would miss.
        const pattern = /b/g;

        expect(indexOfRegexp(['a', 'xb'], pattern)).toBe(1);
        expect(indexOfRegexp(['b'], pattern)).toBe(0);
        expect(indexOfRegexp([], pattern)).toBe(-1);
    });

    it('become menus', () => {
        // The empty label keeps its place, so 'Excellent' is 4. A default option without a value
        // gets 0.
        expect(makeMenuFromList('Poor, Good ,,Excellent', 'Choose', ',', undefined)).toEqual([
            { label: 'Choose', value: 0 },
            { label: 'Poor', value: 1 },
            { label: 'Good', value: 2 },
            { label: '', value: 3 },
            { label: 'Excellent', value: 4 },
        ]);
        expect(makeMenuFromList('a', '', ',', 5)).toEqual([{ label: 'a', value: 1 }]);
    });
});
