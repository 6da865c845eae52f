import type { App } from './kit/app';
import { expect, TABLET, test } from './kit/test';

test.use({ contextOptions: { reducedMotion: 'no-preference' } });

const DASHBOARD = /\/main\/home\/dashboard$/;

const getBackButton = ({ page }: App) => page.getByRole('button', { name: 'Back', exact: true });

/** Goes up from a page that was opened by its address to where there is nothing above. */
async function goUp(app: App, ways: RegExp[]): Promise<void> {
    for (const url of ways) {
        // The page before is still on its way out.
        await expect(getBackButton(app)).toHaveCount(1);
        await getBackButton(app).click();
        await expect(app.page).toHaveURL(url);
    }
    await expect(getBackButton(app)).toHaveCount(0);
}

test('An activity that is loaded anew leads up to its course, and on to the first page', async ({ app }) => {
    const { page } = app;
    const openActivity = async (): Promise<void> => {
        await page.getByText('Why mud remembers', { exact: true }).first().click();
        await expect(page.getByText('A metre of peat')).toBeVisible();
    };

    await app.openAs('student');
    await page.getByText('Wetland Ecology').first().click();
    // However often the app's own arrow led back to the course, the browser's way back is one step.
    for (let visit = 0; visit < 2; visit++) {
        await openActivity();
        await getBackButton(app).click();
        await expect(page).toHaveURL(/\/course\/2\/contents/);
        await expect(getBackButton(app)).toHaveCount(1);
    }
    await page.goBack();
    await expect(page).toHaveURL(DASHBOARD);

    await page.getByText('Wetland Ecology').first().click();
    await openActivity();

    // Somebody kept the address. Only its ids mean something to another browser.
    const { pathname } = new URL(page.url());
    await app.open(pathname);
    await expect(page.getByText('A metre of peat')).toBeVisible();
    await getBackButton(app).click();
    await expect(page).toHaveURL(/\/course\/2\/contents/);
    await expect(page.getByText('Why mud remembers', { exact: true }).first()).toBeVisible();
    await expect(page).toHaveTitle('Wetland Ecology – Tavisk App');

    // The browser's own way back still leads to the page before.
    await page.goBack();
    await expect(page.getByText('A metre of peat')).toBeVisible();

    // The button of a phone, below its screen.
    for (const url of [/\/course\/2\/contents/, DASHBOARD]) {
        await expect(getBackButton(app)).toHaveCount(1);
        await page.evaluate(() => document.dispatchEvent(new Event('backbutton')));
        await expect(page).toHaveURL(url);
    }
});

test('Pages that were opened by their address lead up step by step', async ({ app }) => {
    await app.openAs('student', '/main/home/course/3/participants/3');
    await goUp(app, [/\/course\/3\/participants$/, DASHBOARD]);
    await app.open('/main/home/user/about?userId=3');
    await goUp(app, [/\/user\/profile\?userId=3$/, DASHBOARD]);
    await app.open('/settings/deviceinfo/dev');
    await goUp(app, [/\/settings\/deviceinfo$/, /\/settings$/, DASHBOARD]);
});

test('Somebody who adds an account finds back to the others after a reload', async ({ app }) => {
    const { page } = app;
    await app.openAs('student');
    await page.getByRole('button', { name: 'User account' }).click();
    await page.getByText('Add account').click();
    await expect(page.getByRole('textbox', { name: 'Password' })).toBeVisible();

    await page.reload();
    await getBackButton(app).click();
    await page.getByText('Maya Okafor').click();
    await expect(page).toHaveURL(DASHBOARD);
});

test.describe('On a tablet', () => {
    test.use(TABLET);

    test('what stands beside a list is opened by its address, and leads up past the list', async ({ app }) => {
        const { page } = app;
        await app.openAs('student', '/main/home/course/3/participants/3');
        await expect(page.getByText('Gothenburg, Sweden')).toBeVisible();
        await expect(page.getByRole('tab', { name: 'Participants' })).toHaveAttribute('aria-selected', 'true');
        // Upright, the tablet has room for the person alone, whose way back is the only one.
        await page.setViewportSize({ width: 600, height: 960 });
        await expect(getBackButton(app)).toHaveCount(1);
        await page.setViewportSize(TABLET.viewport);
        await goUp(app, [DASHBOARD]);

        await app.open('/settings/spaceusage');
        await expect(page.getByRole('heading', { name: 'Space on this device' })).toBeVisible();
        await expect(page).toHaveURL(/\/settings\/spaceusage$/);
        await goUp(app, [DASHBOARD]);
    });
});

test('The keyboard goes along to each page, and back to what opened it', async ({ app }) => {
    const { page } = app;
    await app.openAs('student');

    const course = page.getByRole('button', { name: 'Wetland Ecology', exact: true });
    await course.press('Enter');
    await expect(page.getByRole('heading', { name: 'Wetland Ecology', level: 1 }).first()).toBeFocused();

    const activity = page.getByRole('button', { name: 'Why mud remembers' }).first();
    await activity.press('Enter');
    // While the page moves in, its title is there twice.
    await expect(page.getByRole('heading', { name: 'Why mud remembers' }).first()).toBeFocused();

    await page.goBack();
    await expect(activity).toBeFocused();
    await page.getByRole('tab', { name: 'Participants' }).press('Enter');
    await expect(page.getByText('Tomás Herrera')).toBeVisible();
    await expect(page.getByRole('tab', { name: 'Participants' })).toBeFocused();

    await getBackButton(app).press('Enter');
    await expect(course).toBeFocused();

    // The way back closes what lies above the page first.
    const menu = page.getByRole('button', { name: /User account/ });
    await menu.press('Enter');
    await expect(page.getByRole('dialog')).toBeVisible();
    await page.goBack({ timeout: 500 }).catch(() => undefined);
    await expect(page.getByRole('dialog')).toHaveCount(0);
    await expect(page).toHaveURL(DASHBOARD);
    await expect(menu).toBeFocused();
});

test('The browser’s way back closes a tour, and leaves neither its page nor the app', async ({ app }) => {
    const { page } = app;
    const closeTour = async (): Promise<void> => {
        const title = await page.getByRole('dialog').getByRole('heading').innerText();
        // One that has just come stays.
        await page.waitForTimeout(600);
        await page.goBack({ timeout: 500 }).catch(() => undefined);
        await expect(page.getByRole('dialog', { name: title })).toHaveCount(0);
    };

    await app.configure({ disableUserTours: false });
    await app.openAs('student');
    // It has two, one after the other.
    await closeTour();
    await closeTour();
    await expect(page).toHaveURL(DASHBOARD);

    await page.getByText('Wetland Ecology').first().click();
    await closeTour();
    await expect(page).toHaveURL(/\/course\/2\/contents/);
    await page.goBack();
    await expect(page).toHaveURL(DASHBOARD);
});
