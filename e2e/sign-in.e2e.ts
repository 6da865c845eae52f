import type { Page } from '@playwright/test';
import { expect, test } from './kit/test';

/** An app that isn't made for certain sites. */
const ANY_SITE = { sites: [] };

const fillIn = async (page: Page, fields: Record<string, string>): Promise<void> => {
    for (const [name, value] of Object.entries(fields)) {
        await page.getByRole('textbox', { name: new RegExp(`^${name}( Required)?$`) }).fill(value);
    }
};

test('Somebody new finds their site, signs in, and uses a second account beside the first', async ({ app }) => {
    const { page } = app;
    await app.configure(ANY_SITE);
    await app.open();
    await app.expectAccessible();
    await app.takeScreenshot('sign-in-onboarding');
    await page.getByRole('button', { name: 'Get started' }).click();

    // The address of any page of the site does.
    await fillIn(page, { 'Address of your site': 'localhost:8102/course/view.php?id=2' });
    await app.expectAccessible();
    await app.takeScreenshot('sign-in-address');
    await page.getByRole('button', { name: 'Continue' }).click();
    await expect(page.getByRole('heading', { name: 'Harbour Music School' })).toBeVisible();
    await fillIn(page, { Username: 'teacher', Password: 'teach' });
    await app.expectAccessible();
    await page.getByRole('button', { name: 'Sign in', exact: true }).click();
    await expect(page).toHaveURL(/\/main\/\w+\/\w/);

    await page.getByRole('button', { name: 'User account' }).click();
    await page.getByRole('button', { name: 'Add account' }).click();
    await fillIn(page, { 'Address of your site': 'student' });
    await page.keyboard.press('Enter');
    await expect(page.getByRole('heading', { name: 'Riverside College' })).toBeVisible();
    await expect(page).toHaveURL(/\/main\/\w+\/\w/);

    await page.getByRole('button', { name: 'User account' }).click();
    await page.getByRole('button', { name: 'Switch account' }).click();
    await expect(page.getByRole('img', { name: 'Current account' })).toBeVisible();
    await app.expectAccessible();
    await app.takeScreenshot('sign-in-switch-account');
    // Two quick taps open it once.
    await page.getByRole('button', { name: 'Daniel Lindqvist' }).dblclick();

    await expect(page.getByRole('heading', { name: 'Harbour Music School' })).toBeVisible();
    await expect(page.getByText('Riverside College')).toHaveCount(0);
});

test('Somebody who opens a bookmark before signing in gets there afterwards, on top of the whole app', async ({
    app,
}) => {
    const { page } = app;
    await app.open('/main/home/course/3/contents');
    await fillIn(page, { Username: 'student', Password: 'learn' });
    await page.getByRole('button', { name: 'Sign in', exact: true }).click();

    await expect(page).toHaveURL(/\/main\/home\/course\/3\/contents(\?|$)/);
    await page.getByRole('button', { name: 'Back' }).click();
    await expect(page.getByText('Climate and Weather').first()).toBeVisible();
});

test('An address where nobody answers leads to help', async ({ app }) => {
    const { page } = app;
    await app.configure({ ...ANY_SITE, enableonboarding: false });
    await app.open();
    await fillIn(page, { 'Address of your site': 'localhost:9' });
    await page.keyboard.press('Enter');
    await expect(page.getByRole('alertdialog')).toContainText("can't be reached");
    await page.getByRole('button', { name: 'Need help?' }).click();

    await expect(page.getByText('What is the address of my site?')).toBeVisible();
    await app.expectAccessible();
    await app.takeScreenshot('sign-in-help');
});

test('Who types a wrong password several times is offered help', async ({ app }) => {
    const { page } = app;
    await app.open();

    for (const password of ['lean', 'lern', 'larn']) {
        await fillIn(page, { Username: 'student', Password: password });
        await page.getByRole('button', { name: 'Sign in', exact: true }).click();
        await page.getByRole('button', { name: 'OK' }).click();
        await expect(page.getByText('Name or password is not right.')).toBeVisible();
        await expect(page.getByRole('textbox', { name: 'Password' })).toBeFocused();
    }

    await expect(page.getByRole('button', { name: 'Contact support' })).toBeVisible();
    await app.expectAccessible();
    await app.takeScreenshot('sign-in-exceeded');
    await page.getByRole('button', { name: 'choose a new password' }).click();
    await expect(page.getByRole('button', { name: 'Ask for a new password' })).toBeVisible();
});

test('People create an account, and sign in with it once they have confirmed their address', async ({ app, site }) => {
    const { page } = app;
    const account = { Username: 'iris', Password: 'secret' };
    await app.open();
    await page.getByRole('button', { name: 'Create an account' }).click();
    await fillIn(page, {
        'First name': 'Iris',
        'Last name': 'Berg',
        'Email address': 'iris@b.example',
        'Email address again': 'iris@b.example',
        ...account,
        Username: 'student',
    });
    await expect(page.getByRole('textbox', { name: 'Last name Required' })).toHaveValue('Berg');
    await page.getByRole('checkbox', { name: 'I agree to the site policy' }).click();
    await app.expectAccessible();
    await app.takeScreenshot('sign-in-new-account');

    await page.getByRole('button', { name: 'Back' }).click();
    await page.getByRole('button', { name: 'Cancel' }).click();

    const create = page.getByRole('button', { name: 'Create an account' });
    await fillIn(page, { 'Last name': '' });
    await create.click();
    await page.getByRole('button', { name: 'OK' }).click();
    await expect(page.getByRole('textbox', { name: 'Last name' })).toBeFocused();

    await fillIn(page, { 'Last name': 'Berg' });
    await create.click();
    await expect(page.getByText('This username already exists')).toBeVisible();
    await expect(page.getByRole('textbox', { name: 'Username' })).toBeFocused();
    await fillIn(page, { Username: 'iris' });
    await create.click();
    await expect(page.getByRole('alertdialog')).toContainText('iris@b.example');
    await page.getByRole('button', { name: 'OK' }).click();

    site.users.first({ username: 'iris' })!.confirmed = true;
    await fillIn(page, account);
    await page.keyboard.press('Enter');
    await expect(page).toHaveURL(/\/main\//);
});
