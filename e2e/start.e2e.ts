import { expect, test } from './kit/test';

test('The app starts', async ({ app }) => {
    await app.open();

    await expect(app.page).toHaveTitle('Tavisk');
    await expect(app.page.locator('ion-app')).toBeVisible();
    await app.takeScreenshot('start');
});
