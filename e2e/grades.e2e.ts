/*
 * Follows a student from the account menu to the list of courses and the grades of one, then loads
 * that page again offline and enters it through two kinds of links. The steps share one page, so
 * what is expanded or collapsed depends on the step before.
 */
import { COURSES } from '../demo-site/content/courses';
import { getModuleId } from '../demo-site/kit/activities';
import { expect, test } from './kit/test';

test('A learner sees how the courses are going and why, also without a connection', async ({ app, site }) => {
    const { page } = app;
    await app.openAs('student');
    await page.getByRole('button', { name: 'User account' }).click();
    await page.getByRole('button', { name: 'Grades' }).click();
    const courses = page.locator('page-core-grades-courses');
    await expect(courses.getByText('80.87')).toBeVisible();
    await app.expectAccessible();
    await app.takeScreenshot('grades-courses');

    await courses.getByText('Wetland Ecology').click();
    const course = page.locator('page-core-grades-course');
    await expect(course.getByRole('heading', { name: 'Course total' })).toBeInViewport();
    // The newest ones lead to what the teacher has said.
    await course
        .getByRole('button', { name: /Bird list/ })
        .first()
        .click();
    await expect(course.getByText('look at the beak')).toBeInViewport();
    await expect(course.getByRole('img', { name: 'A moorhen' })).toBeVisible();
    await expect(course.getByRole('button', { name: 'Collapse Bird list, first visit' })).toBeVisible();
    // Equal widths mean that nothing sticks out sideways; a table too wide for the screen would
    // make the document wider.
    expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(page.viewportSize()!.width);
    await app.expectAccessible();
    await app.takeScreenshot('grades-course');

    await app.setOffline(true);
    await page.reload();
    // The reload has closed the row that was open, so it has to be expanded again, now from what
    // the device keeps.
    await course.getByRole('button', { name: 'Expand Bird list, first visit' }).click();
    await expect(course.getByRole('img', { name: 'A moorhen' })).toHaveJSProperty('complete', true);
    await expect(course.getByRole('button', { name: 'Expand Course total' })).toBeAttached();
    await app.setOffline(false);

    // Hands the address to the app's global handler, as a link from another app would. `void`
    // keeps the test from waiting for the handler's result.
    const openLink = (path: string): Promise<void> =>
        page.evaluate(
            url => void (window as unknown as { handleOpenURL(url: string): unknown }).handleOpenURL(url),
            `rirarodazuzu://link=${site.url}${path}`,
        );

    // A link to the grade of an activity leads to its row.
    await openLink(`/mod/quiz/grade.php?id=${getModuleId('quiz', 1)}`);
    await expect(course.getByRole('button', { name: 'Collapse Water and soil: check yourself' })).toBeInViewport();

    // A link to the site's own page leads to the tab of the course.
    await openLink(`/grade/report/user/index.php?id=${COURSES.wetlands}`);
    await expect(page).toHaveURL(new RegExp(`/course/${COURSES.wetlands}/grades$`));
    // The grades opened earlier can still be in the document with the same heading, hence the last
    // one.
    await expect(course.getByRole('heading', { name: 'Course total' }).last()).toBeVisible();
});
