/*
 * Drives an old lesson of nested frames through the app in a real browser, first online as two
 * different readers and then without a connection. Both tests get their locators from findLesson
 * and their address from getAddress, which asks the demo site's rows instead of using fixed ids.
 * The number of earlier readings ties the steps of the first test together: a visit has to be left
 * before the next one can show a higher number, so opening and leaving must keep their order.
 */
import type { FrameLocator } from '@playwright/test';
import { resources } from '../demo-site/content/activities/resource';
import { getModuleId } from '../demo-site/kit/activities';
import type { RunningSite } from '../demo-site/server';
import type { App } from './kit/app';
import { expect, test } from './kit/test';

/** A lesson with two frames, as they were made when browsers had no tabs. */
const findLesson = ({ page }: App): { menu: FrameLocator; main: FrameLocator } => {
    // Two frames lie above the menu and the main part: the one in core-iframe and another within
    // it. Locators are resolved at each use, so they can be made before the lesson is open and
    // still hold after a reload.
    const lesson = page.frameLocator('core-iframe iframe').frameLocator('iframe');

    return { menu: lesson.frameLocator('[name=menu]'), main: lesson.frameLocator('[name=main]') };
};

const getAddress = (site: RunningSite): string => {
    const { id, course } = site.rows(resources).first({ name: 'The tides at Büsum' })!;

    return `/main/home/mod_resource/${course}/${getModuleId('resource', id)}`;
};

const openLesson = async (app: App, site: RunningSite, timesRead: number): Promise<void> => {
    await app.open(getAddress(site));
    await expect(findLesson(app).main.getByText(`Read before: ${timesRead}`)).toBeVisible();
};

test(
    'An old lesson works as in its day, and remembers each reader',
    { tag: '@firefox' },
    async ({ app, site, browserName }) => {
        const { page } = app;
        const { menu, main } = findLesson(app);
        await app.openAs('student', getAddress(site));
        await expect(main.getByText('Read before: 0')).toBeVisible();
        await expect(main.getByRole('heading', { name: 'Ebb und Flut für Anfänger' })).toBeVisible();
        await expect(main.getByText('High water at 06:42')).toBeVisible();

        // Firefox under test takes no clicks so deep inside.
        await menu.getByText('Words').press('Enter');
        // The dialog with the word belongs to the outer frame's document, one level above menu and
        // main, so it needs a locator of its own.
        const lesson = page.frameLocator('core-iframe iframe');
        await expect(
            lesson.frameLocator('dialog iframe').getByText('For the lesson: The tides at Büsum'),
        ).toBeVisible();
        await lesson.getByRole('button', { name: 'Close' }).press('Enter');

        // It counts in the moment in which it is left: by a button, and by a reload.
        await page.getByRole('button', { name: 'Back' }).click();
        await expect(page.getByRole('button', { name: 'Course index' })).toBeVisible();
        // The first visit was left by the button, which gives 1. The second call loads the address
        // again and thereby leaves this visit, which gives 2.
        await openLesson(app, site, 1);
        await openLesson(app, site, 2);

        await page.goto('/');
        await page.getByRole('button', { name: 'User account' }).click();
        await page.getByText('Add account').click();
        await app.fillSignIn('teacher');
        // The student has opened the lesson three times by now, so a 0 shows that the count
        // belongs to the reader and not to the lesson.
        await openLesson(app, site, 0);

        if (browserName === 'firefox') {
            // It reports each download that a new page breaks off.
            app.faults.length = 0;
        }
    },
);

test('The pages of a package show their PDFs offline, and say what needs a connection', async ({ app, site }) => {
    const { menu, main } = findLesson(app);
    await app.openAs('student', getAddress(site));
    await expect(main.getByText('Read before: 0')).toBeVisible();
    await app.keep('everything');
    await app.setOffline(true);

    await menu.getByRole('link', { name: 'Table' }).click();
    await expect(main.getByText('This content is not available without a connection')).toBeVisible();
    await expect(
        main
            .frameLocator('iframe')
            .first()
            .getByRole('img', { name: /reedbed/ }),
    ).toBeVisible();
    await app.takeScreenshot('old-lesson');

    // There is no reload in between: the open page itself has to replace its notice with the
    // content.
    await app.setOffline(false);
    await expect(main.getByTitle('The weather now')).toBeVisible();
    await expect(main.getByText('This content is not available')).toBeHidden();
});
