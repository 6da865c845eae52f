import { expect, test } from './kit/test';

test('A page with a style sheet and a picture looks the same without a connection', async ({ app }) => {
    const { page } = app;
    const walk = page.frameLocator('core-iframe iframe');
    const expectWalk = async (): Promise<void> => {
        await expect(walk.getByRole('heading', { name: 'A walk along the water' })).toBeVisible();
        await expect(walk.locator('body')).toHaveCSS('background-color', 'rgb(233, 243, 241)');
        await expect
            .poll(() => walk.getByRole('img').evaluate((image: HTMLImageElement) => image.naturalWidth))
            .toBeGreaterThan(0);
    };

    await app.signIn();
    await page.getByText('Wetland Ecology').first().click();
    await page.getByRole('button', { name: 'Course index' }).click();
    await page.getByText('Field day', { exact: true }).last().click();
    await page.getByText('A walk along the water').click();
    await expectWalk();

    // The service worker keeps the app's files meanwhile.
    await expect.poll(() => page.evaluate(async () => !!(await caches.match('/index.html')))).toBe(true);
    await app.setOffline(true);
    await page.reload();
    await expectWalk();
    await walk.getByRole('link', { name: 'On to the second hide' }).click();
    await expect(walk.getByText('Count the coots')).toBeVisible();
});
