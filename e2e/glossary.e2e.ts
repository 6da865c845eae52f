/*
 * Looks up, adds, edits and deletes glossary entries through the screens of the app, and compares
 * what they show with the rows of the demo site. The tests act by visible names and read or change
 * `site.rows(glossaryEntries)` directly, which also lets them play a second person. Connections
 * and faults are switched between steps, so the order of the steps decides whether an entry waits
 * on the device or reaches the site.
 */
import { glossaries, glossaryEntries } from '../demo-site/content/activities/glossary';
import { COURSES } from '../demo-site/content/courses';
import { expect, TABLET, test } from './kit/test';

test('People look words up on the plane and add one, which reaches the site once', async ({ app, site }) => {
    const { page } = app;
    const entry = page.locator('page-addon-mod-glossary-entry');
    const form = page.locator('page-addon-mod-glossary-edit');
    // Leaves out the first three rows of glossary 1, which are there before the test adds any.
    // Another entry in the demo content of this glossary would shift the cut.
    const getNew = () => site.rows(glossaryEntries).where({ glossary: 1 }).slice(3);

    await app.openAs('student', '/main/home/mod_glossary/2/10001');
    await expect(page.getByText('Heron')).toBeVisible();
    await app.expectAccessible();
    await page.getByRole('button', { name: 'Information' }).click();
    await page.getByText('Download', { exact: true }).click();
    await expect(page.getByText('Last downloaded')).toBeVisible();
    await page.getByRole('button', { name: 'Close' }).click();

    // Entry and picture have to come from the download from here on. `setOffline` itself first
    // waits until the app's screens are stored, unless everything is kept already.
    await app.setOffline(true);
    // The definition of the heron has these words in lower case, so the single hit shows that the
    // search reads definitions and ignores case, without asking the site.
    await page.getByRole('searchbox').fill('FISH forgets');
    await page.getByRole('searchbox').press('Enter');
    await expect(page.locator('addon-mod-glossary-entries ion-item')).toHaveCount(1);
    await page.getByText('Heron').click();
    await expect(entry.getByText('until a fish forgets it')).toBeVisible();
    await expect(entry.getByRole('img', { name: 'Its footprint' })).toBeVisible();
    await app.expectAccessible();
    await page.getByRole('button', { name: 'Back' }).click();
    // Another order ends the search.
    await page.getByRole('button', { name: 'Order' }).press('Enter');
    await page.getByRole('radio').last().click();
    await expect(page.getByRole('searchbox')).toHaveValue('');
    await expect(page.locator('addon-mod-glossary-entries ion-item').nth(1)).toBeVisible();

    await page.getByRole('button', { name: 'Add an entry' }).click();
    await form.getByRole('textbox', { name: 'Word', exact: true }).fill('Heron');
    await form.getByRole('textbox', { name: 'What it means' }).fill('Grey & patient.');
    await form.getByRole('button', { name: 'Save' }).click();
    await page.getByRole('alertdialog').getByText('There is an entry for this word already.').waitFor();
    await page.getByRole('alertdialog').getByRole('button').click();
    // Only the word is typed again; the meaning must have stayed in the form. Slashes, dots and
    // `&` would change their sense if the word went unescaped into a path, an address or HTML.
    await form.getByRole('textbox', { name: 'Word', exact: true }).fill('a/../../b & c');
    await form.getByRole('button', { name: 'Save' }).click();
    await expect(page.getByText('Not sent yet')).toBeVisible();
    expect(getNew()).toEqual([]);
    await app.takeScreenshot('glossary-offline');

    // Whoever looks at it while it is sent goes on with the site's entry.
    await page.getByText('a/../../b & c').click();
    await expect(entry.getByText('Not sent yet')).toBeVisible();
    await app.setOffline(false);
    await expect(entry.getByText('Maya Okafor')).toBeVisible({ timeout: 60_000 });
    await expect(entry.getByText('Not sent yet')).toHaveCount(0);
    // The list has exactly one element, so an entry sent twice would fail here. The meaning was
    // typed as plain text and arrives as a paragraph with `&amp;`, while the word arrives as
    // typed.
    expect(getNew()).toMatchObject([{ concept: 'a/../../b & c', definition: '<p>Grey &amp; patient.</p>' }]);

    const edit = page.getByRole('button', { name: 'Edit the entry' });
    await app.setOffline(true);
    await expect(edit).toBeHidden();
    await app.setOffline(false);
    await edit.click();
    await form.getByRole('textbox', { name: 'What it means' }).fill('Grey.');
    await form.getByRole('button', { name: 'Save' }).click();
    await expect(entry.getByText('Grey.')).toBeVisible();
    expect(getNew()).toMatchObject([{ concept: 'a/../../b & c', definition: '<p>Grey.</p>' }]);
});

test('A word that is sent while its writer thinks about deleting it is deleted on the site', async ({ app, site }) => {
    const { page } = app;
    const form = page.locator('page-addon-mod-glossary-edit');
    const find = () => site.rows(glossaryEntries).all.filter(({ concept }) => concept === 'Vole');

    await app.openAs('student', '/main/home/mod_glossary/2/10001');
    // With a 503 the entry can't be handed over although there is a connection, so it stays on the
    // device until the faults are cleared.
    site.faults.set('mod_glossary_add_entry', { status: 503 });
    await page.getByRole('button', { name: 'Add an entry' }).click();
    await form.getByRole('textbox', { name: 'Word', exact: true }).fill('Vole');
    await form.getByRole('textbox', { name: 'What it means' }).fill('Small.');
    await form.getByRole('button', { name: 'Save' }).click();
    await page.getByText('Vole').click();
    await page.getByRole('button', { name: 'Delete the entry' }).click();
    await expect(page.getByRole('alertdialog')).toBeVisible();
    // The question has to be on the screen before the site accepts entries again. Otherwise the
    // entry could be sent first, and the test would delete an ordinary one.
    site.faults.clear();
    await expect.poll(() => find().length, { timeout: 60_000 }).toBe(1);
    await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
    await expect.poll(find).toEqual([]);
});

test('What the site refuses can be sent under another word, and what was typed outlives the app', async ({
    app,
    site,
}) => {
    // Both helpers look up `app.page` at each call, because `kill()` puts a new page in its place
    // and locators of the old one would be dead.
    const form = () => app.page.locator('page-addon-mod-glossary-edit');
    const fill = (name: string, text: string) => form().getByRole('textbox', { name, exact: true }).fill(text);

    await app.openAs('student', '/main/home/mod_glossary/2/10001');
    await app.page.getByRole('button', { name: 'Add an entry' }).click();
    await fill('Word', 'Heron');
    await fill('Other words for it', 'Wader');
    await fill('What it means', 'My own words.');
    // `kill()` crashes the page and leaves no time to store anything, so the draft must be on the
    // device before.
    await expect(form().getByText('Draft saved')).toBeVisible();

    await app.kill();
    await app.open('/main/home/mod_glossary/2/10001/new');
    await expect(form().getByRole('textbox', { name: 'Other words for it' })).toHaveValue('Wader');
    await expect(form().getByText('My own words.')).toBeVisible();
    await form().getByRole('button', { name: 'Save' }).click();
    await app.page.getByRole('alertdialog').getByText('This concept already exists').waitFor();
    await app.page.getByRole('alertdialog').getByRole('button').click();
    // The other two fields aren't filled again: alias and meaning in the row below come from the
    // draft that survived both the crash and the refusal.
    await fill('Word', 'Grey heron');
    await form().getByRole('button', { name: 'Save' }).click();
    await expect(app.page.getByText('Grey heron')).toBeVisible();
    await expect(app.page.getByText('Not accepted by the site')).toHaveCount(0);
    expect(site.rows(glossaryEntries).all.at(-1)).toMatchObject({
        ...{ concept: 'Grey heron', definition: '<p>My own words.</p>', aliases: ['Wader'] },
    });
});

test.describe('On a tablet', () => {
    test.use(TABLET);

    test('A teacher corrects an entry in two languages and loses neither, and reads 5,000 words', async ({
        app,
        site,
    }) => {
        const { page } = app;
        const form = page.locator('page-addon-mod-glossary-edit');
        // The name holds both languages: the list shows Reed, the row is found by its German part.
        // What comes back is the row itself, so an assignment to it changes the site.
        const getReed = () => site.rows(glossaryEntries).all.find(({ concept }) => concept.includes('Schilf'))!;

        await app.openAs('teacher', '/main/home/mod_glossary/2/10001');
        await page.locator('ion-item', { hasText: 'Reed' }).click();
        await page.getByRole('button', { name: 'Edit the entry' }).click();
        const text = form.getByRole('textbox', { name: 'What it means' });
        const write = async (words: string): Promise<void> => {
            await expect(text).toBeEditable();
            // Typing at the start keeps the rest of the text. `fill` would replace it all, and
            // with it the other language.
            await text.press('Control+Home');
            await page.keyboard.type(words);
        };

        // The version on the site is one's own, although its receipt was lost.
        await write('Whisper! ');
        site.faults.set('mod_glossary_update_entry', { cut: 'within', times: 1 });
        await form.getByRole('button', { name: 'Save' }).click();
        await page.getByRole('alertdialog').getByRole('button').click();
        // The site has carried out the update even though the app saw it fail. The second save
        // must therefore pass without a question about somebody else's version.
        expect(getReed().definition).toContain('Whisper!');
        await write('Rustle! ');
        await form.getByRole('button', { name: 'Save' }).click();
        await expect(form).toHaveCount(0);

        await page.getByRole('button', { name: 'Edit the entry' }).click();
        await write('Sway! ');
        const { definition } = getReed();
        // Plays somebody who saves while the form is open. The earlier definition was kept as a
        // string the line before, for the comparison below.
        getReed().definition = '<p>Somebody was faster.</p>';
        await form.getByRole('button', { name: 'Save' }).click();
        await expect(page.getByText('Somebody was faster.')).toBeVisible();
        await page.getByRole('button', { name: 'Replace what is on the site' }).click();
        await expect(page.locator('page-addon-mod-glossary-entry').getByText('Sway!')).toBeVisible();
        // Without the word typed last, the text must equal the earlier one character by character,
        // in both languages.
        expect(getReed().definition.replace('Sway! ', '')).toBe(definition);
        expect(definition).toContain('größer wird als du');

        // The list stays, and opens another.
        await page.getByRole('button', { name: 'Delete the entry' }).click();
        await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
        await expect(page.locator('page-addon-mod-glossary-entry').getByText('Peat, water')).toBeVisible();
        await expect(page.locator('ion-item', { hasText: 'Reed' })).toHaveCount(0);

        await app.go('/main/home/mod_glossary/10/10002');
        await expect(page.locator('addon-mod-glossary-index ion-item').nth(20)).toBeAttached();
        await app.takeScreenshot('glossary-tablet');

        // A course can be nothing but a glossary.
        Object.assign(site.rows(glossaries).get(1), { course: COURSES.bikes, section: 0, position: 0 });
        // Opens the course, not the activity; the entries have to be there at once, without a tap
        // on the glossary first.
        await app.go(`/main/home/course/${COURSES.bikes}/contents`);
        await page.locator('ion-item', { hasText: 'Heron' }).click();
        await expect(page.locator('page-addon-mod-glossary-entry').getByText('until a fish forgets it')).toBeVisible();
    });
});
