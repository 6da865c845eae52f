import { expect, test } from './kit/test';

test('People download what they need of a course, see what it takes, and get the room back', async ({ app }) => {
    const { page } = app;
    const course = page.locator('page-addon-storagemanager-course-storage');
    await app.openAs('student');
    await page.getByText('Wetland Ecology').first().click();
    await page.getByRole('button', { name: 'Downloads' }).click();
    await page.getByRole('button', { name: 'Choose what to download' }).click();

    await course.getByRole('button', { name: 'Download Field day', exact: true }).click();
    await expect(course.getByRole('button', { name: 'Delete the download of Field day' })).toBeVisible();
    await course.getByRole('button', { name: /^Field day/ }).click();
    await expect(course.getByRole('button', { name: 'Delete the download of A walk along the water' })).toBeVisible();
    await app.expectAccessible();
    await app.takeScreenshot('storage-course');

    await app.setOffline(true);
    await course.getByRole('button', { name: 'Delete the download of Field day' }).click();
    await page.getByRole('button', { name: 'Delete', exact: true }).click();
    await expect(course.getByRole('button', { name: 'Remove stored data' })).toHaveCount(0);
    await app.setOffline(false);

    await course.getByRole('button', { name: 'Download course' }).click();
    await page.getByRole('button', { name: 'OK', exact: true }).click();
    await expect(course.getByRole('button', { name: 'Refresh course' })).toBeVisible();
    await app.go('/main/home/preferences/storage');
    await expect(page.getByRole('button', { name: /^Wetland Ecology/ })).toBeVisible();
    await app.expectAccessible();
    await app.takeScreenshot('storage');
    await page.getByRole('button', { name: 'Delete the download of Wetland Ecology' }).click();
    await page.getByRole('button', { name: 'Delete', exact: true }).click();

    await expect(page.getByText('No course is downloaded')).toBeVisible();
});
