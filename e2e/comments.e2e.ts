/*
 * Takes one comment block through sending, deleting and losing the connection, checking both the
 * page and the rows the demo site has stored. What is written or deleted offline waits on the
 * device with a notice, and goes out once the connection is back. The steps build on one another:
 * the comment sent first is the one deleted offline, and a last one is refused by the site and
 * comes back for editing.
 */
import { comments } from '../demo-site/kit/comments';
import { expect, test } from './kit/test';

const PAGE = '/main/home/comments/course/2/block_comments/0?area=page_comments&courseId=2';

test('Somebody comments and deletes, with and without a connection, and each reaches the site once', async ({
    app,
    site,
}) => {
    const { page } = app;
    const field = page.getByRole('textbox', { name: 'Add a comment' });
    const write = async (text: string): Promise<void> => {
        await field.fill(text);
        await page.getByRole('button', { name: 'Send' }).click();
    };
    // Reads the site's own rows instead of the page, so a text comes back in its stored, escaped
    // form, and only the newest two count.
    const getTexts = (): string[] =>
        site
            .rows(comments)
            .where({ component: 'block_comments', instanceid: 2 })
            .map(({ content }) => content)
            .slice(-2);

    await app.openAs('student', PAGE);
    await expect(page.getByText('see you at the gate')).toBeInViewport();

    // Older ones come when the list is scrolled up.
    await expect(page.getByText('Day 1:')).toHaveCount(0);
    // One scroll may not bring in the oldest comments. Each pass scrolls to the first day loaded
    // so far, and the short wait lets it try again soon.
    await expect(async () => {
        await page.getByText(/^Day/).first().scrollIntoViewIfNeeded();
        await expect(page.getByText('Day 1:')).toBeVisible({ timeout: 500 });
    }).toPass();
    await expect(page.getByText(/^Day/)).toHaveCount(32);

    await write('Tea for <everybody>');
    await expect(page.getByText('Tea for <everybody>')).toBeInViewport();
    await expect(field).toHaveValue('');
    await app.expectAccessible();

    await app.setOffline(true);
    await write('And <br> cake');
    await expect(page.getByText('Not sent yet')).toBeVisible();
    await page.getByRole('button', { name: 'Delete comments' }).click();
    await page.getByRole('button', { name: 'Delete: Maya Okafor' }).click();
    await page.getByRole('button', { name: 'Delete', exact: true }).click();
    await expect(page.getByText('Is deleted as soon as there is a connection')).toBeVisible();
    await expect(page.getByRole('button', { name: 'Synchronise now' })).toBeVisible();
    await app.takeScreenshot('comments');
    await app.expectAccessible();
    expect(getTexts()).toEqual(['I do 👢 &ndash; see you at the gate.', 'Tea for &lt;everybody&gt;']);

    await app.setOffline(false);
    // The last two rows tell both at once: had the deletion failed, the tea would still stand
    // before the cake, and had the comment gone out twice, the cake would fill both places.
    await expect.poll(getTexts).toEqual(['I do 👢 &ndash; see you at the gate.', 'And &lt;br&gt; cake']);
    await expect(page.getByText('Not sent yet')).toHaveCount(0);
    await expect(page.getByText('Tea for <everybody>')).toHaveCount(0);
    await expect(page.getByText('And <br> cake')).toBeVisible();

    // What the site refuses by then doesn't vanish without a word.
    await app.setOffline(true);
    await write('Too late');
    await expect(page.getByText('Not sent yet')).toBeVisible();
    // Set while still offline, because the waiting comment goes out as soon as the connection is
    // back.
    site.faults.set('core_comment_add_comments', { errorcode: 'closed', message: 'Nobody can comment any more.' });
    await app.setOffline(false);
    // The alert waits while the field has the focus.
    await expect(page.getByText('Nobody can comment any more.')).toBeVisible();
    await expect(field).toBeFocused();
    await field.blur();
    await expect(page.getByRole('alertdialog')).toContainText('Nobody can comment any more.');
    await page.getByRole('button', { name: 'Close' }).click();
    await expect(page.getByText('Not sent yet')).toHaveCount(0);
    await expect(page.getByText('Too late')).toBeVisible();
    await page.getByRole('button', { name: 'Change', exact: true }).click();
    await expect(field).toHaveValue('Too late');
});
