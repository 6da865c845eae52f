/*
 * Runs the app against the demo site with its plug-ins switched on, and checks that their screens,
 * scripts, forms and settings work online, offline and on a slow or failing site. Some tests use
 * the plug-ins of the demo content, others register their own with definePlugin before the student
 * signs in. They disturb the site through site.faults, keyed by the name of a web service, and
 * read its rows to see what has arrived. Two tests take their lists from the guide, so its
 * headings and code blocks are input here.
 */
import { readFileSync } from 'node:fs';
import { assignGrades, submissions } from '../demo-site/content/activities/assign';
import { workshopAssessments } from '../demo-site/content/activities/workshop';
import { COURSES } from '../demo-site/content/courses';
import { STUDENT_ID } from '../demo-site/content/people';
import { ADDRESS_PREFERENCE } from '../demo-site/content/plug-ins/letters';
import { getModuleId } from '../demo-site/kit/activities';
import { refusal } from '../demo-site/kit/errors';
import { definePlugin } from '../demo-site/kit/plug-ins';
import { attempts } from '../demo-site/kit/quizzes/attempts';
import type { App } from './kit/app';
import { expect, test } from './kit/test';

/** An assignment with submissions to grade. */
const POSTCARD = 21;

/**
 * The path is relative to the directory in which the tests are started. The text is read once and
 * shared by the two tests that cut their lists out of it.
 */
const GUIDE = readFileSync('docs/plug-ins.md', 'utf8');

// Runs ahead of each test's own steps, so the site already offers its plug-ins when somebody signs
// in.
test.beforeEach(({ site }) => {
    site.hasPlugins = true;
});

const openCourse = async ({ page }: App, name: string): Promise<void> => {
    await page.getByText(name).first().click();
};

test('A template that the site sends works as if it had been built in', async ({ app }) => {
    const { page } = app;
    await app.openAs('student');
    await page.getByRole('tab', { name: 'More' }).click();
    await page.getByText('Field notes').click();

    // A condition, a list, a text of the plug-in, the kit's pieces, a form.
    await expect(page.getByRole('heading', { name: 'Field notes' })).toBeVisible();
    await expect(page.getByText('Two herons at the north pond')).toBeVisible();
    await expect(page.getByText('Nothing yet')).toHaveCount(0);
    // The button stays disabled while the field is empty. The exact name keeps out other buttons
    // whose names merely contain "Add".
    await expect(page.getByRole('button', { name: 'Add', exact: true })).toBeDisabled();
    await page.getByRole('textbox', { name: 'What did you see?' }).fill('An otter');
    await page.getByRole('button', { name: 'Add', exact: true }).click();

    await expect(page.getByText('An otter')).toBeVisible();
    // The entry appears and the field is emptied without a reload, so the screen has to refresh
    // itself after the form was sent.
    await expect(page.getByRole('textbox', { name: 'What did you see?' })).toHaveValue('');
    await app.takeScreenshot('plug-in');

    // The page is there again when the app is loaded anew at its address, and leads back.
    await page.reload();
    await expect(page.getByText('Two herons at the north pond')).toBeVisible();
    await expect(page.getByRole('heading', { name: 'Field notes' })).toBeVisible();
});

test('What is broken in a plug-in stays there: the rest works, and "Back" too', async ({ app }) => {
    const { page } = app;
    await app.openAs('student');
    await page.getByRole('tab', { name: 'More' }).click();
    // This wait gives the next line its meaning: before the entries of the plug-ins have come, a
    // count of 0 would prove nothing.
    await expect(page.getByText('Broken script')).toBeVisible();
    await expect(page.getByText('Not for you')).toHaveCount(0);

    await page.getByText('Broken template').click();
    await expect(page.getByText('Template has some errors and cannot be displayed.')).toBeVisible();
    // The way back has to work from the page with the error, as the next step needs the menu
    // again.
    await page.getByRole('button', { name: 'Back', exact: true }).click();

    await page.getByText('Broken script').click();
    await expect(page.getByText('The rest is here.')).toBeVisible();
});

test('An activity of a plug-in opens, leads on, and is there without a connection', async ({ app }) => {
    const { page } = app;
    await app.openAs('student');
    await openCourse(app, 'Wetland Ecology');
    await page.getByText('Plants of the field day', { exact: true }).first().click();
    await expect(page.getByText('Common reed')).toBeVisible();
    await app.takeScreenshot('plug-in-activity');

    // Kept while the list of plants is shown, so that the test can return to the activity itself
    // after it has reloaded the deeper screen.
    const address = page.url();
    await page.getByText('Common reed').click();
    await expect(page.getByText('About Common reed')).toBeVisible();
    // What it shows is made by the plug-in's script, which ran at the start.
    await page.reload();
    await expect(page.getByText('About Common reed')).toBeVisible();
    await app.open(address);

    // The download has to be complete before the connection goes. "Last downloaded" is the sign
    // for that, so its check must stay ahead of setOffline.
    await page.getByRole('button', { name: 'Info' }).click();
    await page.getByText('Download', { exact: true }).click();
    await page.getByRole('button', { name: 'OK' }).click();
    await expect(page.getByText('Last downloaded')).toBeVisible();
    await page.getByRole('button', { name: 'Close', exact: true }).click();

    await app.setOffline(true);
    // After this reload, the screen can only come from what the device has kept.
    await page.reload();
    await expect(page.getByText('Common reed')).toBeVisible();
    // The bar that leads to the next activity is enough.
    await expect(page.getByRole('button', { name: /^Next/ })).toBeVisible();
    await expect(page.locator('ion-tab-bar')).toBeHidden();
});

test('Plug-ins add to the dashboard, to courses and to people', async ({ app }) => {
    const { page } = app;
    await app.openAs('student');
    await expect(page.getByText('High water at 11:40')).toBeVisible();
    await app.takeScreenshot('plug-in-block');
    await page.getByRole('tab', { name: 'Boot size' }).click();
    await expect(page.getByText('Everybody gets a pair that fits.')).toBeVisible();
    await page.getByRole('tab', { name: 'Dashboard' }).click();

    await openCourse(app, 'Wetland Ecology');
    await page.getByRole('tab', { name: 'Boots', exact: true }).click();
    await expect(page.getByText('Boots are by the door.')).toBeVisible();
    await page.reload();
    await expect(page.getByText('Boots are by the door.')).toBeVisible();

    // This course is laid out by a plug-in. The Boots tab, which was there in the other course,
    // must be absent: a plug-in's tab can belong to some courses only. The number of boards is
    // left open, so that the check doesn't hang on it.
    await app.visit('/main/home/course/8', async () => {
        await expect(page.getByText(/A shelf with \d boards/)).toBeVisible();
        await expect(page.getByRole('tab', { name: 'Boots', exact: true })).toHaveCount(0);
        await expect(page.getByText('Start the axis at zero')).toBeVisible();
        await app.takeScreenshot('plug-in-format');
    });
    // The dot belongs to the expected text, so the bare value "green" isn't enough: the field has
    // to appear in the form that the plug-in gives it.
    await app.visit('/main/home/user/about?userId=2', async () => {
        await expect(page.getByText('Colour of boots')).toBeVisible();
        await expect(page.getByText('● green')).toBeVisible();
    });

    // The summary and the preferences have to lead to the same text as the tab on the dashboard
    // did, so three different places open the plug-in's content.
    await app.open(`/main/home/course/${COURSES.wetlands}/summary`);
    await page.getByRole('button', { name: 'Boot size' }).click();
    await expect(page.getByText('Everybody gets a pair that fits.')).toBeVisible();

    await app.open('/main/home/preferences');
    await page.getByText('Boot size').click();
    await expect(page.getByText('Everybody gets a pair that fits.')).toBeVisible();
});

test('A quiz asks what a plug-in wants to know, and its question is answered', async ({ app, site }) => {
    const { page } = app;
    // Used twice, at the first start and after the reload, when the quiz asks for the promise
    // again. It ends by waiting for the question, so the caller can answer at once.
    const promise = async (): Promise<void> => {
        await page.getByRole('checkbox', { name: 'This is my own work' }).click();
        await page.getByRole('button', { name: 'Start attempt' }).click();
        await expect(page.getByText('How many metres deep is it?')).toBeVisible();
    };
    await app.openAs('student');
    await openCourse(app, 'Wetland Ecology');
    await page.getByText('How deep is the pond?', { exact: true }).first().click();
    await page.getByRole('button', { name: 'Start the quiz' }).click();
    await promise();

    // The app is loaded anew, and the plug-ins come later than the attempt.
    site.faults.set('tool_mobile_get_plugins_supporting_mobile', { delay: 2000 });
    await page.reload();
    // This succeeds only if the quiz takes in the plug-in that arrives two seconds late, instead
    // of settling for what it knew when the page was drawn.
    await promise();
    await page.getByRole('slider').fill('3');
    await app.takeScreenshot('plug-in-question');
    await page.getByRole('button', { name: 'Finish' }).click();

    // Takes the first question of each attempt and the answer in its latest step. As each attempt
    // gives one entry, a single '3' also shows that the reload has not led to a second attempt.
    // The slider's number arrives as text.
    const getAnswers = () =>
        site
            .rows(attempts)
            .where({ quiz: 900 })
            .map(({ slots }) => slots[0].steps.at(-1)?.response['answer']);
    await expect.poll(getAnswers).toEqual(['3']);
});

test('Notifications come in the way of a plug-in, whose page saves its settings', async ({ app, site }) => {
    const { page } = app;
    await app.openAs('student', '/main/home/preferences/notifications');
    await page.locator('ion-select').click();
    await page.getByRole('radio', { name: 'Letter' }).click();
    await page.getByText('Address for letters').click();

    // Equal requests aren't the same deed.
    for (const address of ['Mill Lane 3', 'Dyke 1', 'Mill Lane 3']) {
        // The third round repeats the first. If the app took it for a request that is already
        // answered, the site would be left with "Dyke 1", and the check after the loop would fail.
        await page.getByRole('textbox', { name: 'Address' }).fill(address);
        await page.getByRole('button', { name: 'Save the address' }).click();
        // Waiting for the confirmation keeps the rounds apart, so that the addresses reach the
        // site in the order of the list.
        await expect(page.getByText(`Letters go to ${address}.`)).toBeVisible();
    }
    expect(site.users.get(STUDENT_ID).preferences[ADDRESS_PREFERENCE]).toBe('Mill Lane 3');

    // What the site has once answered says nothing about what it gets now.
    await app.setOffline(true);
    // The address is the one that was saved last, so this request equals one that has had its
    // answer. The app still has to say that it needs a connection.
    await page.getByRole('button', { name: 'Save the address' }).click();
    await expect(page.getByRole('alertdialog')).toContainText('connect');
});

test('What plug-ins ask for goes with answers and submissions, also without a connection', async ({ app, site }) => {
    const { page } = app;
    await app.openAs('student');
    await openCourse(app, 'Wetland Ecology');
    await page.getByText('Look it up', { exact: true }).first().click();
    await page.getByRole('button', { name: 'Start the quiz' }).click();
    await page.getByRole('textbox', { name: 'Answer' }).fill('fish');
    // The quotation marks are there on purpose: they have to survive the form, the reload and the
    // way to the site.
    await page.getByRole('textbox', { name: 'Where did you look it up?' }).fill('In a "book"');
    await page.getByRole('button', { name: 'Finish' }).click();
    // The reload below must not come before this, because the field is expected to be filled from
    // the saved answer.
    await expect(page.getByText('Answer saved')).toBeVisible();
    // The app is loaded anew, and the plug-in comes later than the question.
    await page.getByRole('button', { name: 'Back to the questions' }).click();
    await page.reload();
    await expect(page.getByRole('textbox', { name: 'Where did you look it up?' })).toHaveValue('In a "book"');
    await page.getByRole('button', { name: 'Finish' }).click();
    await page.getByRole('button', { name: 'Hand in' }).click();
    await page.getByRole('alertdialog').getByRole('button', { name: 'Hand in' }).click();
    // Returns the whole response, because the plug-in's text lies beside the answer under a key of
    // its own. The comparison lets further keys pass, but the list must hold exactly one attempt.
    const getAnswers = () =>
        site
            .rows(attempts)
            .where({ quiz: 901 })
            .map(({ slots }) => slots[0].steps.at(-1)?.response);
    await expect.poll(getAnswers).toMatchObject([{ answer: 'fish', '-source': 'In a "book"' }]);

    // Opened while there is a connection, so that only the writing and saving happen without one.
    await app.go('/main/home/mod_assign/2/1900');
    await app.setOffline(true);
    await page.getByRole('button', { name: 'submission' }).click();
    await page.getByRole('textbox', { name: 'Where were you?' }).fill('In the reeds');
    await page.getByRole('button', { name: 'Save' }).first().click();
    // The text has to show at once, though the site can't have it yet. The poll at the end waits
    // until it has been sent.
    await expect(page.getByText('In the reeds')).toBeVisible();
    await app.setOffline(false);
    const getPlaces = () =>
        site
            .rows(submissions)
            .where({ assignment: 900 })
            .map(({ place }) => place);
    await expect.poll(getPlaces).toEqual(['In the reeds']);
});

test('What a teacher enters in a feedback field of a plug-in goes with the grade', async ({ app, site }) => {
    const { page } = app;
    // After moving about, more than one such page can be in the document; the last one is the page
    // opened most recently.
    const review = page.locator('page-addon-mod-assign-submission-review').last();
    const stamp = review.getByRole('textbox', { name: 'Stamp' });
    // Both the address and the stored grade go by the user's id, so it is looked up by name once
    // and used for both.
    const { id: user } = site.users.first({ username: 'aiko' })!;
    const path = `/main/home/mod_assign/${COURSES.german}/${getModuleId('assign', POSTCARD)}/submission`;
    await app.openAs('teacher', `${path}/${user}`);
    await review.getByRole('tab', { name: 'Grade' }).click();
    await stamp.fill('Seen');
    // Leaving with an unsaved stamp has to bring up a question. "Cancel" stays on the page and
    // must keep the text, since the offline save that follows relies on "Seen" still being in the
    // field.
    await page.getByRole('button', { name: 'Back', exact: true }).last().click();
    await page.getByRole('alertdialog').getByRole('button', { name: 'Cancel' }).click();

    await app.setOffline(true);
    await review.getByRole('button', { name: 'Save', exact: true }).click();
    await expect(page.getByText('Not sent yet')).toBeVisible();
    // The form is opened anew, so "Seen" has to come from the grade that waits on the device and
    // not from what was typed before.
    await app.open(`${path}/${user}`);
    await review.getByRole('tab', { name: 'Grade' }).click();
    await expect(stamp).toHaveValue('Seen');
    // It goes on to wait when only the grade is changed.
    await review.getByRole('textbox', { name: 'Grade out of 10' }).fill('8');
    await review.getByRole('button', { name: 'Save', exact: true }).click();
    await app.setOffline(false);
    // The app sends what has waited some time after the connection is back, hence the long limit.
    // Two saves were made offline, but one row is expected, with the grade of the second and the
    // stamp of the first.
    await expect
        .poll(() => site.rows(assignGrades).where({ assignment: POSTCARD, user }), { timeout: 60_000 })
        .toMatchObject([{ grade: 8, stamp: 'Seen' }]);
});

test('A link leads to a screen whose plug-in is still on its way', async ({ app, site }) => {
    const { page } = app;
    // Slows down the content of the plug-ins, so that the link can arrive before they are ready to
    // handle it.
    site.faults.set('tool_mobile_get_content', { delay: 200 });
    await app.openAs('student');
    // This is an address of the site, not of the app: the app has to find the plug-in's screen
    // that belongs to it.
    await app.openLink(`${site.url}/mod/plantlog/view.php?id=${getModuleId('plantlog', 1)}`);
    await expect(page.getByText('Common reed')).toBeVisible();

    await app.open();
    // The day is passed on from the address to the plug-in, which shows in the answer: it names
    // Friday.
    await app.openLink(`${site.url}/local/tides/view.php?day=Friday`);
    await expect(page.getByText('High water Friday: 11:40')).toBeVisible();
});

test('A screen that is opened by its address has what the start of its plug-in returned', async ({ app }) => {
    const { page } = app;
    // The method start below reads this variable at each call, so the test can let the first try
    // fail and the next succeed without registering the plug-in again.
    let isBusy = true;
    definePlugin({
        component: 'local_herons',
        addon: 'local_herons',
        texts: { title: 'Herons' },
        handlers: {
            home: {
                delegate: 'CoreMainMenuHomeDelegate',
                method: 'view',
                init: 'start',
                displaydata: { title: 'title' },
            },
        },
        methods: {
            start() {
                if (isBusy) {
                    throw refusal('dmlreadexception', 'The database is busy.');
                }

                // The object that this script evaluates to lends its function to the templates.
                // There count(1) gives 2, so "2 herons" can only appear if the result of the start
                // has reached the view.
                return { javascript: '({ count: number => number + 1 })' };
            },
            view: () => ({ templates: '<p>{{ count(1) }} herons</p>' }),
        },
    });

    // Goes straight to the screen, without passing the menu, so the start has to be made on the
    // way. It is refused, and the user gets a button instead of a broken template.
    await app.openAs('student', '/main/home/siteplugins/content/local_herons/view/0');
    const retry = page.getByRole('button', { name: 'Try again' });
    await expect(retry).toBeVisible();
    isBusy = false;
    // The start itself has to be repeated here: with the view alone, count would be unknown.
    await retry.click();
    await expect(page.getByText('2 herons')).toBeVisible();

    // The tabs of plug-ins are known later than the others.
    await app.open();
    // The name of the tab is found through two steps: the handler's title is the key 'title', and
    // the texts give "Herons" for it.
    await page.getByRole('tab', { name: 'Herons' }).click();
    await expect(page.getByText('2 herons')).toBeVisible();
    await page.reload();
    await expect(page.getByText('2 herons')).toBeVisible();
});

test('Old templates write the names of fields beside them, and people hear them', async ({ app }) => {
    const { page } = app;
    definePlugin({
        component: 'local_register',
        addon: 'local_register',
        texts: {},
        handlers: { form: { delegate: 'CoreMainMenuDelegate', method: 'view', displaydata: {} } },
        methods: {
            // The items differ in how the name is written: through a component, as plain text, or
            // inside an item that *ngIf creates later. The last field has a label of its own
            // beside the one in the item.
            view: () => ({
                templates: `
                    <ion-item>
                        <ion-label position="stacked"><core-format-text text="Nickname"></core-format-text></ion-label>
                        <ion-input name="nickname"></ion-input>
                    </ion-item>
                    <ion-item>
                        <ion-label position="stacked">About you</ion-label>
                        <ion-textarea name="about"></ion-textarea>
                    </ion-item>
                    <ion-item>
                        <ion-label>Day</ion-label>
                        <ion-select name="day"><ion-select-option value="1">Monday</ion-select-option></ion-select>
                    </ion-item>
                    <ion-item *ngIf="true"><ion-label>Swims</ion-label><ion-checkbox name="swims"></ion-checkbox></ion-item>
                    <ion-item><ion-label>Rides</ion-label><ion-toggle name="rides"></ion-toggle></ion-item>
                    <ion-item><ion-label>Years</ion-label><ion-range name="years"></ion-range></ion-item>
                    <ion-item><ion-label>Beside</ion-label><ion-input label="Own name" name="own"></ion-input></ion-item>`,
            }),
        },
    });

    await app.openAs('student', '/main/home/siteplugins/content/local_register/view/0');
    // Searching by role and name asks for what a screen reader would announce, so a text that
    // merely stands beside its field doesn't pass.
    await expect(page.getByRole('textbox', { name: 'Nickname' })).toBeVisible();
    await expect(page.getByRole('textbox', { name: 'About you' })).toBeVisible();
    // The field's own label goes first: the text "Beside" in the same item must not replace it.
    await expect(page.getByRole('textbox', { name: 'Own name' })).toBeVisible();
    // The roles are those which Ionic's elements expose: the select is a button, and the toggle
    // below is a switch, not a checkbox.
    await expect(page.getByRole('button', { name: 'Day' })).toBeVisible();
    await expect(page.getByRole('checkbox', { name: 'Swims' })).toBeVisible();
    await expect(page.getByRole('switch', { name: 'Rides' })).toBeVisible();
    await expect(page.getByRole('slider', { name: 'Years' })).toBeVisible();
});

test('Templates use inline dialogs, the translate directive and the components of workshops', async ({ app }) => {
    const { page } = app;
    definePlugin({
        component: 'local_trip',
        addon: 'local_trip',
        texts: { chosen: 'We go on {$a}', cancel: 'Call it off' },
        handlers: { form: { delegate: 'CoreMainMenuDelegate', method: 'view', displaydata: {} } },
        methods: {
            // Script and template share their fields: the script sets day, asks and phase, and the
            // template reads them and writes back. The calendar changes day through ngModel, which
            // the translated sentence gets as $a. The button sets asks, which opens the alert, and
            // closing that sets done.
            view: () => ({
                javascript: `
                    this.day = '2026-05-02';
                    this.asks = false;
                    this.phase = { tasks: [{ code: 'pack', title: 'Pack the boots' }], actions: [] };`,
                templates: `
                    <p translate="plugin.local_trip.chosen" [translateParams]="{ $a: day }"></p>
                    <p translate="no">Phragmites</p>
                    <ion-datetime-button datetime="day"></ion-datetime-button>
                    <ion-modal [keepContentsMounted]="true">
                        <ng-template>
                            <ion-datetime id="day" presentation="date" [showDefaultButtons]="true" [(ngModel)]="day"></ion-datetime>
                        </ng-template>
                    </ion-modal>
                    <ion-button translate (click)="asks = true">plugin.local_trip.cancel</ion-button>
                    <ion-alert subHeader="Really?" [isOpen]="asks" [buttons]="['Yes']" (didDismiss)="done = true"></ion-alert>
                    <p *ngIf="done">Called off</p>
                    <addon-mod-workshop-phase [phase]="phase"></addon-mod-workshop-phase>`,
            }),
        },
    });

    await app.openAs('student', '/main/home/siteplugins/content/local_trip/view/0');
    await page.getByRole('button', { name: '2 May 2026' }).click();
    // The comma after the weekday is optional, because the way in which a date is written out can
    // differ between browsers.
    await page.getByRole('button', { name: /day,? 14 May/ }).click();
    await page.getByRole('button', { name: 'Done' }).click();
    await expect(page.getByText('We go on 2026-05-14')).toBeVisible();
    // Here translate="no" is the plain HTML attribute and not the key of a text, so the directive
    // has to leave the word alone.
    await expect(page.getByText('Phragmites')).toBeVisible();
    // This title comes from the object that the script has built, so it shows that the workshop's
    // component was created and has received its input.
    await expect(page.getByText('Pack the boots')).toBeVisible();

    // The button's text stands between its tags as a key, the other way to use the directive, and
    // has to be translated before it can be found by this name.
    await page.getByRole('button', { name: 'Call it off' }).click();
    await expect(page.getByRole('alertdialog')).toContainText('Really?');
    await page.getByRole('button', { name: 'Yes' }).click();
    await expect(page.getByText('Called off')).toBeVisible();
});

test('Plug-ins that take long hold nobody up', async ({ app, site }) => {
    const { page } = app;
    // The delay is long enough for the course to be shown before the plug-ins are ready. With a
    // much shorter one, the Boots tab could be there too early for the check that it is still
    // absent.
    site.faults.set('tool_mobile_get_content', { delay: 700 });
    await app.openAs('student');
    await openCourse(app, 'Wetland Ecology');
    await expect(page.getByText('Why mud remembers').first()).toBeVisible();
    // Checked as soon as the course has its content. The same tab is then awaited without opening
    // the course again, so it has to be added to the page that is already shown.
    await expect(page.getByRole('tab', { name: 'Boots', exact: true })).toHaveCount(0);

    // They come into the open course.
    await expect(page.getByRole('tab', { name: 'Boots', exact: true })).toBeVisible();
    await page.getByText('Plants of the field day', { exact: true }).first().click();
    await expect(page.getByText('Common reed')).toBeVisible();

    // Thirty seconds are far more than the five that the last check allows, so "Back" passes only
    // if it doesn't wait for the content that is still being fetched.
    site.faults.set('tool_mobile_get_content', { delay: 30_000 });
    await app.open('/main/more');
    await page.getByText('Field notes').click();
    await page.getByRole('button', { name: 'Back', exact: true }).click();
    await expect(page.getByText('Site blog')).toBeVisible({ timeout: 5000 });
});

test('A quiz that needs no plug-in waits for none', async ({ app, site }) => {
    // The answer would come long after the test has given up. The limit below is 20 seconds, less
    // than the half minute after which the call ends, so a quiz that waited even for that end
    // would be too late.
    site.faults.set('tool_mobile_get_plugins_supporting_mobile', { delay: 100_000 });
    await app.openAs('student', `/main/home/mod_quiz/3/${getModuleId('quiz', 12)}`);

    // Without an answer, a call ends after half a minute.
    await expect(app.page.getByRole('button', { name: 'Start the quiz' })).toBeVisible({ timeout: 20_000 });
});

test('What a site in trouble has kept back comes when somebody needs it', async ({ app, site }) => {
    const { page } = app;
    // Only the content of plug-ins fails; the other services answer as usual, so the course still
    // has to open.
    site.faults.set('tool_mobile_get_content', { status: 503 });
    await app.openAs('student');
    await openCourse(app, 'Wetland Ecology');
    await expect(page.getByText('How deep is the pond?', { exact: true }).first()).toBeVisible();

    // The app is not loaded anew after this. It has to ask again by itself for what it was
    // refused, at the latest when the quiz is started.
    site.faults.clear();
    await page.getByText('How deep is the pond?', { exact: true }).first().click();
    await page.getByRole('button', { name: 'Start the quiz' }).click();
    // The checkbox is what the plug-in adds to the quiz, so it can't appear before the content
    // that had failed was fetched after all.
    await expect(page.getByRole('checkbox', { name: 'This is my own work' })).toBeVisible();
});

test('Work is assessed with the form of a plug-in', async ({ app, site }) => {
    const { page } = app;
    await app.openAs('student', '/main/home/mod_workshop/2/23900/900');
    await page.getByRole('slider').fill('4');
    await page.getByRole('button', { name: 'Save the assessment' }).click();

    // The row is the assessment with the number that ends the address above. The site is asked
    // repeatedly, since the click returns before the answers are stored.
    await expect.poll(() => site.rows(workshopAssessments).get(900).answers).toMatchObject([{ grade: 4 }]);
});

test('Templates of plug-ins find every element, attribute and input that the guide names', async ({ app }) => {
    const { page } = app;
    // The section after the heading is cut in two at the words "Attributes, some": elements
    // before, attributes after. Whoever rewords either place in the guide has to change it here as
    // well.
    const [elements, attributes] = GUIDE.split('## In templates')[1].split('Attributes, some');
    // Takes the first text block and gives its lines. The s flag lets the dot run across line
    // breaks, and the lazy match stops at the first closing fence. A part without such a block
    // ends the test with an error instead of giving an empty list.
    const getLines = (text: string): string[] => text.match(/```text\n(.*?)\n```/s)![1].split('\n');
    // An attribute needs an element to stand on. Lines that begin with ion- or textarea already
    // name theirs, and the others are put on a paragraph: "[foo]" becomes "p [foo]".
    const parts = [
        ...getLines(elements),
        ...getLines(attributes).map(line => (/^(ion-|textarea)/.test(line) ? line : `p ${line}`)),
    ];
    // None of them is shown: what counts is whether the app knows their names.
    const tags = parts.map(line => {
        const [name] = line.split(' ');

        // Turns a line into an element, without the asterisks of the list. A name that ends in a
        // bracket gets a value, so "p [foo]" leads to a paragraph with [foo]="x". The bracket must
        // end its word, so "[(foo)]" gets one value and not two.
        return `<${line.replaceAll('*', '').replace(/([\])])(?= |$)/g, '$1="x"')}></${name}>`;
    });
    // The first HTML example of the guide is run too, and the click on "Tomorrow" below shows that
    // it does what it promises.
    const example = elements.match(/```html\n(.*?)```/s)![1];
    const warnings: string[] = [];
    // Listens before the screen is opened, because the warnings come while the template is being
    // compiled.
    page.on('console', message => {
        if (message.text().includes('do not exist')) {
            warnings.push(message.text());
        }
    });
    definePlugin({
        component: 'local_parts',
        addon: 'local_parts',
        texts: {},
        handlers: { parts: { delegate: 'CoreMainMenuDelegate', method: 'view', displaydata: {} } },
        methods: {
            // The long list lies in an ng-template that nothing displays, so its names are checked
            // without being drawn. The misspelt element proves that the check works: exactly one
            // warning is expected, and it has to name this element. An empty list of warnings
            // would fail as well.
            view: () => ({ templates: `${example}<ng-template>${tags.join('')}</ng-template><misspelt></misspelt>` }),
        },
    });

    await app.openAs('student', '/main/home/siteplugins/content/local_parts/view/0');
    // Guards against a list that has shrunk unnoticed, for instance because the blocks in the
    // guide are laid out differently. Few names would easily pass the rest of the test.
    expect(parts.length).toBeGreaterThan(70);
    await page.getByRole('tab', { name: 'Tomorrow' }).click();
    await expect(page.getByText('High water at 12:25')).toBeVisible();
    expect(warnings).toEqual([expect.stringMatching(/: <misspelt>$/)]);
});

test('Scripts of plug-ins find every service and class that the guide names', async ({ app }) => {
    // Without the s flag, the dot ends at the line break, so only text blocks of a single line
    // count. Their words, split at the spaces, are joined into one list over all such blocks after
    // the heading.
    const names = [...GUIDE.split('## In scripts')[1].matchAll(/```text\n(.*)\n```/g)].flatMap(([, list]) =>
        list.split(' '),
    );
    definePlugin({
        component: 'local_guide',
        addon: 'local_guide',
        texts: {},
        handlers: { names: { delegate: 'CoreMainMenuDelegate', method: 'view', displaydata: {} } },
        methods: {
            // The names travel to the script as otherdata. A name is missing if the script finds
            // nothing under it, or if it has an instance that is null. A class without an instance
            // gives undefined there and is not missing.
            view: () => ({
                templates: '<p>Looked for {{ names.length }}, missing: {{ missing.join() || "none" }}</p>',
                otherdata: { names },
                // A service is made when somebody asks for it.
                javascript: `
                    this.names = this.CONTENT_OTHERDATA.names;
                    this.missing = this.names.filter(name => !this[name] || this[name].instance === null);`,
            }),
        },
    });

    await app.openAs('student', '/main/home/siteplugins/content/local_guide/view/0');
    expect(names.length).toBeGreaterThan(150);
    // The number shows that the whole list has reached the script. Without it, an empty list would
    // also report that none is missing.
    await expect(app.page.getByText(`Looked for ${names.length}, missing: none`)).toBeVisible();
});

test('Nothing of a plug-in is left when its session has ended', async ({ app }) => {
    const { page } = app;
    await app.openAs('student');
    // Makes sure that plug-ins have really been at work in this session before it is ended.
    await expect(page.getByText('High water at 11:40')).toBeVisible();
    // The mark lasts as long as the document does. Moving to the login screen inside the running
    // app would keep it, so its absence later shows that the page itself was loaded again.
    await page.evaluate(() => Object.assign(window, { isOld: true }));

    await page.getByRole('button', { name: 'User account' }).click();
    await page.getByRole('button', { name: 'Log out' }).click();
    await expect(page).toHaveURL(/\/login\//);
    // The app has started anew: its code may have been changed.
    await expect.poll(() => page.evaluate(() => 'isOld' in window)).toBe(false);
});
