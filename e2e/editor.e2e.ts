/*
 * Closes the app in the middle of writing, once in a forum's editor and once in a survey, and
 * checks that the text or answers are there on coming back. Both tests wait until the draft is
 * stored before they close anything, then finish, send, and look at the result. The survey test
 * also checks that no draft is left afterwards.
 */
import type { Locator, Page } from '@playwright/test';
import { posts } from '../demo-site/content/activities/forum';
import { surveyAnswers } from '../demo-site/content/activities/survey';
import { COURSES } from '../demo-site/content/courses';
import { getModuleId } from '../demo-site/kit/activities';
import { expect, test } from './kit/test';

test('What people have written is there again when the app was closed in the middle, and goes out as they see it', async ({
    app,
    site,
}) => {
    const path = '/main/home/mod_forum/2/9002';
    const openForm = async (page: Page): Promise<Locator> => {
        await page.getByRole('button', { name: 'Start a discussion' }).click();

        return page.locator('page-addon-mod-forum-new-discussion');
    };
    const { page } = app;
    await app.openAs('student', path);
    const form = await openForm(page);
    await form.getByRole('textbox', { name: 'Write something' }).click();
    await page.keyboard.type('I saw ');
    await form.getByRole('button', { name: 'Bold' }).click();
    await page.keyboard.type('two');
    await form.getByRole('button', { name: 'Bold' }).click();
    await page.keyboard.type(' birds:');
    // Ends the paragraph, so that only the next line becomes a list.
    await page.keyboard.press('Enter');
    await form.getByRole('button', { name: 'Bulleted list' }).click();
    await page.keyboard.type('a coot');
    await page.keyboard.press('Enter');
    await page.keyboard.type('a heron');
    await expect(form.getByText('Draft saved')).toBeVisible();
    await app.expectAccessible();
    await app.takeScreenshot('editor');
    await page.close();

    // A new page in the same browser context shares the storage of the closed one, where the draft
    // lies.
    const nextPage = await page.context().newPage();
    await nextPage.goto(path);
    const nextForm = await openForm(nextPage);
    await expect(nextForm.getByRole('listitem')).toHaveText(['a coot', 'a heron']);
    await nextForm.getByRole('textbox', { name: 'Subject' }).fill('Two birds');
    await nextForm.getByRole('button', { name: 'Send' }).click();

    await expect
        .poll(() => site.rows(posts).all.at(-1)?.message)
        .toBe('<p>I saw <strong>two</strong> birds:</p><ul><li>a coot</li><li>a heron</li></ul>');
});

test('A survey that was half answered when the app was closed goes on there, and leaves nothing once it is sent', async ({
    app,
    site,
}) => {
    let { page } = app;
    const path = `/main/home/mod_survey/${COURSES.german}/${getModuleId('survey', 1)}`;
    // Reads the variable at each call, which is why page is a let: after the kill it is set to the
    // new page, and the same function goes on working.
    const getWords = (): Locator => page.getByRole('textbox').filter({ visible: true });
    await app.openAs('student', path);
    await page.getByRole('radio', { name: 'Half an hour' }).click();
    await getWords().fill('The weather');
    // Without this wait the app could be killed before the last words are stored.
    await app.untilStored(1000);
    await app.kill();
    page = app.page;
    await app.open(path);
    await expect(getWords()).toHaveValue('The weather');
    await expect(page.getByRole('radio', { name: 'Half an hour' })).toBeChecked();

    for (const statement of await page.getByRole('radio', { name: 'Often', exact: true }).all()) {
        await statement.click();
    }
    await page.getByRole('button', { name: 'Send my answers' }).click();
    await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
    await expect(page.getByText('You have answered this survey')).toBeVisible();

    const [answers] = site.rows(surveyAnswers).all;
    // With the answers gone from the site, the survey opens as unanswered. An empty field then
    // shows that sending has cleared the draft.
    site.rows(surveyAnswers).remove({});
    await app.open(path);
    await expect(getWords()).toHaveValue('');

    // On another device.
    site.rows(surveyAnswers).add(answers);
    await app.open(path);
    await expect(page.getByText('You have answered this survey')).toBeVisible();
});
