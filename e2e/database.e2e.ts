/*
 * Adds, finds, corrects and deletes database entries in the app and compares them with the rows
 * and files that the demo site holds. Entries are written offline, while the list fails, or
 * against a colleague's change, and the page and the site are checked apart, since the page can
 * show an entry that the site doesn't have yet. Rows that a test needs are set up or changed
 * directly on the site, sometimes after a form is open, so the app meets data that differs from
 * what it has loaded.
 */
import { databaseEntries, databases } from '../demo-site/content/activities/data';
import { STUDENT_ID } from '../demo-site/content/people';
import { expect, TABLET, test } from './kit/test';

test('Somebody adds an entry with a picture in the wood; the app is killed, and it stands in the collection once', async ({
    app,
    site,
}) => {
    const getOwn = () => site.rows(databaseEntries).where({ database: 1, user: STUDENT_ID });
    // Belongs to the page that is open now, so it is used only before app.kill; after that,
    // app.page is read again each time.
    const form = app.page.locator('page-addon-mod-data-edit');

    await app.openAs('student', '/main/home/mod_data/2/6001');
    await expect(app.page.getByText('Tree frog')).toBeVisible();
    await app.expectAccessible();
    await app.page.getByRole('button', { name: 'Information' }).click();
    await app.page.getByText('Download', { exact: true }).click();
    await expect(app.page.getByText('Last downloaded')).toBeVisible();
    await app.page.getByRole('button', { name: 'Close' }).click();

    // Both entries are written from here on without a connection, from what the download above has
    // left on the device.
    await app.setOffline(true);
    await app.page.getByRole('button', { name: 'Add an entry' }).click();
    await form.getByRole('button', { name: 'Save' }).click();
    await expect(form.getByRole('alert')).toHaveText('Please fill this in.');
    await form.getByRole('textbox', { name: 'Name', exact: true }).fill('Otter {{7*7}}');
    await form.getByRole('textbox', { name: 'Latitude' }).fill('52.5');
    await form.getByRole('button', { name: 'Save' }).click();
    await expect(form.getByText('Please fill in both latitude and longitude.')).toBeVisible();
    await form.getByRole('textbox', { name: 'Longitude' }).fill('13.4');
    await form.getByText('Sing', { exact: true }).click();
    await form.getByText('Eat', { exact: true }).click();
    // Listening starts before the taps, and the promise is awaited only after them; awaiting it
    // here would hold up the very taps that open the chooser.
    const chooser = app.page.waitForEvent('filechooser');
    await form.getByRole('button', { name: 'Add a file' }).first().click();
    await app.page.getByText('Choose a file').click();
    await (await chooser).setFiles('demo-site/content/assets/people/aiko.svg');
    await expect(form.getByText('aiko.svg')).toBeVisible();
    await app.expectAccessible();
    await form.getByRole('button', { name: 'Save' }).click();
    await expect(app.page.getByText('Otter {{7*7}}')).toBeVisible();
    // The next one is refused at first as well, and doesn't take the other's place.
    await app.page.getByRole('button', { name: 'Add an entry' }).click();
    await form.getByRole('button', { name: 'Save' }).click();
    await expect(form.getByRole('alert')).toHaveText('Please fill this in.');
    await form.getByRole('textbox', { name: 'Name', exact: true }).fill('Heron');
    await form.getByRole('button', { name: 'Save' }).click();
    await expect(app.page.getByText('Heron')).toBeVisible();
    await expect(app.page.getByText('Otter {{7*7}}')).toBeVisible();
    // Both entries stand in the list, yet the site has none: what the page shows is still waiting
    // on the device.
    expect(getOwn()).toEqual([]);

    await app.kill();
    await app.open('/main/home/mod_data/2/6001');
    await expect(app.page.getByText('Otter {{7*7}}')).toBeVisible();
    await app.takeScreenshot('database-offline');
    await app.setOffline(false);
    await expect.poll(() => getOwn().length, { timeout: 60_000 }).toBe(2);
    // Found by its name, so it doesn't matter which of the two went out first.
    const otter = getOwn().find(({ values }) => values[1]?.[0] === 'Otter {{7*7}}');
    // The values are keyed by field, each with a list: the two coordinates are two values, while
    // the two ticked options are joined into one, 'Sing##Eat'.
    expect(otter?.values).toMatchObject({ 5: ['52.5', '13.4'], 7: ['Sing##Eat'] });
    await expect(app.page.getByText('Otter {{7*7}}')).toHaveCount(1);
    // The picture has gone along, and just once, filed under the id that the entry has on the
    // site.
    expect(site.files.where({ component: 'mod_data', itemid: otter?.id })).toHaveLength(1);
});

test('Whoever adds an entry sees those of the others, group by group, and opens one by its link', async ({ app }) => {
    const { page } = app;

    await app.openAs('student', '/main/home/mod_data/3/6003');
    await expect(page.getByText('Still missing: 1')).toBeVisible();
    await page.getByRole('button', { name: 'Add an entry' }).click();
    await page.getByRole('textbox', { name: 'Saying', exact: true }).fill('Red sky at night');
    await page.getByRole('button', { name: 'Save' }).click();
    await expect(page.getByText('Red sky at night')).toBeVisible();
    await page.getByRole('button', { name: 'Next page' }).click();
    await expect(page.getByText('Saying 1', { exact: true })).toBeVisible();

    await page.locator('core-group-selector ion-select').click();
    await page.getByRole('radio', { name: 'Thursday' }).click();
    await page.getByRole('link', { name: 'Saying 40' }).click();
    await expect(page.locator('page-addon-mod-data-entry').getByRole('heading', { name: 'Saying 40' })).toBeVisible();
    await expect(page.locator('page-addon-mod-data-entry core-user-avatar img')).toBeVisible();
    // Nobody steps through entries of all groups, of which sites tell something wrong.
    await page.locator('page-addon-mod-data-entry core-group-selector ion-select').click();
    // A list of texts asks for just these options in this order, so a further one for all groups
    // would fail.
    await expect(page.getByRole('radio')).toHaveText(['Tuesday', 'Thursday']);
});

test('Somebody hears of a field to fill in that the form of their teacher has no place for', async ({ app, site }) => {
    const { page } = app;
    const database = site.rows(databases).get(3);
    // Replaces only the form for adding, which now has a place for the saying and none for the
    // other field.
    database.templates = { ...database.templates, addtemplate: '<p>[[Saying]]</p>' };

    await app.openAs('student', '/main/home/mod_data/3/6003');
    // As the site's own button leads there.
    await app.openLink(`${site.url}/mod/data/edit.php?id=6003`);
    await page.getByRole('textbox', { name: 'Saying', exact: true }).fill('Red sky at night');
    // The device doesn't know of it yet.
    database.fields[1].required = true;
    await page.getByRole('button', { name: 'Save' }).click();
    // The field became required after the form had opened, so it is the site that refuses the
    // entry, and its answer has to name the field.
    await expect(page.getByRole('alertdialog')).toContainText('Where from: You must supply a value here.');
    await page.getByRole('alertdialog').getByRole('button').click();
    await expect(page.getByText('Not accepted by the site')).toBeVisible();
    // This is its form.
    await expect(page.getByRole('button', { name: 'Open', exact: true })).toHaveCount(0);
});

test('Entries can be added while the list fails, and deleting the last page leads to the one before', async ({
    app,
    site,
}) => {
    const { page } = app;
    const entries = site.rows(databaseEntries);
    // Takes the id off, so that each copy added below is a row of its own and not entry 1 again.
    const { id: _, ...frog } = entries.get(1);
    const menus = page.getByRole('button', { name: 'What you can do with this entry' });
    // Fills the collection up to 25. The heron written below makes 26, and with 25 on a page, the
    // second page holds just one entry, which is then deleted.
    while (entries.where({ database: 1 }).length < 25) {
        entries.add({ ...frog, values: { 1: ['Toad'] } });
    }

    site.faults.set('mod_data_get_entries', { errorcode: 'dmlreadexception', message: 'The list is broken.' });
    await app.openAs('teacher', '/main/home/mod_data/2/6001');
    await expect(page.getByText('The list is broken.')).toBeVisible();
    await page.getByRole('button', { name: 'Add an entry' }).click();
    await page.getByRole('textbox', { name: 'Name', exact: true }).fill('Heron');
    // Cleared before saving: the form was opened while the list failed, and the list has to work
    // from here on.
    site.faults.clear();
    await page.getByRole('button', { name: 'Save' }).click();

    await page.getByRole('button', { name: 'Next page' }).click();
    await expect(menus).toHaveCount(1);
    await menus.click();
    await page.getByRole('button', { name: 'Delete', exact: true }).click();
    await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
    await expect(menus).toHaveCount(25);
    await expect(page.getByRole('button', { name: 'Previous page' })).toHaveCount(0);
});

test.describe('On a tablet', () => {
    test.use(TABLET);

    test('A teacher finds, corrects, approves and deletes entries', async ({ app, site }) => {
        const { page } = app;
        // Looks the row up at each call, so the checks below see what the site holds at that
        // moment.
        const getFrog = () => site.rows(databaseEntries).get(1);
        const openMenu = (): Promise<void> =>
            page.getByRole('button', { name: 'What you can do with this entry' }).first().click();

        await app.openAs('teacher', '/main/home/mod_data/2/6001');
        // What people wrote is shown, and never run.
        await expect(page.getByText('{{7*7}} <img src=x onerror=alert(1)> [[Kind]]')).toBeVisible();
        // The first menu in the list belongs to entry 2 here, and to entry 1 once the search has
        // narrowed the list.
        await openMenu();
        await page.getByRole('button', { name: 'Approve' }).click();
        await expect(page.getByText('The entry was approved.')).toBeVisible();
        expect(site.rows(databaseEntries).get(2).approved).toBe(true);

        await page.getByRole('button', { name: 'Search' }).click();
        await page.getByText('Search in single fields').click();
        await page.locator('ion-modal').getByText('Hide', { exact: true }).click();
        // What was chosen by mistake can be taken back.
        await page.locator('ion-modal').getByText('Yes', { exact: true }).click();
        await page.locator('ion-modal').getByText('Yes', { exact: true }).click();
        await page.locator('ion-modal').getByRole('textbox', { name: "Author's first name" }).fill('Daniel');
        await page.locator('ion-modal').getByRole('button', { name: 'Search' }).click();
        // Waits until the search has changed the list, or the menu of an entry from the old one
        // could be opened.
        await expect(page.getByText('onerror')).toHaveCount(0);
        await openMenu();
        await page.getByRole('button', { name: 'Edit', exact: true }).click();
        const form = page.locator('page-addon-mod-data-edit');
        await form.getByRole('textbox', { name: 'Name', exact: true }).fill('Green frog');
        // A colleague is faster.
        Object.assign(getFrog(), { modified: getFrog().modified + 60, values: { ...getFrog().values, 6: ['4'] } });
        // The row now has a later time of change than the one the form was opened with, so saving
        // asks before it replaces anything.
        await form.getByRole('button', { name: 'Save' }).click();
        await page.getByRole('button', { name: 'Replace what is on the site' }).click();
        await expect.poll(() => getFrog().values[1]).toEqual(['Green frog']);
        await expect(page.getByText('Green frog')).toBeVisible();
        // Both languages are still there.
        expect(getFrog().values[10]?.[0]).toContain('Er saß');
        // The picture in the text keeps its placeholder; an address that was filled in for showing
        // it must not end up on the site.
        expect(getFrog().values[10]?.[0]).toContain('"@@PLUGINFILE@@/leaf.svg"');
        await app.takeScreenshot('database-tablet');

        await openMenu();
        await page.getByRole('button', { name: 'Delete', exact: true }).click();
        await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
        await expect(page.getByText('The entry was deleted.')).toBeVisible();
        expect(site.rows(databaseEntries).find(1)).toBeUndefined();
    });
});
