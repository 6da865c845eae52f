/*
 * Checks that a phone's keyboard covers nothing that the user needs: the caret in a long reply,
 * and the button that saves a form. The emulated phone shows no keyboard, so openKeyboard lowers
 * the window and waits until the app has noticed. Each test focuses a field first, then calls
 * openKeyboard, and measures only after that.
 */
import { devices, type Page } from '@playwright/test';
import { expect, test } from './kit/test';

// Ionic and the app treat the keyboard differently where they find a phone.
test.use({ userAgent: devices['Pixel 7'].userAgent, hasTouch: true, isMobile: true });

/** Makes the window lower, as the keyboard of an Android phone does. */
async function openKeyboard(page: Page, height: number): Promise<void> {
    // The width stays as it is: 390 by 844 becomes 390 by 400, for example.
    await page.setViewportSize({ ...page.viewportSize()!, height });
    await expect(page.locator('body')).toContainClass('keyboard-is-open');
}

/** Whether the caret is inside of the window with nothing over it. */
function isCaretShown(page: Page): Promise<boolean> {
    return page.evaluate(() => {
        const { left, top, height } = getSelection()!.getRangeAt(0).getBoundingClientRect();

        // Tests the point halfway down the caret. Outside of the window there is no element, and a
        // bar that lies over the text is no part of the editor, so both cases give false.
        return !!document.elementFromPoint(left, top + height / 2)?.closest('[contenteditable]');
    });
}

for (const { name, viewport, heightLeft } of [
    { name: 'upright', viewport: { width: 390, height: 844 }, heightLeft: 400 },
    { name: 'on its side', viewport: { width: 844, height: 390 }, heightLeft: 170 },
]) {
    test.describe(`a phone that is held ${name}`, () => {
        test.use({ viewport });

        test('shows the line that is being written or corrected above the keyboard', async ({ app }) => {
            const { page } = app;
            await app.openAs('student', '/main/home/mod_forum/2/9002');
            // Only the upright phone needs this tap; at a width of 844 the button to reply is
            // there without it.
            if (viewport.width < viewport.height) {
                await page.getByText('Is this a bittern?').tap();
            }
            await page.getByRole('button', { name: 'Reply: Liam O’Connor' }).tap();
            await expect(page.getByRole('textbox', { name: 'Write something' })).toBeFocused();
            await openKeyboard(page, heightLeft);

            await page.keyboard.type(`${'a\n'.repeat(14)}end`);
            await expect.poll(() => isCaretShown(page)).toBe(true);

            // The text has fifteen lines, with the caret in the last. Eleven steps up lead to the
            // fourth, so the correction happens far from the end.
            for (let line = 0; line < 11; line++) {
                await page.keyboard.press('ArrowUp');
            }
            await page.keyboard.type('b');
            await expect.poll(() => isCaretShown(page)).toBe(true);
        });
    });
}

test('The button that saves a form stands right above the keyboard', async ({ app }) => {
    const { page } = app;
    const save = page.getByRole('button', { name: 'Save' });

    await page.setViewportSize({ width: 390, height: 664 });
    await app.openAs('student', '/main/calendar/edit/0');
    await page.getByRole('textbox', { name: 'Place' }).tap();
    await openKeyboard(page, 420);

    await expect(page.locator('ion-tab-bar')).toBeHidden();
    await expect(save).toBeInViewport({ ratio: 1 });
    // The window is 420 high, so the button has to begin within its lowest 70 pixels, while the
    // check before demands that the whole of it is in view.
    await expect.poll(async () => (await save.boundingBox())?.y).toBeGreaterThan(350);
});
