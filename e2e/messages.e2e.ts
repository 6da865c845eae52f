import type { Page } from '@playwright/test';
import { CONVERSATIONS, messages } from '../demo-site/content/conversations';
import { STUDENT_ID } from '../demo-site/content/people';
import type { RunningSite } from '../demo-site/server';
import { now } from '../demo-site/kit/clock';
import { expect, TABLET, test } from './kit/test';

const SEND = 'core_message_send_messages_to_conversation';

const write = async (page: Page, text: string): Promise<void> => {
    await page.getByRole('textbox', { name: 'New message' }).fill(text);
    await page.getByRole('button', { name: 'Send', exact: true }).click();
};
const getOwnTexts = (site: RunningSite, conversation: number): string[] =>
    site
        .rows(messages)
        .where({ conversation, user: STUDENT_ID })
        .map(({ text }) => text);

test('Somebody reads and writes messages, and what was written without a connection arrives in its order', async ({
    app,
    site,
}) => {
    const { page } = app;
    const list = page.locator('page-addon-messages-group-conversations');
    const log = page.getByRole('log');

    await app.openAs('student');
    await page.getByRole('tab', { name: /Messages.*4/ }).click();
    // What is unread comes before what is starred.
    await expect(list.getByText('Daniel Lindqvist')).toBeVisible();
    await app.expectAccessible();
    await app.takeScreenshot('conversations');

    await list.getByText('Daniel Lindqvist').click();
    await expect(log.getByText('the frog guide')).toBeInViewport();
    await expect(log.getByText('New messages')).toBeVisible();

    await write(page, 'if a<b then &amp; <br> so');
    await expect(log.getByText('if a<b then &amp; <br> so')).toBeInViewport();
    await expect(page.getByRole('textbox', { name: 'New message' })).toBeFocused();
    await expect
        .poll(() => getOwnTexts(site, CONVERSATIONS.teacher).at(-1))
        .toBe('if a&lt;b then &amp;amp; &lt;br&gt; so');
    await app.expectAccessible();

    await app.setOffline(true);
    await write(page, 'One');
    await write(page, 'Two');
    await write(page, 'One');
    await expect(log.getByText('Waits for a connection')).toHaveCount(3);
    await app.takeScreenshot('conversation');
    await page.getByRole('button', { name: 'Back' }).last().click();
    await expect(list.getByText('Not sent yet')).toBeVisible();
    await expect(page.getByRole('tab', { name: /Messages.*3/ })).toBeVisible();
    await list.getByText('Daniel Lindqvist').click();

    // The device's clock and the site's differ in nothing but the messages' ids.
    site.calls = [];
    await app.setOffline(false);
    await expect.poll(() => getOwnTexts(site, CONVERSATIONS.teacher).slice(-3)).toEqual(['One', 'Two', 'One']);
    await expect(log.getByText('Waits for')).toHaveCount(0);
    expect(site.calls.filter(({ name }) => name === SEND)).toHaveLength(3);
    await expect(log.getByText('One', { exact: true })).toHaveCount(2);

    // The site refuses it: it is back where it was typed.
    await write(page, 'x'.repeat(4_097));
    await expect(page.getByText('Messages have between 1 and 4096 characters')).toBeVisible();
    await page.getByRole('button', { name: 'OK' }).click();
    await expect(page.getByRole('textbox', { name: 'New message' })).toHaveValue(/^x+$/);
});

test('Somebody scrolls back through a long conversation, and nothing jumps when messages come', async ({
    app,
    site,
}) => {
    const { page } = app;
    const log = page.getByRole('log');
    const rows = log.locator('.addon-messages-bubble');

    await app.openAs('student');
    await page.getByRole('tab', { name: /Messages/ }).click();
    await page.getByText('Priya Raman').click();
    await expect(rows.last()).toBeInViewport();
    await log.hover();
    await expect(async () => {
        await page.mouse.wheel(0, -1_500);
        expect(await rows.count()).toBeGreaterThan(150);
    }).toPass({ intervals: [100] });
    await page.waitForTimeout(500);

    const getTop = (): Promise<string> =>
        page.evaluate(() => {
            const row = document.elementFromPoint(innerWidth / 2, innerHeight / 2)?.closest('.addon-messages-row');

            return `${row?.textContent} at ${Math.round(row?.getBoundingClientRect().top ?? 0)}`;
        });
    const top = await getTop();
    ['Are you there?', 'Hello?'].forEach(text =>
        site.rows(messages).add({ conversation: CONVERSATIONS.priya, user: 4, text, timecreated: now() }),
    );
    // The app asks at once when somebody comes back to it, and by itself some seconds later.
    await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
    await expect(page.getByRole('button', { name: '2 new messages' })).toBeVisible();
    expect(await getTop()).toBe(top);

    await page.getByRole('button', { name: '2 new messages' }).click();
    await expect(log.getByText('Are you there?')).toBeInViewport();
    await expect(page.getByRole('button', { name: /new message/ })).toBeHidden();
});

test('Somebody accepts a contact request', async ({ app }) => {
    const { page } = app;

    await app.openAs('student');
    await page.getByRole('tab', { name: /Messages.*4/ }).click();
    await page.getByRole('button', { name: /^Contacts/ }).click();
    await page.locator('ion-segment-button', { hasText: 'Requests' }).click();
    await page.getByText('Fatima Zahra Benali').click();
    await page.getByRole('button', { name: 'Accept and add to contacts' }).click();
    await expect(page.getByRole('textbox', { name: 'New message' })).toBeVisible();

    const contacts = page.locator('page-addon-messages-contacts');
    await page.getByRole('button', { name: 'Back' }).last().click();
    await expect(contacts.getByText('Jonas Weber')).toBeVisible();
    await expect(contacts.getByText('Fatima Zahra Benali')).toBeHidden();
    await contacts.locator('ion-segment-button', { hasText: 'Contacts' }).click();
    await expect(contacts.getByText('Fatima Zahra Benali')).toBeVisible();
    await page.getByRole('button', { name: 'Back' }).last().click();
    await expect(page.getByRole('tab', { name: /Messages.*3/ })).toBeVisible();
});

test.describe('On a tablet', () => {
    test.use(TABLET);

    test('the starred conversation moves in the list beside it', async ({ app, site }) => {
        const { page } = app;
        const list = page.locator('page-addon-messages-group-conversations core-split-view > ion-content').first();

        await app.openAs('student');
        await page.getByRole('tab', { name: /Messages/ }).click();
        await expect(page.getByRole('log').getByText('the frog guide')).toBeVisible();
        await page.getByRole('button', { name: 'Display options' }).last().click();
        await page.getByText('Star', { exact: true }).click();
        await expect(list.getByText('Starred (3)')).toBeVisible();
        await expect(list.getByText('Private (4)')).toBeVisible();
        await expect(list.getByRole('button', { name: /Daniel Lindqvist/ })).toBeVisible();
        await app.takeScreenshot('messages-tablet');
        await expect
            .poll(() => site.calls.map(({ name }) => name))
            .toContain('core_message_set_favourite_conversations');
    });

    test('the list of contacts follows the way back', async ({ app }) => {
        const { page } = app;
        const contacts = page.locator('page-addon-messages-contacts');
        const discussion = contacts.locator('page-addon-messages-discussion');
        const open = contacts.locator('[aria-current=page]');

        await app.openAs('student', '/main/messages/contacts');
        await expect(open).toContainText('Aiko Tanaka');
        // Who is faster goes back to the list alone.
        await expect(discussion.getByRole('heading', { name: 'Aiko Tanaka' })).toBeVisible();
        await contacts.getByRole('button', { name: 'Priya Raman' }).click();
        await expect(discussion.getByRole('heading', { name: 'Priya Raman' })).toBeVisible();

        await page.goBack();
        await expect(discussion.getByRole('heading', { name: 'Aiko Tanaka' })).toBeVisible();
        await expect(open).toContainText('Aiko Tanaka');
        await contacts.getByRole('button', { name: 'Priya Raman' }).click();
        await expect(discussion.getByRole('heading', { name: 'Priya Raman' })).toBeVisible();

        // Nor does the list open its first one in her place after a reload.
        await page.reload();
        await contacts.getByRole('button', { name: 'Aiko Tanaka' }).click();
        await expect(discussion.getByRole('heading', { name: 'Aiko Tanaka' })).toBeVisible();
        await page.goBack();
        await expect(discussion.getByRole('heading', { name: 'Priya Raman' })).toBeVisible();
    });
});

test('Somebody writes on a site without conversations', async ({ app, site }) => {
    const { page } = app;
    const { missingFunctions } = site.settings;

    site.settings.missingFunctions = [...site.functions.keys()].filter(name =>
        /^core_message_.*(conversations?(_|$)(?!count$)|contact_request|block_user$)/.test(name),
    );
    try {
        await app.signIn();
        await page.getByRole('tab', { name: /Messages/ }).click();
        await page.getByText('Daniel Lindqvist').click();
        await write(page, 'Hello old site');
        await expect.poll(() => getOwnTexts(site, CONVERSATIONS.teacher).at(-1)).toBe('Hello old site');
        await page.getByRole('button', { name: 'Back' }).last().click();
        await expect(page.getByText('Hello old site').first()).toBeVisible();
        await app.takeScreenshot('discussions');

        // On a tablet, the contact who is open beside the list stays, whoever is the first there.
        const contacts = page.locator('page-addon-messages-contacts-35');
        await page.setViewportSize(TABLET.viewport);
        await app.open('/main/messages/contacts-35/discussion/user/4');
        await contacts.getByRole('button', { name: 'Aiko Tanaka' }).click();
        await expect(contacts.getByRole('heading', { name: 'Aiko Tanaka' })).toBeVisible();
        await page.goBack();
        await expect(contacts.getByRole('heading', { name: 'Priya Raman' })).toBeVisible();
        await expect(contacts.locator('[aria-current=page]')).toContainText('Priya Raman');
    } finally {
        site.settings.missingFunctions = missingFunctions;
    }
});
