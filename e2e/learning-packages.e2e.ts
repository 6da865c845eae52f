/*
 * Plays SCORM packages in the built app and compares the screen with the track rows of the demo
 * site. The tests write to those rows to act as a second device, and cut the connection or end the
 * app to see what survives. `getAddress` leads to a package, `findLesson` reaches into the frame
 * where it runs, and `getSaved` reads what the site holds. Where an effect depends on time, the
 * page's clock is installed before the app opens, so that waits can be skipped.
 */
import type { FrameLocator } from '@playwright/test';
import { scorms, scormTracks } from '../demo-site/content/activities/scorm';
import { grades } from '../demo-site/content/grades';
import { STUDENT_ID } from '../demo-site/content/people';
import { getModuleId } from '../demo-site/kit/activities';
import { createZip } from '../demo-site/kit/zip';
import type { RunningSite } from '../demo-site/server';
import type { App } from './kit/app';
import { expect, test } from './kit/test';

/**
 * The row has the id of the package, while the address needs that of its module, hence
 * `getModuleId`. A name the site doesn't know throws here, when the missing row is taken apart.
 */
const getAddress = (site: RunningSite, name: string): string => {
    const { id, course } = site.rows(scorms).first({ name })!;

    return `/main/home/mod_scorm/${course}/${getModuleId('scorm', id)}`;
};
/**
 * The lesson is two frames deep: the app's own frame holds a document, and the first frame in that
 * is the lesson. A locator is looked up at each use, so it also finds a frame that has been
 * replaced.
 */
const findLesson = ({ page }: App): FrameLocator =>
    page.frameLocator('core-iframe iframe').frameLocator('iframe').first();
/**
 * Gives one string for each row, such as `1: completed` for the first attempt. It doesn't filter
 * by package or part, so rows of several parts stand in one list.
 */
const getSaved = (site: RunningSite, element: string): string[] =>
    site
        .rows(scormTracks)
        .where({ element })
        .map(({ attempt, value }) => `${attempt}: ${value}`);

test('Somebody begins a package, loses the connection and the app, and goes on where it stopped', async ({
    app,
    site,
}) => {
    // A function, so that `app.page` is read at each use, also after `kill` and `open`.
    const lesson = (): FrameLocator => findLesson(app);
    const address = getAddress(site, 'Safe on the water');
    await app.openAs('student', address);
    await app.page.getByRole('button', { name: 'Start' }).click();
    await lesson().getByRole('button', { name: 'Next' }).click();
    // The location counts from 0 and the steps on the screen from 1: one press of Next leads to
    // step 2, which is saved as 1.
    await expect.poll(() => getSaved(site, 'cmi.core.lesson_location')).toEqual(['1: 1']);

    await app.setOffline(true);
    await lesson().getByRole('button', { name: 'Next' }).click();
    await expect(lesson().getByText('Step 3 of 4')).toBeVisible();
    // It saves by itself only when it is closed.
    await app.untilStored(1500);
    await app.kill();

    await app.open(address);
    await app.page.getByRole('button', { name: 'Continue' }).click();
    await expect(lesson().getByText('Step 3 of 4')).toBeVisible();
    await lesson().getByRole('button', { name: 'Next' }).click();
    await app.page.getByRole('button', { name: 'Back' }).click();
    await expect(app.page.getByText('On this device only')).toBeVisible();
    // No poll here: the connection is still cut, so the site must have the old status although the
    // last step was reached.
    expect(getSaved(site, 'cmi.core.lesson_status')).toEqual(['1: incomplete']);

    await app.setOffline(false);
    await app.page.reload();
    // Nobody opens the lesson again: the reload with a connection has to be enough to send what
    // the device kept.
    await expect.poll(() => getSaved(site, 'cmi.core.lesson_status')).toEqual(['1: completed']);
    await expect(app.page.getByText('On this device only')).toBeHidden();

    await app.page.getByText('Check yourself').click();
    await lesson().getByLabel('Wind against the tide').check();
    await lesson().getByLabel('Somebody on land').check();
    await lesson().getByRole('button', { name: 'Done' }).click();
    await app.page.getByRole('button', { name: 'Back' }).click();
    await expect(app.page.getByText('100%').first()).toBeVisible();
    // `toContain` rather than `toEqual`, because the status of the part done before can be in the
    // list as well.
    expect(getSaved(site, 'cmi.core.lesson_status')).toContain('1: passed');
    expect(site.rows(grades).where({ cmid: getModuleId('scorm', 1) })).toMatchObject([{ grade: 100 }]);
    await app.expectAccessible();

    await app.page.getByText('One knot').click();
    await expect(lesson().getByText('The bowline.')).toBeVisible();
    await app.page.getByRole('button', { name: 'Back' }).click();
    await app.page.getByRole('button', { name: 'Look at it again' }).click();
    await expect(app.page.getByText('Nothing changes in it.')).toBeVisible();
});

test('Somebody goes on elsewhere with a package that is open: it follows, and replaces nothing without a question', async ({
    app,
    site,
}) => {
    const { page } = app;
    const lesson = findLesson(app);
    // Changes rows in place, as if another device had saved. Both elements must have been saved
    // before, or `first` finds nothing to assign to.
    const goElsewhere = (location: number, status: string): void => {
        const saved = { 'cmi.core.lesson_location': `${location}`, 'cmi.core.lesson_status': status };
        for (const [element, value] of Object.entries(saved)) {
            Object.assign(site.rows(scormTracks).first({ element })!, { value });
        }
    };
    // Has to come before the app opens, so that the app's timers run on this clock. It goes on by
    // itself until `fastForward` moves it.
    await page.clock.install({ time: Date.now() });
    await app.openAs('student', getAddress(site, 'Safe on the water'));
    await page.getByRole('button', { name: 'Start' }).click();
    await lesson.getByRole('button', { name: 'Next' }).click();
    await expect.poll(() => getSaved(site, 'cmi.core.lesson_location')).toEqual(['1: 1']);

    // The window is in sight all the time, and the app has heard that the site has it.
    await app.untilStored(1000);
    goElsewhere(3, 'completed');
    await page.clock.fastForward(11_000);
    await lesson.getByRole('button', { name: 'Next' }).click();
    await expect(page.getByText('Changed since you opened it')).toBeVisible();
    // The open lesson was at 1 and Next would have made that 2. The 3 from elsewhere must stay
    // until the user has chosen.
    expect(getSaved(site, 'cmi.core.lesson_location')).toEqual(['1: 3']);
    // Who looks into a frame that is just being replaced waits for ten seconds.
    const isReplaced = page.waitForEvent('framenavigated', frame => frame.url().endsWith('/cast-off.html'));
    // The wait for the new frame was begun before this click, so a quick navigation isn't missed.
    await page.getByRole('button', { name: 'Refresh' }).click();
    await isReplaced;
    await expect(lesson.getByText('Step 4 of 4')).toBeVisible();

    // What it saves when it opens arrives first.
    await expect.poll(() => getSaved(site, 'cmi.core.exit')).toEqual(['1: ']);
    await app.untilStored(1000);
    goElsewhere(2, 'incomplete');
    // Only the event is sent, as when somebody comes back to the window. This time the lesson
    // moves from step 4 to step 3 without a press of Refresh.
    await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
    await expect(lesson.getByText('Step 3 of 4')).toBeVisible();
    await page.getByRole('button', { name: 'Back' }).click();
    await expect(page.getByRole('button', { name: 'Continue' })).toBeVisible();
    // Leaving the lesson must not put its earlier location, 3, back over the 2 from elsewhere.
    expect(getSaved(site, 'cmi.core.lesson_location')).toEqual(['1: 2']);
});

test('The page of a package shows what its user does on another device', async ({ app, site }) => {
    await app.page.clock.install({ time: Date.now() });
    await app.openAs('student', getAddress(site, 'Safe on the water'));
    await expect(app.page.getByRole('button', { name: 'Start' })).toBeVisible();

    // No lesson is open here, and the site has the row without the app's doing. After 20 seconds
    // on the page's clock the app must have found it without a touch.
    site.rows(scormTracks).add({
        ...{ scorm: 1, part: 102, user: STUDENT_ID, attempt: 1, timemodified: Math.floor(Date.now() / 1000) },
        ...{ element: 'cmi.core.lesson_status', value: 'completed' },
    });
    await app.page.clock.fastForward(20_000);
    await expect(app.page.getByText('Done', { exact: true })).toBeVisible();
});

test('A link leads to a part in another table of contents, whose lesson has a window of its own', async ({
    app,
    site,
}) => {
    const { page } = app;
    // The dialog is in the app's outer frame, beside the lesson's frame and not within it. Hence
    // this path differs from that of `findLesson` only in its last step.
    const window = page.frameLocator('core-iframe iframe').frameLocator('dialog iframe');
    await app.openAs('student');
    // The link names both the table of contents, `OFFICE`, and the part in it, 304. The app asks
    // in a dialog before it starts the part.
    await app.openLink(`${site.url}/mod/scorm/player.php?a=3&currentorg=OFFICE&scoid=304`);
    await page.getByRole('alertdialog').getByRole('button', { name: 'Start' }).click();
    await expect(window.getByText('You are at your desk')).toBeVisible();
    await window.getByRole('button', { name: 'I know' }).click();
    await expect(window.getByText('You are at your desk')).toBeHidden();
    await expect(findLesson(app).getByText('The lesson has a window of its own.')).toBeVisible();

    await page.getByRole('button', { name: 'Back' }).click();
    await expect(page.locator('addon-mod-scorm-scos')).toHaveText(/At your desk\s*Done/);
    expect(getSaved(site, 'cmi.core.lesson_status')).toEqual(['1: completed']);
});

test('A package from the days of frames saves when it is left', { tag: '@firefox' }, async ({ app, site }) => {
    const { page } = app;
    // One frame deeper than the other lessons: this package divides itself into named frames, and
    // its text is in `main`.
    const main = findLesson(app).frameLocator('[name=main]');
    await app.openAs('student', getAddress(site, 'Fire drill'));
    await page.getByRole('button', { name: 'Start' }).click();
    await expect(main.getByText('visit 1')).toBeVisible();
    await page.getByRole('button', { name: 'Back' }).click();
    await page.getByRole('button', { name: 'Continue' }).click();
    await expect(main.getByText('visit 2')).toBeVisible();
    await page.getByRole('button', { name: 'Back' }).click();
    // The package counts its visits in its suspend data. The count of 2 reaches the site only if
    // the second visit was saved too, and the text `visit 2` needs what the first one left.
    await expect.poll(() => getSaved(site, 'cmi.suspend_data')).toEqual(['1: 2']);

    // The teacher has uploaded another one.
    const archive = site.files.first({ filename: 'FIRE.ZIP' })!;
    // A minute ahead and rounded up, so the archive is newer than anything the app has fetched
    // during this test.
    const timemodified = Math.ceil(Date.now() / 1000) + 60;
    Object.assign(archive, { timemodified, content: createZip({ 'index.htm': Buffer.from('<h1>New drill</h1>') }) });
    await page.getByRole('button', { name: 'Info' }).click();
    await page.getByText('Refresh').click();
    await expect(page.getByText('The package has changed.')).toBeVisible();
    await page.getByRole('button', { name: 'Continue' }).click();
    await expect(findLesson(app).getByText('New drill')).toBeVisible();
});
