/*
 * Works the calendar the way a person would, by role and label, and looks into the site's own rows
 * when the screen alone could not prove what arrived. Each test signs in with openAs and then goes
 * its own way through month, day, event page and form. Three threads run through them: what is
 * written offline and sent later, what the form keeps or refuses, and what links and reminders
 * lead to. Faults and the connection are switched before the step that should meet them, so the
 * order of those lines matters.
 */
import type { Locator } from '@playwright/test';
import { calendarEvents } from '../demo-site/content/calendar';
import { COURSES } from '../demo-site/content/courses';
import { groups } from '../demo-site/content/groups';
import { TEACHER_ID } from '../demo-site/content/people';
import { CorePromisedValue } from '../src/core/utils/promised-value';
import { expect, TABLET, test } from './kit/test';

test('Somebody sees what is due, is reminded of it, and plans something without a connection', async ({
    app,
    site,
}) => {
    const { page } = app;
    const calendar = page.locator('page-addon-calendar-index');
    const day = page.locator('page-addon-calendar-day');
    const event = page.locator('page-addon-calendar-event');
    const form = page.locator('page-addon-calendar-edit-event');

    await app.openAs('student');
    await page.getByRole('tab', { name: 'More' }).click();
    await page.getByRole('button', { name: 'Calendar' }).click();
    await expect(calendar.locator('td.today')).toBeVisible();
    await app.expectAccessible();
    await app.takeScreenshot('calendar');

    // The course filter is judged by one event. Field day is listed first and gone once the Course
    // switch is pressed, so its absence later cannot simply mean that the list was still empty.
    await calendar.getByRole('button', { name: 'Upcoming events' }).click();
    await expect(calendar.getByText('Field day', { exact: true })).toBeVisible();
    await app.expectAccessible();
    await calendar.getByRole('button', { name: 'Choose events' }).click();
    await page.getByRole('switch', { name: 'Course' }).click();
    await page.getByRole('button', { name: 'Close' }).click();
    await expect(calendar.getByText('Field day', { exact: true })).toBeHidden();
    await calendar.getByRole('button', { name: 'Month', exact: true }).click();

    // A day's cell can hold more than one button, and a click needs exactly one match, hence the
    // first.
    await calendar.locator('td.today').getByRole('button').first().click();
    await expect(day.getByText('Return the binoculars')).toBeVisible();
    await app.expectAccessible();

    // Written, changed and taken along without a connection.
    await app.setOffline(true);
    // From here until the connection returns, the new event exists on the device alone. The day,
    // the event page and the form must all work from that copy.
    await day.getByRole('button', { name: 'New event' }).click();
    await form.getByRole('textbox', { name: 'Name' }).fill('Buy boots');
    await app.expectAccessible();
    await form.getByRole('button', { name: 'Save' }).click();
    await day.getByText('Buy boots').click();
    await expect(event.getByText('Not sent yet')).toBeVisible();
    await expect(event.getByRole('button', { name: 'Synchronise now' })).toBeVisible();
    await expect(event.getByText('Default (1 hour before)')).toBeVisible();
    await app.expectAccessible();
    await event.getByRole('button', { name: 'Change event' }).click();
    await form.getByRole('textbox', { name: 'Name' }).fill('Buy rubber boots');
    // Leaving with an unsaved change raises a question. Cancel has to keep both the form and the
    // new text, because the Save that follows stores "Buy rubber boots" without typing it again.
    await form.getByRole('button', { name: 'Back' }).click();
    await page.getByRole('alertdialog').getByRole('button', { name: 'Cancel' }).click();
    await form.getByRole('button', { name: 'Save' }).click();
    await expect(event.getByText('Buy rubber boots')).toBeVisible();
    await event.getByRole('button', { name: 'Back' }).click();

    await day.getByRole('button', { name: 'Back' }).click();
    // On a slow machine, the app has also read the next month, in case the site's days begin at another time.
    await expect(async () => {
        // Each attempt goes one month further, so the loop ends at the first month the device does
        // not hold. The short timeout keeps an attempt on a stored month from waiting long for a
        // message that will not come.
        await calendar.getByRole('button', { name: 'Next', exact: true }).click();
        await expect(calendar.getByText('The events could not be loaded.')).toBeVisible({ timeout: 3000 });
    }).toPass();

    // A moment later it would go by itself.
    await calendar.getByRole('button', { name: 'Display options' }).click();
    // The menu is opened while still offline, so that the button is already there to press as soon
    // as the connection is back.
    await expect(page.getByRole('button', { name: 'Synchronise now' })).toBeVisible();
    await app.setOffline(false);
    await page.getByRole('button', { name: 'Synchronise now' }).click();
    // The filter catches the first name as well as the second. An event sent twice, or sent once
    // under its old name, would therefore change the list and fail.
    await expect
        .poll(() =>
            site
                .rows(calendarEvents)
                .all.filter(({ name }) => name.includes('boots'))
                .map(({ name }) => name),
        )
        .toEqual(['Buy rubber boots']);
});

test('Links turn the open calendar to their month, day or list', async ({ app, site }) => {
    const { page } = app;
    const show = (view: string, date = ''): Promise<void> => {
        // The link carries seconds while Date.parse gives milliseconds: 2031-02-10T12:00Z becomes
        // 1928491200. Without a date the empty string is passed on, and the link has no time at
        // all. Noon keeps the date the same in time zones up to almost twelve hours either side of
        // UTC.
        const time = date && `&time=${Date.parse(date) / 1000}`;

        return app.openLink(`${site.url}/calendar/view.php?view=${view}${time}`);
    };
    const getHeading = (name: string) => page.getByRole('heading', { name, exact: true });
    const getDay = (name: string) => page.getByRole('button', { name });

    await app.openAs('student');
    await show('month', '2031-02-10T12:00Z');
    await expect(getHeading('February 2031')).toBeVisible();
    // The calendar is already open at February 2031 when this link comes, so the page has to turn
    // to another month rather than just start at one.
    await show('month', '2034-07-10T12:00Z');
    await expect(getHeading('July 2034')).toBeVisible();
    // The heading could change while the old days stay below it, so a day of the new month is
    // looked for too.
    await expect(getDay('Monday, 10 July 2034')).toBeVisible();
    await show('upcoming');
    await expect(getHeading('Upcoming events')).toBeVisible();

    await show('day', '2031-02-10T12:00Z');
    await expect(getHeading('Monday, 10 February 2031')).toBeVisible();
    // The same for a day that is already open: the second link must replace the date of the first.
    await show('day', '2034-07-11T12:00Z');
    await expect(getHeading('Tuesday, 11 July 2034')).toBeVisible();
});

test('An event that is moved stays as long as it was, and somebody hears what it still lacks', async ({
    app,
    site,
}) => {
    const form = app.page.locator('page-addon-calendar-edit-event');
    // The options appear in a popover outside the form, so the field is looked for in the form and
    // the option on the whole page.
    const choose = async (field: string, option: string): Promise<void> => {
        await form.locator(`ion-select[name="${field}"]`).click();
        await app.page.locator('ion-popover').getByText(option, { exact: true }).click();
    };

    // Number 0 opens the form for a new event, while another number opens the event that has it.
    await app.openAs('teacher', '/main/home/calendar/edit/0');
    await form.getByRole('textbox', { name: 'Name' }).fill('Boat trip');
    await choose('duration', 'Until');
    // From 10:00 to 13:30 is three and a half hours, the length that must outlast the changes of
    // the start below.
    await form.getByLabel('Start').fill('2027-05-03T10:00');
    await form.getByLabel('End').fill('2027-05-03T13:30');
    // Somebody types the year.
    await form.getByLabel('Start').fill('0002-05-04T10:00');
    // The year 0002 is what the field holds after the first digit of 2028. The end must come
    // through that halfway value and land on 4 May 2028 at 13:30, still three and a half hours
    // after the start.
    await form.getByLabel('Start').fill('2028-05-04T10:00');
    await expect(form.getByLabel('End')).toHaveValue('2028-05-04T13:30');

    await choose('eventtype', 'Course');
    // No course has been chosen yet, so this Save must leave the form open and say what is
    // required. Only the second one may close it.
    await form.getByRole('button', { name: 'Save' }).click();
    await expect(form.getByText('Required', { exact: true })).toBeVisible();
    await choose('courseid', 'Wetland Ecology');
    await form.getByRole('button', { name: 'Save' }).click();
    await expect(form).toBeHidden();
    // The length is stored in seconds, so 3.5 hours are 12600.
    expect(site.rows(calendarEvents).first({ name: 'Boat trip' })).toMatchObject({
        course: COURSES.wetlands,
        duration: 3.5 * 3600,
    });
});

test('An event that somebody was writing is there again when the app was closed, and only in its own form', async ({
    app,
}) => {
    // Reads app.page at each call, so it still fits if the app has another page after the kill.
    // The last match is the form opened most recently, should an earlier one still be there.
    const form = (): Locator => app.page.locator('page-addon-calendar-edit-event').last();
    await app.openAs('student', '/main/home/calendar/edit/0');
    await form().getByRole('textbox', { name: 'Name' }).fill('Buy boots');
    await form().getByRole('textbox', { name: 'Place' }).fill('The shop by the weir');
    await form().locator('[contenteditable="true"]').fill('Size 42');
    // Save is never pressed here, so the draft must have been stored by itself before the app is
    // killed.
    await app.untilStored(1500);

    await app.kill();
    // Another event's form is opened first, while the draft is waiting. It must show its own name,
    // and nothing of the "Size 42" that was written for the new event.
    await app.open('/main/home/calendar/edit/1');
    await expect(form().getByRole('textbox', { name: 'Name' })).toHaveValue('College open day');
    await expect(form().getByRole('textbox', { name: 'Description' })).not.toContainText('42');
    await app.go('/main/home/calendar/edit/0');
    await expect(form().getByRole('textbox', { name: 'Name' })).toHaveValue('Buy boots');
    await expect(form().getByRole('textbox', { name: 'Place' })).toHaveValue('The shop by the weir');
    await expect(form().getByRole('textbox', { name: 'Description' })).toContainText('Size 42');
});

test('An event that the site refuses is back in its form, with the reason', async ({ app, site }) => {
    const { page } = app;
    const form = page.locator('page-addon-calendar-edit-event');
    // Asks the site's rows anew at each call, which lets the same function show that the event is
    // absent and later be polled until it is there.
    const getBoots = (): unknown => site.rows(calendarEvents).first({ name: 'Buy boots' });
    await app.openAs('student', '/main/home/calendar/edit/0');
    await form.getByRole('textbox', { name: 'Name' }).fill('Buy boots');
    await app.setOffline(true);
    await form.getByRole('button', { name: 'Save' }).click();
    await expect(form).toBeHidden();

    // Set while the app is still offline, because the event may go as soon as the connection
    // returns. It refuses one call only, so the second Save gets through.
    site.faults.set('core_calendar_submit_create_update_form', {
        ...{ errorcode: 'locked', times: 1 },
        message: 'The year is over.',
    });
    await app.setOffline(false);
    await page.getByRole('alertdialog').getByRole('button', { name: 'Show' }).click();
    await expect(form.getByText('The year is over.')).toBeVisible();
    await expect(form.getByRole('textbox', { name: 'Name' })).toHaveValue('Buy boots');
    // The refused event must exist in the form alone, otherwise saving it again would make two.
    expect(getBoots()).toBeUndefined();

    await form.getByRole('button', { name: 'Save' }).click();
    await expect.poll(getBoots).toBeDefined();
    // Its way back would stop the next page from loading.
    await expect(form).toBeHidden();

    // Refused while somebody waits for it, it is still in its form, and goes once.
    await app.open('/main/home/calendar/edit/0');
    await form.getByRole('textbox', { name: 'Name' }).fill('Buy socks');
    // This time the app is online, so the refusal answers the Save directly and the form has never
    // closed.
    site.faults.set('core_calendar_submit_create_update_form', { errorcode: 'locked', message: 'Not now.', times: 1 });
    await form.getByRole('button', { name: 'Save' }).click();
    await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
    await form.getByRole('button', { name: 'Save' }).click();
    await expect(form).toBeHidden();
    await app.go('/main/home/calendar/day');
    // A refused event that had also been kept for later would be listed beside the one that was
    // sent, so exactly one is expected.
    await expect(page.locator('page-addon-calendar-day').getByText('Buy socks')).toHaveCount(1);
});

test('The groups to choose from are those of the course that was chosen last', async ({ app, site }) => {
    const form = app.page.locator('page-addon-calendar-edit-event');
    const options = app.page.locator('ion-popover');
    // Waits until the popover is gone, since the next choice looks for its option in whatever
    // popover is on the page.
    const choose = async (field: string, option: string): Promise<void> => {
        await form.locator(`ion-select[name="${field}"]`).click();
        await options.getByText(option, { exact: true }).click();
        await expect(options).toHaveCount(0);
    };
    // One group in each course, with the teacher in both, so the name in the list tells which
    // course's answer was used.
    site.rows(groups).add({ course: COURSES.wetlands, name: 'Beavers', members: [TEACHER_ID] });
    site.rows(groups).add({ course: COURSES.weather, name: 'Friday', members: [TEACHER_ID] });

    await app.openAs('teacher', '/main/home/calendar/edit/0');
    await choose('eventtype', 'Group');
    // Holds back the answer to the first question for groups until it is resolved. As the fault
    // counts for one call, the question for the second course is answered at once.
    const latest = new CorePromisedValue<void>();
    site.faults.set('core_group_get_course_user_groups', { until: latest, times: 1 });
    // The wait begins before the choice that causes the request and is not awaited yet, otherwise
    // the request could be over before anybody listens.
    const first = app.page.waitForRequest(request => !!request.postData()?.includes('course_user_groups'));
    await choose('groupcourseid', 'Wetland Ecology');
    await choose('groupcourseid', 'Climate and Weather');
    await expect(form.locator('ion-select[name="groupid"]')).toBeVisible();
    // The groups of the second course are on the form by now. Only then is the older answer let
    // go, so it arrives last, and the app gets a moment to act on it before the list is read. If
    // it won, Beavers would be there instead of Friday.
    latest.resolve();
    await (await first).response();
    await app.untilStored(300);
    await form.locator('ion-select[name="groupid"]').click();
    await expect(options.locator('ion-item')).toHaveText(['Friday']);
});

test('Somebody is reminded of the end of a course, at a time of their own', async ({ app }) => {
    const { page } = app;
    // The button keeps its name whether or not a reminder is set, so its pressed state is what
    // tells the two apart.
    const bell = page.getByRole('button', { name: 'Set a reminder: Ends' });

    await app.openAs('student', `/main/home/course/${COURSES.wetlands}/summary`);
    await bell.click();
    await app.expectAccessible();
    await page.getByRole('button', { name: 'Another time…' }).click();
    // Only the number is filled in and the unit stays as offered, which is why the choice later
    // reads "3 minutes before".
    await page.getByRole('spinbutton', { name: 'How many' }).fill('3');
    await page.getByRole('button', { name: 'Set a reminder', exact: true }).click();
    await expect(page.getByText('You will be reminded on')).toBeVisible();

    // After a reload the page has to learn of the reminder from what was stored, not from what it
    // still remembered.
    await page.reload();
    await expect(bell).toHaveAttribute('aria-pressed', 'true');
    await bell.click();
    await expect(page.getByRole('button', { name: '3 minutes before' })).toBeVisible();
    await page.getByRole('button', { name: 'No reminder' }).click();
    await expect(bell).toHaveAttribute('aria-pressed', 'false');
});

test.describe('on a tablet', () => {
    test.use(TABLET);

    test('months show the names of events', async ({ app }) => {
        await app.openAs('student', '/main/calendar/index');
        // In this width the name of the event is itself a button in the month, and leads to the
        // event without going through its day.
        await app.page.getByRole('button', { name: 'Return the binoculars' }).click();
        await expect(app.page.getByRole('heading', { name: 'Return the binoculars' })).toBeVisible();
    });
});
