/*
 * Plays H5P contents inside the app's frames and follows answers and results to the demo site's
 * tables. What somebody has begun is a row in `xapiStates`, what is finished one in `h5pAttempts`;
 * the tests wait for these rows, or change them, between actions on the screen.
 */
import type { FrameLocator } from '@playwright/test';
import { h5pActivities, h5pAttempts, xapiStates } from '../demo-site/content/activities/h5pactivity';
import { STUDENT_ID } from '../demo-site/content/people';
import { getModuleId } from '../demo-site/kit/activities';
import type { App } from './kit/app';
import { expect, test } from './kit/test';

const getAddress = (id: number, course = 2): string =>
    `/main/home/mod_h5pactivity/${course}/${getModuleId('h5pactivity', id)}`;

/**
 * Reaches a content that the app plays from the device, which lies in a frame within the frame of
 * `core-iframe`. Where the site plays, the tests use the outer frame directly.
 */
const findContent = ({ page }: App): FrameLocator =>
    page.frameLocator('core-iframe iframe').frameLocator('iframe').first();

test('Somebody answers half, loses the connection and the app, and finishes what was begun', async ({ app, site }) => {
    const content = (): FrameLocator => findContent(app);
    const states = site.rows(xapiStates);
    const attempts = site.rows(h5pAttempts);

    await app.openAs('student', getAddress(1));
    await content().getByLabel('The bittern').check();
    // The first answer has to reach the site before the connection goes; the second will exist on
    // the device only.
    await expect.poll(() => states.all.length).toBe(1);

    await app.setOffline(true);
    // A click could hit the bar below: what a frame shows beneath it counts as visible.
    await content().getByLabel('The moorhen').press('Space');
    // The content saves now and then, and this one when it is closed.
    await app.untilStored(3000);
    await app.kill();

    await app.open(getAddress(1));
    await expect(content().getByLabel('The bittern')).toBeChecked();
    await expect(content().getByLabel('The moorhen')).toBeChecked();
    // A broken picture has a natural width of 0, though its element would still be found.
    await expect
        .poll(() =>
            content()
                .getByRole('img')
                .evaluate((picture: HTMLImageElement) => picture.naturalWidth),
        )
        .toBeGreaterThan(0);
    // One right and one wrong answer give 1 of 2; the reed warbler then takes the moorhen's place
    // and gives 2 of 2. Both finishes count as attempts of their own, and wait on the device.
    await content().getByRole('button', { name: 'Finish' }).click();
    await expect(content().getByText('1 of 2 points')).toBeVisible();
    await content().getByLabel('The reed warbler').check();
    await content().getByRole('button', { name: 'Finish' }).click();
    await expect(content().getByText('2 of 2 points')).toBeVisible();
    await expect(app.page.getByText('has not reached the site yet')).toBeVisible();
    expect(attempts.all).toEqual([]);

    // The first receipt gets lost.
    site.faults.set('core_xapi_statement_post', { cut: 'within', times: 1 });
    await app.setOffline(false);
    // Scores 1 and 2 are the two finishes above. The attempt whose receipt was lost may be sent
    // again, but the exact list allows neither a duplicate nor another order.
    await expect.poll(() => attempts.all.map(({ rawscore }) => rawscore)).toEqual([1, 2]);
    await expect.poll(() => states.all).toEqual([]);
    await expect(app.page.getByText('has not reached the site yet')).toBeHidden();

    await app.page.getByText('My attempts').click();
    await expect(app.page.getByText('2 out of 2')).toBeVisible();
    await app.page.getByText('Attempt 1').click();
    await expect(app.page.getByText('Who booms at night?')).toBeVisible();
    await app.expectAccessible();
});

test('Somebody looks at another page meanwhile, leaves, and comes back to the same words', async ({ app, site }) => {
    const { page } = app;
    const answer = findContent(app).getByRole('textbox', { name: 'What is rising water called?' });
    // Percent sign, quotes, `&`, `#`, `+`, an umlaut and a tag: such characters get lost or
    // changed if a step between field and store escapes too little or twice.
    const words = '50 % "flood" & #1 + ü <b>';
    // Has to happen before the app opens the activity, so that completion by grade applies when
    // the right answer is checked further down.
    Object.assign(site.rows(h5pActivities).get(3), { completion: { grade: true }, grade: 10 });

    await app.openAs('student', getAddress(3));
    await answer.fill(words);
    const video = findContent(app).locator('video');
    // `loop` serves as a mark on this very element. A frame that is loaded anew would have a film
    // without it, which the check after coming back would notice.
    await video.evaluate((film: HTMLVideoElement) => Object.assign(film, { loop: true }).play());
    await page.getByText('My attempts').click();
    await expect(page.getByText('There are no attempts yet.')).toBeVisible();
    await expect.poll(() => video.evaluate((film: HTMLVideoElement) => film.paused)).toBe(true);
    await page.getByRole('button', { name: 'Back' }).last().click();
    await expect(answer).toHaveValue(words);
    // It plays on, and has not begun anew.
    expect(await video.evaluate((film: HTMLVideoElement) => film.loop)).toBe(true);

    // The added sign tells these words from the ones before. This time the app itself is loaded
    // again, so they can't come from a frame that stayed alive.
    await answer.fill(`${words}!`);
    await page.getByRole('button', { name: 'Back' }).click();
    await page.goto(getAddress(3));
    await expect(answer).toHaveValue(`${words}!`);

    await page.getByRole('button', { name: 'Info' }).click();
    await page.getByRole('button', { name: 'Download', exact: true }).click();
    await expect(page.getByRole('button', { name: 'Downloaded' })).toBeVisible();
    await page.getByRole('button', { name: 'Close' }).click();
    await answer.fill('flood');
    await findContent(app).getByRole('button', { name: 'Check' }).click();
    await expect(page.getByText('Done: Receive a grade')).toBeVisible();
    expect(site.rows(h5pAttempts).all).toMatchObject([{ rawscore: 1, answers: [{ options: [{ given: 'flood' }] }] }]);

    // The copy on the device has followed.
    await expect.poll(() => site.calls.some(({ name }) => name === 'mod_h5pactivity_get_results')).toBe(true);
    await app.setOffline(true);
    await page.getByText('My attempts').click();
    await page.getByText('Attempt 1').click();
    await expect(page.getByText('Gap 1')).toBeVisible();
});

test('Answers that the site can’t tell now are replaced only by who begins anew', async ({ app, site }) => {
    const { page } = app;
    const content = findContent(app);
    // The answers lie as a JSON string within JSON. The first `chosen` belongs to the bittern's
    // question; the second goes from 1 to 0 later, which is the reed warbler.
    const state = {
        component: 'mod_h5pactivity',
        context: 1,
        user: STUDENT_ID,
        stateid: 'state',
        statedata: JSON.stringify({ h5p: JSON.stringify([{ chosen: 0 }, { chosen: 1 }]) }),
        timemodified: 1,
    };
    site.rows(xapiStates).add(state);
    // With the error the app can't know whether answers exist, so it has to ask before it starts
    // an empty content.
    site.faults.set('core_xapi_get_state', { status: 500 });

    await app.openAs('student', getAddress(1));
    await page.getByRole('button', { name: 'Begin anew' }).click();
    await expect(content.getByLabel('The bittern')).not.toBeChecked();
    await page.getByRole('button', { name: 'Back' }).click();

    await page.goto(getAddress(1));
    await expect(page.getByRole('button', { name: 'Try again' })).toBeVisible();
    site.faults.clear();
    await page.getByRole('button', { name: 'Try again' }).click();
    await expect(content.getByLabel('The bittern')).toBeChecked();
    expect(site.rows(xapiStates).all).toMatchObject([state]);

    // Somebody goes on elsewhere, and comes back to this page.
    const statedata = JSON.stringify({ h5p: JSON.stringify([{ chosen: 0 }, { chosen: 0 }]) });
    // The row changes behind the app's back, as from another device. The test page doesn't go to
    // the background, so the event that makes the app look again is sent by hand.
    Object.assign(site.rows(xapiStates).all[0], { statedata });
    await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
    // A new frame takes the old one's place, and whoever looks into that one at the moment is cut off.
    await expect(() => expect(content.getByLabel('The reed warbler')).toBeChecked({ timeout: 5000 })).toPass();
    expect(site.rows(xapiStates).all).toMatchObject([{ statedata }]);
});

test('The site plays a package that reaches out of its folder, and is downloaded in vain only once', async ({
    app,
}) => {
    const { page } = app;
    const content = page.frameLocator('core-iframe iframe');
    let downloads = 0;
    // `true` becomes 1, so this counts the requests whose path ends in `.h5p`.
    page.on('request', request => (downloads += Number(new URL(request.url()).pathname.endsWith('.h5p'))));

    await app.openAs('student', getAddress(4, 3));
    await expect(content.getByText('Where does the water go')).toBeVisible();
    const before = downloads;
    // At least one download must have been tried, or equal counts at the end would prove nothing.
    expect(before).toBeGreaterThan(0);
    await page.getByRole('button', { name: 'Back' }).click();
    await page.getByRole('button', { name: 'Ebb and flood' }).click();
    await expect(content.getByText('Where does the water go')).toBeVisible();
    expect(downloads).toBe(before);
});

test('Contents share their libraries, and the newest patch plays in all of them', async ({ app }) => {
    const { page } = app;
    await app.openAs('student', getAddress(1));
    await expect(findContent(app).getByText('Look 1')).toBeVisible();
    // The second content brings the newer patch of a shared library, so the first looks different
    // afterwards without a change of its own.
    await page.goto(getAddress(2));
    await expect(findContent(app).getByText('How many high tides has a day?')).toBeVisible();
    await page.goto(getAddress(1));
    await expect(findContent(app).getByText('Look 2')).toBeVisible();
});

test('Where no package may be kept, the site plays it, and gets the results', async ({ app, site }) => {
    // Set before the first sign-in, and the form is filled in for real: `openAs` would restore a
    // device that knows the site's settings from an earlier time.
    site.config['tool_mobile_disabledfeatures'] = 'NoDelegate_H5POffline';
    await app.open(getAddress(1));
    await app.fillSignIn('student');
    const content = app.page.frameLocator('core-iframe iframe');
    await content.getByLabel('The bittern').check();
    await content.getByRole('button', { name: 'Finish' }).click();
    await expect.poll(() => site.rows(h5pAttempts).all.map(({ rawscore }) => rawscore)).toEqual([1]);

    await app.setOffline(true);
    await app.page.reload();
    await expect(app.page.getByText('There is no connection to the internet')).toBeVisible();
    await app.setOffline(false);
    await expect(content.getByLabel('The bittern')).toBeVisible();
});

test('In a text, contents begin with a tap, and have the height that they need', async ({ app }) => {
    const { page } = app;
    await app.openAs('student', `/main/home/mod_page/2/${getModuleId('page', 30)}`);
    await page.getByRole('button', { name: 'Play' }).last().click();
    const frame = page.locator('core-iframe iframe');
    // A frame that isn't visible has no box and counts as 0, so polling goes on until it is shown.
    const getHeight = async (): Promise<number> => (await frame.boundingBox())?.height ?? 0;
    await expect(frame.contentFrame().getByText('Who booms at night?')).toBeVisible();
    await expect.poll(getHeight).toBeGreaterThan(600);

    // A small package comes by itself, for the next time.
    await page.reload();
    await expect(page.getByRole('button', { name: 'Play' })).toHaveCount(2);
    await expect(page.getByRole('img', { name: 'Downloaded' })).toHaveCount(1, { timeout: 60_000 });
    await expect(page.getByRole('button', { name: 'Download' })).toHaveCount(1);
    await app.setOffline(true);
    await page.reload();
    await page.getByRole('button', { name: 'Play' }).last().click();
    // Two frames deep: the copy on the device plays now, whereas the outer frame held the content
    // before.
    await expect(findContent(app).getByText('Who booms at night?')).toBeVisible();
    await expect.poll(getHeight).toBeGreaterThan(600);
    await page.setViewportSize({ width: 844, height: 390 });
    // The screen is only 390 high here. The frame follows its content, not the viewport, so it may
    // be more than twice as high.
    await expect.poll(getHeight).toBeGreaterThan(800);
});
