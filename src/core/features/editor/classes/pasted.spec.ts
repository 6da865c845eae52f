/*
 * Runs `cleanPasted` on lists as different programs write them and compares the resulting markup
 * as a string. Each case gives the pasted HTML and the nesting that must come out, so it covers
 * reading the levels, removing the attributes and moving the items together. A nested list stands
 * directly inside its parent list, beside the `li` elements and not in one of them.
 */
import { cleanPasted } from './pasted';

/** An item of a list as a word processor writes it. */
const item = (level: number, marker: string, text: string): string =>
    `<p style="text-indent:-.25in;mso-list:l0 level${level} lfo1"><span style="mso-list:Ignore">${marker} </span>${text}</p>`;

describe('Lists that are pasted', () => {
    // Levels count from the lowest one in the paste. With levels 2 and 3 alone, level 2 needs one
    // list around its item and level 3 needs two. If level 1 occurs as well, an item on level 2
    // gets two lists, even when it comes first.
    it.each([
        {
            from: 'paragraphs',
            html: `${item(1, '1.', 'a')}${item(2, 'o', 'b')}${item(3, '1.', 'c')}${item(2, 'o', 'd')}${item(1, '2.', 'e')}`,
            nested: '<ol><li>a</li><ul><li>b</li><ol><li>c</li></ol><li>d</li></ul><li>e</li></ol>',
        },
        {
            from: 'paragraphs that begin on the second level',
            html: `${item(2, 'o', 'a')}${item(1, '·', 'b')}<p>c</p>${item(2, 'o', 'd')}`,
            nested: '<ul><ul><li>a</li></ul><li>b</li></ul><p>c</p><ul><ul><li>d</li></ul></ul>',
        },
        {
            from: 'the second level alone',
            html: `${item(2, 'o', 'a')}${item(3, '·', 'b')}`,
            nested: '<ul><li>a</li><ul><li>b</li></ul></ul>',
        },
        {
            from: 'one flat list',
            html: '<ul><li style="mso-list:l0 level1 lfo1">a</li><li style="mso-list:l0 level2 lfo1">b</li></ul>',
            nested: '<ul><li>a</li><ul><li>b</li></ul></ul>',
        },
        {
            from: 'a list for each item',
            html: '<div><ul><li aria-level="1">a</li></ul></div><div><ol><li aria-level="2">b</li></ol></div>',
            nested: '<ul><li>a</li><ol><li>b</li></ol></ul>',
        },
        {
            from: 'lists that are nested already',
            html: '<ul><li aria-level="1">a</li><ul><li aria-level="2">b</li></ul></ul><ul><li>c<ol><li>d</li></ol></li></ul>',
            nested: '<ul><li>a</li><ul><li>b</li></ul></ul><ul><li>c<ol><li>d</li></ol></li></ul>',
        },
        {
            from: 'two lists',
            html: '<ol><li aria-level="1">a</li><li aria-level="1">b</li></ol><ol><li aria-level="1">c</li><li aria-level="1">d</li></ol>',
            nested: '<ol><li>a</li><li>b</li></ol><ol><li>c</li><li>d</li></ol>',
        },
        { from: 'no list', html: '<li aria-level="2">a</li>', nested: '<li>a</li>' },
    ])('keep their levels: $from', async ({ html, nested }) => {
        const { content } = await cleanPasted(html);
        // A fragment has no `innerHTML`, so its nodes are moved into an element to be compared.
        const holder = document.createElement('div');
        holder.append(content);

        expect(holder.innerHTML).toBe(nested);
    });
});
