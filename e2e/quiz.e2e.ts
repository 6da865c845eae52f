import { quizzes } from '../demo-site/content/activities/quiz';
import { getModuleId } from '../demo-site/kit/activities';
import { attempts } from '../demo-site/kit/quizzes/attempts';
import type { RunningSite } from '../demo-site/server';
import { expect, test } from './kit/test';

const EXAM = 12;
const WALK = 15;

const getAddress = (id: number): string => `/main/home/mod_quiz/3/${getModuleId('quiz', id)}`;

/** How far an attempt is on the site, and its answers there, question by question. */
const getAttempts = (site: RunningSite, quiz: number): [string, ...unknown[]][] =>
    site
        .rows(attempts)
        .where({ quiz })
        .map(({ state, slots }) => [state, ...slots.map(({ steps }) => steps.at(-1)?.response['answer'])]);

test('An exam goes on where it was when the app dies and the session ends, and is handed in once @long', async ({
    app,
    site,
}) => {
    await app.openAs('student', getAddress(EXAM));
    await app.page.getByRole('button', { name: 'Start the quiz' }).click();
    const form = app.page.locator('ion-modal');
    await form.getByRole('textbox', { name: 'Quiz password' }).fill('cumulus');
    await form.getByRole('button', { name: 'Start attempt' }).click();
    const firstPage = app.page.locator('page-addon-mod-quiz-player');
    await expect(firstPage.getByText('Time left', { exact: true })).toBeVisible();
    await firstPage.getByRole('radio', { name: 'Its drops are so small' }).check();
    await firstPage.getByRole('textbox').fill('Air pressure');
    await app.expectAccessible();
    await app.takeScreenshot('quiz');
    await app.untilStored(1500);
    await app.page.close();

    const page = await app.page.context().newPage();
    const player = page.locator('page-addon-mod-quiz-player');
    await page.goto(getAddress(EXAM));
    await page.getByRole('button', { name: 'Continue your attempt' }).click();
    await expect(player.getByRole('radio', { name: 'Its drops are so small' })).toBeChecked();
    await expect(player.getByRole('textbox')).toHaveValue('Air pressure');
    await player.getByRole('button', { name: 'Next' }).click();

    await player.getByRole('textbox', { name: 'Your answer' }).click();
    await page.keyboard.type('Rain, because the wind has turned.');
    site.sessions.expireTokens();
    await player.getByRole('button', { name: 'Next' }).click();
    await page.getByRole('textbox', { name: 'Password' }).fill('learn');
    await page.getByRole('button', { name: 'Sign in' }).click();
    await expect(player.getByText('Rain, because the wind has turned.')).toBeVisible();
    await player.getByRole('button', { name: 'Next' }).click();
    await player.getByRole('radio', { name: 'True' }).check();
    await player.getByRole('button', { name: 'Finish' }).click();

    // The site takes it, and nobody hears of that.
    site.faults.set('mod_quiz_process_attempt', { cut: 'after', times: 1 });
    await player.getByRole('button', { name: 'Hand in' }).click();
    await page.getByRole('alertdialog').getByRole('button', { name: 'Hand in' }).click();
    await expect(page.getByText('Attempt 1', { exact: true })).toBeVisible();
    await expect(page.getByText('Not yet graded')).toBeVisible();
    await expect(page.getByRole('alertdialog')).toHaveCount(0);

    // Each attempt is one of few: an address begins none.
    await page.goto(`${getAddress(EXAM)}/player?after=${site.rows(attempts).first({ quiz: EXAM })?.id}&choice=1`);
    await expect(player.getByText('No attempt is in progress.')).toBeVisible();
    expect(getAttempts(site, EXAM)).toEqual([
        ['finished', '0', 'Air pressure', '<p>Rain, because the wind has turned.</p>', '1'],
    ]);
});

test('A quiz that was downloaded is answered outside, and handed in there @long', async ({ app, site }) => {
    const { page } = app;
    const player = page.locator('page-addon-mod-quiz-player');

    await app.openAs('student', getAddress(WALK));
    await page.getByRole('button', { name: 'Start the quiz' }).click();
    await expect(player.getByText('Stand still for a minute')).toBeVisible();
    await app.setOffline(true);
    await player.getByRole('radio', { name: 'Less than half' }).check();
    await player.getByRole('button', { name: 'Next' }).click();
    await player.getByRole('textbox').first().fill('From the west');
    await player.getByRole('button', { name: 'Previous' }).click();
    await expect(player.getByRole('radio', { name: 'Less than half' })).toBeChecked();
    await player.getByRole('button', { name: 'Next' }).click();
    await expect(player.getByRole('textbox').first()).toHaveValue('From the west');
    await player.getByRole('button', { name: 'Next' }).click();
    await player.getByRole('button', { name: 'Finish' }).click();
    await expect(player.getByText('Answer saved')).toHaveCount(2);
    await app.expectAccessible();
    await app.takeScreenshot('quiz-summary');
    await player.getByRole('button', { name: 'Hand in' }).click();
    await page.getByRole('alertdialog').getByRole('button', { name: 'Hand in' }).click();
    await expect(page.getByText('Handed in on this device').first()).toBeVisible();
    expect(getAttempts(site, WALK)).toEqual([['inprogress', undefined, undefined, undefined, undefined, undefined]]);

    await app.setOffline(false);
    const review = page.locator('page-addon-mod-quiz-review');
    await expect(review.getByRole('textbox').first()).toHaveValue('From the west', { timeout: 60_000 });
    expect(getAttempts(site, WALK)).toEqual([['finished', undefined, '1', 'From the west', undefined, undefined]]);
    await app.expectAccessible();
});

test('When the time is up without a connection, what was typed until then is on its way @long', async ({
    app,
    site,
}) => {
    const { page } = app;
    const player = page.locator('page-addon-mod-quiz-player');

    Object.assign(site.rows(quizzes).get(WALK), { timelimit: 600 });
    await page.clock.install({ time: Date.now() });
    await app.openAs('student', getAddress(WALK));
    await page.getByRole('button', { name: 'Start the quiz' }).click();
    await page.locator('ion-modal').getByRole('button', { name: 'Download' }).click();
    await expect(player.getByText('Time left', { exact: true })).toBeVisible();
    await app.setOffline(true);
    await player.getByRole('radio', { name: 'All of it' }).check();
    await page.clock.fastForward(600_000);
    await expect(page.getByText('The time is up. Your answers are on this device')).toBeVisible();
    await page.getByRole('button', { name: 'OK' }).click();

    await app.setOffline(false);
    await expect
        .poll(() => getAttempts(site, WALK), { timeout: 60_000 })
        .toEqual([['finished', undefined, '3', undefined, undefined, undefined]]);
});

test('A second window of the app costs nobody the files of an exam', async ({ app, context, site }) => {
    const { page } = app;
    const player = page.locator('page-addon-mod-quiz-player');
    await app.openAs('student', getAddress(WALK));
    await page.getByRole('button', { name: 'Start the quiz' }).click();
    await player.getByRole('button', { name: 'Next' }).click();
    const chooser = page.waitForEvent('filechooser');
    await player.getByRole('button', { name: 'Add a file' }).click();
    await page.getByRole('button', { name: 'Choose a file' }).click();
    await (await chooser).setFiles({ name: 'place.txt', mimeType: 'text/plain', buffer: Buffer.from('By the lake') });
    await expect(player.getByText('place.txt')).toBeVisible();

    const second = await context.newPage();
    await second.goto('/');
    await expect(second.getByText('The app is open in another window')).toBeVisible();
    await second.close();
    await player.getByRole('button', { name: 'Next' }).click();
    await player.getByRole('button', { name: 'Finish' }).click();
    await player.getByRole('button', { name: 'Hand in' }).click();
    await page.getByRole('alertdialog').getByRole('button', { name: 'Hand in' }).click();

    await expect(page.locator('page-addon-mod-quiz-review').getByText('place.txt')).toBeVisible();
    expect(site.files.where({ filearea: 'response_attachments', filename: 'place.txt' })).toHaveLength(1);
});
