/*
 * Sends HTML through cleanHtml and examines the elements that come out, for each of the three
 * kinds of text. The first tests compare the short way for simple markup with the purifier; the
 * next ones cover styles that take too long to parse, embedded media in notices, and quiz
 * questions. The show helper puts the result into a detached element, and leaves the kind out to
 * get the default, 'text'.
 */
import { findForeignParts, QUESTION_ATTACKS, QUESTIONS } from '../../testing/site-texts';
import { cleanHtml, type SiteHtmlKind } from './clean-html';
import { purify } from './clean-html/purifier';

const show = async (html: string, kind?: SiteHtmlKind): Promise<HTMLElement> => {
    const element = document.createElement('div');
    element.append(await cleanHtml(html, kind));

    return element;
};

it.each([
    ['a & b &lt;i&gt;', 'a & b <i>'],
    ['5 < 6', '5 < 6'],
    ['a <b>b</b>', 'a b'],
])('The words of %j stay', async (html, text) => {
    // The rows take different ways: the first has no "<" and is parsed directly, the second has
    // one that belongs to no known tag and goes to the purifier, and the third has none left once
    // its harmless tags are taken out.
    expect((await show(html)).textContent).toBe(text);
});

test('Simple texts come out as the purifier would give them, without it', async () => {
    const pieces = [
        ...['<b>', '</b>', '<p>', '</p>', '<br />', '<li>', '<ul>', '</ul>', '<h2 class="a b">', '</h2>', '</span >'],
        ...['<span lang="en" style="color: rgb(1, 2, 3)">', '<I>', '</i>', '<span class="a" onclick="hit()">', '<scr'],
        ...['ipt>', '<img src="x">', '<!--', '-->', '"', '>', '<', '/', ' ', '\n', '&lt;', '&amp;lt;b&gt;', 'a', 'é'],
    ];
    // The fixed seed gives the same texts on every run. The first pick is 48,271 % 30 = 1, which
    // is '</b>'. The products stay far below 2^53, so the arithmetic is exact.
    let state = 1;
    const pick = (): string => pieces[(state = (state * 48_271) % 2_147_483_647) % pieces.length];

    for (let round = 0; round < 3000; round++) {
        // One to seven pieces. Some are halves, such as '<scr' and 'ipt>', so that tags also form,
        // or break, across the joints.
        const html = Array.from({ length: 1 + (round % 7) }, pick).join('');
        const purified = document.createElement('div');
        purified.append(purify(html, 'text'));

        expect((await show(html)).innerHTML, html).toBe(purified.innerHTML);
    }
});

test.each([
    ['an attribute', (mix: string) => `<p style="color:${mix}red">a</p>`],
    ['an attribute without quotes', (mix: string) => `<p/STYLE=color:${mix.replaceAll(' ', '/**/')}red>a</p>`],
    ['an attribute with comments', (mix: string) => `<p style="color:${mix.replaceAll('(', '(/*)*/')}red">a</p>`],
    ['an attribute with entities', (mix: string) => `<p style="color:${mix.replaceAll('(', '&#x28;')}red">a</p>`],
    ['a drawing', (mix: string) => `<svg><text fill='${mix}red'>a</text></svg>`],
    ['a sheet', (mix: string) => `<style>p { color: ${mix}red }</style><p>a</p>`],
    ['a sheet of rules inside each other', () => `<style>${'p{'.repeat(50_000)}</style><p>a</p>`],
])('A style that would freeze or crash the browser does nothing in %s', async (_, write) => {
    const start = performance.now();
    const element = await show(write('color-mix(in srgb,'.repeat(26)));

    expect(element.textContent.trim()).toMatch(/^(@scope \{ *\})?a$/);
    // Without a limit it takes a minute.
    expect(performance.now() - start).toBeLessThan(2000);
});

test('Where the app itself speaks, no page, film or sound stands, and the words stay', async () => {
    const src = 'src="https://a.example/"';
    const embedded = [
        ...[`<iframe ${src}></iframe>`, `<object data="https://a.example/"></object>`, `<embed ${src}>`],
        ...[
            `<video controls ${src}></video>`,
            `<audio controls ${src}></audio>`,
            `<svg><foreignObject><iframe ${src}>`,
        ],
        '<div class="core-h5p-tmp-placeholder" data-player-src="https://a.example/"></div>',
    ].join('');
    const find = (element: HTMLElement) =>
        element.querySelectorAll('iframe, object, embed, video, audio, [data-player-src]').length;
    const notice = await show(`<em>a</em><img ${src}><script type="math/tex">x</script>${embedded}`, 'notice');

    // The same markup as an ordinary text keeps its embedded parts, which proves that the zero
    // below comes from the kind and not from a selector that matches nothing.
    expect(find(await show(embedded))).toBeGreaterThan(4);
    expect(find(notice)).toBe(0);
    expect(notice.querySelectorAll('em, img, script[type="math/tex"]')).toHaveLength(3);
});

describe('A quiz question', () => {
    it.each(Object.entries(QUESTION_ATTACKS))('brings in nothing foreign: %s', async (_, html) => {
        expect(findForeignParts(await show(html, 'question'))).toEqual([]);
    });

    it.each(Object.entries(QUESTIONS))('keeps %s, which no other text may hold', async (_, { text, stays }) => {
        const question = await show(text, 'question');
        // Entries that begin with "text:" are words to look for, after those five characters; the
        // others are selectors. Filtering keeps the order, so a failed comparison names the part
        // that got lost.
        const find = (element: Element) =>
            stays.filter(part =>
                part.startsWith('text:') ? element.textContent.includes(part.slice(5)) : element.querySelector(part),
            );

        expect(find(question)).toEqual(stays);
        // Without the kind 'question' the same markup has to lose its fields and icons.
        expect((await show(text)).querySelector('input, select, textarea, ion-icon')).toBeNull();
    });
});
