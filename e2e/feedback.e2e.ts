/*
 * Fills in feedback forms as a student and reads them as a teacher, with the connection, the app,
 * the site and the form itself changing in between. Answers pass through up to three places: the
 * fields, the storage of the device, and the rows of the demo site. The tests break the way
 * between two of them and then check that there is one response with the right values. Rows are
 * edited directly to play the teacher or another device, so it matters whether that happens before
 * or after the app has read the form.
 */
import { feedbackResponses, feedbacks } from '../demo-site/content/activities/feedback';
import { COURSES } from '../demo-site/content/courses';
import { STUDENT_ID } from '../demo-site/content/people';
import { expect, TABLET, test } from './kit/test';

test('People fill in a form without a connection, also after the phone ended the app, and it counts once', async ({
    app,
    site,
}) => {
    const form = (): ReturnType<typeof app.page.locator> => app.page.locator('page-addon-mod-feedback-form');
    const getResponses = () => site.rows(feedbackResponses).where({ feedback: 1, user: STUDENT_ID, isFinished: true });

    await app.openAs('student', '/main/home/mod_feedback/2/7001');
    await app.page.getByRole('button', { name: 'Information' }).click();
    await app.page.getByText('Download', { exact: true }).click();
    await expect(app.page.getByText('Last downloaded')).toBeVisible();
    await app.page.getByRole('button', { name: 'Close' }).click();

    await app.setOffline(true);
    await app.page.getByRole('button', { name: 'Answer the questions' }).click();
    await form().getByRole('button', { name: 'Next' }).click();
    await expect(form().getByRole('alert')).toHaveText('Required');
    await form().getByText('No', { exact: true }).click();
    await form().getByRole('button', { name: 'Next' }).click();

    // The answer decides what is asked next.
    await expect(form().getByText('How many kilometres')).toHaveCount(0);
    // Typed on a branch that is left again: with Previous and Yes this question is no longer
    // asked. The last check of the test makes sure that the text doesn't end up in the response.
    await form().getByRole('textbox').fill('A cold & <rain>');
    await form().getByRole('button', { name: 'Previous' }).click();
    await form().getByText('Yes', { exact: true }).click();
    await form().getByRole('button', { name: 'Next' }).click();
    await expect(form().getByText('What kept you at home?')).toHaveCount(0);
    await form().getByText('Herons', { exact: true }).click();
    await form().getByRole('textbox').fill('12');
    // The app is ended next, without a chance to save anything. What has not reached the storage
    // by then would be missing when the form opens again.
    await app.untilStored(1500);

    await app.kill();
    await app.open('/main/home/mod_feedback/2/7001');
    await app.page.getByRole('button', { name: 'Go on answering' }).click();
    await expect(form().getByRole('textbox')).toHaveValue('12');
    await expect(form().getByRole('checkbox', { name: 'Herons' })).toBeChecked();
    await form().getByRole('button', { name: 'Next' }).click();
    await form().getByRole('textbox', { name: 'One word for the day' }).fill('Wet');
    await form().getByRole('button', { name: 'Submit your answers' }).click();
    await expect(form().getByText('Your answers are on this device.')).toBeVisible();
    expect(getResponses()).toEqual([]);
    await app.takeScreenshot('feedback-offline');

    await app.setOffline(false);
    await app.open('/main/home/mod_feedback/2/7001');
    await expect(app.page.getByText('Done: Submit feedback')).toBeVisible({ timeout: 60_000 });
    expect(getResponses()).toHaveLength(1);
    // Values are kept by the id of the question and as strings. A choice is a number, not its
    // label: Yes arrives as '1' and Herons as '2', while typed answers such as '12' arrive as they
    // are.
    expect(getResponses()[0].values).toMatchObject({ 1002: '1', 1005: '2', 1006: '12', 1009: 'Wet' });
    expect(getResponses()[0].values[1007] ?? '').toBe('');
});

test.describe('On a tablet', () => {
    test.use(TABLET);

    test('A teacher sees what came out, each response, and who has not answered', async ({ app, site }) => {
        const { page } = app;

        // What can't be counted can be read all the same.
        site.faults.set('mod_feedback_get_analysis', { status: 500 });
        await app.openAs('teacher', '/main/home/mod_feedback/2/7001');
        await expect(page.getByText('Preview of the questions')).toBeVisible();
        await page.getByText('Submitted responses').click();
        await expect(page.locator('page-addon-mod-feedback-attempts').getByText('Aiko Tanaka')).toBeVisible();
        site.faults.clear();
        await page.getByRole('button', { name: 'Back' }).click();
        await page.getByRole('button', { name: 'Try again' }).click();
        await expect(page.getByRole('button', { name: 'Try again' })).toBeHidden();
        await app.openLink(`${site.url}/mod/feedback/analysis.php?id=7001`);
        // Has to read exactly as it was typed. Escaped twice it would show entities, and not
        // escaped at all the browser could take a part for markup.
        await expect(page.getByText('a < b & c')).toBeVisible();
        await app.expectAccessible();
        await app.takeScreenshot('feedback-analysis');

        await page.getByRole('tab', { name: 'Overview' }).click();
        await page.getByText('Submitted responses').click();
        await page.locator('page-addon-mod-feedback-attempts').getByText('Aiko Tanaka').click();
        await expect(page.locator('page-addon-mod-feedback-attempt').getByText('a < b & c')).toBeVisible();
        await app.expectAccessible();

        await page.getByRole('button', { name: 'Back' }).click();
        // The apostrophe may be the typographic or the straight one, and either will do.
        await page.getByText('Who hasn’t answered').or(page.getByText("Who hasn't answered")).click();
        await expect(page.getByText('People without a response: 7')).toBeVisible();
        await app.expectAccessible();

        await page.getByRole('button', { name: 'Back' }).click();
        await page.getByText('Preview of the questions').click();
        await expect(page.getByText('What kept you at home?')).toBeVisible();
        await app.expectAccessible();
    });
});

test('What another device has answered is replaced on purpose only, and what was half-written stays', async ({
    app,
    site,
}) => {
    const form = (): ReturnType<typeof app.page.locator> => app.page.locator('page-addon-mod-feedback-form');
    const begin = () => app.page.getByRole('button', { name: 'Answer the questions' }).click();
    const responses = site.rows(feedbackResponses);

    const feedback = site.rows(feedbacks).get(2);
    // The page break gives this form a second page, and with it the Next button that sends the
    // first page. It has to be there before the app reads the form.
    feedback.items.push({ typ: 'pagebreak' }, { typ: 'textfield', name: 'A last word' });
    feedback.publishstats = true;
    await app.openAs('student', '/main/home/mod_feedback/2/7002');
    await begin();
    await form().getByRole('textbox').first().fill('Meetings');
    await app.page.waitForTimeout(1500);
    await app.kill();

    await app.open('/main/home/mod_feedback/2/7002');
    await begin();
    await form().getByRole('textbox').nth(1).fill('7');
    await form().getByRole('button', { name: 'Back' }).click();
    await app.page.getByRole('button', { name: 'OK' }).click();
    await begin();
    // Neither the end of the app nor leaving the form through the dialog may cost the text that
    // was stored before.
    await expect(form().getByRole('textbox').first()).toHaveValue('Meetings');

    // Plays the other device: an unfinished response of the same student, changed just now, with
    // another answer to the first question. Moodle counts in seconds, hence the division by 1000.
    // The row is kept in onSite to see below that Next has not overwritten it.
    const onSite = responses.add({
        ...{ feedback: 2, user: STUDENT_ID, isFinished: false, timemodified: Math.floor(Date.now() / 1000), page: 0 },
        values: { 2001: 'A long story' },
    });
    await form().getByRole('button', { name: 'Next' }).click();
    await expect(app.page.getByText('A long story')).toBeVisible();
    await app.expectAccessible();
    await app.takeScreenshot('feedback-newer');
    expect(onSite.values).toEqual({ 2001: 'A long story' });
    await app.page.getByRole('button', { name: 'Replace what is on the site' }).click();
    await form().getByRole('textbox', { name: 'A last word' }).fill('Bye');
    await form().getByRole('button', { name: 'Submit your answers' }).click();
    await expect(form().getByText('Your answers have been submitted.')).toBeVisible();
    // One response and not two: the answers from this device have taken the place of 'A long
    // story'.
    expect(responses.where({ feedback: 2 }).map(({ values }) => values[2001])).toEqual(['Meetings']);

    // Nobody sees it before they have answered.
    await form().getByRole('button', { name: 'Analysis' }).click();
    await expect(app.page.getByRole('tab', { name: 'Analysis' })).toHaveAttribute('aria-selected', 'true');
});

test('Answers that the site refuses are in their form again, with the reason, and nobody else on the phone sees them', async ({
    app,
    site,
}) => {
    const { page } = app;
    const form = page.locator('page-addon-mod-feedback-form');
    const hours = form.getByRole('textbox').nth(1);
    // The second question, for hours. Its presentation holds the lowest and the highest number
    // with a bar between them, so '0|40' below makes the 50 that is already waiting too large.
    const [, question] = site.rows(feedbacks).get(2).items;
    const responses = site.rows(feedbackResponses);

    await app.openAs('student', '/main/home/mod_feedback/2/7002/form');
    await form.getByRole('textbox').first().fill('Meetings');
    // Key by key: the field must not rewrite a number that is half typed.
    await hours.pressSequentially('-0.5', { delay: 100 });
    await expect(hours).toHaveValue('-0.5');
    await hours.fill('50');
    await app.setOffline(true);
    await form.getByRole('button', { name: 'Submit your answers' }).click();
    await expect(form.getByText('Your answers are on this device.')).toBeVisible();
    await form.getByRole('button', { name: 'Continue' }).click();

    // The teacher changes the form meanwhile, on the same phone.
    question.presentation = '0|40';
    // Keeps the answers waiting on the phone while the teacher signs in. A 503 is no refusal, so
    // the app may not give them back yet, nor may the teacher's form show them.
    site.faults.set('mod_feedback_process_page', { status: 503 });
    await app.setOffline(false);
    await app.open('/main/home/dashboard');
    await page.getByRole('button', { name: 'User account' }).click();
    await page.getByText('Add account').click();
    await app.fillSignIn('teacher');
    await app.open('/main/home/mod_feedback/2/7002/form');
    await expect(form.getByText('(0 - 40)')).toBeVisible();
    await expect(hours).toHaveValue('');
    site.faults.clear();

    await app.open('/main/home/dashboard');
    await page.getByRole('button', { name: 'User account' }).click();
    await page.getByText('Switch account').click();
    await page.getByText('Maya Okafor').click();
    // Back in the student's account the app sends what is waiting, and the site turns it down
    // because 50 is above 40. Show leads to the form, which must still hold the 50 beside the
    // reason.
    await page.getByRole('alertdialog').getByRole('button', { name: 'Show' }).click({ timeout: 60_000 });
    await expect(form.getByText('Number out of range')).toBeVisible();
    await expect(hours).toHaveValue('50');
    await app.takeScreenshot('feedback-refused');
    await hours.fill('5');

    // Who still reads that all is done has them back at once.
    await app.setOffline(true);
    await form.getByRole('button', { name: 'Submit your answers' }).click();
    await expect(form.getByText('Your answers are on this device.')).toBeVisible();
    // A refusal for any reason, and only once. The form still says that the answers are on the
    // device and has to turn back into one that can be edited; the next submission gets through.
    site.faults.set('mod_feedback_process_page', { errorcode: 'locked', message: 'Not now.', times: 1 });
    await app.setOffline(false);
    await page.getByRole('alertdialog').getByRole('button', { name: 'Close' }).click({ timeout: 60_000 });
    await expect(form.getByText('Not now.')).toBeVisible();
    await form.getByRole('button', { name: 'Submit your answers' }).click();
    await expect(form.getByText('Your answers have been submitted.')).toBeVisible();
    expect(responses.where({ feedback: 2 })).toEqual([
        expect.objectContaining({ user: STUDENT_ID, values: { 2001: 'Meetings', 2002: '5' } }),
    ]);
});

test('Ten pages on a train whose connection comes and goes make one response, and it is whole', async ({
    app,
    site,
}) => {
    const { page } = app;
    const form = page.locator('page-addon-mod-feedback-form');

    site.rows(feedbacks).get(3).course = COURSES.wetlands;
    // From the days when the form was longer.
    await app.openAs('student', '/main/home/mod_feedback/2/7003/form?page=12');

    for (let index = 0; index < 10; index++) {
        await expect(form.getByText(`${index * 10 + 1}. I learned something`)).toBeVisible();
        // Pages 2, 5 and 8 are answered offline, and so is the last one, 9. The connection is thus
        // back after pages 2 and 5, but the final two pages are both still waiting on the device
        // when the form ends.
        await app.setOffline(index % 3 === 2 || index === 9);
        await form
            .getByRole('radiogroup', { name: `${index * 10 + 1}. I learned something` })
            .getByText('A lot')
            .click();
        await form.getByRole('button', { name: index === 9 ? 'Submit your answers' : 'Next' }).click();
    }
    await expect(form.getByText('Your answers are on this device.')).toBeVisible();

    // Whose page is refused reads those after it again before the form ends.
    site.faults.set('mod_feedback_process_page', { errorcode: 'locked', message: 'Not now.', times: 1 });
    await app.setOffline(false);
    await page.getByRole('alertdialog').getByRole('button', { name: 'Close' }).click({ timeout: 60_000 });
    await expect(form.getByText('Not now.')).toBeVisible();
    await form.getByRole('button', { name: 'Next' }).click();
    // One Next leads to question 91, so the refused page was the one with 81, the first of the two
    // that were waiting. The page after it must not have been sent past the refusal, or the
    // response would be finished without page 8.
    await expect(form.getByText('91. I learned something')).toBeVisible();
    expect(site.rows(feedbackResponses).where({ feedback: 3, isFinished: true })).toEqual([]);
    await form.getByRole('button', { name: 'Submit your answers' }).click();
    await expect(form.getByText('Your answers have been submitted.')).toBeVisible();

    const responses = site.rows(feedbackResponses).where({ feedback: 3, user: STUDENT_ID });
    expect(responses.map(({ isFinished }) => isFinished)).toEqual([true]);
    // 'A lot' is stored as '3', and each of the ten pages got it once. A page lost on the way
    // would make the number smaller.
    expect(Object.values(responses[0].values).filter(value => value === '3')).toHaveLength(10);
});

test('Who has to show that he is a person does so again after a refusal, and needs a connection', async ({
    app,
    site,
}) => {
    const { page } = app;
    const form = page.locator('page-addon-mod-feedback-form');
    const submit = form.getByRole('button', { name: 'Submit your answers' });
    const feedback = site.rows(feedbacks).get(2);
    const responses = site.rows(feedbackResponses);

    feedback.items.push({ typ: 'captcha', required: true, otherdata: JSON.stringify(['', '', '', 'the-public-key']) });
    // Answers the request for the reCAPTCHA script with the source of offerCaptcha, wrapped so
    // that it runs at once. Only its text reaches the browser, so the function can't use anything
    // from outside its own body. The route has to be in place before the app opens the form.
    await page.route('https://www.google.com/recaptcha/**', route =>
        route.fulfill({ contentType: 'text/javascript', body: `(${offerCaptcha.toString()})()` }),
    );
    await app.openAs('student', '/main/home/mod_feedback/2/7002/form');
    await form.getByRole('button', { name: 'I am a person: the-public-key' }).click();

    // The teacher has just changed the form.
    feedback.items[0].required = true;
    // The app read the form before the question became required and so sends it without complaint.
    // It is the site that refuses, after the answer to the captcha has been used.
    await submit.click();
    await page.getByText('An answer is required').waitFor();
    await page.getByRole('button', { name: 'OK' }).click();

    const wish = form.getByRole('textbox').first();
    await wish.fill('Meetings');
    await app.setOffline(true);
    await expect(submit).toBeDisabled();
    await expect(form.getByText('which needs a connection')).toBeVisible();
    await app.setOffline(false);
    // The first answer to the captcha must not be sent again after the refusal. The form therefore
    // asks for it itself, and submits only after another tap on the button.
    await submit.click();
    await expect(form.getByRole('alert')).toHaveText('Required');
    await form.getByRole('button', { name: 'I am a person' }).click();
    await submit.click();
    await expect(form.getByText('Your answers have been submitted.')).toBeVisible();
    expect(responses.where({ feedback: 2 })).toEqual([expect.objectContaining({ isFinished: true })]);
});

/** The service that tells people from programs, as far as the app sees it. Runs in the page. */
function offerCaptcha(): void {
    interface Options {
        sitekey: string;
        callback(answer: string): void;
    }

    // Makes each answer a new one: the first tap gives 'answer 1', the next 'answer 2'.
    let count = 0;
    Object.assign(window, {
        grecaptcha: {
            ready: (callback: () => void) => callback(),
            reset: () => undefined,
            // Draws a plain button in place of the real widget. The site key in its text lets the
            // test see that the app has found the key in otherdata, and a tap hands over an answer
            // at once.
            render(container: HTMLElement, { sitekey, callback }: Options): number {
                const button = document.createElement('button');
                button.textContent = `I am a person: ${sitekey}`;
                button.onclick = () => callback(`answer ${++count}`);
                container.append(button);

                return 0;
            },
        },
    });
}
