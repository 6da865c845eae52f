import { wikiPages } from '../demo-site/content/activities/wiki';
import { expect, test } from './kit/test';

test('People follow a link to a page that is missing, write it without a connection, and the site gets it', async ({
    app,
    site,
}) => {
    test.setTimeout(180_000);
    const { page } = app;
    const form = page.locator('page-addon-mod-wiki-edit');
    const getPage = (title: string) => site.rows(wikiPages).all.find(wikiPage => wikiPage.title === title);

    await app.signIn();
    await app.open('/main/home/mod_wiki/2/22001');
    await expect(page.getByText('What we have seen.')).toBeVisible();
    await app.expectAccessible();
    await page.getByRole('button', { name: 'Information' }).click();
    await page.getByText('Download', { exact: true }).click();
    await expect(page.getByText('Last downloaded')).toBeVisible();
    await page.getByRole('button', { name: 'Close' }).click();

    await app.setOffline(true);
    await page.getByRole('link', { name: 'C++' }).click();
    await expect(page.getByText('How the counter of the geese is programmed.')).toBeVisible();
    await page.getByRole('button', { name: 'Back' }).click();
    await page.getByRole('link', { name: 'Night walks' }).click();
    await form.getByRole('textbox', { name: 'Write the page' }).fill('Bring a <torch>.');
    await app.expectAccessible();
    await form.getByRole('button', { name: 'Save' }).click();
    await expect(page.getByText('Bring a <torch>.').last()).toBeVisible();
    await expect(page.getByText('Not sent yet')).toBeVisible();
    expect(getPage('Night walks')).toBeUndefined();

    await app.setOffline(false);
    await expect(page.getByText('Not sent yet')).toHaveCount(0, { timeout: 60_000 });
    await expect(page.getByText('Bring a <torch>.').last()).toBeVisible();
    expect(getPage('Night walks')?.content).toBe('<p>Bring a &lt;torch&gt;.</p>');
});

test('Nobody replaces what another has written meanwhile', async ({ app, site }) => {
    const { page } = app;
    const form = page.locator('page-addon-mod-wiki-edit');
    const getBirds = () => site.rows(wikiPages).all.find(({ title }) => title === 'Birds')!;

    await app.signIn();
    await app.open('/main/home/mod_wiki/2/22001');
    await page.getByRole('link', { name: 'Birds', exact: true }).click();
    await page.getByText('Herons at dawn').waitFor();
    await page.getByRole('button', { name: 'Edit the page' }).last().click();
    await form.getByRole('textbox', { name: 'Write the page' }).fill('Only swans.');
    Object.assign(getBirds(), { content: '<p>Cranes!</p>', version: getBirds().version + 1 });
    await form.getByRole('button', { name: 'Save' }).click();
    await expect(form.getByText('Somebody else has changed this page')).toBeVisible();
    await expect(form.getByText('Only swans.')).toBeVisible();
    expect(getBirds().content).toBe('<p>Cranes!</p>');
    await app.takeScreenshot('wiki-conflict');
});
