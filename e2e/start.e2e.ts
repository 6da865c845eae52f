import { expect, test } from './kit/test';

test('Somebody who has signed in finds the app again, even without a connection', async ({ app }) => {
    await app.signIn();
    await expect(app.page).toHaveTitle('Tavisk');
    await expect(app.page.getByText('Wetland Ecology').first()).toBeVisible();
    await app.takeScreenshot('start');

    // The service worker keeps the app's files meanwhile.
    await expect.poll(() => app.page.evaluate(async () => !!(await caches.match('/index.html')))).toBe(true);
    await app.setOffline(true);
    await app.page.reload();

    await expect(app.page).toHaveURL(/\/main\//);
    await expect(app.page.getByRole('tab', { name: 'Home' }).first()).toBeVisible();
});
