/*
 * Checks reading PHP's serialised values, wrong ones included, and replacing a part of a text with
 * positions that may count from the end.
 */
import { CorePhpCompat } from './php-compat';

describe('CorePhpCompat', () => {
    // Lengths count bytes: é, the quote and € take 2 + 1 + 3 = 6. Keys 0, 1 and so on give a list,
    // other keys an object.
    it.each([
        { data: 'i:-5;', value: -5 },
        { data: 'd:0.1;', value: 0.1 },
        { data: 'd:1.0E+25;', value: 1e25 },
        { data: 'd:-INF;', value: -Infinity },
        { data: 'b:0;', value: false },
        { data: 'N;', value: null },
        { data: 's:6:"é"€";', value: 'é"€' },
        { data: 'a:2:{i:0;s:1:"a";i:1;a:0:{}}', value: ['a', []] },
        { data: 'a:2:{s:5:"width";i:620;s:5:"popup";b:1;}', value: { width: 620, popup: true } },
        { data: 'a:1:{i:1;s:1:"a";}', value: { 1: 'a' } },
        { data: 'O:8:"stdClass":1:{s:1:"a";N;}', value: { a: null } },
    ])('reads $data', ({ data, value }) => {
        expect(CorePhpCompat.unserialize(data)).toEqual(value);
    });

    it.each([5, null, '', 'text', 's:9:"short";', 's:-5:"short";', 'i:x;', 'i:;', 'a:1:{i:0;', 'C:1:"A":0:{}'])(
        'gives false for %s',
        data => {
            // Wrong texts are logged as warnings, which would clutter the output of the tests.
            const warning = vi.spyOn(console, 'warn').mockReturnValue();

            expect(CorePhpCompat.unserialize(data)).toBe(false);
            warning.mockRestore();
        },
    );

    // An end before the start is moved up to it: from 4 with length -4 the end would be 2, so X is
    // inserted at 4.
    it.each([
        { start: -2, length: undefined, result: 'abcdX' },
        { start: 1, length: 2, result: 'aXdef' },
        { start: 1, length: -2, result: 'aXef' },
        { start: 4, length: -4, result: 'abcdXef' },
        { start: 9, length: 1, result: 'abcdefX' },
        { start: -9, length: 0, result: 'Xabcdef' },
    ])('replaces from $start over $length', ({ start, length, result }) => {
        expect(CorePhpCompat.substrReplace('abcdef', 'X', start, length)).toBe(result);
    });
});
