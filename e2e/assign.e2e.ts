import { assignGrades, submissions } from '../demo-site/content/activities/assign';
import { files } from '../demo-site/content/files';
import { STUDENT_ID, TEACHER_ID } from '../demo-site/content/people';
import { getModuleId } from '../demo-site/kit/activities';
import { now } from '../demo-site/kit/clock';
import { expect, test } from './kit/test';

const GERMAN = 7;
const RECIPE = 26;
const getPath = (assignment: number): string => `/main/home/mod_assign/${GERMAN}/${getModuleId('assign', assignment)}`;

test('A student writes homework on the train and hands it in, and reads later what the teacher says', async ({
    app,
    site,
}) => {
    test.setTimeout(180_000);
    const { page } = app;
    const screen = page.locator('addon-mod-assign-index');
    const form = page.locator('page-addon-mod-assign-edit');

    await app.signIn();
    await app.open(getPath(RECIPE));
    await expect(screen.getByText('Nothing handed in')).toBeVisible();
    await app.expectAccessible();

    await app.setOffline(true);
    await screen.getByRole('button', { name: 'Begin your submission' }).click();
    await form.getByRole('textbox').first().fill('Drei Eier, und viel Geduld.');
    const chooser = page.waitForEvent('filechooser');
    await form.getByRole('button', { name: 'Add a file' }).click();
    await page.getByText('Choose a file').click();
    await (await chooser).setFiles({ name: 'Rezept.txt', mimeType: 'text/plain', buffer: Buffer.from('Eier') });
    await expect(form.getByText('Rezept.txt')).toBeVisible();
    await app.expectAccessible();
    await app.takeScreenshot('assign-edit');
    await form.getByRole('button', { name: 'Save' }).last().click();

    await expect(screen.getByText('Draft, not submitted')).toBeVisible();
    await expect(screen.getByText('Drei Eier, und viel Geduld.')).toBeVisible();
    await screen.getByRole('button', { name: 'Submit for grading' }).click();
    await page.getByText('Please accept the statement first.').waitFor();
    await page.getByRole('button', { name: 'OK' }).click();
    await screen.getByRole('checkbox', { name: 'This is my own work.' }).click();
    await screen.getByRole('button', { name: 'Submit for grading' }).click();
    await page.getByRole('button', { name: 'OK' }).click();
    await expect(screen.getByText('It will be submitted for grading')).toBeVisible();
    await app.expectAccessible();
    await app.takeScreenshot('assign-waiting');
    expect(site.rows(submissions).first({ assignment: RECIPE, user: STUDENT_ID })?.text ?? '').toBe('');

    await app.setOffline(false);
    await expect(screen.getByText('Not sent yet')).toHaveCount(0, { timeout: 60_000 });
    const submission = site.rows(submissions).first({ assignment: RECIPE, user: STUDENT_ID })!;
    expect(submission).toMatchObject({ status: 'submitted', text: '<p>Drei Eier, und viel Geduld.</p>' });
    expect(site.rows(files).all.filter(({ filename }) => filename === 'Rezept.txt')).not.toEqual([]);

    site.rows(assignGrades).add({
        assignment: RECIPE,
        user: STUDENT_ID,
        attempt: 0,
        grader: TEACHER_ID,
        grade: 9,
        comment: '<p>Und wie viel Mehl?</p>',
        timecreated: now(),
        timemodified: now(),
    });
    await page.getByRole('button', { name: 'Information' }).click();
    await page.getByText('Refresh', { exact: true }).click();
    await expect(screen.getByText('Und wie viel Mehl?')).toBeVisible();
    await app.takeScreenshot('assign-feedback');
});
