/*
 * Plays homework and grading through the app's screens while the connection, the session or the
 * site's data changes underneath. The demo site's tables are within reach of each test, which
 * reads them to see what has arrived and writes to them to act as somebody else, such as a teacher
 * or a second device. The recurring order is to load a page online, cut the connection, work,
 * check what the screen says, then reconnect and poll the table. Sending happens in the
 * background, hence the long timeouts on those polls.
 */
import { assignGrades, submissions } from '../demo-site/content/activities/assign';
import { files } from '../demo-site/content/files';
import { fullName, STUDENT_ID, TEACHER_ID } from '../demo-site/content/people';
import { getModuleId } from '../demo-site/kit/activities';
import { ASSIGN_AREAS, getArea } from '../demo-site/kit/assign';
import { now } from '../demo-site/kit/clock';
import { expect, test } from './kit/test';

const GERMAN = 7;
/**
 * These three are the assignments' own ids, as the rows hold them in `assignment`. Paths in the
 * app need the module id instead, which getPath looks up.
 */
const POSTCARD = 21;
const TEN_MINUTES = 25;
const RECIPE = 26;
const getPath = (assignment: number): string => `/main/home/mod_assign/${GERMAN}/${getModuleId('assign', assignment)}`;

test('A student writes homework on the train and hands it in, and reads later what the teacher says @long', async ({
    app,
    site,
}) => {
    const { page } = app;
    const screen = page.locator('addon-mod-assign-index');
    const form = page.locator('page-addon-mod-assign-edit');

    await app.openAs('student', getPath(RECIPE));
    await expect(screen.getByText('Nothing handed in')).toBeVisible();
    await expect(screen.getByText('Words for cooks.pdf')).toBeVisible();
    await app.expectAccessible();

    // The assignment has to be on the screen before this, since from here on the app has only what
    // it has already loaded.
    await app.setOffline(true);
    await screen.getByRole('button', { name: 'Begin your submission' }).click();
    await form.getByRole('textbox').first().fill('Drei Eier, und viel Geduld.');
    // The wait starts before the clicks and is awaited after them. Awaited here, it would block
    // for ever; started later, it could miss the event.
    const chooser = page.waitForEvent('filechooser');
    await form.getByRole('button', { name: 'Add a file' }).click();
    await page.getByText('Choose a file').click();
    await (await chooser).setFiles({ name: 'Rezept.txt', mimeType: 'text/plain', buffer: Buffer.from('Eier') });
    await expect(form.getByText('Rezept.txt')).toBeVisible();
    await app.expectAccessible();
    await app.takeScreenshot('assign-edit');
    await form.getByRole('button', { name: 'Save' }).last().click();

    await expect(screen.getByText('Draft, not submitted')).toBeVisible();
    await expect(screen.getByText('Drei Eier, und viel Geduld.')).toBeVisible();
    // The first attempt is made without ticking the statement, and must be stopped by the message.
    // The dialog has to be gone before the checkbox below can be clicked.
    await screen.getByRole('button', { name: 'Submit for grading' }).click();
    await page.getByText('Please accept the statement first.').waitFor();
    await page.getByRole('button', { name: 'OK', exact: true }).click();
    await expect(page.getByRole('alertdialog')).toBeHidden();
    await screen.getByRole('checkbox', { name: 'This is my own work.' }).click();
    await screen.getByRole('button', { name: 'Submit for grading' }).click();
    // This OK confirms the submission, unlike the one above, which only closed the message.
    await page.getByRole('button', { name: 'OK', exact: true }).click();
    await expect(screen.getByText('It will be submitted for grading')).toBeVisible();
    await app.expectAccessible();
    await app.takeScreenshot('assign-waiting');
    // Either no row or a row with an empty text will do: both show that nothing written offline
    // has reached the site.
    expect(site.rows(submissions).first({ assignment: RECIPE, user: STUDENT_ID })?.text ?? '').toBe('');

    await app.setOffline(false);
    // Status and text are compared together, so a draft that was sent but not handed in does not
    // pass. The text typed into the editor arrives wrapped in a paragraph.
    await expect
        .poll(() => site.rows(submissions).first({ assignment: RECIPE, user: STUDENT_ID }), { timeout: 60_000 })
        .toMatchObject({ status: 'submitted', text: '<p>Drei Eier, und viel Geduld.</p>' });
    await expect(screen.getByText('Not sent yet')).toHaveCount(0);
    expect(site.rows(files).all.filter(({ filename }) => filename === 'Rezept.txt')).not.toEqual([]);

    // The grade goes straight into the table, so the app hears nothing of it until the page is
    // refreshed by hand below.
    site.rows(assignGrades).add({
        assignment: RECIPE,
        user: STUDENT_ID,
        attempt: 0,
        grader: TEACHER_ID,
        grade: 9,
        comment: '<p>Und wie viel Mehl?</p>',
        timecreated: now(),
        timemodified: now(),
    });
    await page.getByRole('button', { name: 'Information' }).click();
    await page.getByText('Refresh', { exact: true }).click();
    await expect(screen.getByText('Und wie viel Mehl?')).toBeVisible();
    await app.takeScreenshot('assign-feedback');
});

test('What a laptop has saved meanwhile is not replaced without a question, and nothing that was written gets lost @long', async ({
    app,
    site,
}) => {
    const { page } = app;
    const screen = page.locator('addon-mod-assign-index');
    const form = page.locator('page-addon-mod-assign-edit');
    // Looks the row up at each use, so that later checks see its present values. The row must
    // already exist when the laptop's change is written below, since Object.assign throws on
    // undefined.
    const getSubmission = () => site.rows(submissions).first({ assignment: RECIPE, user: STUDENT_ID })!;
    const save = (): Promise<void> => form.getByRole('button', { name: 'Save' }).last().click();

    await app.openAs('student', getPath(RECIPE));
    const begin = screen.getByRole('button', { name: 'Begin your submission' });
    await expect(begin).toBeVisible();
    await app.setOffline(true);
    await begin.click();
    await form.getByRole('textbox').first().fill('Im Zug geschrieben.');
    await save();
    await expect(screen.getByText('Im Zug geschrieben.')).toBeVisible();
    // Plays the laptop's save while the app is offline. The time lies 60 ahead of now, so it is
    // clearly later than anything the app saw when it loaded the page, however fast the test runs.
    Object.assign(getSubmission(), { text: '<p>Vom Laptop.</p>', status: 'draft', timemodified: now() + 60 });
    await app.setOffline(false);

    // Back online, the app has to ask instead of sending. Show leads to the form, which must still
    // hold the sentence from the train.
    await page.getByRole('alertdialog').getByRole('button', { name: 'Show' }).click({ timeout: 60_000 });
    await expect(form.getByText('It has been changed on the site since.')).toBeVisible();
    await expect(form.getByRole('textbox').first()).toHaveText('Im Zug geschrieben.');
    await app.expectAccessible();
    // The laptop adds a file as well, after the form has been opened again, so the form cannot
    // know of it until the next save brings the newer version in.
    site.files.add({
        ...getArea({ id: RECIPE }, ASSIGN_AREAS.FILES, getSubmission().id),
        ...{ filepath: '/', filename: 'Laptop.txt', timemodified: now(), content: Buffer.from('Mehl') },
    });
    await save();
    await expect(page.locator('core-newer-version').getByText('Vom Laptop.')).toBeVisible();
    await page.getByRole('button', { name: 'Go on editing' }).click();
    // Only the text is the user's own.
    await expect(form.getByText('Laptop.txt')).toBeVisible();
    // Two saves have been tried by now, one offline and one online, and neither may have touched
    // the laptop's text.
    expect(getSubmission().text).toBe('<p>Vom Laptop.</p>');

    await form.getByRole('textbox').first().fill('Vom Laptop, und im Zug geschrieben.');
    await save();
    // Only this explicit choice lets the text on the site be overwritten. The laptop's file must
    // survive it, which the last line checks.
    await page.getByRole('button', { name: 'Replace what is on the site' }).click();
    await expect(screen.getByText('Vom Laptop, und im Zug geschrieben.')).toBeVisible();
    await expect(screen.getByText('Not accepted by the site')).toHaveCount(0);
    expect(getSubmission().text).toBe('<p>Vom Laptop, und im Zug geschrieben.</p>');
    await expect(screen.getByText('Laptop.txt')).toBeVisible();
});

test('Who writes against the clock goes on when the connection is lost, also after a restart and in another tab', async ({
    app,
    site,
}) => {
    const { page } = app;
    const text = page.locator('page-addon-mod-assign-edit').getByRole('textbox').first();

    await app.openAs('student', getPath(TEN_MINUTES));
    await page.getByRole('button', { name: 'Begin your submission' }).click();
    // The first button only opens a dialog; the work begins with this second one.
    await page.getByRole('alertdialog').getByRole('button', { name: 'Begin' }).click();
    await expect(text).toBeVisible();
    await app.setOffline(true);
    // Reloading without a connection stands for the restart: the text field has to come back with
    // no help from the site.
    await page.reload();
    await text.fill('Am Samstag war Markt.');
    await page.getByRole('button', { name: 'Save' }).last().click();
    await expect(page.getByText('Am Samstag war Markt.')).toBeVisible();

    // What was saved is handed in, although more was begun.
    await page.getByRole('button', { name: 'Edit your submission' }).click();
    // This longer text is typed but never saved. The site must therefore receive the earlier
    // sentence, while the field keeps the longer one.
    await text.fill('Am Samstag war Markt, und');
    await page.setViewportSize({ width: 1024, height: 768 });
    // Leaves the form by way of another tab of the app, without closing it or saving.
    await page.getByRole('tab', { name: 'My courses' }).click();
    await app.setOffline(false);
    // The comparison is exact, so the unsaved words would make it fail. Until a row exists the
    // value is undefined and the poll goes on.
    await expect
        .poll(() => site.rows(submissions).first({ assignment: TEN_MINUTES, user: STUDENT_ID })?.text, {
            timeout: 60_000,
        })
        .toBe('<p>Am Samstag war Markt.</p>');
    await page.getByRole('tab', { name: 'Home' }).click();
    await expect(text).toHaveText('Am Samstag war Markt, und');
});

test('Who has to sign in again while writing homework finds everything there afterwards', async ({ app, site }) => {
    const { page } = app;
    const form = page.locator('page-addon-mod-assign-edit');
    const text = form.getByRole('textbox').first();

    await app.openAs('student', getPath(RECIPE));
    await page.getByRole('button', { name: 'Begin your submission' }).click();
    await text.fill('Drei Eier.');
    const chooser = page.waitForEvent('filechooser');
    await form.getByRole('button', { name: 'Add a file' }).click();
    await page.getByText('Choose a file').click();
    await (await chooser).setFiles({ name: 'Ei.txt', mimeType: 'text/plain', buffer: Buffer.from('Ei') });
    await expect(form.getByText('Ei.txt')).toBeVisible();
    // The tokens expire only after the file is shown in the form, so that text and attachment are
    // both in place when the app is turned away.
    site.sessions.expireTokens();
    // The app tells the site that somebody is back.
    await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
    await page.getByRole('textbox', { name: 'Password' }).fill('learn');
    await page.getByRole('button', { name: 'Sign in', exact: true }).click();

    // Save was never pressed and the page was not opened again, so both can only come from what
    // the app kept through the sign-in.
    await expect(text).toHaveText('Drei Eier.');
    await expect(form.getByText('Ei.txt')).toBeVisible();
});

test('A teacher grades on the way home without a connection, and the site has every grade in the evening @long', async ({
    app,
    site,
}) => {
    const { page } = app;
    const list = page.locator('page-addon-mod-assign-submission-list');
    // The one before stays until the next has come in.
    const review = page.locator('page-addon-mod-assign-submission-review').last();
    // Gives one line for each grade, with the name in place of the user's id. Sorting makes the
    // comparisons independent of the order of the rows.
    const getGrades = (): string[] =>
        site
            .rows(assignGrades)
            .where({ assignment: POSTCARD })
            .map(({ user, grade, comment }) => `${fullName(site.users.get(user))}: ${grade} ${comment}`)
            .sort();
    const writeComment = (text: string): Promise<void> => review.getByRole('textbox', { name: 'Comments' }).fill(text);

    await app.openAs('teacher', getPath(POSTCARD));
    await expect(page.getByText('Needs grading')).toBeVisible();
    await page.getByRole('button', { name: 'Information' }).click();
    await page.getByText('Download', { exact: true }).click();
    // The download must be complete before the connection goes, because the submissions opened
    // below are read offline.
    await expect(page.getByText('Last downloaded')).toBeVisible({ timeout: 60_000 });
    await page.getByRole('button', { name: 'Close' }).click();
    // Taken before any grading, this is what the site must still hold as long as the teacher is
    // offline.
    const before = getGrades();

    await app.setOffline(true);
    await page.getByText('Needs grading').click();
    await expect(list.getByText('Changed after grading')).toBeVisible();
    await app.expectAccessible();
    await app.takeScreenshot('assign-list');
    await list.getByText('Aiko Tanaka').click();
    await expect(review.getByText('Es regnet.')).toBeVisible();
    await expect(review.getByRole('button', { name: 'Comments' })).toBeVisible();
    await app.expectAccessible();
    await review.getByRole('tab', { name: 'Grade' }).click();
    await review.getByRole('textbox', { name: 'Grade out of 10' }).fill('7.5');
    await writeComment('Und der Fluss?');
    await app.expectAccessible();
    await app.takeScreenshot('assign-grading');
    await review.getByRole('button', { name: 'Save', exact: true }).click();
    await expect(list.getByText('Not sent yet')).toHaveCount(1);

    // Opens one student only to step on to the next from there. The comment below therefore
    // belongs to the second one, and the first keeps the grade he had.
    await list.getByText('Jonas Weber').click();
    await review.getByRole('button', { name: 'Next' }).click();
    await expect(review.getByText('Ich sehe eine Bäckerei')).toBeVisible();
    await review.getByRole('tab', { name: 'Grade' }).click();
    // Only a comment is written here and the grade is left empty, which the site later shows as
    // -1.
    await writeComment('Bitte einen Satz mehr.');
    await review.getByRole('button', { name: 'Save', exact: true }).click();
    await expect(list.getByText('Not sent yet')).toHaveCount(2);
    // Both saved grades are waiting on the device: the list counts two, the site none.
    expect(getGrades()).toEqual(before);

    // Who is looking at a grade may be about to change it.
    await list.getByText('Aiko Tanaka').click();
    await expect(review.getByText('Es regnet.')).toBeVisible();
    await app.setOffline(false);
    // The order matters: once the other student's grade has arrived, sending has evidently run,
    // and only then does the absence of the open one show that it was held back.
    await expect.poll(() => getGrades().join(), { timeout: 60_000 }).toContain('Priya Raman');
    expect(getGrades().join()).not.toContain('Aiko Tanaka');
    await page.getByRole('button', { name: 'Back', exact: true }).last().click();
    // Leaving the review above lets the held grade go. The expected list is in sorted order, so it
    // holds only while the names in `before` fall between the two new ones.
    await expect
        .poll(getGrades, { timeout: 15_000 })
        .toEqual([
            'Aiko Tanaka: 7.5 <p>Und der Fluss?</p>',
            ...before,
            'Priya Raman: -1 <p>Bitte einen Satz mehr.</p>',
        ]);
    // The list shows what needs grading: the student just graded has dropped out, while the one
    // who was merely passed through is still there.
    await expect(list.getByText('Jonas Weber')).toBeVisible();
    await expect(list.getByText('Aiko Tanaka')).toHaveCount(0);

    // What he has changed since is worth the same grade.
    await list.getByText('Jonas Weber').click();
    await review.getByRole('tab', { name: 'Grade' }).click();
    // The fault works once, so the first save is refused and the second goes through. It is set
    // only after the waiting grades have been sent, or one of those would have used it up.
    site.faults.set('mod_assign_submit_grading_form', { errorcode: 'locked', times: 1 });
    await review.getByRole('button', { name: 'Save', exact: true }).click();
    await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
    // What was refused is still in sight.
    await review.getByRole('button', { name: 'Save', exact: true }).click();
    await expect(list.getByText('Jonas Weber')).toHaveCount(0);

    // A colleague has passed on the address, without the list that it was found in.
    await app.open(`${getPath(POSTCARD)}/submission/${site.users.first({ username: 'aiko' })?.id}`);
    await expect(review.getByText('Es regnet.')).toBeVisible();
});

test('A comment in two languages keeps both when it is edited offline in a downloaded assignment', async ({
    app,
    site,
}) => {
    const { page } = app;
    const review = page.locator('page-addon-mod-assign-submission-review');
    // Keeps the row itself, not a copy. The poll at the end relies on the site changing this same
    // object when the new comment comes in.
    const grade = site.rows(assignGrades).first({ assignment: POSTCARD })!;
    grade.comment =
        '<p><span lang="en" class="multilang">Good.</span><span lang="de" class="multilang">Gut.</span></p>';

    // The comment has to be replaced before the app first loads the assignment, so that the
    // download contains both languages.
    await app.openAs('teacher', getPath(POSTCARD));
    await page.getByRole('button', { name: 'Information' }).click();
    await page.getByText('Download', { exact: true }).click();
    await expect(page.getByText('Last downloaded')).toBeVisible({ timeout: 60_000 });
    await page.getByRole('button', { name: 'Close' }).click();

    await app.setOffline(true);
    await app.go(`${getPath(POSTCARD)}/submission/${grade.user}`);
    await review.getByRole('tab', { name: 'Grade' }).click();
    await review.getByRole('textbox', { name: 'Comments' }).click();
    // Typed at the cursor, because fill would replace the whole comment and with it the text that
    // is to be kept.
    await page.keyboard.type(' Bravo!');
    await review.getByRole('button', { name: 'Save', exact: true }).click();
    await app.setOffline(false);
    await expect.poll(() => grade.comment, { timeout: 60_000 }).toContain('Bravo!');
    // Both languages must still be there, in their order. The pattern leaves open where the new
    // word was put.
    expect(grade.comment).toMatch(/Good\..*Gut\./);
});
