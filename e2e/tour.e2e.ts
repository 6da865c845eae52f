import type { Page } from '@playwright/test';
import { choiceAnswers } from '../demo-site/content/activities/choice';
import type { RunningSite } from '../demo-site/server';
import { Driver } from './kit/driver';
import { expect, test } from './kit/test';

const CHOICE = 'Which day suits you for the field day?';
const SEND = 'mod_choice_submit_choice_response';

const getAnswers = (site: RunningSite, username = 'student'): string[] =>
    site
        .rows(choiceAnswers)
        .where({ user: site.users.first({ username })!.id })
        .map(({ option }) => ['Friday', 'Saturday', 'Sunday, by boat'][(option % 100) - 1]);

const start = async (page: Page): Promise<Driver> => {
    const driver = new Driver(page);

    await driver.prepare();
    await page.goto('/');
    await driver.init();

    return driver;
};

const signIn = async (driver: Driver, username = 'student', password = 'learn'): Promise<void> => {
    await driver.setField('Username', username);
    await driver.setField('Password', password);
    await driver.press('Sign in');
    await driver.see('Wetland Ecology');
};

/** A page and a file, and back to the courses. */
const readCourse = async (driver: Driver): Promise<void> => {
    await driver.press('Wetland Ecology');
    await driver.press('Why mud remembers');
    await driver.expectHeader('Why mud remembers');
    await driver.pressStandard('back');
    await driver.press('Carbon in the mud');
    await driver.see('Open the file');
    await driver.pressStandard('back');
    await driver.pressStandard('back');
};

const openChoice = async (driver: Driver): Promise<void> => {
    await driver.press('Wetland Ecology');
    await driver.press('Course index');
    await driver.see('All sections');
    await driver.press('What makes a wetland');
    await driver.press(CHOICE);
    await driver.see('Save my choice');
};

const chooseSaturday = async (driver: Driver): Promise<void> => {
    await driver.press('Saturday');
    await driver.press('Save my choice');
    await driver.see('has not reached the site yet');
};

test(
    'What was chosen in a course without a connection arrives once @long',
    { tag: '@firefox' },
    async ({ app, site }) => {
        const { page } = app;
        const driver = await start(page);

        await signIn(driver);
        await readCourse(driver);

        await driver.press('Display options: Wetland Ecology');
        await driver.press('Download course');
        await driver.press('OK');
        await expect
            .poll(
                async () => {
                    await driver.press('Display options: Wetland Ecology');
                    await driver.see('Remove from view');
                    const isDownloaded = await page.getByText('Delete from this device').isVisible();
                    await driver.call('closePopup');

                    return isDownloaded;
                },
                { timeout: 60_000, intervals: [2000] },
            )
            .toBe(true);
        await app.setOffline(true);
        await page.reload();
        await driver.init();

        await readCourse(driver);

        await openChoice(driver);
        await chooseSaturday(driver);
        expect(getAnswers(site)).toEqual([]);

        await app.setOffline(false);
        await expect.poll(() => getAnswers(site), { timeout: 60_000 }).toEqual(['Saturday']);
        expect(site.calls.filter(({ name }) => name === SEND)).toHaveLength(1);
    },
);

test('An answer survives a slow site, a cut in the middle of sending it, a session that ends and another account @long', async ({
    app,
    site,
}) => {
    const { page } = app;
    const driver = await start(page);

    site.faults.set('*', { delay: 200 });
    await signIn(driver);
    await openChoice(driver);
    await app.setOffline(true);
    await chooseSaturday(driver);
    await driver.pressStandard('back');
    await driver.pressStandard('back');

    // The site is down when the connection comes back.
    site.faults.set(SEND, { status: 503 });
    await app.setOffline(false);
    await driver.press('User account');
    await driver.press('Add account');
    await signIn(driver, 'teacher', 'teach');
    expect(getAnswers(site)).toEqual([]);

    site.sessions.expireTokens();
    site.faults.set(SEND, { cut: 'after', times: 1 });
    await page.reload();
    await driver.init();
    await driver.see('Please sign in again');
    await driver.setField('Password', 'teach');
    await driver.press('Sign in');
    await driver.see('Wetland Ecology');
    await driver.press('User account');
    await driver.press('Switch account');
    await driver.press('Maya Okafor');
    await driver.see('Please sign in again');
    await driver.setField('Password', 'learn');
    await driver.press('Sign in');
    await openChoice(driver);

    await expect.poll(() => getAnswers(site), { timeout: 60_000 }).toEqual(['Saturday']);
    expect(getAnswers(site, 'teacher')).toEqual([]);
    await expect(page.getByText('has not reached the site yet')).toHaveCount(0);
    expect(getAnswers(site)).toEqual(['Saturday']);
});
