/*
 * Runs the provider and the main menu handler against a test server whose web services are plain
 * functions in one object. One sign-in serves all the tests, and each test adds or deletes
 * functions to play a site that answers, refuses or is gone. Answers set in one test are not taken
 * away at its end, so the order of the tests can matter.
 */
import { CorePushNotifications } from '@core/features/pushnotifications/services/pushnotifications';
import { useAccounts } from '../../../testing/unit/account';
import { AddonNotificationsMainMenuHandler } from './handlers/mainmenu';
import { AddonNotifications } from './notifications';
import type { NotificationMessage } from './types';

/**
 * Gives the fields the tests need, unread by default through timeread 0; each case overrides only
 * what it is about.
 */
const message = (other: Partial<NotificationMessage>): NotificationMessage =>
    ({ id: 1, useridfrom: -10, subject: 'News', timeread: 0, ...other }) as NotificationMessage;

describe('Notifications', () => {
    const { server, signIn } = useAccounts();

    beforeAll(async () => {
        // The count function answers with an error from the start. The last two tests rely on
        // this, as they check what happens when the number cannot be had.
        Object.assign(server.functions, {
            core_message_get_unread_notification_count: () => ({ exception: 'e', errorcode: 'x', message: 'No' }),
            core_user_get_users_by_field: () => [
                { id: 8, fullname: 'Ida Berg', profileimageurl: 'https://a.example/8' },
            ],
        });
        await signIn();
    });

    // Each row holds a title, the fields sent and the fields expected. The two rows about courses
    // belong together: the 7 from the custom data wins over the 12 in the link and stays a string,
    // while a course found only in a link becomes the number 12.
    it.each<[string, Partial<NotificationMessage>, object]>([
        ['the longest text', { fullmessagehtml: '', fullmessage: '', smallmessage: 'Short' }, { mobiletext: 'Short' }],
        ['read ones', { timeread: 5 }, { read: true, notif: 1 }],
        ['broken data', { customdata: '{' }, { customdata: {}, read: false }],
        [
            'the course of the data',
            { customdata: '{"courseid":"7"}', fullmessagehtml: '<a href="/course/view.php?id=12">' },
            { courseid: '7' },
        ],
        ['the course of a link', { fullmessagehtml: '<a href="/course/view.php?id=12&amp;x=1">' }, { courseid: 12 }],
        [
            'a picture',
            { customdata: '{"notificationiconurl":"https://a.example/i"}' },
            { imgUrl: 'https://a.example/i' },
        ],
        ['the sender', { useridfrom: 8 }, { userfromfullname: 'Ida Berg', profileimageurlfrom: 'https://a.example/8' }],
    ])('are made ready with %s', async (_, sent, expected) => {
        // toMatchObject compares just the fields named in the row, so other fields may be added by
        // the formatting.
        expect((await AddonNotifications.formatNotificationsData([message(sent)]))[0]).toMatchObject(expected);
    });

    // The push has no sender or receiver, so those have to be filled in, and its title, message
    // and senderImage have to arrive as subject, mobiletext and imgUrl.
    it('are made of what the phone was sent', async () => {
        const push = {
            title: 'Hello',
            message: 'You there',
            id: 4,
            senderImage: 'https://a.example/s',
            customdata: {},
        };

        expect(await AddonNotifications.convertPushToMessage(push)).toMatchObject({
            id: 4,
            useridfrom: -10,
            userfromfullname: 'The site',
            useridto: 3,
            subject: 'Hello',
            mobiletext: 'You there',
            imgUrl: 'https://a.example/s',
            read: false,
        });
    });

    it('are all marked as read by a site that answers with a plain yes', async () => {
        // The next test also marks all as read, but sets no answer for it itself.
        server.functions['core_message_mark_all_notifications_as_read'] = () => true;

        expect(await AddonNotifications.markAllNotificationsAsRead()).toBe(true);
    });

    it.each([
        { read: () => AddonNotifications.markNotificationRead(1), unread: [2] },
        { read: () => AddonNotifications.markAllNotificationsAsRead(), unread: [] },
    ])('stay read when the connection ends; unread: $unread', async ({ read, unread }) => {
        const getList = async () => (await AddonNotifications.getNotifications()).notifications;
        server.functions['core_message_mark_notification_read'] = () => ({ notificationid: 1 });
        server.functions['core_message_get_messages'] = () => ({ messages: [message({}), message({ id: 2 })] });
        // Makes the first getList ask the server, so that the cache holds both messages as unread
        // before one or all are marked.
        await AddonNotifications.invalidateNotificationsList();
        await getList();

        await read();
        // Without the function the list can only come from the cache. Marking message 1 there
        // leaves [2] unread, and marking all leaves [].
        delete server.functions['core_message_get_messages'];
        expect((await getList()).filter(({ read }) => !read).map(({ id }) => id)).toEqual(unread);
    });

    it('count as none when the site does not tell', async () => {
        expect(await AddonNotifications.getUnreadNotificationsCount()).toEqual({ count: 0, hasMore: false });
    });

    it('keep their last number in the menu while the site does not tell, also when the app starts again', async () => {
        await CorePushNotifications.initializeDatabase();
        // Stored under the handler's own name, because the handler looks for it there.
        await CorePushNotifications.saveAddonBadge(4, undefined, AddonNotificationsMainMenuHandler.name);

        const data = AddonNotificationsMainMenuHandler.getDisplayData();
        // The handler changes the object it has returned, so the test can watch that same object.
        // Loading ends after the stored 4 was put in and the count has failed, so the badge is
        // final by then.
        await expect.poll(() => data.loading, { timeout: 10_000 }).toBe(false);
        expect(data.badge).toBe('4');
    });
});
