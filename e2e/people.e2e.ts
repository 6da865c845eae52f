/*
 * Follows people through the app: from the participants of a course to a profile and its details,
 * with and without a connection, and through a change of the user's own picture. The tests sign in
 * with app.openAs, and those about other people then go on with openParticipants and pick a row
 * with getParticipant. The last group takes the same path on a tablet, where list and profile
 * share the screen.
 */
import type { Page } from '@playwright/test';
import { expect, TABLET, test } from './kit/test';

const openParticipants = async (page: Page): Promise<void> => {
    // Playwright refuses to click a locator that matches several elements, hence the first match.
    await page.getByText('Wetland Ecology').first().click();
    await page.getByRole('tab', { name: 'Participants' }).click();
};

/**
 * The filter finds the name anywhere in the row's text, so a row may hold more than the name.
 */
const getParticipant = (page: Page, name: string) =>
    page.locator('page-core-user-participants ion-item').filter({ hasText: name });

test('People find somebody of their course, and how to reach them', async ({ app, site }) => {
    const { page } = app;
    await app.openAs('student');
    await openParticipants(page);
    await page.getByRole('searchbox').fill('lind');
    await page.getByRole('searchbox').press('Enter');
    // This repeats until the row has gone, so it also waits for the result of the search: "lind"
    // fits Lindqvist but not Mensah.
    await expect(getParticipant(page, 'Kwame Mensah')).toHaveCount(0);
    await app.expectAccessible();
    await expect(page.getByRole('main')).toHaveCount(1);
    await app.takeScreenshot('participants');

    await getParticipant(page, 'Daniel Lindqvist').click();
    await expect(page.getByText('Gothenburg, Sweden')).toBeVisible();
    await app.expectAccessible();
    await app.takeScreenshot('profile');
    await page.getByRole('button', { name: 'Details' }).click();
    await expect(page.getByText('teacher@riverside.example')).toBeVisible();
    await app.expectAccessible();
    await app.takeScreenshot('profile-details');

    // The comparison is exact: the list and the profile are each reported once, in this order. A
    // second report, for instance on opening the details, would fail the test.
    const views = site.calls.filter(({ name }) => /^core_user_view/.test(name)).map(({ name }) => name);
    expect(views).toEqual(['core_user_view_user_list', 'core_user_view_user_profile']);
});

test('Somebody whose profile was never opened has a name and a picture without a connection', async ({ app }) => {
    const { page } = app;
    await app.openAs('student');
    await openParticipants(page);
    // The list has to be there before the connection goes, as it is the one place where this test
    // has met the person online.
    await expect(getParticipant(page, 'Kwame Mensah')).toBeVisible();

    await app.setOffline(true);
    await getParticipant(page, 'Kwame Mensah').click();

    const profile = page.locator('page-core-user-profile');
    await expect(profile.getByRole('heading', { name: 'Kwame Mensah' })).toBeVisible();
    await expect(profile.locator('core-user-avatar')).toBeVisible();
});

test('A new picture of the user shows everywhere', async ({ app }) => {
    const { page } = app;
    const getAddress = () => page.locator('core-user-menu-button img, ion-header core-user-avatar img').first();
    await app.openAs('student');
    const before = await getAddress().getAttribute('src');
    await getAddress().click();
    await page.getByRole('button', { name: 'Maya Okafor' }).click();

    await page.getByRole('button', { name: 'Change picture' }).click();
    // The wait begins before the click that causes the event, or the event could be missed. It is
    // awaited only afterwards, since awaiting it here would keep the click from happening.
    const chooser = page.waitForEvent('filechooser');
    await page.getByText('Choose a file').click();
    await (await chooser).setFiles('demo-site/content/assets/people/aiko.svg');
    await expect(page.getByText('Sending')).toBeHidden();
    await page.getByRole('button', { name: 'Back' }).click();

    await expect(getAddress()).not.toHaveAttribute('src', before ?? '');
});

test.describe('On a tablet', () => {
    test.use(TABLET);

    test('the person that was chosen is shown beside the list', async ({ app }) => {
        const { page } = app;
        await app.openAs('teacher');
        await openParticipants(page);
        // Nobody has been chosen yet, but a profile already stands beside the list.
        await expect(page.locator('page-core-user-profile')).toBeVisible();
        await getParticipant(page, 'Kwame Mensah').click();

        await expect(page.getByText('Accra, Ghana')).toBeVisible();
        await expect(getParticipant(page, 'Kwame Mensah')).toHaveAttribute('aria-current', 'page');
        await app.takeScreenshot('participants-tablet');

        // The reader's own grades are no list of theirs.
        await page.getByRole('button', { name: 'Grades' }).click();
        await expect(page.getByText('Grades of Kwame Mensah')).toBeVisible();
        // A count of 0 also rules out a hidden page in the document, which a check for visibility
        // would let pass.
        await expect(page.locator('page-core-grades-courses')).toHaveCount(0);
    });
});
