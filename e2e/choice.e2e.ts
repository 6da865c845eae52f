/*
 * Follows one answer to a choice from the moment it is made offline until the site has it, and
 * proves that it arrives once and for the right person. The helpers are steps to be used in order:
 * openCourse from the list of courses, openChoice from the course, chooseSaturday from the open
 * choice. The first test downloads a course and restarts without a connection. The second puts a
 * failing site, a lost reply, expired sessions and a second account between the answer and its
 * arrival.
 */
import type { Page } from '@playwright/test';
import { choiceAnswers } from '../demo-site/content/activities/choice';
import { COURSES } from '../demo-site/content/courses';
import { getModules } from '../demo-site/kit/activities';
import type { RunningSite } from '../demo-site/server';
import { Driver } from './kit/driver';
import { expect, test } from './kit/test';

const CHOICE = 'Which day suits you for the field day?';
const SEND = 'mod_choice_submit_choice_response';

/**
 * Turns the stored options of one user into names, so an empty list means that nothing has arrived
 * and two names that it arrived twice. The last two digits of an option give its place counted
 * from 1: for 102, the remainder is 2, less 1 is index 1, which is Saturday.
 */
const getAnswers = (site: RunningSite, username = 'student'): string[] =>
    site
        .rows(choiceAnswers)
        .where({ user: site.users.first({ username })!.id })
        .map(({ option }) => ['Friday', 'Saturday', 'Sunday, by boat'][(option % 100) - 1]);

/**
 * The driver needs one step before the page loads and another after it, so prepare, goto and init
 * have to stay in this order.
 */
const start = async (page: Page): Promise<Driver> => {
    const driver = new Driver(page);

    await driver.prepare();
    await page.goto('/');
    await driver.init();

    return driver;
};

/**
 * Waits for a course to appear, so whatever follows starts from the loaded list of courses.
 */
const signIn = async (driver: Driver): Promise<void> => {
    await driver.setField('Username', 'student');
    await driver.setField('Password', 'learn');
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
    // The file's page must have loaded before going back. The two steps back then lead to the
    // course and on to the courses.
    await driver.see('Open the file');
    await driver.pressStandard('back');
    await driver.pressStandard('back');
};

/**
 * The course's name can be on the page more than once, and a click needs a single match.
 */
const openCourse = (page: Page): Promise<void> => page.getByText('Wetland Ecology').first().click();
const goBack = (page: Page): Promise<void> => page.getByRole('button', { name: 'Back', exact: true }).last().click();

/** From its course. */
const openChoice = async (page: Page): Promise<void> => {
    await page.getByRole('button', { name: 'Course index' }).click();
    // The index has to be open before a section is chosen, as the section's name might otherwise
    // be looked for too soon.
    await expect(page.getByText('All sections')).toBeVisible();
    await page.getByRole('button', { name: 'What makes a wetland', exact: true }).click();
    await page.getByText(CHOICE).first().click();
    await expect(page.getByRole('button', { name: 'Save my choice' })).toBeVisible();
};

/**
 * Works only without a connection: it ends by waiting for the notice that the answer has not
 * reached the site.
 */
const chooseSaturday = async (page: Page): Promise<void> => {
    await page.getByRole('radio', { name: 'Saturday' }).click();
    await page.getByRole('button', { name: 'Save my choice' }).click();
    await expect(page.getByText('has not reached the site yet')).toBeVisible();
};

test(
    'What was chosen in a course without a connection arrives once @long',
    { tag: '@firefox' },
    async ({ app, site }) => {
        const { page } = app;
        // Another test downloads the course whole.
        getModules(site, COURSES.wetlands)
            .filter(({ activity }) => activity.section > 1 && !/mud remembers|Carbon/.test(activity.name))
            .forEach(({ activity }) => (activity.course = 0));
        const driver = await start(page);

        await signIn(driver);
        await readCourse(driver);

        await driver.press('Display options: Wetland Ecology');
        // The modules given course 0 above no longer belong to this course, so the download covers
        // its first sections and the two activities that were read.
        await driver.press('Download course');
        await driver.press('OK');
        await expect(page.getByRole('img', { name: 'Downloaded' }).first()).toBeVisible({ timeout: 60_000 });
        await driver.press('Display options: Wetland Ecology');
        // The offer to delete shows that the app counts the course as stored. The menu is then
        // closed without choosing anything.
        await driver.see('Delete from this device');
        await driver.call('closePopup');
        await app.setOffline(true);
        // The reload drops what the page held in memory, so the course, its page, its file and the
        // choice all have to come from the device.
        await page.reload();

        await openCourse(page);
        await page.getByText('Why mud remembers', { exact: true }).first().click();
        await expect(page.getByText('A metre of peat')).toBeVisible();
        await goBack(page);
        await page.getByText('Carbon in the mud', { exact: true }).first().click();
        await expect(page.getByText('Open the file', { exact: true })).toBeVisible();
        await goBack(page);

        await openChoice(page);
        await chooseSaturday(page);
        // Without this check, an answer that had slipped through while offline would pass for one
        // that was sent later.
        expect(getAnswers(site)).toEqual([]);

        await app.setOffline(false);
        await expect.poll(() => getAnswers(site), { timeout: 60_000 }).toEqual(['Saturday']);
        // The rows alone could hide a repeated sending that the site took as the same answer, so
        // the calls are counted too.
        expect(site.calls.filter(({ name }) => name === SEND)).toHaveLength(1);
    },
);

test('An answer survives a slow site, a cut in the middle of sending it, a session that ends and another account @long', async ({
    app,
    site,
}) => {
    const { page } = app;
    // Serves both accounts, since after the sessions expire each must give its own password.
    const signInAgain = async (password: string): Promise<void> => {
        await expect(page.getByText('Please sign in again')).toBeVisible();
        await page.getByRole('textbox', { name: 'Password' }).fill(password);
        await page.getByRole('button', { name: 'Sign in', exact: true }).click();
    };

    site.faults.set('*', { delay: 200 });
    await app.openAs('student');
    await openCourse(page);
    await openChoice(page);
    await app.setOffline(true);
    await chooseSaturday(page);
    await goBack(page);
    await goBack(page);

    // The site is down when the connection comes back.
    site.faults.set(SEND, { status: 503 });
    await app.setOffline(false);
    await page.getByRole('button', { name: 'User account' }).click();
    await page.getByText('Add account').click();
    await app.fillSignIn('teacher');
    await expect(page.getByText('Wetland Ecology').first()).toBeVisible();
    // Waits for an attempt to have been made. Only then does the empty list show that the answer
    // was refused, not that nobody had tried yet.
    await expect.poll(() => site.calls.some(({ name }) => name === SEND)).toBe(true);
    expect(getAnswers(site)).toEqual([]);

    site.sessions.expireTokens();
    // The cut comes after the call, so the site may already have the answer when the app sees a
    // failure. Sending again must then not leave a second one.
    site.faults.set(SEND, { cut: 'after', times: 1 });
    await page.reload();
    // The teacher's account was the last in use, so it is asked for first. The answer belongs to
    // the other account, which has to sign in again before it can go.
    await signInAgain('teach');
    await page.getByRole('button', { name: 'User account' }).click();
    await page.getByText('Switch account').click();
    await page.getByText('Maya Okafor').click();
    await signInAgain('learn');
    await openCourse(page);
    await openChoice(page);

    await expect.poll(() => getAnswers(site), { timeout: 60_000 }).toEqual(['Saturday']);
    // The teacher was signed in while the answer was waiting, and must not have become its owner.
    expect(getAnswers(site, 'teacher')).toEqual([]);
    await expect(page.getByText('has not reached the site yet')).toHaveCount(0);
    // Looks once more after the notice has gone, when a second sending would have had time to
    // show.
    expect(getAnswers(site)).toEqual(['Saturday']);
});
