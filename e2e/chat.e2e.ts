/*
 * Follows live conversation from both ends: messages typed in the app, and messages put straight
 * into the site's rows as if somebody else had spoken. The first test goes from entering a chat to
 * its past sessions, with faults on the way that must neither lose nor double a message. The
 * second watches where the list is scrolled to as messages arrive. The last joins a video meeting,
 * which opens in a page of its own, and ends it.
 */
import { chatMessages, getNextMoment } from '../demo-site/content/activities/chat';
import { expect, test } from './kit/test';

test('People talk in a chat, and read later what was said', async ({ app, site }) => {
    const { page } = app;
    const field = page.getByRole('textbox', { name: 'Write a message' });
    const send = page.getByRole('button', { name: 'Send' });
    const room = page.locator('page-addon-mod-chat-chat');
    // Earlier pages can remain in the document with their own Back buttons, so the last one
    // belongs to the page on top.
    const back = () => page.getByRole('button', { name: 'Back', exact: true }).last();

    await app.openAs('student', '/main/home/mod_chat/2/4001');
    await page.getByRole('button', { name: 'Enter the chat' }).click();
    await expect(page.getByText('Maya Okafor has come in.')).toBeVisible();
    await app.expectAccessible();

    // What could not be sent is not lost.
    site.faults.set('mod_chat_send_chat_message', { errorcode: 'sitemaintenance', times: 1 });
    await field.fill('A heron!\nIt was angry.');
    await send.click();
    await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
    // The failed message has to be back in the field with its line break, because the second press
    // of Send uses it as it stands.
    await expect(field).toHaveValue('A heron!\nIt was angry.');
    await send.click();
    // A line break on the screen need not be a character in the text, so the pattern accepts any
    // space between the two lines, or none.
    await expect(room.locator('.core-chat-own')).toHaveText(/A heron!\s*It was angry\./);
    await expect(field).toHaveValue('');
    await expect(room.locator('.core-chat-message:not(.core-chat-own)')).toHaveCount(1);

    // The site has forgotten the visit.
    site.faults.set('mod_chat_get_chat_latest_messages', { errorcode: 'notlogged', times: 1 });
    // The fault meets one request for new messages. The beep and its answer must still come
    // through, and the answer just once, although the app has to find its way back into the chat
    // in between.
    await page.getByRole('button', { name: 'People in the chat' }).click();
    await page.getByRole('button', { name: 'Beep: Aiko Tanaka' }).click();
    await expect(room.getByText('You beep Aiko Tanaka.')).toBeVisible();
    await expect(room.getByText('Yes?')).toHaveCount(1);

    await back().click();
    await page.getByRole('button', { name: 'Cancel' }).click();
    // The first question must be gone before Back is pressed again, or the OK below could not be
    // told to belong to the second one.
    await expect(page.getByRole('alertdialog')).toHaveCount(0);
    await expect(field).toBeVisible();
    await back().click();
    await page.getByRole('button', { name: 'OK' }).click();

    await page.getByRole('button', { name: 'Past sessions' }).click();
    // Fatima's absence means something only because she appears after the switch: her session is
    // one that nobody answered.
    await expect(page.getByText('Fatima')).toHaveCount(0);
    await page.getByText('Also show sessions without an answer').click();
    await expect(page.getByText('Fatima').first()).toBeVisible();
    await page.getByRole('button', { name: 'Daniel Lindqvist' }).click();
    await expect(page.getByText('Two coots and a shopping trolley.')).toBeVisible();
    await expect(page.getByText('Deleted user 99', { exact: true })).toBeVisible();

    // The session has been read once, so after a reload without a connection it has to come from
    // the device.
    await app.setOffline(true);
    await page.reload();
    await expect(page.getByText('Two coots and a shopping trolley.')).toBeVisible();
});

test('Whoever reads what was said before keeps the place until they speak', async ({ app, site }) => {
    const { page } = app;
    const room = page.locator('page-addon-mod-chat-chat');
    // Writes to the site's rows, so the app learns of these messages only by asking. All the texts
    // of one call share one moment, which makes forty messages with the same time.
    const say = (...texts: string[]) => {
        const timestamp = getNextMoment(site, 1);
        texts.forEach(message =>
            site.rows(chatMessages).add({ chat: 1, userid: 6, issystem: false, message, timestamp }),
        );
    };
    // The app asks at once when somebody comes back to it, and by itself some seconds later.
    const hear = (message: string) =>
        expect(async () => {
            // The event is sent again at each attempt, because one request may be too early to
            // bring the message. The short timeout leaves room for several attempts, and the count
            // of one also rules out a message shown twice.
            await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
            await expect(room.getByText(message)).toHaveCount(1, { timeout: 500 });
        }).toPass();

    await app.openAs('student', '/main/home/mod_chat/2/4001');
    await page.getByRole('button', { name: 'Enter the chat' }).click();
    await expect(page.getByText('Maya Okafor has come in.')).toBeVisible();
    // Enough messages to fill more than a screen. Text is matched in part, so "Bird 2" would also
    // find "Bird 20", while "Bird 20" and "Bird 40" each find a single message.
    say(...Array.from({ length: 40 }, (_, index) => `Bird ${index + 1}`));
    await hear('Bird 40');
    await expect(room.getByText('Bird 40')).toBeInViewport();

    await room.getByText('Bird 20').scrollIntoViewIfNeeded();
    // Makes sure that the end is really out of sight, otherwise the next check would hold even if
    // the list had jumped.
    await expect(room.getByText('Bird 40')).not.toBeInViewport();
    say('A heron!');
    await hear('A heron!');
    await expect(room.getByText('Bird 20')).toBeInViewport();

    // Speaking is what ends the reading: the person's own message must bring the list back to its
    // end.
    await page.getByRole('textbox', { name: 'Write a message' }).fill('Where?');
    await page.getByRole('button', { name: 'Send' }).click();
    await expect(room.getByText('Where?')).toBeInViewport();
});

test('A teacher goes into a video meeting, and ends it', async ({ app, context }) => {
    const { page } = app;

    await app.openAs('teacher', '/main/home/mod_bigbluebuttonbn/2/2001');
    await expect(page.getByText('This room is ready.')).toBeVisible();
    // Listening for the new page starts together with the click. If it started afterwards, the
    // page could already have opened unnoticed.
    const [meeting] = await Promise.all([
        context.waitForEvent('page'),
        page.getByRole('button', { name: 'Join the meeting' }).click(),
    ]);
    await expect(meeting.getByText('Here people would see and hear one another.')).toBeVisible();
    await meeting.close();
    // The app's own page must notice the meeting after its page is closed, and only then is there
    // something to end.
    await expect(page.getByText('This conference is in progress.')).toBeVisible();

    await page.getByRole('button', { name: 'End the meeting' }).click();
    await page.getByRole('button', { name: 'Yes' }).click();
    await expect(page.getByText('This room is ready.')).toBeVisible();
});
