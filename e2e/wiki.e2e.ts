import { subwikis, wikiPages } from '../demo-site/content/activities/wiki';
import { STUDENT_ID } from '../demo-site/content/people';
import { expect, test } from './kit/test';

test('People follow a link to a page that is missing, write it without a connection, and the site gets it', async ({
    app,
    site,
}) => {
    const { page } = app;
    const form = page.locator('page-addon-mod-wiki-edit');
    const getPage = (title: string) => site.rows(wikiPages).all.find(wikiPage => wikiPage.title === title);

    await app.openAs('student', '/main/home/mod_wiki/2/22001');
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
    await expect.poll(() => getPage('Night walks')?.content, { timeout: 60_000 }).toBe('<p>Bring a &lt;torch&gt;.</p>');
    await expect(page.getByText('Not sent yet')).toHaveCount(0);
    await expect(page.getByText('Bring a <torch>.').last()).toBeVisible();
});

test('Nobody replaces what another has written meanwhile', async ({ app, site }) => {
    const { page } = app;
    const form = page.locator('page-addon-mod-wiki-edit');
    const getBirds = () => site.rows(wikiPages).all.find(({ title }) => title === 'Birds')!;

    await app.openAs('student', '/main/home/mod_wiki/2/22001');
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
    await page.getByRole('alertdialog').getByRole('button').click();

    // One's own last version is nobody else's, also when nobody has heard that it arrived.
    await form.getByRole('button', { name: 'Use my text' }).click();
    await expect(page.getByText('Cranes!')).toBeVisible();
    await page.getByRole('button', { name: 'Replace what is on the site' }).click();
    await expect(form.getByText('Somebody else has changed this page')).toHaveCount(0);
    site.faults.set('mod_wiki_edit_page', { cut: 'within', times: 1 });
    await form.getByRole('button', { name: 'Save' }).click();
    await page.getByRole('alertdialog').getByRole('button').click();
    expect(getBirds().content).toBe('<p>Only swans.</p>');
    await form.getByRole('button', { name: 'Save' }).click();
    await expect(form).toHaveCount(0);

    // The site has linked a word to its entry.
    await page.getByRole('button', { name: 'All pages' }).last().click();
    await page.getByText('Weather of the week').click();
    await page.getByRole('link', { name: 'Heron' }).click();
    await expect(page.getByText('until a fish forgets it')).toBeVisible();
});

test('The form of a page that was left for something else doesn’t take the place of the next one', async ({
    app,
    site,
}) => {
    const { page } = app;
    const form = page.locator('page-addon-mod-wiki-edit');
    const openForm = async (title: string): Promise<void> => {
        const { id } = site.rows(wikiPages).all.find(wikiPage => wikiPage.title === title)!;
        await app.openLink(`${site.url}/mod/wiki/edit.php?pageid=${id}`);
        await expect(form.last().getByRole('heading', { name: title })).toBeVisible();
    };

    await app.openAs('student');
    await openForm('Birds');
    await app.openLink(`${site.url}/course/view.php?id=3`);
    await page.waitForURL(/course\/3/);
    await openForm('C++');
    await expect(form.last().getByText('How the counter of the geese is programmed.')).toBeVisible();
});

test('Who begins a page that somebody has written meanwhile goes on with it', async ({ app, site }) => {
    const { page } = app;
    const form = page.locator('page-addon-mod-wiki-edit');

    await app.openAs('student', '/main/home/mod_wiki/2/22003');
    await expect(page.getByRole('button', { name: 'New page' })).toBeVisible();
    const { id: subwiki } = site.rows(subwikis).add({ wiki: 3, group: 0, user: STUDENT_ID });
    const write = (title: string, content: string) =>
        site.rows(wikiPages).add({ subwiki, title, content, version: 1, modified: 1000, user: STUDENT_ID });
    const { id } = write('First day', '<p>Dry.</p>');
    write('The &lt;reed&gt; element', '<p>Tall.</p>');

    await page.getByRole('button', { name: 'New page' }).click();
    await expect(form.getByText('Dry.')).toBeVisible();
    await form.getByRole('textbox', { name: 'Write the page' }).fill('Dry, then wet.');
    await form.getByRole('button', { name: 'Save' }).click();
    await expect(form).toHaveCount(0);
    expect(site.rows(wikiPages).get(id).content).toBe('<p>Dry, then wet.</p>');

    await page.getByRole('button', { name: 'All pages' }).click();
    await page.getByText('The <reed> element').click();
    await expect(page.getByRole('heading', { name: 'The <reed> element' })).toBeVisible();
});

test('People begin a wiki of their own, and find a page again that the site refuses', async ({ app, site }) => {
    const { page } = app;
    const form = page.locator('page-addon-mod-wiki-edit');

    await app.openAs('student', '/main/home/mod_wiki/2/22003');
    await page.getByRole('button', { name: 'New page' }).click();
    await form.getByRole('textbox', { name: 'Write the page' }).fill('Dry.');
    await form.getByRole('button', { name: 'Save' }).click();
    await expect(page.getByText('Dry.').last()).toBeVisible();
    // Two pages can't have a title: the site refuses the second, which its writer finds again.
    await page.getByRole('button', { name: 'New page' }).click();
    await form.getByRole('textbox', { name: 'Title of the new page' }).fill('First day');
    await form.getByRole('textbox', { name: 'Write the page' }).fill('Wet, after all.');
    await form.getByRole('button', { name: 'Save' }).click();
    await page.getByRole('alertdialog').getByRole('button').click();
    await page.getByRole('button', { name: 'Back' }).click();
    await expect(form).toHaveCount(0);
    await expect(page.getByText('Wet, after all.')).toBeVisible();
    await page.getByRole('button', { name: 'Open', exact: true }).click();
    await expect(form.getByText('Wet, after all.')).toBeVisible();
    expect(site.rows(wikiPages).all.at(-1)).toMatchObject({ title: 'First day', content: '<p>Dry.</p>' });
    await form.getByRole('textbox', { name: 'Title of the new page' }).fill('Second day');
    await form.getByRole('button', { name: 'Save' }).click();
    await expect(form).toHaveCount(0);
    expect(site.rows(wikiPages).all.at(-1)).toMatchObject({ title: 'Second day', content: '<p>Wet, after all.</p>' });
});

test('A wiki is downloaded whole, and later only what has changed', async ({ app, site }) => {
    const { page } = app;
    // The screen reads the one that it shows.
    const [, ...others] = site.rows(wikiPages).where({ subwiki: 1 });
    const ids = others.map(({ id }) => String(id));
    const download = async (): Promise<unknown[]> => {
        site.calls = [];
        await page.getByRole('button', { name: 'Download', exact: true }).click();
        await expect(page.getByRole('button', { name: 'Downloaded' })).toBeVisible();

        return site.calls
            .filter(({ name }) => name === 'mod_wiki_get_page_contents')
            .map(({ parameters }) => (parameters as Record<string, unknown>)['pageid'])
            .filter(id => ids.includes(String(id)))
            .sort();
    };

    await app.openAs('student', '/main/home/mod_wiki/2/22001');
    await page.getByRole('button', { name: 'Information' }).click();
    expect(await download()).toEqual(ids);

    others[0].modified = Math.floor(Date.now() / 1000) + 1;
    await page.getByText('Refresh').click();
    // It opens again once the screen is up to date.
    await expect(async () => {
        await page.getByRole('button', { name: 'Information' }).click();
        await expect(page.getByText('On this device')).toBeVisible({ timeout: 1_000 });
    }).toPass();
    expect(await download()).toEqual([ids[0]]);

    await page.getByRole('button', { name: 'Remove stored data' }).click();
    await page.getByRole('alertdialog').getByRole('button').last().click();
    expect(await download()).toEqual(ids);
});
