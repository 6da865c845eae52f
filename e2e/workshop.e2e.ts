/*
 * Works through the workshop pages of the app as a learner or a teacher, and changes or reads the
 * demo site's tables directly for the other side. A test puts rows or a phase on the site, acts in
 * the app, waits for what the page shows, and then compares the site's rows. That order matters: a
 * page has to be opened or refreshed after a change on the site, and the site's rows are read once
 * the app has shown that it is done or with a poll. Work without a connection relies on a download
 * made before.
 */
import { workshopAssessments, workshops, workshopSubmissions } from '../demo-site/content/activities/workshop';
import { STUDENT_ID } from '../demo-site/content/people';
import { AddonModWorkshopPhase } from '../src/core/site-protocol/workshop';
import type { App } from './kit/app';
import { expect, TABLET, test } from './kit/test';

/**
 * The last digits agree with the ids in the site's tables: 23002 is opened for workshop 2, 23006
 * for workshop 6 and 23007 for workshop 7. A path and the rows changed for it have to be kept in
 * step.
 */
const FIELD_BOOK = '/main/home/mod_workshop/2/23002';
const LETTERS = '/main/home/mod_workshop/2/23003';
const MAPS = '/main/home/mod_workshop/2/23007';
const POEMS = '/main/home/mod_workshop/2/23006';
const SOUNDS = '/main/home/mod_workshop/2/23008';

/**
 * Expects the page of a workshop to be open already. It waits for the date of the download before
 * it closes the panel, because callers cut the connection right afterwards and would otherwise
 * interrupt it.
 */
async function download({ page }: App): Promise<void> {
    await page.getByRole('button', { name: 'Information' }).click();
    await page.getByText('Download', { exact: true }).click();
    await expect(page.getByText('Last downloaded')).toBeVisible();
    await page.getByRole('button', { name: 'Close' }).click();
}

test('A learner hands in work and assesses that of two others on the way, and the site gets all of it once @long', async ({
    app,
    site,
}) => {
    // Starts from the list in which the title stands, and saves twice: first with one answer of
    // two and no feedback, to see the form refuse, then complete. The form going away is the sign
    // that the work was accepted, with or without a connection.
    const assess = async (title: string, feedback: string): Promise<void> => {
        const form = app.page.locator('addon-mod-workshop-assessment-strategy');

        await app.page.getByText(title).click();
        await form.getByText('All of it: who, where and when.').click();
        await form.getByRole('button', { name: 'Save the assessment' }).click();
        // A list of texts has to match in number and order, so this also proves that the question
        // already answered raises no complaint.
        await expect(form.getByRole('alert')).toHaveText(['Please choose one.', 'Please write something here.']);
        await form.getByText('Not yet.').click();
        await form.getByRole('textbox').fill(feedback);
        await form.getByRole('button', { name: 'Save the assessment' }).click();
        await expect(form).toHaveCount(0);
    };
    // Queries the table again at each call, so that it can be polled while the app is sending.
    const getOwn = () => site.rows(workshopAssessments).where({ reviewer: 2 }).slice(0, 2);

    await app.openAs('student', FIELD_BOOK);
    await download(app);
    await app.go(LETTERS);
    await download(app);
    // From here until the connection is back, pages come from the device. Both workshops had to be
    // downloaded before this.
    await app.setOffline(true);

    await assess('News from the reeds', 'More wind, please.');
    await assess('To the toad under the stairs', 'I hear it too.');
    await expect(app.page.getByText('Not sent yet')).toHaveCount(2);
    await app.expectAccessible();

    await app.open(FIELD_BOOK);
    await app.page.getByRole('button', { name: 'Hand in your work' }).click();
    const form = app.page.locator('page-addon-mod-workshop-edit');
    await form.getByRole('textbox', { name: 'Title' }).fill('Morning');
    await form.getByRole('textbox', { name: 'Your text' }).fill('Mist, then geese.');
    await form.getByRole('button', { name: 'Add a file' }).click();
    // The wait has to begin before the click. Begun afterwards, it could miss the event and run
    // into its timeout.
    const chooser = app.page.waitForEvent('filechooser');
    await app.page.getByText('Choose a file').click();
    await (await chooser).setFiles({ name: 'mist.txt', mimeType: 'text/plain', buffer: Buffer.from('grey') });
    await expect(form.getByText('mist.txt')).toBeVisible();

    await form.getByRole('button', { name: 'Save' }).click();
    await expect(app.page.getByText('Not sent yet')).toBeVisible();
    // Both assessments are still empty on the site, so what the app shows as done is really
    // waiting on the device.
    expect(getOwn()).toMatchObject([{ answers: [] }, { answers: [] }]);

    // Ends the app while everything is still unsent. What waits has to come back from storage, as
    // nothing in memory survives.
    await app.kill();
    await app.open(FIELD_BOOK);
    await expect(app.page.getByText('Not sent yet')).toBeVisible();
    await app.setOffline(false);
    // Nothing is tapped after the connection returns: the app has to send by itself, which may
    // take a while. Plain text typed into the form arrives as a paragraph of HTML.
    await expect
        .poll(() => getOwn().map(({ feedback }) => feedback), { timeout: 60_000 })
        .toEqual(['<p>More wind, please.</p>', '<p>I hear it too.</p>']);
    await expect.poll(() => site.rows(workshopSubmissions).where({ workshop: 2 }).length).toBe(1);
    await expect(app.page.getByText('Not sent yet')).toHaveCount(0);
    // In the order of the questions: "All of it" was chosen for the first and is stored as level
    // 3, "Not yet." for the second as level 1.
    expect(getOwn()[0].answers).toEqual([{ level: 3 }, { level: 1 }]);
    // The list must have exactly one entry, so a second copy of the work would fail here, even if
    // it came after the poll had seen one.
    expect(site.rows(workshopSubmissions).where({ workshop: 2 })).toMatchObject([
        { title: 'Morning', content: '<p>Mist, then geese.</p>' },
    ]);
    expect(site.files.where({ filearea: 'submission_attachment', filename: 'mist.txt' })).toHaveLength(1);
});

test.describe('On a tablet', () => {
    test.use(TABLET);

    test('A teacher sees the grades, changes one and reads what a reviewer has said', async ({ app, site }) => {
        const { page } = app;
        const submission = page.locator('page-addon-mod-workshop-submission');
        const evaluation = submission.locator('addon-mod-workshop-evaluation');

        // Somebody else's work, which the student has assessed below. Both rows have to exist
        // before the download, or the page without a connection could not show them.
        const bridge = site.rows(workshopSubmissions).add({
            ...{ workshop: 7, user: 5, title: 'Over the bridge', content: '<p>Left.</p>' },
            ...{ created: 1000, modified: 1000 },
        });
        site.rows(workshopAssessments).add({
            ...{ submission: bridge.id, reviewer: STUDENT_ID, weight: 1, modified: 2000 },
            answers: [{ grade: 4 }, { grade: 3 }],
        });

        await app.openAs('teacher', MAPS);
        await download(app);
        await app.setOffline(true);
        // Opened again without a connection, so that the page has to be built from the download.
        await app.open(MAPS);
        // She has handed in nothing.
        await expect(page.getByText('Aiko Tanaka')).toBeVisible();
        await page.locator('ion-item', { hasText: 'The dry way round' }).click();
        await expect(submission.getByRole('heading', { name: 'Grade for assessing' })).toBeVisible();
        await expect(submission.getByText('Over the bridge')).toBeVisible();
        await app.setOffline(false);
        await expect(submission.getByText('Sofia Rossi')).toBeVisible();
        await submission.getByText('Tomás Herrera').click();
        await expect(page.getByText('I got home dry.')).toBeVisible();
        await app.expectAccessible();
        await page.getByRole('button', { name: 'Back' }).click();

        await evaluation.locator('ion-select').click();
        // Looked for on the whole page, since Ionic shows the choices of a select in an overlay
        // outside the element that opened it.
        await page.getByRole('radio', { name: '75 / 80' }).click();
        await evaluation.getByRole('textbox').fill('A good map.');
        await evaluation.getByRole('button', { name: 'Save' }).click();
        // Limited to the list, so that the value chosen in the form can't satisfy it.
        await expect(page.locator('addon-mod-workshop-index').getByText('75 / 80')).toBeVisible();
        expect(site.rows(workshopSubmissions).all.find(({ title }) => title === 'The dry way round')).toMatchObject({
            gradeover: 75,
            feedback: '<p>A good map.</p>',
        });
    });
});

test('A teacher moves workshops on while a learner writes: nothing is lost, and all see what is to do now @long', async ({
    app,
    site,
}) => {
    const { page } = app;
    const index = page.locator('addon-mod-workshop-index');
    const submission = page.locator('page-addon-mod-workshop-submission');
    const assessment = page.locator('addon-mod-workshop-assessment-strategy');

    // Has to come before the app is loaded, so that its timers run on this clock and can be moved
    // forward later. It starts at the present time.
    await page.clock.install({ time: Date.now() });
    // Straight to the form, as after the app was closed: then there is no page to go back to.
    await app.openAs('student', `${FIELD_BOOK}/0/edit`);
    await page.getByRole('textbox', { name: 'Title' }).fill('Frogs & toads');
    await page.getByRole('textbox', { name: 'Your text' }).fill('They sing.');
    await page.getByRole('button', { name: 'Save' }).click();
    await expect(submission.getByText('They sing.')).toBeVisible();

    site.rows(workshops).get(2).phase = AddonModWorkshopPhase.PHASE_ASSESSMENT;
    await app.open(FIELD_BOOK);
    await expect(index.getByText('Assessment phase')).toBeVisible();
    // An absence is also true of a page that is still empty. The phase awaited above shows that
    // this one has been drawn.
    await expect(index.getByRole('button', { name: 'Edit your work' })).toHaveCount(0);

    // The page stays open.
    site.rows(workshops).get(2).phase = AddonModWorkshopPhase.PHASE_EVALUATION;
    // A minute passes at once for the page's timers. The app is not reopened, so the new phase can
    // only appear if the page asks the site again by itself.
    await page.clock.fastForward(60_000);
    await expect(index.getByText('Grading evaluation phase')).toBeVisible();

    await app.open(POEMS);
    await index.getByText('Mud', { exact: true }).click();
    await assessment.getByRole('textbox').first().fill('The last line.');
    // Closed between writing and saving: the form is still open in the app, but the site no longer
    // takes what it sends.
    site.rows(workshops).get(6).phase = AddonModWorkshopPhase.PHASE_CLOSED;
    await assessment.getByRole('button', { name: 'Save the assessment' }).click();
    await page.getByRole('button', { name: 'OK' }).click();
    await expect(assessment.getByText('Not accepted by the site')).toBeVisible();
    await expect(assessment.getByText('The last line.')).toBeVisible();

    // Opens the workshop afresh, to see that the refused text was kept on the device and can still
    // be read, though not saved again.
    await app.open(POEMS);
    await expect(index.getByText('Closed')).toBeVisible();
    await index.getByText('Mud', { exact: true }).click();
    await expect(assessment.getByText('The last line.')).toBeVisible();
    await expect(assessment.getByRole('button', { name: 'Save the assessment' })).toHaveCount(0);

    // The grade is a percentage here: 50 of 100 becomes 10 of the 20 points shown below.
    Object.assign(site.rows(workshopAssessments).get(11), { gradinggradeover: 50, feedbackreviewer: 'Well heard.' });
    await app.go(`${SOUNDS}/10`);
    await expect(submission.getByText('Grade for assessing: 10 / 20')).toBeVisible();
    await expect(submission.getByText('Well heard.')).toBeVisible();
});

test('A teacher who hands in work, too, does so and sees that of all, from the first phase to the grades @long', async ({
    app,
    site,
}) => {
    const { page } = app;
    const index = page.locator('addon-mod-workshop-index');
    const submission = page.locator('page-addon-mod-workshop-submission');
    const workshop = site.rows(workshops).get(2);
    // Sets the phase on the site's own row before opening the page, which would otherwise show the
    // previous one. Waiting for the heading lets callers check right away that something is
    // absent.
    const enter = async (phase: AddonModWorkshopPhase): Promise<void> => {
        workshop.phase = phase;
        await app.open(FIELD_BOOK);
        await expect(index.getByRole('heading', { name: 'Participants' })).toBeVisible();
    };
    workshop.isForAll = true;
    const other = site.rows(workshopSubmissions).add({
        ...{ workshop: 2, user: STUDENT_ID, title: 'Ducks', content: '<p>Two.</p>' },
        ...{ created: 1000, modified: 1000 },
    });

    workshop.phase = AddonModWorkshopPhase.PHASE_SUBMISSION;
    await app.openAs('teacher', FIELD_BOOK);
    await index.getByRole('button', { name: 'Hand in your work' }).click();
    await page.getByRole('textbox', { name: 'Title' }).fill('Geese');
    await page.getByRole('textbox', { name: 'Your text' }).fill('Nine.');
    await page.getByRole('button', { name: 'Save' }).click();
    await expect(index.getByText('Geese')).toBeVisible();
    await expect(index.getByText('Ducks')).toBeVisible();
    await app.takeScreenshot('workshop-all-submission');
    await index.getByRole('button', { name: 'Edit your work' }).click();
    await page.getByRole('textbox', { name: 'Your text' }).fill('Ten.');
    await page.getByRole('button', { name: 'Save' }).click();
    await expect(index.getByRole('button', { name: 'Edit your work' })).toBeVisible();
    // The site gave this row its id when the work was saved, so it is found by its title. The
    // content is that of the second save.
    const own = site.rows(workshopSubmissions).all.find(({ title }) => title === 'Geese')!;
    expect(own).toMatchObject({ workshop: 2, content: '<p>Ten.</p>' });

    // An assessment that was assigned but not begun: no answers, and never modified.
    const assess = (submissionId: number, reviewer: number) =>
        site.rows(workshopAssessments).add({
            ...{ submission: submissionId, reviewer, weight: 1, modified: 0, answers: [] },
        });
    // Teacher and learner each get the other's work. The learner's part is filled in directly on
    // the site, while the teacher's is done in the app below.
    const [given, received] = [assess(other.id, own.user), assess(own.id, STUDENT_ID)];
    Object.assign(received, { modified: 2000, answers: [{ level: 3 }, { level: 1 }] });
    await enter(AddonModWorkshopPhase.PHASE_ASSESSMENT);
    await app.takeScreenshot('workshop-all-assessment');
    await expect(index.getByRole('button', { name: 'Edit your work' })).toHaveCount(0);
    // The title may stand in more than one place on this page, and Playwright refuses to click
    // when a locator matches several elements.
    await index.getByText('Ducks').first().click();
    await submission.getByText('All of it: who, where and when.').click();
    await submission.getByText('Not yet.').click();
    // This select holds the weight, which rises from 1 to 3. It is separate from the level 3 of
    // the first answer.
    await submission.locator('ion-select').click();
    await page.getByRole('radio', { name: '3', exact: true }).click();
    await submission.getByRole('button', { name: 'Save the assessment' }).click();
    // Waits until the app has left the page, so that the row is compared after the save and not
    // during it.
    await expect(submission).toHaveCount(0);
    expect(given).toMatchObject({ weight: 3, answers: [{ level: 3 }, { level: 1 }] });

    await enter(AddonModWorkshopPhase.PHASE_EVALUATION);
    await index.getByText('Geese').first().click();
    await expect(submission.getByText('Ten.')).toBeVisible();
    await app.takeScreenshot('workshop-all-evaluation');

    await enter(AddonModWorkshopPhase.PHASE_CLOSED);
    await expect(index.getByRole('heading', { name: 'Your grades' })).toBeVisible();
    await app.takeScreenshot('workshop-all-closed');
});
