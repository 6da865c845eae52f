/*
 * Pins down how records are copied, flattened, turned into lists or queries, and sorted. Many
 * expectations concern the order of members or the identity of objects, which `toEqual` ignores;
 * those use `toBe` or compare JSON texts.
 */
import * as objects from './objects';

describe('copies', () => {
    it('copies lists, records, dates and inherited members', () => {
        class Parent {}
        // Assigned to the prototype, the member is enumerable but not the source's own. The copy
        // is no `Parent`, so it must hold the member itself.
        Object.assign(Parent.prototype, { inherited: [1] });
        const source = Object.assign(new Parent(), { date: new Date(5), list: [{ a: 1 }], nothing: null });

        const copy = objects.clone(source, 0);

        expect(copy).toEqual({ inherited: [1], date: new Date(5), list: [{ a: 1 }], nothing: null });
        expect(copy.list[0]).not.toBe(source.list[0]);
        expect(copy.date).not.toBe(source.date);
        expect(copy).not.toBeInstanceOf(Parent);
    });

    it('shares files, and what lies deeper than twenty levels', () => {
        // A plain object with these members counts as a file and is expected back as the same
        // object, like a `Blob`.
        const entry = { isFile: true, isDirectory: false, name: 'a.txt' };
        const blob = new Blob(['a']);
        expect(objects.clone([entry, blob], 0)).toEqual([entry, blob]);
        expect(objects.clone([entry], 0)[0]).toBe(entry);
        expect(objects.clone([blob], 0)[0]).toBe(blob);

        type Nested = { child?: Nested };
        const levels: Nested[] = [{}];
        for (let i = 0; i < 25; i++) {
            // Each round wraps the outermost record, so `levels[0]` holds all others and
            // `levels[i].child` is `levels[i + 1]`.
            levels.unshift({ child: levels[0] });
        }
        // Keeps the expected message out of the test's output and lets it be counted.
        const log = vi.spyOn(console, 'error').mockReturnValue();

        let copy = objects.clone(levels[0], 0);
        for (let level = 0; level < 20; level++) {
            expect(copy).not.toBe(levels[level]);
            // Goes down one level in step with the loop: levels 0 to 19 are new objects, and after
            // twenty steps `copy` stands at the first shared one.
            copy = copy.child!;
        }

        expect(copy).toBe(levels[20]);
        expect(log).toHaveBeenCalledOnce();
        log.mockRestore();
    });
});

describe('records in other forms', () => {
    const nested = { a: { b: { c: 1 } }, list: [1, 2], no: null, missing: undefined, d: 3 };

    it('flattens', () => {
        // Null and undefined members vanish, and lists stay whole instead of being flattened.
        expect(objects.flattenObject(nested)).toEqual({ 'a[b][c]': 1, list: [1, 2], d: 3 });
        // With the flag, the first step into a record is written with a point and deeper ones keep
        // their brackets.
        expect(objects.flattenObject(nested, true)).toEqual({ 'a.b[c]': 1, list: [1, 2], d: 3 });
    });

    it('becomes a list of names and values, and comes back', () => {
        // JavaScript lists the keys 9 and 10 first, in ascending order, then `b` and `a` as they
        // were written.
        const data = { b: 2, a: { x: 1, y: undefined }, c: null, 10: 'ten', 9: ['nine'] };

        expect(objects.objectToArrayOfObjects(data, 'name', 'value')).toEqual([
            { name: '9[0]', value: 'nine' },
            { name: '10', value: 'ten' },
            { name: 'b', value: 2 },
            { name: 'a[x]', value: 1 },
        ]);
        // Sorted by name although both flags are set; by value, `b` with 2 would come before `a`
        // with 3. Capitals come first, as in a plain comparison of character codes.
        expect(objects.objectToArrayOfObjects({ b: 2, a: 3, B: 1 }, 'id', 'value', true, true)).toEqual([
            { id: 'B', value: 1 },
            { id: 'a', value: 3 },
            { id: 'b', value: 2 },
        ]);
        // Values are compared as numbers: as texts, "10" would come before "9".
        expect(objects.objectToArrayOfObjects({ b: 10, a: 9 }, 'id', 'value', false, true)[0]).toEqual({
            id: 'a',
            value: 9,
        });
        expect(objects.objectToArrayOfObjects(undefined, 'name', 'value')).toEqual([]);

        const items = [
            { name: 'q1:a', value: 1 },
            { name: 'q2:b', value: 2 },
            { name: 'q3:a', value: 3 },
        ];
        // The prefix is cut from 'q2:b' and 'q3:a' too, though their digits differ. Both `a`
        // entries then share a key, and the later value, 3, stays.
        expect(objects.objectToKeyValueMap(items, 'name', 'value', 'q1:')).toEqual({ a: 3, b: 2 });
    });

    it('becomes the query of a URL', () => {
        const data = { a: 1, b: { c: true, 'd&': { e: '+ü' } }, no: null, f: 'x&y' };

        // `true` is written as 1, and the flag leaves out null. Names are encoded as well as
        // values; a bare "+" would be read back as a space.
        expect(objects.objectToGetParams(data, true)).toBe('a=1&b%5Bc%5D=1&b%5Bd%26%5D%5Be%5D=%2B%C3%BC&f=x%26y');
        // `get` would give null for a missing parameter, so '' shows that `no` is there without a
        // value.
        expect(new URLSearchParams(objects.objectToGetParams(data, false)).get('no')).toBe('');
    });

    it('sorts members by name or by value', () => {
        // Sorting reaches nested records, but those inside a list keep their order: `z` stays
        // before `y`.
        expect(JSON.stringify(objects.sortProperties({ b: 1, a: { d: 1, c: [{ z: 1, y: 1 }] } }))).toBe(
            '{"a":{"c":[{"z":1,"y":1}],"d":1},"b":1}',
        );
        expect(JSON.stringify(objects.sortValues({ x: 3, y: 1, z: 2 }))).toBe('{"y":1,"z":2,"x":3}');
        expect(objects.sortValues([3, 1])).toEqual([3, 1]);
    });

    it('gives one text for records that differ in order only', () => {
        // Here records inside lists are sorted too, and null is kept, so that texts can be
        // compared in place of records.
        const text = objects.sortAndStringify({ b: [{ d: 1, c: null }], a: { y: 'ü', x: true } });

        expect(text).toBe('{"a":{"x":true,"y":"ü"},"b":[{"c":null,"d":1}]}');
        expect(objects.sortAndStringify({ a: { x: true, y: 'ü' }, b: [{ c: null, d: 1 }] })).toBe(text);
    });
});
