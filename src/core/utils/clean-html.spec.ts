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
    expect((await show(html)).textContent).toBe(text);
});

test('Simple texts come out as the purifier would give them, without it', async () => {
    const pieces = [
        ...['<b>', '</b>', '<p>', '</p>', '<br />', '<li>', '<ul>', '</ul>', '<h2 class="a b">', '</h2>', '</span >'],
        ...['<span lang="en" style="color: rgb(1, 2, 3)">', '<I>', '</i>', '<span class="a" onclick="hit()">', '<scr'],
        ...['ipt>', '<img src="x">', '<!--', '-->', '"', '>', '<', '/', ' ', '\n', '&lt;', '&amp;lt;b&gt;', 'a', 'é'],
    ];
    let state = 1;
    const pick = (): string => pieces[(state = (state * 48_271) % 2_147_483_647) % pieces.length];

    for (let round = 0; round < 3000; round++) {
        const html = Array.from({ length: 1 + (round % 7) }, pick).join('');
        const purified = document.createElement('div');
        purified.append(purify(html, 'text'));

        expect((await show(html)).innerHTML, html).toBe(purified.innerHTML);
    }
});

describe('A quiz question', () => {
    it.each(Object.entries(QUESTION_ATTACKS))('brings in nothing foreign: %s', async (_, html) => {
        expect(findForeignParts(await show(html, 'question'))).toEqual([]);
    });

    it.each(Object.entries(QUESTIONS))('keeps %s, which no other text may hold', async (_, { text, stays }) => {
        const question = await show(text, 'question');
        const find = (element: Element) =>
            stays.filter(part =>
                part.startsWith('text:') ? element.textContent.includes(part.slice(5)) : element.querySelector(part),
            );

        expect(find(question)).toEqual(stays);
        expect((await show(text)).querySelector('input, select, textarea, ion-icon')).toBeNull();
    });
});
