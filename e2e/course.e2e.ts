/*
 * Walks a learner through courses: finding the way inside one, enrolling with a key, a password or
 * a payment, and carrying on while the connection or the site fails. After signing in, the tests
 * act on the app's page, while many change the demo site's rows or set faults for its calls to see
 * how the page catches up. The order matters in those tests: data is loaded or stored first, then
 * the connection, clock or site is changed, and only then is the page looked at again.
 */
import { pages } from '../demo-site/content/activities/page';
import { courses, sections } from '../demo-site/content/courses';
import { getModuleId } from '../demo-site/kit/activities';
import { now } from '../demo-site/kit/clock';
import { expect, test } from './kit/test';

test('A learner finds the way in a course, and ticks off an activity without a connection', async ({ app }) => {
    const { page } = app;
    await app.openAs('student');
    await page.getByText('Field Guide to Birds').first().click();

    await page.getByRole('button', { name: 'Course index' }).click();
    await page.getByRole('button', { name: 'Saltmarsh in autumn', exact: true }).click();
    await expect(page.getByRole('dialog')).toHaveCount(0);
    await expect(page.getByRole('heading', { name: 'Saltmarsh in autumn' })).toBeVisible();
    await expect(page.getByText('0 of 10 done')).toBeVisible();
    await app.expectAccessible();

    await app.setOffline(true);
    // The wheel turns whatever lies under the pointer, so the pointer is put over the page's
    // content first.
    await page.mouse.move(200, 500);
    await page.mouse.wheel(0, 400);
    await expect(page.locator('.collapsible-header-page-is-collapsed')).toBeVisible();
    // The large title has made way for the tabs, and covers nothing above the page.
    await page.getByText('You are offline').click({ trial: true });
    await page
        .getByRole('button', { name: /Mark .*as done/ })
        .first()
        .click();
    // The count goes up from 0 to 1 while there is still no connection, so it can't have come from
    // the site.
    await expect(page.getByText('1 of 10 done')).toBeVisible();
});

test('A course that was opened without a connection is there whole once the connection is back', async ({ app }) => {
    const { page } = app;
    await app.openAs('student');
    const course = page.getByText('Wetland Ecology').first();
    await expect(course).toBeVisible();
    // Cut off once the list has come but before the course is opened, so the list can be tapped
    // and the course has nothing to show.
    await app.setOffline(true);
    await course.click();
    await expect(page.getByText('There is no connection')).toBeVisible();

    await app.setOffline(false);
    // Nothing is tapped after the connection is back: the open page has to fetch the course by
    // itself.
    await expect(page.getByRole('button', { name: 'Why mud remembers' })).toBeVisible();
    await expect(page.getByRole('tab', { name: 'Competencies' })).toBeAttached();
});

test('An activity that cannot be read keeps its title at the top', async ({ app }) => {
    const { page } = app;
    await app.openAs('student');
    await page.getByText('Wetland Ecology').first().click();
    await expect(page.getByRole('button', { name: 'Why mud remembers' })).toBeVisible();
    await app.setOffline(true);

    // Neither of the two was opened while there was a connection. Each round ends with going back,
    // since the next activity is tapped in the course.
    for (const name of ['Water and soil: check yourself', 'One question about mud']) {
        await page.getByRole('button', { name, exact: true }).click();
        const title = page.locator('core-course-module-info h1').filter({ visible: true }).first();
        const failure = page.getByRole('button', { name: 'Try again' });
        await expect(title).toBeVisible();
        await expect(failure).toBeVisible();

        // A box's y counts from the top of the window downwards, so the smaller one is higher.
        // boundingBox gives null for what isn't visible, which is why both are waited for first.
        expect((await title.boundingBox())!.y).toBeLessThan((await failure.boundingBox())!.y);
        await page.getByRole('button', { name: 'Back', exact: true }).click();
    }
});

test('What is said about an activity leads to its place in the course', async ({ app, site }) => {
    const { page } = app;
    await app.openAs('student');
    await page.getByText('Wetland Ecology').first().click();
    await expect(page.getByRole('button', { name: 'Why mud remembers' })).toBeVisible();

    // The course lies below, where it was left.
    await app.openLink(`${site.url}/mod/page/view.php?id=${getModuleId('page', 30)}`);
    await page.getByRole('button', { name: 'Information' }).click();
    await page.getByRole('button', { name: 'Course Wetland Ecology' }).click();
    // Being visible isn't enough, as that also holds for what lies further down the page; the
    // course has to have scrolled there.
    await expect(page.getByRole('button', { name: 'Try it out' })).toBeInViewport();
});

test('The menu of a select can be used with a screen reader', async ({ app }) => {
    await app.openAs('student');
    await app.page.getByRole('button', { name: 'Show courses' }).press('Enter');
    await expect(app.page.getByRole('radio', { name: 'Starred' })).toBeVisible();

    await app.expectAccessible();
});

test('Who takes a course out of view by keyboard goes on beside it', async ({ app }) => {
    const { page } = app;
    const list = page.locator('page-core-courses-my');
    const getOptions = (name: string) => list.getByRole('button', { name: `Display options: ${name}` });
    await app.openAs('student');
    await page.getByRole('tab', { name: 'My courses' }).click();

    await getOptions('Climate and Weather').press('Enter');
    await page.getByRole('button', { name: 'Remove from view' }).press('Enter');
    await expect(getOptions('Climate and Weather')).toHaveCount(0);

    // Counts the course that has the focus, on itself or on something inside it. If the focus were
    // lost along with the removed course, it would fall back to the body and the count would be 0.
    await expect(
        list.locator('core-courses-course-list-item:focus-within, core-courses-course-list-item:focus'),
    ).toHaveCount(1);
});

test('People join a course with its key', async ({ app }) => {
    const { page } = app;
    await app.openAs('student', '/main/home/course/11/summary');

    await page.getByRole('button', { name: 'Enrol me' }).click();
    await page.getByRole('button', { name: 'OK' }).click();
    const key = page.getByRole('textbox', { name: 'Enrolment key' });
    await key.fill('spoon');
    await key.press('Enter');
    await expect(page.getByText('Incorrect enrolment key')).toBeVisible();

    await key.fill('ladle');
    await key.press('Enter');
    await expect(page.getByRole('heading', { name: 'Soups that wait for you' })).toBeVisible();
    await expect(page).toHaveURL(/\/course\/11\/contents/);
});

test('Guests who enrol from inside a course can tick off its activities at once', async ({ app }) => {
    const { page } = app;
    await app.openAs('student', '/main/home/course/11/summary');
    await page.getByRole('button', { name: 'Open course' }).click();
    await expect(page.getByRole('heading', { name: 'Soups that wait for you' })).toBeVisible();

    await page.locator('core-course-index-page').getByRole('button', { name: 'About this course' }).click();
    await page.locator('ion-modal').getByRole('button', { name: 'Enrol me' }).click();
    await page.getByRole('button', { name: 'OK' }).click();
    await page.getByRole('textbox', { name: 'Enrolment key' }).fill('ladle');
    // fill leaves the focus in the field, so the key press lands there.
    await page.keyboard.press('Enter');

    await expect(page.locator('core-course-contents-page').getByText('Mark as done').first()).toBeVisible();
    await expect(page.locator('.core-course-heading core-course-progress')).toBeVisible();
});

test('People look into a course with its password, then join it by paying on the site', async ({ app }) => {
    const { page } = app;
    await app.openAs('student', '/main/home/course/12/summary');

    await page.getByRole('button', { name: 'Look inside as a guest' }).click();
    const password = page.getByRole('textbox', { name: 'Password' });
    await password.fill('ahoy');
    await password.press('Enter');
    await expect(page.getByText('One hand for the boat')).toBeVisible();
    // Guests see the content but get nothing to tick off. The same search has to find a button at
    // the end, once the course is paid for.
    await expect(page.getByRole('button', { name: /Mark .*as done/ })).toHaveCount(0);
    await page.goBack();

    await page.getByRole('button', { name: 'Enrol me' }).click();
    // The wait for the new window starts before the tap, or the window could open before anybody
    // listens for it.
    const [sitePage] = await Promise.all([
        page.waitForEvent('popup'),
        page.getByRole('alertdialog').getByRole('button', { name: 'Open in browser' }).click(),
    ]);
    await sitePage.getByRole('button', { name: 'Pay 12 €' }).click();
    await expect(sitePage.getByRole('heading', { name: 'Before you cast off' })).toBeVisible();
    await sitePage.close();
    // Without a screen, the browser doesn't tell the page that it is in front again.
    await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));

    await page.getByRole('button', { name: 'Open course' }).click();
    await expect(page.getByRole('button', { name: /Mark .*as done/ })).toBeVisible();
});

test('People go on as soon as the site has their choice', async ({ app, site }) => {
    const { page } = app;
    await app.openAs('student');
    await page.getByText('Wetland Ecology').first().click();
    await page.getByRole('button', { name: 'Course index' }).click();
    await page.getByRole('button', { name: 'What makes a wetland', exact: true }).click();
    await page.getByRole('button', { name: 'Which day suits you' }).click();

    await page.getByText('Saturday').click();

    // The screen reads the choice again afterwards.
    site.faults.set('mod_choice_get_choice_results', { delay: 30_000 });
    await page.getByRole('button', { name: 'Save my choice' }).click();
    // The dialog has to be seen first, or the next check could pass before it had even opened.
    // After that it must go without the delayed reading, which would keep it there for thirty
    // seconds.
    await expect(page.getByRole('dialog', { name: 'Sending' })).toBeVisible();
    await expect(page.getByRole('dialog', { name: 'Sending' })).toHaveCount(0);
});

test('A course that cannot be read says so, and opens when the site is back', async ({ app, site }) => {
    const { page } = app;
    await app.openAs('student');
    await expect(page.getByText('Climate and Weather').first()).toBeVisible();

    site.faults.set('*', { status: 503 });
    await page.getByText('Climate and Weather').first().click();
    await expect(page.getByRole('button', { name: 'Try again' })).toBeVisible();
    site.faults.clear();

    await page.getByRole('button', { name: 'Try again' }).click();
    await expect(page.getByText('Where the wind comes from')).toBeVisible();
});

test('People see their courses at once, and are offered what has changed since', async ({ app, site }) => {
    const { page } = app;
    // A clock that is installed later doesn't know the timers that run already.
    await page.clock.install({ time: Date.now() });
    await app.openAs('student');
    await page.getByRole('tab', { name: 'My courses' }).click();
    // Meanwhile the app stores the list.
    // Other pages stay behind the one that is seen.
    const find = (name: string) => page.locator('page-core-courses-my').getByRole('button', { name, exact: true });
    await find('Wetland Ecology').click();
    await expect(page.getByRole('tab', { name: 'Participants' })).toBeVisible();
    await page.getByRole('button', { name: 'Back' }).click();
    await expect(find('Climate and Weather')).toBeVisible();

    // Changes the row on the site itself, so the app learns of the new name only when it asks
    // again.
    site.rows(courses).first({ fullname: 'Wetland Ecology' })!.fullname = 'Rivers and Lakes';
    // What the app has stored is too old by then.
    await page.clock.setSystemTime(Date.now() + 7 * 86_400_000);
    // 86,400,000 milliseconds make a day, so the app starts again with a clock seven days ahead of
    // its stored list, and has to show the old name before it offers the new one.
    await page.reload();

    // The offer can be there first, which hides all else from those who listen.
    await expect(page.locator('page-core-courses-my').getByText('Wetland Ecology')).toBeVisible();
    await page.getByRole('button', { name: 'Refresh' }).press('Enter');
    await expect(find('Rivers and Lakes')).toBeVisible();
    await expect(page.getByRole('button', { name: 'Refresh' })).toHaveCount(0);
});

test('Courses in a list keep their place from the first moment', async ({ app }) => {
    const { page } = app;
    await app.openAs('student');
    // An init script runs on each later page load before the page's own scripts, so the observers
    // are there for the first layout.
    await page.addInitScript(() => {
        const sizes = new ResizeObserver(entries =>
            entries.forEach(({ target, contentRect }) => {
                const element = target as HTMLElement;
                // Every height an item gets is added to the ones before: an item that is 96 high
                // and grows to 120 ends up with '96 120'. A height of 0 adds nothing, so an item
                // that is hidden at first isn't counted as having changed.
                element.dataset['heights'] = `${element.dataset['heights'] ?? ''} ${contentRect.height || ''}`.trim();
            }),
        );
        // Items are drawn after the script has run, so each change in the document looks for new
        // ones to watch.
        new MutationObserver(() =>
            document.querySelectorAll('core-courses-course-list-item').forEach(element => sizes.observe(element)),
        ).observe(document, { childList: true, subtree: true });
    });

    for (const path of ['list?mode=all', 'categories/2']) {
        await app.open(`/main/home/courses/${path}`);
        await expect(page.getByText(/^\d+%$/).first()).toBeVisible();
        const courses = await page.locator('core-courses-course-list-item').all();

        for (const course of courses) {
            // Digits and points without a space mean a single height: '96' passes, '96 120'
            // doesn't.
            await expect(course).toHaveAttribute('data-heights', /^[\d.]+$/);
        }
    }
});

test('A course on the device opens soon on a network that says nothing', async ({ app }) => {
    const { page } = app;
    // A call that gets no answer ends after thirty seconds.
    const timeout = 20_000;
    // Opens the text and comes back to the course. The limit of twenty seconds is below the thirty
    // after which a call gives up, so a step that waits for a dead call fails.
    const openText = async (): Promise<void> => {
        await page.getByText('Why mud remembers', { exact: true }).first().click({ timeout });
        await expect(page.getByText('Under water there is little oxygen')).toBeVisible({ timeout });
        await page.locator('page-core-course-activity').getByRole('button', { name: 'Back' }).click();
        // Waits until the activity's page is gone, since the next step looks for a button named
        // Back as well.
        await expect(page.locator('page-core-course-activity')).toHaveCount(0);
    };

    // What the app has stored is too old at once.
    await app.configure({ cache_update_frequency_usually: 1, cache_update_frequency_rarely: 1 });
    await app.openAs('student');
    await page.getByText('Wetland Ecology').first().click();
    await openText();
    await page.getByRole('button', { name: 'Back' }).click();

    // The handler neither answers nor aborts, so requests hang without an error. Being offline
    // would fail at once and not show whether the app waits.
    await page.route(/:8101\//, () => undefined);
    await page.getByText('Wetland Ecology').first().click();
    await openText();
});

test('Who waits for something closed gets it when it opens, by a tap or on the open page', async ({ app, site }) => {
    const { page } = app;
    const alert = page.getByRole('alertdialog');
    // Both rows are changed in place further down, which opens and closes them on the site while
    // the app is running.
    const text = site.rows(pages).first({ name: 'Why mud remembers' })!;
    const section = site.rows(sections).first({ name: 'After the field day' })!;
    const openText = page.locator('core-course-contents-page').getByRole('button', { name: text.name });
    const reason = page.locator('core-course-contents-page').getByText('It is after');
    const closeAlert = async (reasons: string): Promise<void> => {
        await expect(alert).toContainText(reasons);
        await alert.getByRole('button', { name: 'OK' }).click();
        await expect(alert).toHaveCount(0);
    };
    text.restriction = { from: now() + 3600 };
    await page.clock.install({ time: Date.now() });
    await app.openAs('student');
    await page.getByText('Wetland Ecology').first().click();

    await openText.click();
    await closeAlert('It is after');
    await app.setOffline(true);
    await openText.click();
    await closeAlert('There is no connection');
    await app.setOffline(false);
    text.restriction = { from: now() };
    await openText.click();
    await expect(page.getByText('Under water there is little oxygen')).toBeVisible();
    await page.locator('page-core-course-activity').getByRole('button', { name: 'Back' }).click();

    text.restriction = { from: now() + 3600 };
    // Stands for pulling down: the event is sent to the refresher itself, so the course is read
    // again with the text closed.
    await page.locator('core-course-contents-page ion-refresher').dispatchEvent('ionRefresh');
    await expect(reason).toBeVisible();
    text.restriction = { from: now() };
    // Jumps five minutes ahead in steps of one. A jump fires a timer that is due once at most, so
    // a single long one could leave out rounds of a timer that repeats.
    for (let minute = 0; minute < 5; minute++) {
        await page.clock.fastForward(60_000);
    }
    await expect(reason).toHaveCount(0);

    await page.getByRole('button', { name: 'Course index' }).click();
    await page.getByRole('button', { name: `${section.name} Restricted` }).click();
    await closeAlert('Available from');
    // The summary is new as well, so seeing it proves that the tap has fetched the section again.
    Object.assign(section, { from: now(), summary: 'Dry your boots.' });
    await page.locator('.core-section-availability').click();
    await expect(page.getByText('Dry your boots.')).toBeVisible();
});

test('A course that was renamed has its new name after pulling down', async ({ app, site }) => {
    const { page } = app;
    await app.openAs('student');
    await page.getByText('Wetland Ecology').first().click();
    await expect(page.getByRole('button', { name: 'Why mud remembers' })).toBeVisible();

    // Renamed only after the course is on the screen, so the heading can get the new name only by
    // being read again.
    site.rows(courses).first({ fullname: 'Wetland Ecology' })!.fullname = 'Rivers and Lakes';
    await page.locator('core-course-contents-page ion-refresher').dispatchEvent('ionRefresh');
    await expect(
        page.locator('core-course-index-page').getByRole('heading', { name: 'Rivers and Lakes' }),
    ).toBeVisible();
});
