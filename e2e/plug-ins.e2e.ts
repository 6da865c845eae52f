import { expect, test } from './kit/test';

test.beforeEach(({ site }) => {
    site.hasPlugins = true;
});

test('A template that the site sends works as if it had been built in', async ({ app }) => {
    const { page } = app;
    await app.signIn();
    await app.open('/main/home/siteplugins/content/local_fieldnotes/view/0');

    // A condition, a list, a text of the plug-in, the kit's pieces, a form.
    await expect(page.getByText('Two herons at the north pond')).toBeVisible();
    await expect(page.getByText('Nothing yet')).toHaveCount(0);
    await expect(page.getByRole('button', { name: 'Add', exact: true })).toBeDisabled();
    await page.getByRole('textbox', { name: 'What did you see?' }).fill('An otter');
    await page.getByRole('button', { name: 'Add', exact: true }).click();

    await expect(page.getByText('An otter')).toBeVisible();
    await expect(page.getByRole('textbox', { name: 'What did you see?' })).toHaveValue('');
    await app.takeScreenshot('plug-in');
});
