import { expect, test } from './kit/test';

test('People read a forum that they have downloaded on the bus', async ({ app }) => {
    const { page } = app;
    const discussion = page.locator('page-addon-mod-forum-discussion');

    await app.signIn();
    await app.open('/main/home/mod_forum/2/9002');
    await expect(page.getByText('Is this a bittern?')).toBeVisible();
    await app.expectAccessible();

    await page.getByRole('button', { name: 'Information' }).click();
    await page.getByText('Download', { exact: true }).click();
    await expect(page.getByText('Downloaded', { exact: true })).toBeVisible();
    await page.getByRole('button', { name: 'Close' }).click();

    await app.setOffline(true);
    await page.getByText('Is this a bittern?').click();
    await expect(discussion.getByText('Reeds don’t blink.')).toBeVisible();
    await expect(discussion.getByText('Answer to Aiko Tanaka')).toHaveCount(0);
    await app.expectAccessible();

    // Threads show who answers whom.
    await discussion.getByText('Oldest first').click();
    await page.getByRole('radio', { name: 'By thread' }).click();
    await expect(discussion.locator('addon-mod-forum-post').nth(3)).toContainText('Thank you, Liam.');
    await app.takeScreenshot('forum-discussion');
});
