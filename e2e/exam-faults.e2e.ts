/*
 * Plays quizzes in the app while the demo site fails, loses a reply or has its rows changed
 * underneath, and compares what the player shows with what the site has stored. A test prepares a
 * quiz through its row, opens it with startQuiz, and switches faults on and off by the name of a
 * web service function. A row has to be changed before the step that is to read it, so the order
 * of the lines matters. getAttempts looks at the site itself, because the page alone can't prove
 * that an answer has arrived.
 */
import { quizzes } from '../demo-site/content/activities/quiz';
import { getModuleId } from '../demo-site/kit/activities';
import { attempts, finishAttempt, startAttempt } from '../demo-site/kit/quizzes/attempts';
import type { RunningSite } from '../demo-site/server';
import type { App } from './kit/app';
import { expect, test } from './kit/test';

const EXAM = 12;
const WIND = 13;
const WALK = 15;

/**
 * Ends with the tap on the button. For EXAM a form opens then, which the tests fill in themselves,
 * while WIND and WALK go straight to the first question.
 */
const startQuiz = async (app: App, id: number): Promise<void> => {
    await app.openAs('student', `/main/home/mod_quiz/3/${getModuleId('quiz', id)}`);
    await app.page.getByRole('button', { name: 'Start the quiz' }).click();
};

/** How far an attempt is on the site, and its first answers there. */
const getAttempts = (site: RunningSite, quiz: number): [string, ...unknown[]][] =>
    site
        .rows(attempts)
        .where({ quiz })
        .map(({ state, slots }) => [state, ...slots.slice(0, 2).map(({ steps }) => steps.at(-1)?.response['answer'])]);

test('A clock that jumps ends no exam, and a site that fails at the end gets the answers a moment later @long', async ({
    app,
    site,
}) => {
    const { page } = app;
    const player = page.locator('page-addon-mod-quiz-player');

    Object.assign(site.rows(quizzes).get(EXAM), { timelimit: 45 });
    await page.clock.install({ time: Date.now() });
    await startQuiz(app, EXAM);
    await page.locator('ion-modal').getByRole('textbox', { name: 'Quiz password' }).fill('cumulus');
    await page.locator('ion-modal').getByRole('button', { name: 'Start attempt' }).click();
    await player.getByRole('radio', { name: 'Its drops are so small' }).check();

    let hours = 0;
    const jump = async (milliseconds: number): Promise<void> => {
        // Date.now() is the time of the test, not that of the page. As hours grows with each call,
        // the first jump puts the page one hour ahead and the second two, so a retry is a new jump
        // even if the app has put its clock right since. This moves the date without running a
        // timer; fastForward then lets the due ones run.
        await page.clock.setSystemTime(Date.now() + ++hours * 3_600_000);
        await page.clock.fastForward(milliseconds);
    };
    // Any other answer of the site can put the clock right before the page looks.
    await expect(async () => {
        await jump(1000);
        // One attempt, still running, with '0' for the chosen option and nothing yet for the
        // second question. Without that after three seconds, the block starts over with another
        // jump.
        await expect.poll(() => getAttempts(site, EXAM), { timeout: 3000 }).toEqual([['inprogress', '0', undefined]]);
    }).toPass();
    // The page takes nothing until the site has said how late it is.
    await expect(player.getByText('Time left', { exact: true })).toBeVisible();
    await player.getByRole('textbox').fill('Air pressure');

    // Now the site can't say what time it is. It is asked no more than every ten seconds.
    site.faults.set('mod_quiz_process_attempt', { status: 503 });
    await expect(async () => {
        await jump(10_000);
        const doubt = page.getByText('The clock of this device says that the time is up');
        await expect(doubt).toBeVisible({ timeout: 3000 });
    }).toPass();
    await page.getByRole('button', { name: 'OK' }).click();
    await page.clock.fastForward(45_000);
    await expect(page.getByText('The time is up. Your answers are on this device')).toBeVisible({ timeout: 60_000 });
    site.faults.clear();
    // Nobody taps anything once the fault is gone. The app has to hand in by itself, with the text
    // that was typed after the first save.
    await expect.poll(() => getAttempts(site, EXAM), { timeout: 50_000 }).toEqual([['finished', '0', 'Air pressure']]);
});

test('Who can’t go back in a quiz goes on when the next page has failed', async ({ app, site }) => {
    const { page } = app;
    const player = page.locator('page-addon-mod-quiz-player');

    await startQuiz(app, WIND);
    await player.getByRole('radio', { name: 'True' }).check();
    // Only reading a page fails, not handing over the answers. The site has the first answer and
    // has moved on when the next page doesn't come, so Try again must fetch that page and not
    // repeat the old one.
    site.faults.set('mod_quiz_get_attempt_data', { status: 500 });
    await player.getByRole('button', { name: 'Next' }).click();
    await expect(player.getByRole('button', { name: 'Try again' })).toBeVisible();
    site.faults.clear();
    await player.getByRole('button', { name: 'Try again' }).click();

    await player.getByRole('radio', { name: 'Against the clock' }).check();
    await player.getByRole('button', { name: 'Next' }).click();
    await expect(player.getByText('Question 3', { exact: true })).toBeVisible();
    expect(getAttempts(site, WIND)).toEqual([['inprogress', '1', expect.any(String)]]);

    // The same learner has gone on with it elsewhere.
    await player.getByRole('textbox').fill('eye');
    // Pages count from zero: the player shows Question 3, which is page 2, and 3 stands for
    // Question 4. The answer comes from a page that the attempt has left, so the app has to say so
    // and catch up.
    site.rows(attempts).first({ quiz: WIND })!.currentpage = 3;
    await player.getByRole('button', { name: 'Next' }).click();
    await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
    await expect(player.getByText('Question 4', { exact: true })).toBeVisible();
});

test('A phone that is a month ahead leaves all the time for an exam, and what the site did without a word is seen', async ({
    app,
    site,
}) => {
    const { page } = app;
    const player = page.locator('page-addon-mod-quiz-player');
    const quiz = site.rows(quizzes).get(EXAM);

    Object.assign(quiz, { password: '', preferredbehaviour: 'immediatefeedback', autosaveperiod: 3 });
    await page.clock.install({ time: Date.now() + 30 * 86_400_000 });
    await startQuiz(app, EXAM);
    await page.locator('ion-modal').getByRole('button', { name: 'Start attempt' }).click();
    // Nineteen minutes and some seconds. Measured by the date of the phone, the end of the attempt
    // would lie a month in the past and nothing would be left.
    await expect(player.getByText(/^00:19:/)).toBeVisible();

    // The site checks the answer, and its reply gets lost.
    await player.getByRole('textbox').fill('Air pressure');
    // With 'after' the site does its work and only the reply is dropped, once. The app sees a
    // failure all the same, so it has to read the attempt again before it can show the feedback.
    site.faults.set('mod_quiz_process_attempt', { cut: 'after', times: 1 });
    await player.getByRole('button', { name: 'Check' }).last().click();
    await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
    await expect(player.getByText('Correct', { exact: true }).first()).toBeVisible();

    // A notice that comes while somebody works takes no tap.
    site.faults.set('mod_quiz_save_attempt', { status: 503 });
    await player.getByRole('radio', { name: 'It is lighter than a bird' }).check();
    await expect(page.getByText('The connection is lost')).toBeVisible();
    // Playwright clicks only what nothing else covers. A notice lying over the options would hold
    // up this click until the test fails.
    await player.getByRole('radio', { name: 'Its drops are so small' }).click();
    await expect(player.getByRole('radio', { name: 'Its drops are so small' })).toBeChecked();

    // The attempt is handed in on another device.
    site.faults.clear();
    // Changes the attempt on the site directly. Nothing is tapped afterwards, so the app has to
    // find out through a request of its own.
    finishAttempt(site, site.rows(attempts).first({ quiz: EXAM })!);
    await expect(page.getByText('This attempt is over')).toBeVisible();
});

test('Half a site keeps nobody from a quiz, and more time from a teacher counts when the old one is up @long', async ({
    app,
    site,
}) => {
    const { page } = app;
    const player = page.locator('page-addon-mod-quiz-player');
    const quiz = site.rows(quizzes).get(WIND);

    quiz.timelimit = 14;
    finishAttempt(site, startAttempt(site, site.users.first({ username: 'student' })!, quiz));
    for (const name of [
        'get_quiz_required_qtypes',
        'get_user_best_grade',
        'get_combined_review_options',
        'get_quiz_feedback_for_grade',
    ]) {
        site.faults.set(`mod_quiz_${name}`, { status: 500 });
    }
    await app.openAs('student', `/main/home/mod_quiz/3/${getModuleId('quiz', WIND)}`);
    await expect(page.getByText('Attempt 1', { exact: true })).toBeVisible();
    await page.getByRole('button', { name: 'Try again' }).click();
    await page.locator('ion-modal').getByRole('button', { name: 'Start attempt' }).click();

    await expect(player.getByText(/^00:00:/)).toBeVisible();
    // The attempt began with 14 seconds. When they are up, the app has to learn the new limit: 900
    // minus 14 leaves 886 seconds, or 14 minutes and 46, which is why the timer then starts with
    // 00:14.
    quiz.timelimit = 900;
    await expect(player.getByText(/^00:14:/)).toBeVisible({ timeout: 40_000 });
    expect(getAttempts(site, WIND).map(([state]) => state)).toEqual(['finished', 'inprogress']);
});

test('Who looks elsewhere at the end of an attempt finds no old summary, and can make another one', async ({
    app,
    site,
}) => {
    const { page } = app;
    const player = page.locator('page-addon-mod-quiz-player');
    const handIn = player.getByRole('button', { name: 'Hand in' });
    const openSummary = async (): Promise<void> => {
        await player.getByRole('button', { name: 'Questions' }).click();
        await page.locator('ion-modal').getByText('Check your answers').click();
    };

    // Where the menu stays beside the attempt.
    await page.setViewportSize({ width: 1200, height: 800 });
    await startQuiz(app, WIND);
    await openSummary();
    await expect(handIn).toBeVisible();
    // Coming back to the tab makes the player load the attempts again. As that fails, the summary
    // from before has to go too, or its button would offer to hand in an attempt whose state is
    // unknown.
    site.faults.set('mod_quiz_get_user_attempts', { status: 503 });
    await page.getByRole('tab', { name: 'My courses' }).click();
    await page.getByRole('tab', { name: 'Home' }).first().click();
    await expect(player.getByRole('button', { name: 'Try again' })).toBeVisible();
    await expect(handIn).toHaveCount(0);
    site.faults.clear();
    await player.getByRole('button', { name: 'Try again' }).click();

    await openSummary();
    site.faults.set('mod_quiz_process_attempt', { delay: 4000, times: 1 });
    await handIn.click();
    await page.getByRole('alertdialog').getByRole('button', { name: 'Hand in' }).click();
    await page.getByRole('tab', { name: 'My courses' }).dispatchEvent('click');
    await expect.poll(() => getAttempts(site, WIND).map(([state]) => state)).toEqual(['finished']);
    await page.getByRole('tab', { name: 'Home' }).first().click();

    await player.getByRole('button', { name: 'Start attempt' }).click();
    await openSummary();
    await handIn.click();
    await page.getByRole('alertdialog').getByRole('button', { name: 'Hand in' }).click();
    await expect.poll(() => getAttempts(site, WIND).map(([state]) => state)).toEqual(['finished', 'finished']);
});

test('An exam goes on after a question could not be opened, and when the teacher has set a password since', async ({
    app,
    site,
}) => {
    const { page } = app;
    const player = page.locator('page-addon-mod-quiz-player');
    const form = page.locator('ion-modal');
    const quiz = site.rows(quizzes).get(EXAM);

    quiz.password = '';
    await startQuiz(app, EXAM);
    await form.getByRole('button', { name: 'Start attempt' }).click();
    await player.getByRole('radio', { name: 'Its drops are so small' }).check();
    await player.getByRole('textbox').fill('Air pressure');

    site.faults.set('mod_quiz_process_attempt', { status: 503 });
    await player.getByRole('button', { name: 'Questions' }).click();
    await form.getByRole('button', { name: 'Question 3' }).click();
    await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
    site.faults.clear();

    // The attempt was started before this password was set. Next therefore leads to the form
    // first, and the answers on the page have to survive the detour.
    quiz.password = 'nimbus';
    await player.getByRole('button', { name: 'Next' }).click();
    await form.getByRole('textbox', { name: 'Quiz password' }).fill('nimbus');
    await form.getByRole('button', { name: 'Start attempt' }).click();

    await expect(player.getByRole('radio', { name: 'Its drops are so small' })).toBeChecked();
    await expect(player.getByRole('textbox')).toHaveValue('Air pressure');
    expect(getAttempts(site, EXAM)).toEqual([['inprogress', '0', 'Air pressure']]);
    await player.getByRole('button', { name: 'Next' }).click();
    await expect(player.getByText('2 / ')).toBeVisible();
});

test('A picture that is gone keeps nobody from a quiz that can be downloaded', async ({ app, site }) => {
    const { page } = app;
    const player = page.locator('page-addon-mod-quiz-player');

    site.rows(quizzes).get(WALK).pages![0][1].text += '<img src="@@PLUGINFILE@@/gone.png" alt="The sky">';
    await startQuiz(app, WALK);
    await player.getByRole('radio', { name: 'All of it' }).check();
    await player.getByRole('button', { name: 'Next' }).click();
    await player.getByRole('textbox').first().fill('From the west');
});
