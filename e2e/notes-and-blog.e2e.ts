import { COURSES } from '../demo-site/content/courses';
import { notes } from '../demo-site/content/notes';
import { STUDENT_ID } from '../demo-site/content/people';
import { expect, test } from './kit/test';

test('A teacher writes notes about somebody, also without a connection', async ({ app, site }) => {
    const { page } = app;
    await app.openAs('teacher', `/main/home/user/profile?userId=${STUDENT_ID}&courseId=${COURSES.wetlands}`);
    await page.getByRole('button', { name: 'Notes' }).click();

    const list = page.locator('page-addon-notes-list');
    await expect(list.getByText('Knows her ducks.')).toBeVisible();
    await app.expectAccessible();
    await app.takeScreenshot('notes');

    await app.setOffline(true);
    await list.getByRole('button', { name: 'Add a note' }).click();
    const form = page.locator('addon-notes-add');
    await form.getByRole('textbox', { name: 'Note' }).fill('Sees <more> than others');

    // Nobody loses a note by a wrong tap.
    await form.getByRole('button', { name: 'Close' }).click();
    await page.getByRole('button', { name: 'Cancel' }).click();
    await app.expectAccessible();
    await form.getByRole('button', { name: 'Add a note' }).click();
    await expect(list.getByText('Sees <more> than others')).toBeVisible();
    await expect(list.getByText('Not sent yet')).toBeVisible();

    await list.getByRole('button', { name: 'Delete notes' }).click();
    await list.getByRole('button', { name: 'Delete: Maya Okafor' }).last().click();
    await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
    await expect(list.getByText('Is deleted as soon as there is a connection')).toBeVisible();

    await app.setOffline(false);
    await list.getByRole('button', { name: 'Synchronise now' }).click();
    await expect
        .poll(() =>
            site
                .rows(notes)
                .where({ user: STUDENT_ID, state: 'course' })
                .map(({ content }) => content),
        )
        .toEqual(['Sees &lt;more&gt; than others']);
    await expect(list.getByText('Not sent yet')).toBeHidden();
    await expect(list.getByText('Sees <more> than others')).toBeVisible();

    // In a course, somebody has to be chosen first.
    await page.goto(`/main/home/course/${COURSES.wetlands}/notes`);
    await list.getByRole('button', { name: 'Add a note' }).click();
    await form.getByRole('searchbox', { name: 'Search participants' }).fill('Jonas');
    await page.keyboard.press('Enter');
    await expect(form.getByText('Maya Okafor')).toBeHidden();
    await form.getByText('Jonas Weber').click();
    await form.getByRole('textbox', { name: 'Note' }).fill('Brings the tea.');
    await form.getByRole('button', { name: 'Add a note' }).click();
    await expect(list.locator('article', { hasText: 'Brings the tea.' })).toContainText('Jonas Weber');
});

test('Notes about the next person take the place of those that led there', async ({ app, site }) => {
    const { page } = app;
    const list = page.locator('page-addon-notes-list');
    const [first] = site.rows(notes).where({ user: STUDENT_ID, state: 'course' });
    first.content = `<a href="${site.url}/user/view.php?id=6&amp;course=${COURSES.wetlands}">Whom she helps</a>`;

    await app.openAs('teacher', `/main/home/notes/${COURSES.wetlands}?userId=${STUDENT_ID}`);
    await list.getByText('Whom she helps').click();
    await page.getByRole('button', { name: 'Notes', exact: true }).click();
    await expect(list.last().getByText('Has no boots yet')).toBeVisible();
    await expect(list.getByText('Whom she helps').filter({ visible: true })).toHaveCount(0);
});

test('A learner reads the blog, and follows a tag to what else has it', async ({ app }) => {
    const { page } = app;
    const blog = page.locator('page-addon-blog-entries');
    const entries = blog.getByRole('article');
    await app.openAs('student');
    await page.getByRole('tab', { name: 'More' }).click();
    await page.getByRole('button', { name: 'Site blog' }).click();
    await expect(entries).toHaveCount(10);
    await app.expectAccessible();
    await app.takeScreenshot('blog');

    await blog.getByRole('switch', { name: 'Show only your own' }).click();
    await expect(entries).toHaveCount(2);
    await blog.getByRole('switch', { name: 'Show only your own' }).click();
    await expect(entries).toHaveCount(10);
    await entries.last().scrollIntoViewIfNeeded();
    await expect(entries).toHaveCount(17);

    await blog.getByRole('link', { name: 'Ecology' }).click();
    await page.getByRole('button', { name: 'Blog entries' }).click();
    await app.expectAccessible();
    await page.locator('core-tag-feed').getByText('Why I count ducks').click();
    await expect(page).toHaveURL(/entryId=15/);
    await expect(entries.last().getByRole('button', { name: 'Comments (1)' })).toBeVisible();

    // Another tag on top of the first one, and the way back.
    await blog.last().getByRole('link', { name: 'Birds' }).click();
    await expect(page.locator('page-core-tag-index').getByRole('heading', { name: 'Birds' })).toBeVisible();
    await page.locator('page-core-tag-index').getByRole('button', { name: 'Courses' }).click();
    await page.getByRole('button', { name: 'Field Guide to Birds' }).click();
    await expect(page).toHaveURL(new RegExp(`/course/${COURSES.birds}`));
});
