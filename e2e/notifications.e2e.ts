import { assignGrades } from '../demo-site/content/activities/assign';
import { COURSES } from '../demo-site/content/courses';
import { notifications } from '../demo-site/content/notifications';
import { STUDENT_ID, TEACHER_ID } from '../demo-site/content/people';
import { getModuleId } from '../demo-site/kit/activities';
import { now } from '../demo-site/kit/clock';
import type { CorePushNotificationsProvider } from '../src/core/features/pushnotifications/services/pushnotifications';
import { expect, test } from './kit/test';

test('Somebody reads what the site has to tell, follows it, and chooses what to hear of', async ({ app, site }) => {
    const { page } = app;
    const list = page.locator('page-addon-notifications-list');
    const getUnread = (): number => site.rows(notifications).where({ user: STUDENT_ID, timeread: 0 }).length;

    await app.openAs('student');
    await page.getByRole('tab', { name: /Notifications.*4/ }).click();
    await expect(list.getByText('has graded Spelling')).toBeVisible();
    await app.expectAccessible();
    await app.takeScreenshot('notifications');

    await list.getByText('You have got a badge').click();
    await page.getByRole('button', { name: 'View' }).click();
    await expect(page.getByText('For telling a moorhen from a coot')).toBeVisible();
    await expect.poll(getUnread).toBe(3);

    await app.setOffline(true);
    await page.goto('/main/notifications/list');
    await expect(list.getByText('has graded Spelling')).toBeVisible();
    await app.setOffline(false);

    await list.getByRole('button', { name: 'Mark all as read' }).click();
    await expect.poll(getUnread).toBe(0);
    await expect(list.getByRole('button', { name: 'Mark all as read' })).toBeHidden();

    // The phone shows a message, which opens the app.
    await page.evaluate(
        siteurl =>
            (window as unknown as { pushNotifications: CorePushNotificationsProvider }).pushNotifications //
                .onMessageReceived({ additionalData: { siteurl, notif: '0', userfromid: '3' } }),
        site.url,
    );
    await expect(page.getByRole('log').getByText('the frog guide')).toBeVisible();
    await page.getByRole('button', { name: 'Back' }).last().click();
    await expect(page.getByRole('button', { name: /^Contacts/ })).toBeVisible();

    await app.go('/main/home/preferences/notifications');
    await page.getByText('Forum digests').click();
    await expect
        .poll(() => site.users.get(STUDENT_ID).preferences['message_provider_mod_forum_digests_enabled'])
        .toBe('popup');
    await app.expectAccessible();
});

test('A notification about a grade leads to that grade, not to the cached assignment', async ({ app, site }) => {
    const { page } = app;
    const grade = site.rows(assignGrades).add({
        assignment: 1,
        user: STUDENT_ID,
        attempt: 0,
        grader: TEACHER_ID,
        grade: 9,
        comment: '<p>Not read yet.</p>',
        timecreated: now(),
        timemodified: now(),
    });

    await app.openAs('student');
    await app.visit(`/main/home/mod_assign/${COURSES.wetlands}/${getModuleId('assign', 1)}`, () =>
        expect(page.getByText('Not read yet.')).toBeVisible(),
    );
    grade.comment = '<p>Well observed!</p>';
    site.rows(notifications).add({
        user: STUDENT_ID,
        from: TEACHER_ID,
        subject: 'Daniel Lindqvist has graded Field notes',
        message: '',
        component: 'mod_assign',
        eventtype: 'assign_notification',
        contexturl: `/mod/assign/view.php?id=${getModuleId('assign', 1)}`,
        timecreated: now(),
        timeread: 0,
    });

    await page.getByRole('tab', { name: /Notifications/ }).click();
    await page.getByText('has graded Field notes').click();
    await page.getByRole('button', { name: 'View' }).click();
    await expect(page.getByText('Well observed!')).toBeVisible();
});
