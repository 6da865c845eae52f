/*
 * Pins down how single texts, addresses, numbers, choices and names of libraries are filtered. The
 * tables pair an input with its exact result, so a change in how markup is written out fails them
 * just like a change in what is let through.
 */
import { useApp } from '../../../../testing/unit/app';
import { validateNumber, validateSelect } from './content-validator';
import { libraryFromString } from './library-names';
import { stripDangerousProtocols, validateText } from './text-filter';
import type { H5PSemanticsField } from './types';

useApp();

// Without tags in the field, markup is escaped. With a list, even an empty one, elements outside
// it vanish but their text stays, like the x of the script. Allowing b lets strong through as
// well.
it.each<[string, H5PSemanticsField, string]>([
    ['<b>x</b> & y', {}, '&lt;b&gt;x&lt;/b&gt; &amp; y'],
    ['<b>bold</b><script>x</script>', { tags: ['b'] }, '<b>bold</b>x'],
    ['<strong onclick="x()" title="Note: a">x</strong>', { tags: ['b'] }, '<strong title="Note: a">x</strong>'],
    ['<a href="java\nscript:x()">x</a>', { tags: ['a'] }, '<a href="x()">x</a>'],
    ['<p>5 > 3</p> a < b', { tags: [] }, '<p>5 &gt; 3</p> a &lt; b'],
    ['AT&T &copy; &#x0041; &{x};', { tags: [] }, 'AT&amp;T &copy; &#x41; '],
    ['<P>x</P><!-- note --><br/>', { tags: [] }, '<P>x</P><br />'],
    [
        '<span style="color: #ff0000; position: fixed">x</span>',
        { tags: [], font: { color: true } },
        '<span style="color: #ff0000">x</span>',
    ],
    ['<span style="color: #ff0000">x</span>', { tags: [] }, '<span>x</span>'],
    [
        '<figure class="table" onclick="x()"><table><col></table><figcaption>x</figcaption></figure>',
        { tags: ['table'] },
        '<figure class="table"><table><col></table><figcaption>x</figcaption></figure>',
    ],
    ['abcdefg', { maxLength: 5 }, 'abcde'],
])('keeps of %s what its field allows', (text, field, expected) => {
    expect(validateText(text, field)).toBe(expected);
});

// Schemes are taken off repeatedly, so FILE:data:x loses both. A colon after a slash belongs to
// the path.
it.each([
    ['file:x', 'x'],
    ['FILE:data:x', 'x'],
    ['FTP://a', 'FTP://a'],
    ['foo/bar:baz', 'foo/bar:baz'],
])('takes dangerous schemes from %s', (address, expected) => {
    expect(stripDangerousProtocols(address)).toBe(expected);
});

it('brings numbers and choices into their bounds', () => {
    const odd = { min: 1, max: 10, step: 2 };
    // Steps count from min: 6 is 5 past 1, which leaves 1 over, so it becomes 5. 11 is first cut
    // to 10 and then becomes 9. A text counts as 0 and is raised to 1.
    expect([6, 11, 'abc'].map(value => validateNumber(value, odd))).toEqual([5, 9, 1]);
    // The remainder takes the sign of the number: -7 % 5 is -2, so the result moves towards zero.
    expect(validateNumber(-7, { step: 5 })).toBe(-5);

    const options = [{ value: 'a' }, { type: 'optgroup', options: [{ value: 'b' }] }];
    expect(validateSelect('c', { options })).toBe('a');
    expect(validateSelect('c', { options, optional: true })).toBe('c');
    expect(validateSelect(['a', 'c', 'b'], { options, multiple: true })).toEqual(['a', 'b']);
});

it('reads the names of libraries, and of nothing else', () => {
    expect(libraryFromString('H5P.A-B-1.16')).toEqual({ machineName: 'H5P.A-B', majorVersion: 1, minorVersion: 16 });
    ['H5P.A 1.16.3', '../../x 1.0', '.. 1.0', 'a/b 1.0', ' 1.0'].forEach(name =>
        expect(libraryFromString(name)).toBeNull(),
    );
});
