/*
 * Measures in the browser whether words stay whole and in sight where room is short. Two tests
 * enlarge the letters on a screen 320 pixels wide, one through the root font size and one through
 * the app's own setting, and let `findPartedWords` list the words that break or leave the screen.
 * The third compares rectangles to see which end of a message is cut off. Playwright sends only
 * the source of `findPartedWords` to the page, so that function can use nothing from outside its
 * own body.
 */
import { CONVERSATIONS, messages } from '../demo-site/content/conversations';
import { STUDENT_ID } from '../demo-site/content/people';
import { now } from '../demo-site/kit/clock';
import { expect, test } from './kit/test';

/** Lists and forms that share their width with pictures, buttons and numbers. */
const SCREENS = [
    ['home/grades', '80.87'],
    ['home/course/2', 'Why mud remembers'],
    ['home/course/2/grades', '80.87'],
    ['home/course/7', 'Vocabulary trainer'],
    ['home/mod_data/2/6001/1', 'Tree frog'],
    ['home/mod_workshop/2/23001', 'All phases'],
    ['home/calendar/edit/0', 'Repeat every week'],
    ['notifications/list', 'Daniel Lindqvist'],
    ['more', 'App settings'],
];

test.describe('On the smallest phone', () => {
    test.use({ viewport: { width: 320, height: 640 } });

    test('letters of twice the size part no word and leave no screen', async ({ app }) => {
        const { page } = app;
        // Waits for a text of the screen first, because a screen that is still empty has no parted
        // words and would pass.
        const look = async ([screen, text]: string[]): Promise<void> => {
            await expect(page.getByText(text).filter({ visible: true }).first()).toBeVisible();
            // Measures again until the list is empty, since the layout may still be moving. The
            // name of the screen goes into the message, as the loop visits many.
            await expect(async () => expect(await page.evaluate(findPartedWords), screen).toEqual([])).toPass({
                timeout: 10_000,
            });
        };
        // As browsers and their add-ons do, which the width in media queries doesn't tell.
        await page.addInitScript(() =>
            document.addEventListener('DOMContentLoaded', () => (document.documentElement.style.fontSize = '200%')),
        );

        // The init script above must be added before this, as it only works on documents that load
        // later. The dashboard is looked at where `openAs` ends, without a visit.
        await app.openAs('student');
        await look(['home/dashboard', 'Wetland Ecology']);
        for (const screen of SCREENS) {
            await app.visit(`/main/${screen[0]}`, () => look(screen));
        }
    });

    test('the largest text of the settings parts neither the names of courses nor a title beside three buttons', async ({
        app,
    }) => {
        const { page } = app;

        await app.openAs('student');
        await app.open('/settings/general');
        await page.getByRole('radiogroup', { name: 'Text size' }).getByRole('radio').last().click();
        await app.untilStored(500);

        await app.open('/main/home/dashboard');
        await expect(page.getByText('Wetland Ecology').filter({ visible: true }).first()).toBeVisible();
        // Shows that the setting outlived the change of address. Without this check the measuring
        // could pass with letters of the usual size.
        expect(await page.evaluate(() => document.body.style.zoom)).toBe('1.2');
        await expect.poll(() => page.evaluate(findPartedWords)).toEqual([]);
        await app.go('/main/home/calendar/index');
        await expect(page.getByRole('heading', { name: 'Calendar', exact: true })).toBeVisible();
        // The months before and after are beside the screen.
        await expect.poll(() => page.evaluate(findPartedWords)).not.toContain('Calendar');
    });
});

test('A message that runs the other way than the app is cut off at its end', async ({ app, site }) => {
    const text = 'ضفدع يجلس على الطريق قرب البوابة الشمالية وينتظر المطر منذ الصباح الباكر ولا يريد أن يذهب';
    site.rows(messages).add({ conversation: CONVERSATIONS.teacher, user: STUDENT_ID, text, timecreated: now() });
    await app.openAs('student');
    await app.page.getByRole('tab', { name: /Messages/ }).click();

    // Measures only the first word, which in a text from right to left stands at the right end. A
    // range has its place in the layout even where the overflow is hidden, so a beginning that was
    // cut off lies outside the box of the paragraph.
    const isBeginningShown = await app.page.getByText(text).evaluate(message => {
        const range = document.createRange();
        // `firstChild` has to be the text itself, as the offsets of the range then count
        // characters. In an element they would count child nodes.
        range.setStart(message.firstChild!, 0);
        range.setEnd(message.firstChild!, 'ضفدع'.length);
        const word = range.getBoundingClientRect();
        const line = message.closest('p')!.getBoundingClientRect();

        return word.left >= line.left && word.right <= line.right + 1;
    });
    expect(isBeginningShown).toBe(true);
});

/** Words on two lines, and those that begin or end beside the screen. */
function findPartedWords(): string[] {
    const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
    const found: string[] = [];

    while (texts.nextNode()) {
        const text = texts.currentNode as Text;
        const line = text.parentElement?.closest('h1, p');
        // Tabs are pushed aside, and some lines end in dots.
        if (
            !text.parentElement?.checkVisibility() ||
            text.parentElement.closest('.sr-only, [role=tablist]') ||
            (line && getComputedStyle(line).textOverflow === 'ellipsis')
        ) {
            continue;
        }
        // Only runs of letters count as words: `80.87` gives none, and `well-known` gives two, so
        // a break at the hyphen is allowed.
        for (const { 0: word, index } of text.data.matchAll(/\p{L}+/gu)) {
            const range = document.createRange();
            range.setStart(text, index);
            range.setEnd(text, index + word.length);
            // Slivers of a pixel or less don't count as a piece of a word.
            const boxes = [...range.getClientRects()].filter(({ width }) => width > 1);

            // A whole word has one `top`, and one that goes on in the next line has two. With a
            // screen of 320 pixels, a right edge up to 321 still passes, which leaves room for
            // rounding.
            if (new Set(boxes.map(({ top }) => top)).size > 1 || boxes.some(({ right }) => right > innerWidth + 1)) {
                found.push(word);
            }
        }
    }

    return found;
}
