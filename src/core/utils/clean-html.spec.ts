import { findForeignParts, QUESTION_ATTACKS, QUESTIONS } from '../../testing/site-texts';
import { cleanHtml, type SiteHtmlKind } from './clean-html';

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
