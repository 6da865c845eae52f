import type { Locator, Page } from '@playwright/test';
import { posts } from '../demo-site/content/activities/forum';
import { expect, test } from './kit/test';

test('What people have written is there again when the app was closed in the middle, and goes out as they see it', async ({
    app,
    site,
}) => {
    test.setTimeout(180_000);
    const openForm = async (page: Page): Promise<Locator> => {
        await page.goto('/main/home/mod_forum/2/9002');
        await page.getByRole('button', { name: 'Start a discussion' }).click();

        return page.locator('page-addon-mod-forum-new-discussion');
    };
    const { page } = app;
    await app.signIn();
    const form = await openForm(page);
    await form.getByRole('textbox', { name: 'Write something' }).click();
    await page.keyboard.type('I saw ');
    await form.getByRole('button', { name: 'Bold' }).click();
    await page.keyboard.type('two');
    await form.getByRole('button', { name: 'Bold' }).click();
    await page.keyboard.type(' birds:');
    await page.keyboard.press('Enter');
    await form.getByRole('button', { name: 'Bulleted list' }).click();
    await page.keyboard.type('a coot');
    await page.keyboard.press('Enter');
    await page.keyboard.type('a heron');
    await expect(form.getByText('Draft saved')).toBeVisible();
    await app.expectAccessible();
    await app.takeScreenshot('editor');
    await page.close();

    const nextPage = await page.context().newPage();
    const nextForm = await openForm(nextPage);
    await expect(nextForm.getByRole('listitem')).toHaveText(['a coot', 'a heron']);
    await nextForm.getByRole('textbox', { name: 'Subject' }).fill('Two birds');
    await nextForm.getByRole('button', { name: 'Send' }).click();

    await expect
        .poll(() => site.rows(posts).all.at(-1)?.message)
        .toBe('<p>I saw <strong>two</strong> birds:</p><ul><li>a coot</li><li>a heron</li></ul>');
});
