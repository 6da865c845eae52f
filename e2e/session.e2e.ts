import type { Page } from '@playwright/test';
import type { Site } from '../demo-site/site';
import type { App } from './kit/app';
import { expect, test } from './kit/test';

const signIn = async (page: Page, password = 'learn', username?: string): Promise<void> => {
    if (username) {
        await page.getByRole('textbox', { name: 'Username' }).fill(username);
    }

    await page.getByRole('textbox', { name: 'Password' }).fill(password);
    await page.getByRole('button', { name: 'Sign in', exact: true }).click();
};

/** Clicks a button that opens a page of the site. */
const openSite = async ({ page }: App, button: string): Promise<Page> => {
    const opened = page.context().waitForEvent('page');
    await page.getByRole('button', { name: button }).click();

    return opened;
};

const signInToSite = async (page: Page): Promise<void> => {
    await page.getByLabel('Username').fill('student');
    await page.getByLabel('Password').fill('learn');
    await page.getByRole('button', { name: 'Log in' }).click();
};

for (const [moment, loseSession] of Object.entries({
    'in a course': async ({ page }: App, site: Site) => {
        await page.getByText('Climate and Weather').first().click();
        await expect(page).toHaveURL(/\/course\/\d+\/contents/);
        site.sessions.expireTokens();
        await page.reload();
    },
    'on the way to a course': async ({ page }: App, site: Site) => {
        const course = page.getByText('Climate and Weather').first();
        await expect(course).toBeVisible();
        site.sessions.expireTokens();
        // At once: other questions of the page end the session too.
        await course.dispatchEvent('click');
    },
})) {
    test(`A session that ends ${moment} is followed by that course`, async ({ app, site }) => {
        const { page } = app;
        await app.openAs('student');
        await loseSession(app, site);
        await expect(page.getByText('Please sign in again')).toBeVisible();
        await signIn(page);

        await expect(page).toHaveURL(/\/main\/home\/course\/\d+\/contents/);
        await expect(page.getByRole('alertdialog')).toHaveCount(0);
    });
}

test('People sign in on the site’s own pages, and bring the address back', async ({ app }) => {
    const { page } = app;
    await app.open();
    const site = await openSite(app, 'Riverside account');
    await signInToSite(site);
    const address = await site.getByRole('link', { name: 'Go back to the app' }).getAttribute('href');

    const dialog = page.getByRole('alertdialog');
    await dialog.getByRole('textbox').fill(site.url());
    await dialog.getByRole('button', { name: 'Sign in' }).click();
    await expect(dialog).toContainText('begins with rirarodazuzu://');
    await dialog.getByRole('textbox').fill(address ?? '');
    await dialog.getByRole('button', { name: 'Sign in' }).click();

    await expect(page).toHaveURL(/\/main\//);
});

test('A site can want a new password in the middle of a session', async ({ app, site }) => {
    const { page } = app;
    await app.openAs('student');
    await page.getByText('Climate and Weather').first().click();
    await expect(page).toHaveURL(/\/course\/\d+\/contents/);
    site.users.first({ username: 'student' })!.forcePasswordChange = true;
    await page.reload();
    await expect(page.getByRole('heading', { name: 'Choose a new password' })).toBeVisible();
    await app.expectAccessible();
    await app.takeScreenshot('change-password');

    const sitePage = await openSite(app, 'Change password');
    await signInToSite(sitePage);
    await sitePage.getByLabel('New password').fill('learn more');
    await sitePage.getByRole('button', { name: 'Save' }).click();
    await expect(sitePage.getByText('Password changed')).toBeVisible();
    await sitePage.close();

    await expect(page).toHaveURL(/\/main\/home\/course\/\d+\/contents/);
});

test('People agree to the policy of their site before they see it', async ({ app, site }) => {
    const { page } = app;
    site.config['tool_mobile_disabledfeatures'] = 'CoreMainMenuDelegate_AddonMessages';
    await app.open();
    await signIn(page, 'learn', 'undecided');
    await expect(page.frameLocator('core-iframe iframe').getByText('Be kind')).toBeVisible();
    await expect(page.getByRole('alertdialog')).toHaveCount(0);
    await app.expectAccessible();
    await app.takeScreenshot('site-policy');
    await page.getByRole('button', { name: 'I agree' }).click();

    await expect(page).toHaveURL(/\/main\//);
    // Until now, the site has kept to itself what it has switched off.
    await expect(page.getByRole('tab', { name: 'Notifications' })).toBeVisible();
    await expect(page.getByRole('tab', { name: 'Messages' })).toHaveCount(0);
});

test('A policy that only the site can show is agreed to there', async ({ app, site }) => {
    const { page } = app;
    site.config.sitepolicy = '';
    await app.open();
    await signIn(page, 'learn', 'undecided');
    await openSite(app, 'Open the site');
    await page.getByRole('button', { name: 'I have agreed' }).click();
    const problem = page.getByRole('alertdialog');
    await expect(problem).toContainText('still waits');
    await problem.getByRole('button').click();

    site.users.first({ username: 'undecided' })!.policyagreed = true;
    await page.getByRole('button', { name: 'I have agreed' }).click();
    await expect(page).toHaveURL(/\/main\//);
    // While a notice covers the page, the way back would only close that.
    await expect(page.getByRole('heading', { name: 'Riverside College' })).toBeVisible();
    // The pages for signing in are no place to go back to: the way back leads out of the app.
    await page.goBack();
    await expect(page).toHaveURL('about:blank');
});

test('A forgotten password is asked for without leaving the app', async ({ app, site }) => {
    const { page } = app;
    site.users.first({ username: 'student' })!.email = '';
    await app.open();
    await page.getByRole('textbox', { name: 'Username' }).fill('student');
    await page.getByRole('button', { name: 'Forgotten your password?' }).click();
    await page.getByRole('button', { name: 'Ask for a new password' }).click();
    await expect(page.getByRole('alertdialog')).toContainText('no recorded email address');
    await page.getByRole('button', { name: 'OK' }).click();

    await page.getByRole('radio', { name: 'Email address' }).click();
    await page.getByRole('textbox', { name: 'Email address' }).fill('maya@riverside.example');
    await app.expectAccessible();
    await app.takeScreenshot('forgotten-password');
    await page.getByRole('button', { name: 'Ask for a new password' }).click();

    await expect(page.getByRole('heading', { name: 'Look into your mail' })).toBeVisible();
    expect(site.calls.at(-1)).toMatchObject({
        name: 'core_auth_request_password_reset',
        parameters: { email: 'maya@riverside.example' },
    });

    await page.getByRole('button', { name: 'Back to sign in' }).click();
    await expect(page.getByRole('textbox', { name: 'Password' })).toBeVisible();
});
