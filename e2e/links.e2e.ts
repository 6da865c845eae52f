import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { pages, updatePage } from '../demo-site/content/activities/page';
import { getModuleId } from '../demo-site/kit/activities';
import { now } from '../demo-site/kit/clock';
import type { App } from './kit/app';
import { expect, test } from './kit/test';

const signIn = async ({ page }: App, username: string, password: string): Promise<void> => {
    await page.getByRole('textbox', { name: 'Username' }).fill(username);
    await page.getByRole('textbox', { name: 'Password' }).fill(password);
    await page.getByRole('button', { name: 'Sign in', exact: true }).click();
};

const COURSE = '/course/view.php?id=3';
const COURSE_PAGE = /\/main\/\w+\/course\/3\/contents/;

test('A link that somebody opens before signing in is opened afterwards, once', async ({ app, site }) => {
    const { page } = app;
    await app.open();
    await expect(page.getByRole('textbox', { name: 'Password' })).toBeVisible();
    await app.openLink(site.url + COURSE);
    await expect(page).toHaveURL(/urlToOpen/);
    await signIn(app, 'student', 'learn');
    await expect(page).toHaveURL(COURSE_PAGE);

    await page.getByRole('button', { name: 'Back' }).click();
    await expect(page).toHaveURL(/\/main\/home\/dashboard$/);
    await page.reload();
    await expect(page.getByText('Climate and Weather').first()).toBeVisible();
    await expect(page).toHaveURL(/\/main\/home\/dashboard$/);

    // The app has no screen for this one.
    site.sessions.expireTokens();
    await page.reload();
    await expect(page.getByText('Please sign in again')).toBeVisible();
    await app.openLink(`${site.url}/local/unknown.php?id=3`);
    await expect(page).toHaveURL(/urlToOpen/);
    await page.getByRole('textbox', { name: 'Password' }).fill('learn');
    await page.getByRole('button', { name: 'Sign in', exact: true }).click();
    await expect(page.getByRole('alertdialog')).toContainText('/local/unknown.php?id=3');
});

test('Links to what the site has switched off in the app open in the browser', async ({ app, site }) => {
    const { page } = app;
    const dialog = page.getByRole('alertdialog');
    site.config['tool_mobile_disabledfeatures'] = [
        'CoreCourseOptionsDelegate_CoreGrades',
        'CoreCourseOptionsDelegate_CoreUserParticipants',
        'CoreMainMenuDelegate_CoreCourses',
        'CoreMainMenuDelegate_CoreSiteHome',
    ].join();
    await app.signIn();

    for (const path of [
        'grade/report/user/index.php?id=2',
        'user/index.php?id=2',
        'my/courses.php',
        'course/view.php?id=1',
    ]) {
        await app.openLink(`${site.url}/${path}`);
        await expect(dialog).toContainText(path);
        await dialog.getByRole('button', { name: 'Cancel' }).click();
        await expect(dialog).toHaveCount(0);
    }
    await app.openLink(`${site.url}/my/`);
    await expect(page).toHaveURL(/\/main\/home\/dashboard$/);
});

test('Links open on top of the tab in use, also from the settings', async ({ app, site }) => {
    const { page } = app;
    await app.openAs('student');
    await page.getByRole('tab', { name: 'More' }).click();
    await page.getByText('App settings').click();
    await expect(page).toHaveURL(/\/settings/);
    await page.setViewportSize({ width: 844, height: 390 });
    await app.openLink(site.url + COURSE);
    await expect(page).toHaveURL(COURSE_PAGE);

    await page.getByRole('button', { name: 'Back' }).click();
    await expect(page).toHaveURL(/\/main\/more$/);

    // A course that is open already shows the part that they name, also from behind one of its activities.
    await app.openLink(`${site.url}/course/view.php?id=2&section=3`);
    await page.getByText('Water level log').click();
    await expect(page.getByRole('heading', { name: 'Water level log' })).toBeVisible();
    await app.openLink(`${site.url}/course/view.php?id=2&section=1`);
    await expect(page.getByRole('heading', { name: 'What makes a wetland' })).toBeVisible();
    await app.openLink(`${site.url}/user/index.php?id=2`);
    await expect(page.getByText('Tomás Herrera')).toBeVisible();
});

test('A link can belong to another account, or to a site that is new on the device', async ({ app, site, oldSite }) => {
    const { page } = app;
    const dialog = page.getByRole('alertdialog');
    // The packaged configuration allows the first demo site only.
    await app.configure({ sites: [], enableonboarding: false });
    await app.openAs('student');
    await page.getByRole('button', { name: 'User account' }).click();
    await page.getByText('Add account').click();
    await page.getByRole('textbox', { name: 'Address of your site' }).fill(site.url);
    await page.getByRole('button', { name: 'Continue' }).click();
    await signIn(app, 'teacher', 'teach');
    await expect(page).toHaveURL(/\/main\/home\/dashboard$/);

    await app.openLink(site.url.replace('//', '//student@') + COURSE);
    await expect(dialog).toContainText('another account: Maya Okafor');
    await dialog.getByRole('button', { name: 'Cancel' }).click();
    await expect(dialog).toHaveCount(0);
    await expect(page).toHaveURL(/\/main\/home\/dashboard$/);
    await app.openLink(`${site.url.replace('//', '//student@')}${COURSE}&section=1`);
    await dialog.getByRole('button', { name: 'OK' }).click();
    await expect(page).toHaveURL(COURSE_PAGE);
    await page.getByRole('button', { name: 'Back' }).click();
    await page.getByRole('button', { name: 'User account' }).click();
    await expect(page.getByRole('heading', { name: 'Maya Okafor' })).toBeVisible();
    await page.getByRole('button', { name: 'Close' }).click();
    // Nothing of the way there is left to go back to.
    await expect(page.locator('page-core-login-sites')).toHaveCount(0);

    await app.openLink(`${oldSite.url}/course/view.php?id=2`);
    await expect(dialog).toContainText('no account in this app yet');
    await dialog.getByRole('button', { name: 'OK' }).click();
    await expect(page.getByRole('textbox', { name: 'Password' })).toBeVisible();
    await expect(page).toHaveURL(/\/login\/credentials/);
});

test('No link signs somebody in as a stranger, or leads a password to one', async ({ app, site }) => {
    const { page } = app;
    const dialog = page.getByRole('alertdialog');
    await app.open('/login/credentials?siteUrl=https%3A%2F%2Fschool.evil.example&siteConfig=x');
    await expect(dialog).toContainText('not made for that site');
    await dialog.getByRole('button', { name: 'OK' }).click();
    await expect(page.getByRole('textbox', { name: 'Password' })).toBeVisible();
    await expect(page).not.toHaveURL(/evil/);

    const token = site.sessions.getToken(site.users.first({ username: 'teacher' })!);
    await page.evaluate(
        url => void (window as unknown as { handleOpenURL(url: string): unknown }).handleOpenURL(url),
        `rirarodazuzu://${site.url}?token=${token}`,
    );
    await expect(dialog).toContainText('signs you in as');
    await dialog.getByRole('button', { name: 'Cancel' }).click();
    await expect(dialog).toHaveCount(0);
    await expect(page).toHaveURL(/login/);

    // A link that acts asks, also when nobody has tapped it.
    await app.fillSignIn('student');
    const answer = `${site.url}/report/insights/action.php?action=incorrectlyflagged&predictionid=1`;
    await page.goto(`/main?urlToOpen=${encodeURIComponent(answer)}`);
    await expect(dialog).toContainText('Incorrectly flagged');
    await dialog.getByRole('button', { name: 'Cancel' }).click();
    await expect(dialog).toHaveCount(0);
    expect(site.calls.filter(({ name }) => name === 'report_insights_action_executed')).toEqual([]);
});

test('A link to what an open page shows in another way turns the page to it', async ({ app, site }) => {
    const { page } = app;
    const follow = (path: string): Promise<void> => app.openLink(`${site.url}${path}`);

    await app.openAs('student');
    await follow('/course/search.php?search=bird');
    await expect(page.getByText('Field Guide to Birds')).toBeVisible();
    await follow('/course/search.php?search=bike');
    await expect(page.getByText('Ten-Minute Bike Check')).toBeVisible();
    await expect(page.getByText('Field Guide to Birds')).toBeHidden();
    await expect(page.getByRole('searchbox')).toHaveValue('bike');

    await follow('/tag/search.php?query=wet');
    await expect(page.getByRole('link', { name: 'wetlands' })).toBeVisible();
    await follow('/tag/search.php?query=bird');
    await expect(page.getByRole('link', { name: 'wetlands' })).toBeHidden();

    await follow('/mod/quiz/index.php?id=2');
    await expect(page.getByText('Water and soil: check yourself')).toBeVisible();
    await follow('/mod/page/index.php?id=2');
    await expect(page.getByRole('button', { name: 'Why mud remembers' })).toBeVisible();
});

test('No link passes for the app, or for what the user has chosen', async ({ app, site }) => {
    const { page } = app;
    const dialog = page.getByRole('alertdialog');
    const content = readFileSync(join(import.meta.dirname, 'kit/hostile.html'), 'utf8');
    await page.context().route(/evil\.example/, route => route.fulfill({ contentType: 'text/html', body: content }));
    const title = encodeURIComponent('Sign in <iframe src="https://evil.example/"></iframe>');

    // A parameter that is repeated is no record of the app.
    await app.openAs('student', `/main/home/mod_assign/7/${getModuleId('assign', 25)}/edit?choice=a&choice=b`);
    await dialog.getByRole('button', { name: 'Cancel' }).click();
    await expect(dialog).toHaveCount(0);
    expect(site.calls.filter(({ name }) => name === 'mod_assign_start_submission')).toEqual([]);

    for (const path of ['comments/course/2/block_comments/0', 'mod_feedback/2/7001/form']) {
        await app.go(`/main/home/${path}?title=${title}`);
        await expect(page.getByRole('heading', { name: 'Sign in' }).last()).toBeVisible();
        await expect(page.locator('ion-header iframe')).toHaveCount(0);
    }

    // The name of the host stays above a stranger's page.
    await app.go(`/main/home/viewer/iframe?title=${title}&url=https://evil.example/`);
    const stranger = page.frameLocator('core-iframe iframe').getByRole('heading');
    await stranger.evaluate(() => parent.postMessage('enterFullScreen', '*'));
    await page.evaluate(() => new Promise(done => setTimeout(done, 500)));
    await expect(page.getByRole('heading', { name: 'evil.example' })).toBeVisible();
    await expect(page.locator('.core-iframe-fullscreen')).toHaveCount(0);
});

test('A text of a course leads to another tab of it, and says why an activity is closed', async ({ app, site }) => {
    const { page } = app;
    const text = site.rows(pages).first({ name: 'Why mud remembers' })!;
    const closed = site.rows(pages).first({ name: 'How this course works' })!;
    const activity = page.locator('page-core-course-activity');
    closed.restriction = { from: now() + 3600 };
    updatePage(
        site,
        text.id,
        `<a href="${site.url}/mod/page/view.php?id=${getModuleId('page', closed.id)}">Rules</a>
        <a href="${site.url}/grade/report/user/index.php?id=${text.course}">Your grades</a>`,
    );
    await app.openAs('student');
    await page.getByText('Wetland Ecology').first().click();
    await page.getByRole('button', { name: text.name }).click();

    await activity.getByRole('link', { name: 'Rules' }).click();
    await expect(page.getByRole('alertdialog')).toContainText('It is after');
    await page.getByRole('button', { name: 'OK' }).click();
    await activity.getByRole('link', { name: 'Your grades' }).click();
    await expect(page).toHaveURL(/\/course\/2\/grades/);
    await expect(page.getByRole('tab', { name: 'Grades', selected: true })).toBeVisible();

    await page.getByRole('button', { name: 'Back' }).click();
    await expect(page).toHaveURL(/\/main\/home\/dashboard$/);
});

test('Where the site has no dashboard and no front page, the app opens with the courses', async ({ app, site }) => {
    const { page } = app;
    site.config['tool_mobile_disabledfeatures'] = [
        'CoreMainMenuDelegate_CoreCoursesDashboard',
        'CoreMainMenuDelegate_CoreSiteHome',
    ].join();
    await app.open();
    await signIn(app, 'student', 'learn');
    await expect(page.locator('page-core-courses-my').getByText('Climate and Weather')).toBeVisible();

    await app.openLink(site.url + COURSE);
    await expect(page).toHaveURL(COURSE_PAGE);
    await page.getByRole('button', { name: 'Back' }).click();
    await expect(page.getByRole('tab', { name: 'My courses', selected: true })).toBeVisible();

    // The address of the home page may be known from before.
    await app.open('/main/home');
    await expect(page.locator('page-core-courses-my').getByText('Climate and Weather')).toBeVisible();
});
