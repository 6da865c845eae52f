/*
 * Plays one lesson of the demo site as a learner, with and without a connection and by keyboard,
 * and reads its reports as a teacher. The longest test answers everything offline, ends the app
 * halfway and then compares the grade on the screen with the rows the site receives. The one about
 * closing time sets the deadline in the site's rows and moves the page's clock past it. Buttons
 * and texts are mostly looked up within the player, as other pages of the app can be in the
 * document at the same time.
 */
import { lessonAttempts, lessonGrades, lessons } from '../demo-site/content/activities/lesson';
import { STUDENT_ID } from '../demo-site/content/people';
import { now } from '../demo-site/kit/clock';
import { expect, TABLET, test } from './kit/test';

const LESSON = '/main/home/mod_lesson/7/14001';

test('A learner walks through a lesson without a connection, also after the phone ended the app, and the site has the same grade', async ({
    app,
    site,
}) => {
    // Looked up through `app.page` at each call, because the test goes on in the same player after
    // `kill` and `open`.
    const player = (): ReturnType<typeof app.page.locator> => app.page.locator('page-addon-mod-lesson-player');
    const press = (name: string): Promise<void> => player().getByRole('button', { name }).click();
    const getGrades = () => site.rows(lessonGrades).where({ lesson: 1, user: STUDENT_ID });

    await app.openAs('student', LESSON);
    await app.page.getByRole('button', { name: 'Information' }).click();
    await app.page.getByText('Download', { exact: true }).click();
    // The download must be complete before the connection is cut: all that follows up to the grade
    // is played from the device.
    await expect(app.page.getByText('Last downloaded')).toBeVisible();
    await app.page.getByRole('button', { name: 'Close' }).click();

    await app.setOffline(true);
    await app.page.getByRole('button', { name: 'Start the lesson' }).click();
    await press('Follow the prints');
    // A wrong answer on purpose. It uses up one try, and the site must later get it together with
    // the right one.
    await player().getByRole('radio', { name: 'A dog’s' }).click();
    await press('Submit');
    await expect(player().getByText('No webs there.')).toBeVisible();
    await expect(player().getByText('Tries left: 2')).toBeVisible();
    await press('Try again');
    await player().getByRole('radio', { name: 'An otter’s' }).click();
    await press('Submit');
    await press('Continue');
    await player().getByRole('textbox').fill('0.7');
    // The number is typed but not submitted. The app needs this time to store the draft, which has
    // to be in the box again after the restart.
    await app.untilStored(1500);

    await app.kill();
    await app.open(LESSON);
    await app.page.getByRole('button', { name: 'Go on with the lesson' }).click();
    await expect(player().getByRole('textbox')).toHaveValue('0.7');
    await press('Submit');
    await press('Continue');
    await player().getByRole('textbox').fill('holt');
    await press('Submit');
    await press('Continue');
    await player().getByRole('radio', { name: 'False' }).click();
    await press('Submit');
    await press('Continue');
    await press('Write it down');
    await player().getByRole('checkbox', { name: 'Fish' }).click();
    await player().getByRole('checkbox', { name: 'Frogs' }).click();
    await press('Submit');
    // Sets each animal's home in turn. The choices open in a popover outside the player, so they
    // are looked up on the whole page.
    for (const [animal, home] of Object.entries({ Otter: 'Holt', Beaver: 'Lodge', Heron: 'Nest & reeds' })) {
        await player().locator('.pair', { hasText: animal }).locator('ion-select').click();
        await app.page.locator('ion-popover').getByText(home).click();
    }
    await press('Submit');
    await press('Continue');
    // Typed as plain characters into a rich text field. They must arrive at the site as `&amp;`
    // and `&lt;`, and not as a tag.
    await player().locator('[contenteditable="true"]').fill('Cold & <wonderful>');
    await press('Submit');
    await expect(player().getByText('Your grade: 75 of 100')).toBeVisible();
    await app.takeScreenshot('lesson-offline-end');
    // The site has no grade yet, so the 75 on the screen was worked out on the device.
    expect(getGrades()).toEqual([]);

    await app.setOffline(false);
    // Sending starts by itself once there is a connection, hence the long wait. A list with a
    // single 75 also shows that the attempt was not graded twice.
    await expect.poll(() => getGrades().map(({ grade }) => grade), { timeout: 60_000 }).toEqual([75]);
    const attempts = site.rows(lessonAttempts).where({ lesson: 1, user: STUDENT_ID });
    // One row for each submitted answer, in the order of play and not of the ids: 1006 comes
    // before 1005. The question 1002 is there twice, for the dog and the otter. Pages that only
    // lead on, such as the one with `Follow the prints`, leave no row.
    expect(attempts.map(({ page }) => page)).toEqual([1002, 1002, 1003, 1006, 1005, 1009, 1010, 1011]);
    expect(attempts.at(-1)?.useranswer).toContain('Cold &amp; &lt;wonderful&gt;');
    await expect(player().getByText('Your current grade is 75 out of 100')).toBeVisible();

    await press('Back to the activity');
    const lookAgain = app.page.getByRole('button', { name: 'Look at the attempt again' });
    // Only the site has it. The offer outlives a try without a connection.
    await app.setOffline(true);
    await lookAgain.click();
    await expect(player().getByRole('button', { name: 'Try again' })).toBeVisible();
    await player().getByRole('button', { name: 'Back', exact: true }).click();
    await expect(lookAgain).toBeVisible();
    await app.setOffline(false);
    await lookAgain.click();
    await press('Follow the prints');
    // The answer comes from the finished attempt: the radio is checked although nobody has touched
    // it in this round.
    await expect(player().getByRole('radio', { name: 'An otter’s' })).toBeChecked();
    // It is still there after a look at another tab of the menu.
    await app.openLink(`${site.url}/message/output/popup/notifications.php`);
    await app.page.getByRole('tab', { name: 'Home' }).click();
    await expect(player().getByRole('radio', { name: 'An otter’s' })).toBeChecked();
});

test('A lesson that is open on the screen closes on time, also without a connection', async ({ app, site }) => {
    const { page } = app;
    // Ten minutes from now, set before the app opens so that it loads the lesson with this
    // deadline.
    site.rows(lessons).get(1).deadline = now() + 600;
    await page.clock.install({ time: Date.now() });
    await app.openAs('student', LESSON);
    const start = page.getByRole('button', { name: 'Start the lesson' });
    await expect(start).toBeVisible();

    await app.setOffline(true);
    // Five of the ten minutes are over, so the button must still be there. The next step makes it
    // 300 + 340 = 640 seconds, which is past the 600.
    await page.clock.fastForward(300_000);
    await expect(start).toBeVisible();
    await page.clock.fastForward(340_000);
    // The page looks at the time once a minute, except while it loads.
    await expect(async () => {
        // Each new try moves the clock on by another minute, so a look that fell into a time of
        // loading is followed by the next one.
        await page.clock.fastForward(60_000);
        await expect(page.getByText('Open until:')).toBeVisible({ timeout: 3000 });
    }).toPass();
    await expect(start).toBeHidden();
});

test('Whoever plays with the keyboard goes on where they are', async ({ app }) => {
    const { page } = app;
    const player = page.locator('page-addon-mod-lesson-player');

    await app.openAs('student', LESSON);
    // `press` puts the focus on the button before it sends the key. The button goes away with its
    // page, so the app itself has to move the focus to the new heading, or the next key would go
    // nowhere.
    await page.getByRole('button', { name: 'Start the lesson' }).press('Enter');
    await expect(player.getByRole('heading', { name: 'The otter of the old bridge' })).toBeFocused();
    await player.getByRole('button', { name: 'Follow the prints' }).press('Enter');
    await expect(player.getByRole('heading', { name: 'Whose prints?' })).toBeFocused();

    // The page of the lesson loads again, behind a spinner.
    await page.getByRole('button', { name: 'Back', exact: true }).last().press('Enter');
    // The button has another name than at first, as an attempt has been begun by now. The focus
    // has to wait until the spinner has made way for it.
    await expect(page.getByRole('button', { name: 'Start from the beginning' })).toBeFocused();
});

test.describe('On a tablet', () => {
    test.use(TABLET);

    test('A teacher sees how people have done, and what one of them has answered', async ({ app, site }) => {
        const { page } = app;

        await app.openAs('teacher', '/main/home/mod_lesson/7/14001');
        await expect(page.getByRole('button', { name: 'Preview the lesson' })).toBeVisible();
        // A link to the site's own report, which the app has to open as a page of its own. Its
        // `id` is that of the module, the same 14001 as in the app's address.
        await app.openLink(`${site.url}/mod/lesson/report.php?id=14001&action=reportoverview`);
        await expect(page.getByText('Average grade')).toBeVisible();
        await app.expectAccessible();
        await app.takeScreenshot('lesson-reports');

        // The name in the overview leads to that learner's attempt, where the chosen answer can be
        // read.
        await page.getByText('Aiko Tanaka').click();
        await expect(page.getByText('A heron’s')).toBeVisible();
        await app.expectAccessible();
        await app.takeScreenshot('lesson-retake');
    });
});
