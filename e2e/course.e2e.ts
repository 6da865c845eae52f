import { expect, test } from './kit/test';

test('A learner finds the way in a course, and ticks off an activity without a connection', async ({ app }) => {
    const { page } = app;
    await app.signIn();
    await page.getByText('Field Guide to Birds').first().click();

    await page.getByRole('button', { name: 'Course index' }).click();
    await page.getByRole('button', { name: 'Saltmarsh in autumn' }).click();
    await expect(page.getByRole('dialog')).toHaveCount(0);
    await expect(page.getByRole('heading', { name: 'Saltmarsh in autumn' })).toBeVisible();
    await expect(page.getByText('0 of 10 done')).toBeVisible();
    await app.expectAccessible();

    await app.setOffline(true);
    await page
        .getByRole('button', { name: /Mark .*as done/ })
        .first()
        .click();
    await expect(page.getByText('1 of 10 done')).toBeVisible();
});

test('People join a course with its key', async ({ app }) => {
    const { page } = app;
    await app.signIn();
    await app.open('/main/home/course/11/summary');

    await page.getByRole('button', { name: 'Enrol me' }).click();
    await page.getByRole('button', { name: 'OK' }).click();
    const key = page.getByRole('textbox', { name: 'Enrolment key' });
    await key.fill('spoon');
    await key.press('Enter');
    await expect(page.getByText('Incorrect enrolment key')).toBeVisible();

    await key.fill('ladle');
    await key.press('Enter');
    await expect(page.getByRole('heading', { name: 'Soups that wait for you' })).toBeVisible();
    await expect(page).toHaveURL(/\/course\/11\/contents/);
});
