import { feedbacks } from '../demo-site/content/activities/feedback';
import { scorms } from '../demo-site/content/activities/scorm';
import { COURSES } from '../demo-site/content/courses';
import { getModuleId } from '../demo-site/kit/activities';
import { expect, test } from './kit/test';

test('A learner sees what is done and what is left, also without a connection', async ({ app, site }) => {
    const { page } = app;
    const openFromMenu = async (name: string): Promise<void> => {
        await page.getByRole('button', { name: 'User account' }).click();
        await page.getByRole('button', { name }).click();
    };
    const goBack = async (times: number): Promise<void> => {
        for (let time = 0; time < times; time++) {
            await page.locator('ion-back-button:visible').last().click();
        }
        await expect(page.getByRole('button', { name: 'User account' })).toBeVisible();
    };

    await app.openAs('student');
    await openFromMenu('My learning plans');
    await page.getByText('Ready for the field season').click();
    await expect(page.getByText('2 of 3 competencies are proficient')).toBeVisible();
    await app.expectAccessible();
    await page.locator('page-addon-competency-plan').getByText('Telling birds apart').click();
    await expect(
        page.getByText('The competency rating was set by hand in the course "Wetland Ecology".'),
    ).toBeVisible();
    await app.expectAccessible();
    await app.takeScreenshot('progress-competency');
    await goBack(3);

    await openFromMenu('Badges');
    await page.getByText('Friend of the moorhen').click();
    await expect(page.getByText('For telling a moorhen from a coot')).toBeVisible();
    await expect(page.getByRole('img', { name: 'A red beak on green' })).toHaveJSProperty('complete', true);
    await app.expectAccessible();
    await app.takeScreenshot('progress-badge');
    await goBack(2);

    await openFromMenu('Custom reports');
    await page.getByText('Courses at a glance').click();
    await page.getByRole('button', { name: 'Show all columns' }).first().click();
    await expect(page.getByText('BIO204')).toBeVisible();
    await app.expectAccessible();
    await goBack(2);

    await app.go(`/main/home/course/${COURSES.wetlands}/summary`);
    await page.getByRole('button', { name: 'Completion' }).click();
    const completion = page.locator('page-addon-course-completion-report');
    await expect(completion.getByText('3 of 6 done')).toBeVisible();
    await app.expectAccessible();
    await completion.getByRole('button', { name: 'Complete course' }).click();
    await page.locator('ion-alert').getByRole('button', { name: 'Complete course' }).click();
    await expect(completion.getByText('4 of 6 done')).toBeVisible();
    await expect(completion.getByRole('button', { name: 'Complete course' })).toBeHidden();
    await app.takeScreenshot('progress-completion');

    await app.setOffline(true);
    await page.reload();
    await expect(completion.getByText('4 of 6 done')).toBeVisible();
    await app.go('/main/home/competency/1/competencies/2');
    await expect(page.getByText('By shape, by call')).toBeVisible();
    await app.setOffline(false);

    // What a message of the site offers is done without leaving the app, once the user has agreed.
    await page.evaluate(
        url => void (window as unknown as { handleOpenURL(url: string): unknown }).handleOpenURL(url),
        `rirarodazuzu://link=${site.url}/report/insights/action.php?action=useful&predictionid=1`,
    );
    await page
        .locator('ion-alert')
        .filter({ hasText: 'in your name: "Useful"' })
        .getByRole('button', { name: 'OK' })
        .click();
    await expect(page.getByText('Your answer "Useful" has been saved.')).toBeVisible();
    expect(site.calls.map(({ name }) => name)).toContain('report_insights_action_executed');
});

test('A package and a form that only have to be viewed are done once they were opened', async ({ app, site }) => {
    const done = app.page.getByText('Done:').filter({ visible: true });
    const learningPackage = Object.assign(site.rows(scorms).get(1), { completion: { view: true } });
    const form = Object.assign(site.rows(feedbacks).get(1), { completion: { view: true } });

    await app.openAs(
        'student',
        `/main/home/mod_scorm/${learningPackage.course}/${getModuleId('scorm', learningPackage.id)}`,
    );
    await expect(done).toBeVisible();
    await app.go(`/main/home/mod_feedback/${form.course}/${getModuleId('feedback', form.id)}`);
    await expect(done).toBeVisible();
});
