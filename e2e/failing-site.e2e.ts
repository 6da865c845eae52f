/*
 * Walks through many screens of the app while the demo site is down, slow, refuses or answers with
 * nothing, and checks that each screen tells a failure from an empty list and keeps what it can
 * show. Most tests run over a table of screens: a fault is set, app.visit opens the screen and
 * runs a check there, and the fault is cleared before the next row. Promises that a test resolves
 * itself hold answers back, which makes the order of slow replies certain. What an earlier step
 * has opened is on the device later, so the order of visits decides what a test proves.
 */
import { getModuleId } from '../demo-site/kit/activities';
import { CorePromisedValue } from '../src/core/utils/promised-value';
import { expect, test } from './kit/test';

/** Of many kinds. Nobody has opened them before, so nothing of them is on the device. */
const SCREENS = `
    courses/list courses/list?mode=all courses/categories course/2 course/2/summary storage/2 course/2/participants course/2/list-mod-type?modName=forum
    grades course/2/grades badges competency blog/entries coursecompletion?courseId=2 user/profile?userId=3
    user/about?userId=3 calendar/index calendar/index?upcoming=true
    notifications/list messages/group-conversations messages/contacts messages/discussion/1 messages/discussion/user/14
    calendar/day calendar/event/1 private/root reportbuilder tag/search comments/course/2/block_comments/0
    mod_forum/2/9002 mod_forum/2/9002/1 mod_quiz/3/${getModuleId('quiz', 12)}/review/1 mod_chat/2/4001
`.match(/\S+/g)!;

test('A site that is down is taken for an empty one nowhere, and can be asked again everywhere', async ({
    app,
    site,
}) => {
    const { page } = app;
    // Ionic keeps the pages below the current one in the document. Without the filter, a box on a
    // page that was left would count for the screen being checked.
    const box = page.locator('core-empty-box').filter({ visible: true });
    const again = page.locator('ion-button', { hasText: 'Try again' }).filter({ visible: true });
    // Soft expectations note a failure and go on, so one run names every screen that is wrong. The
    // screen is passed as the message, because the lines are the same for all of them.
    const expectFailure = async (screen: string): Promise<void> => {
        await expect.soft(again.first(), screen).toBeInViewport({ timeout: 10_000 });
        // An empty box without Try again would tell the user that there is nothing, although the
        // site was never able to say so.
        await expect.soft(box.filter({ hasNotText: 'Try again' }), screen).toHaveCount(0);
        await expect.soft(page.getByRole('alertdialog'), screen).toHaveCount(0);
        expect.soft(page.url(), 'the address stays').toContain(screen);
    };
    await app.openAs('student');

    // '*' covers all functions of the site. It is set after signing in, which needs answers.
    site.faults.set('*', { status: 503 });
    for (const screen of SCREENS) {
        await app.visit(`/main/home/${screen}`, () => expectFailure(screen));
    }

    // The app begins there.
    await app.open('/main/home/mod_bigbluebuttonbn/2/2001');
    await expectFailure('mod_bigbluebuttonbn/2/2001');
    site.faults.clear();
    await again.click();
    await expect(page.getByRole('button', { name: 'Join' })).toBeVisible();
});

test('What is secondary locks nobody out', async ({ app, site }) => {
    const { page } = app;
    const find = (text: string) => page.getByText(text).filter({ visible: true }).first();
    // Stays open until the test resolves it. A fault with until holds the answer back for that
    // long, so the page can be checked while the request is certainly still under way.
    const answer = new CorePromisedValue<void>();
    await app.openAs('student');

    // The newest grades don't wait for those of other courses.
    site.faults.set('gradereport_overview_get_course_grades', { until: answer });
    await app.visit('/main/home/grades/2', () => expect.soft(find('Newest grades')).toBeVisible());
    site.faults.clear();
    answer.resolve();

    // Each row has a screen, the one function that fails there, and a text that must show
    // nevertheless. For example, course/2 has to list 'Water and soil' though its navigation
    // options can't be read. The function is the message of the check, since a screen can occur
    // twice.
    for (const [screen, missing, seen] of [
        ['course/2', 'core_course_get_user_navigation_options', 'Water and soil'],
        ['grades/3', 'gradereport_user_get_grade_items', 'Course total'],
        ['messages/group-conversations', 'core_message_get_received_contact_requests_count', 'Kwame Mensah'],
        ['messages/group-conversations', 'core_message_get_conversation_counts', 'Kwame Mensah'],
        ['private/root', 'core_user_get_private_files_info', 'Reading plan.txt'],
        ['mod_bigbluebuttonbn/2/2001', 'mod_bigbluebuttonbn_get_recordings', 'Join'],
        [`mod_choice/2/${getModuleId('choice', 1)}`, 'mod_choice_get_choice_results', 'Save my choice'],
        [`mod_lti/7/${getModuleId('lti', 1)}`, 'mod_lti_get_ltis_by_courses', 'Open the tool'],
        ['mod_assign/7/1021', 'mod_assign_get_submissions', 'Begin your submission'],
        ['mod_forum/2/9002', 'core_group_get_activity_groupmode', 'Is this a bittern?'],
        ['mod_data/2/6001', 'core_group_get_activity_groupmode', 'Tree frog'],
        // Grades and work that are missing there were not taken away.
        ['mod_workshop/2/23008', 'mod_workshop_get_grades', 'Try again'],
        ['mod_workshop/2/23008/9', 'mod_workshop_get_submission_assessments', 'Try again'],
    ]) {
        site.faults.set(missing, { status: 500 });
        await app.visit(`/main/home/${screen}`, () => expect.soft(find(seen), missing).toBeVisible());
        site.faults.clear();
    }

    // What takes the site long holds up nothing else. After half a minute the app gives it up.
    const slow = [
        'core_calendar_get_allowed_event_types',
        'core_course_get_categories',
        'core_course_view_course',
        'core_group_get_activity_groupmode',
        'core_user_get_user_preferences',
        'core_user_get_users_by_field',
        'gradereport_user_get_access_information',
        'gradereport_user_get_grade_items',
        'mod_assign_get_submissions',
        'mod_forum_can_add_discussion',
        'mod_forum_get_forum_access_information',
        'mod_quiz_get_quiz_required_qtypes',
        'mod_quiz_get_user_best_grade',
        'tool_lp_data_for_course_competencies_page',
    ];
    for (const [screen, seen] of [
        ['course/3', 'This week'],
        ['calendar/index', 'Events: 1'],
        ['grades/7', 'Course total'],
        ['mod_assign/7/1021', 'Begin your submission'],
        ['mod_forum/2/9001', 'Field day: what to bring'],
        ['mod_forum/2/9001/1', 'The bus leaves at'],
        [`mod_quiz/3/${getModuleId('quiz', 12)}`, 'Start the quiz'],
    ]) {
        // Browsers make six requests at once. Those of several pages together would leave none for the next page.
        const end = new CorePromisedValue<void>();
        slow.forEach(name => site.faults.set(name, { until: end }));
        // Twenty seconds are less than the half minute after which the app gives up a request. A
        // text that shows in time has therefore not waited for any of the slow functions, while a
        // longer timeout would also let a page pass that did.
        await app.visit(`/main/home/${screen}`, () => expect.soft(find(seen), screen).toBeVisible({ timeout: 20_000 }));
        site.faults.clear();
        // Lets the requests of this screen go, so that they don't take up connections while the
        // next one loads.
        end.resolve();
    }
});

test('Who can’t read the grade can read what was handed in, and asks again for the rest', async ({ app, site }) => {
    const { page } = app;
    const student = site.users.first({ username: 'aiko' })!;

    // What the student handed in has to show without this function. Only the tab for the grade
    // depends on it, and has to offer another try by itself.
    site.faults.set('core_course_get_course_module', { status: 500 });
    await app.openAs('teacher', `/main/home/mod_assign/7/${getModuleId('assign', 21)}/submission/${student.id}`);
    await expect(page.getByText('Es regnet')).toBeVisible();
    await page.getByRole('tab', { name: 'Grade' }).click();
    await expect(page.getByRole('button', { name: 'Try again' })).toBeVisible();
    site.faults.clear();
    await page.getByRole('button', { name: 'Try again' }).click();
    await expect(page.getByRole('textbox', { name: 'Grade out of 10' })).toBeVisible();
});

/** A screen, what it reads first of all, and something that it shows. */
const LOADED = [
    ['courses/list', 'core_enrol_get_users_courses', 'Wetland Ecology'],
    ['course/2', 'core_course_get_contents', 'Why mud remembers'],
    ['course/2/summary', 'core_course_get_courses_by_field', 'Open course'],
    ['user/profile?userId=3', 'core_user_get_users_by_field', 'Gothenburg'],
    ['user/about?userId=3', 'core_user_get_users_by_field', 'Life sciences'],
    ['calendar/index', 'core_calendar_get_calendar_monthly_view', 'Events: 1'],
    ['calendar/index?upcoming=true', 'core_calendar_get_calendar_upcoming_view', 'College open day'],
    ['calendar/day', 'core_calendar_get_calendar_day_view', 'Return the binoculars'],
    ['calendar/event/1', 'core_calendar_get_calendar_event_by_id', 'College open day'],
    [`mod_quiz/3/${getModuleId('quiz', 12)}`, 'mod_quiz_get_quizzes_by_courses', 'Start the quiz'],
    [`mod_survey/7/${getModuleId('survey', 1)}`, 'mod_survey_get_surveys_by_courses', 'I say something aloud.'],
];

test('What is shown stays when it cannot be read again, which is said, and is there without a connection', async ({
    app,
    site,
}) => {
    const { page } = app;
    const notice = page.getByText('The content could not be loaded.').filter({ visible: true });
    const find = (text: string) => page.getByText(text).filter({ visible: true }).first();
    await app.openAs('student');

    for (const [screen, main, seen] of LOADED) {
        await app.visit(`/main/home/${screen}`, async () => {
            await expect.soft(find(seen), screen).toBeVisible();

            site.faults.set('*', { status: 500 });
            // Stands in for the pull with a finger. The last refresher in the document belongs to
            // the page on top, as the pages below it come earlier.
            await page.locator('ion-refresher').last().dispatchEvent('ionRefresh');
            await expect.soft(notice, screen).toBeVisible();
            await expect.soft(find(seen), screen).toBeVisible();

            site.faults.clear();
            // Forgets the calls made so far. If the main function is in the list afterwards, Try
            // again has really asked the site and not just hidden the notice over stored content.
            site.calls = [];
            await page.getByRole('button', { name: 'Try again' }).click();
            await expect.soft(notice, screen).toHaveCount(0);
            await expect.soft(find(seen), screen).toBeVisible();
            expect
                .soft(
                    site.calls.map(({ name }) => name),
                    screen,
                )
                .toContain(main);
        });
    }

    // Only what is on the device outlives a new start.
    await app.setOffline(true);
    // A new start empties the memory of the app. The texts of LOADED can now come only from
    // storage, where the visits above have to have put them.
    await app.open();
    for (const [screen, , seen] of LOADED) {
        await app.visit(`/main/home/${screen}`, () => expect.soft(find(seen), screen).toBeVisible());
    }
    // What nobody has seen is not there, which is said.
    const expectFailure = (screen: string): Promise<void> =>
        expect.soft(page.locator('ion-button', { hasText: 'Try again' }).last(), screen).toBeInViewport();
    // Neither of these was opened above, so the device has no copy to show.
    for (const screen of ['courses/list?mode=all', 'course/6']) {
        await app.visit(`/main/home/${screen}`, () => expectFailure(screen));
    }
    await app.open('/main/home/user/profile?userId=4');
    await expectFailure('user/profile?userId=4');

    // Whoever waits there needs not tap.
    await expect(page.getByRole('alertdialog')).toHaveCount(0);
    await app.setOffline(false);
    await expect(page.getByText('Try again')).toHaveCount(0);
});

test('A site that answers with nothing takes nothing away, and is asked by whoever tries again', async ({
    app,
    site,
}) => {
    const { page } = app;
    const notice = page.getByText('The content could not be loaded.').filter({ visible: true });
    const again = page.getByRole('button', { name: 'Try again' });
    await app.openAs('student');

    // Leaves two rows, course/2 with core_course_get_contents and calendar/index with
    // core_calendar_get_calendar_monthly_view.
    for (const [screen, main, seen] of LOADED.filter(([, name]) => /get_contents|monthly_view/.test(name))) {
        const text = page.getByText(seen).filter({ visible: true }).first();
        await app.visit(`/main/home/${screen}`, async () => {
            await expect(text).toBeVisible();
            // The request succeeds here, but its reply has no content. The app has to treat that
            // like a failure, or it would replace good data with nothing.
            site.faults.set(main, { empty: true });
            await page.locator('ion-refresher').last().dispatchEvent('ionRefresh');
            await expect.soft(notice, screen).toBeVisible();
        });
        // The fault is still on during this second visit. The text can only show if the empty
        // reply has not been stored over the earlier one.
        await app.visit(`/main/home/${screen}`, () => expect.soft(text, screen).toBeVisible());
        site.faults.clear();
    }

    // Nothing is cached that could take the place of the empty response.
    site.faults.set('core_calendar_get_calendar_upcoming_view', { empty: true });
    await app.open('/main/home/calendar/index?upcoming=true');
    await expect(again).toBeVisible();
    site.faults.clear();
    await again.click();
    await expect(page.getByText('College open day').filter({ visible: true }).first()).toBeVisible();
});

test('Courses are there also when the site never told what is secondary about them', async ({ app, site }) => {
    const { page } = app;
    // These fail from before the first sign-in. No earlier copy can therefore fill the gap, and
    // the course lists and pages have to do without them altogether.
    for (const name of [
        'core_block_get_dashboard_blocks',
        'core_course_get_courses_by_field',
        'core_course_get_user_administration_options',
        'core_enrol_get_course_enrolment_methods',
    ]) {
        site.faults.set(name, { status: 500 });
    }
    await app.openAs('student');

    for (const [path, seen] of [
        ['my', 'Wetland Ecology'],
        ['home/courses/list', 'Wetland Ecology'],
        ['home/course/2/summary', 'Open course'],
        ['home/course/2', 'Water and soil'],
    ]) {
        await app.visit(`/main/${path}`, () =>
            expect.soft(page.getByText(seen).filter({ visible: true }).first(), path).toBeVisible(),
        );
    }
});

test('A group is named above what is its own, however slow the site is', async ({ app, site }) => {
    const { page } = app;
    await app.openAs('teacher', '/main/home/mod_assign/7/1021');
    await expect(page.getByText('Needs grading')).toBeVisible();

    const answer = new CorePromisedValue<void>();
    // Holds back the first answer after the change of group. Meanwhile the selector already names
    // the new group, so the numbers of the former one must be gone, or they would be read as those
    // of 'Kitchen table'.
    site.faults.set('mod_assign_get_submission_status', { until: answer, times: 1 });
    await page.locator('core-group-selector ion-select').click();
    await page.locator('ion-popover').getByText('Kitchen table', { exact: true }).click();
    await expect(page.getByText('Loading').filter({ visible: true }).first()).toBeVisible();
    await expect(page.getByText('Needs grading')).toBeHidden();
    answer.resolve();
    await expect(page.getByText('Needs grading')).toBeVisible();
});

test('Who asks for a group whose discussions are refused keeps those before, and can write there', async ({
    app,
    site,
}) => {
    const { page } = app;
    await app.openAs('student', '/main/home/mod_forum/2/9002');
    await expect(page.getByText('Footprints at the weir')).toBeVisible();
    // An error code is an answer in which the site refuses, unlike a status, with which it fails.
    // It is set only after the first list has been shown, as that list is what has to stay.
    site.faults.set('mod_forum_get_forum_discussions', { errorcode: 'nopermissions' });
    await page.locator('core-group-selector ion-select').click();
    await page.locator('ion-popover').getByText('Otters', { exact: true }).click();
    await expect(page.getByRole('button', { name: 'Try again' })).toBeVisible();
    await expect(page.getByText('Footprints at the weir')).toBeVisible();
    await expect(page.getByRole('button', { name: /groups, All participants/ })).toBeVisible();
    await expect(page.getByRole('button', { name: 'Start a discussion' })).toBeVisible();
});

test('The newest search is shown, however late the answer to an older one', async ({ app, site }) => {
    const { page } = app;
    const search = async (text: string): Promise<void> => {
        await page.getByRole('searchbox').fill(text);
        await page.getByRole('searchbox').press('Enter');
    };
    await app.openAs('student', '/main/home/courses/list?mode=search');

    // Holds back the answer to the first search, for 'Photography'. With times: 1 the search for
    // 'Wetland' is answered at once and so overtakes it.
    const newest = new CorePromisedValue<void>();
    site.faults.set('core_course_search_courses', { until: newest, times: 1 });
    // Has to listen before the search is sent, or the request could be gone already. That is why
    // the promise is kept here and awaited only after search.
    const first = page.waitForRequest(request => !!request.postData()?.includes('Photography'));
    await search('Photography');
    // Two questions in the same moment would travel as one.
    const late = await first;
    await expect(page.getByText('Searching').filter({ visible: true })).toBeVisible();
    await search('Wetland');
    await expect(page.getByText('Wetland Ecology').filter({ visible: true })).toBeVisible();
    newest.resolve();
    // Waits until the older answer has come back to the browser. Checking earlier would prove
    // nothing, as the page would have had no chance to show the wrong courses.
    await late.response();
    await expect(page.getByText('Wetland Ecology').filter({ visible: true })).toBeVisible();
    await expect(page.getByText('Photography Circle')).toHaveCount(0);
});
