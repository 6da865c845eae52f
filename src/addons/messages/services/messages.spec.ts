/*
 * Tests the messages against a pretend site: links, sending with and without a connection, lost
 * receipts, wrong clocks, refusals, and what can still be read offline. Requests go through
 * network.answer to the functions of the fake server, which keeps what was sent in onSite. Tests
 * replace either of them to lose answers or to refuse, then compare onSite with what was written.
 * The account signs in once for all tests, while onSite and lostReceipts start afresh for each.
 */
import { CoreContentLinksDelegate } from '@core/features/contentlinks/services/contentlinks-delegate';
import { CoreNetwork } from '@core/services/network';
import { CoreRefusedWork } from '@core/services/refused-work';
import { CoreSites } from '@core/services/sites';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { CoreEvents } from '@core/singletons/events';
import { useAccounts } from '../../../testing/unit/account';
import { MESSAGES_OFFLINE_SITE_SCHEMA } from './database/messages';
import { AddonMessagesDiscussionLinkHandler } from './handlers/links';
import { AddonMessages, AddonMessagesProvider } from './messages';
import { AddonMessagesOffline } from './messages-offline';
import { AddonMessagesSync, AddonMessagesSyncProvider } from './messages-sync';

const CONVERSATION = { id: 9, type: AddonMessagesProvider.MESSAGE_CONVERSATION_TYPE_GROUP, name: 'Crew' };
const SEND = 'core_message_send_messages_to_conversation';
/** Whatever the device's clock says. */
const now = (): number => Math.floor((performance.timeOrigin + performance.now()) / 1000);

describe('AddonMessages', () => {
    // The offline tables are created from this schema, without which nothing could wait in the
    // database.
    const { network, server, signIn } = useAccounts([
        { provide: CORE_SITE_SCHEMAS, useValue: [MESSAGES_OFFLINE_SITE_SCHEMA], multi: true },
    ]);
    let onSite: { id: number; useridfrom: number; text: string; timecreated: number }[];
    /** How many receipts get lost on the way from now on. */
    let lostReceipts: number;

    // Only changes what the app believes about its connection. The fake server would still answer.
    const setOnline = (online: boolean): void => {
        vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(online);
    };
    // True if the site has confirmed the message, false if it was kept for later.
    const send = async (text: string): Promise<boolean> =>
        (await AddonMessages.sendMessageToConversation(CONVERSATION, text)).sent;
    const sync = () => AddonMessagesSync.syncDiscussion(CONVERSATION.id);
    const getTexts = (): string[] => onSite.map(({ text }) => text);

    beforeAll(async () => {
        Object.assign(server.functions, {
            [SEND]: (sent: Record<string, string>, { userid }: { userid: number }) => {
                const text = sent['messages[0][text]'];
                // Any text with this word is refused, which lets a test choose the outcome by what
                // it writes.
                if (text.includes('rude')) {
                    return { exception: 'x', errorcode: 'refused', message: 'Be kind' };
                }
                // Ids follow the length of the list, so the first message of a test gets 1, unless
                // the test has filled the list before.
                onSite.push({ id: onSite.length + 1, useridfrom: userid, text, timecreated: now() });

                return [onSite.at(-1)];
            },
            // Answers like the site, with the newest first, and cuts out the page that was asked
            // for. The filter makes a new array, so reverse leaves the order of onSite alone.
            core_message_get_conversation_messages: ({ timefrom, limitfrom, limitnum }: Record<string, string>) => ({
                id: CONVERSATION.id,
                members: [],
                messages: onSite
                    .filter(({ timecreated }) => timecreated >= Number(timefrom))
                    .reverse()
                    .slice(Number(limitfrom), Number(limitfrom) + Number(limitnum)),
            }),
            // A refusal inside an answer that otherwise succeeds: there is no exception, just an
            // errormessage beside the id -1.
            core_message_send_instant_messages: () => [{ msgid: -1, errormessage: 'Not to me' }],
            core_message_get_messages: () => ({ messages: [] }),
            core_message_get_conversations: () => ({ conversations: [] }),
            core_message_mark_all_conversation_messages_as_read: () => ({}),
            core_message_delete_message: () => ({ status: true }),
            core_message_delete_conversations_by_id: () => ({ warnings: [] }),
            core_message_block_user: () => ({ exception: 'x', errorcode: 'nopermission', message: 'No' }),
        });
        network.answer = request => {
            // The server answers before the loss is decided, so onSite already has the message
            // when its receipt disappears.
            const answer = server.answer(request);
            if (lostReceipts && request.body['wsfunction'] === SEND) {
                lostReceipts--;

                return { status: 502, body: '' };
            }

            return answer;
        };
        await signIn();
    });

    beforeEach(async () => {
        // The site begins anew, and with it the ids.
        await CoreSites.getRequiredCurrentSite().getDb().deleteRecords('sync');
        // With an empty list the ids start at 1 again.
        [onSite, lostReceipts] = [[], 0];
        setOnline(true);
    });

    // The value is both the state of the switch and the number of actions expected: 0 gives none,
    // 1 gives one.
    it.each([0, 1])('opens links to conversations only while the site has messaging switched on (%s)', async value => {
        const site = CoreSites.getRequiredCurrentSite();
        site.setInfo({ ...site.getInfo()!, advancedfeatures: [{ name: 'messaging', value }] });
        CoreContentLinksDelegate.registerHandler(AddonMessagesDiscussionLinkHandler.instance);

        const actions = await CoreContentLinksDelegate.getActionsFor(`${site.getURL()}/message/index.php?id=5`);
        expect(actions).toHaveLength(value);
    });

    it('sends what was written without a connection in its order, each message once', async () => {
        setOnline(false);
        // The same text twice on purpose: equal messages must not be merged into one.
        expect([await send('A'), await send('B'), await send('A')]).toEqual([false, false, false]);
        setOnline(true);

        const { messages } = await AddonMessages.getConversationMessages(CONVERSATION.id);
        expect(messages.map(({ text, pending }) => [text, pending])).toEqual([
            ['A', true],
            ['B', true],
            ['A', true],
        ]);

        const heard: unknown[] = [];
        const listener = CoreEvents.on(AddonMessagesSyncProvider.AUTO_SYNCED, data => heard.push(data));
        // Three senders at once: a sync of the conversation, one of the whole site, and a new
        // message. C must wait behind the older ones, and none may go out twice.
        await Promise.all([sync(), AddonMessagesSync.syncSite(CoreSites.getCurrentSiteId(), true), send('C')]);
        listener.off();

        expect(getTexts()).toEqual(['A', 'B', 'A', 'C']);
        // Although two syncs were asked for, the listeners hear of the conversation once.
        expect(heard).toEqual([expect.objectContaining({ conversationId: CONVERSATION.id, warnings: [] })]);
        expect(await AddonMessagesOffline.getAllMessages()).toEqual([]);
    });

    it('has what was sent when the connection ends right after it', async () => {
        await send('A');
        // Stores the list while it holds only A. B goes out afterwards, so it has to get into the
        // stored list without this test asking for it again.
        await AddonMessages.getConversationMessages(CONVERSATION.id);
        await send('B');
        setOnline(false);

        const { messages } = await AddonMessages.getConversationMessages(CONVERSATION.id);
        expect(messages.map(({ text }) => text)).toEqual(['B', 'A']);
    });

    it('lists a conversation as the user has left it when the connection ends right after it', async () => {
        const message = { id: 1, useridfrom: 4, text: 'Hi', timecreated: 5 };
        const read = () => AddonMessages.getConversations(undefined, true);
        // The site already has one message, so Hello will get the id 2.
        onSite = [message];
        // Conversation 8 has the later message, 6 against 5, and so starts out ahead of the one
        // under test, which has one unread.
        vi.spyOn(server.functions, 'core_message_get_conversations').mockReturnValue({
            conversations: [
                { id: 8, type: 1, members: [], messages: [{ ...message, timecreated: 6 }], unreadcount: 0 },
                { ...CONVERSATION, members: [], messages: [message], unreadcount: 1 },
            ],
        });
        await Promise.all([read(), AddonMessages.getConversationMessages(CONVERSATION.id)]);

        await AddonMessages.markAllConversationMessagesRead(CONVERSATION.id);
        await send('Hello');
        setOnline(false);
        const { conversations } = await read();
        // Sending has moved the conversation ahead of 8, and reading has cleared its unread count,
        // both in the stored list.
        expect(conversations[0]).toMatchObject({ id: CONVERSATION.id, unreadcount: 0, lastmessage: 'Hello' });

        setOnline(true);
        // This is Hello. With it gone, Hi must become the last message again.
        await AddonMessages.deleteMessageOnline(2);
        await AddonMessages.deleteConversation(8);
        setOnline(false);
        // Conversation 8 is gone as well, so a single one is left.
        expect((await read()).conversations).toMatchObject([{ id: CONVERSATION.id, lastmessage: 'Hi' }]);
    });

    it('has what was sent in the background also without a connection, once', async () => {
        await send('A');
        await AddonMessages.getConversationMessages(CONVERSATION.id);
        setOnline(false);
        await send('B');
        setOnline(true);
        await sync();

        // The list may be renewed only after the sync has resolved, hence the waiting. onlyCache
        // keeps the read from asking the site, which would have B anyway.
        await vi.waitFor(async () => {
            const { messages } = await AddonMessages.getConversationMessages(CONVERSATION.id, { onlyCache: true });
            expect(messages.map(({ text }) => text)).toEqual(['B', 'A']);
        });
    });

    it('knows a message whose receipt got lost from one with the same words', async () => {
        expect(await send('Ok')).toBe(true);
        lostReceipts = 1;
        // The site has taken the message, but the app can't know that and has to keep it.
        expect(await send('Ok')).toBe(false);
        expect(await AddonMessagesOffline.getAllMessages()).toHaveLength(1);
        await sync();
        // Still two: the sync has found the second one on the site and has not sent it again, nor
        // mistaken the first for it.
        expect(getTexts()).toEqual(['Ok', 'Ok']);

        // This one never got there.
        network.answer = (answer => request => {
            // Loses a single request before the server sees it, then puts the former answer back.
            if (request.body['wsfunction'] === SEND) {
                network.answer = answer;

                return { status: 502, body: '' };
            }

            return answer(request);
        })(network.answer);
        expect(await send('Ok')).toBe(false);
        await sync();
        // Now there are three, because this time the sync had to send it.
        expect(getTexts()).toEqual(['Ok', 'Ok', 'Ok']);
    });

    // Hours by which the device's clock is off, when the message is written and when it is sent
    // again. They cover clocks that are right, fast or slow, set right in between or changed, and
    // one that is off by more than a day.
    it.each([
        { written: 0, later: 0 },
        { written: 3, later: 3 },
        { written: 3, later: -1 },
        { written: -25, later: -25 },
        { written: 0, later: 3 },
    ])(
        'sends each message once, also with a clock that is wrong by $written hours, and later by $later',
        async clocks => {
            const { answer } = network;
            const device = vi.spyOn(Date, 'now');
            const setClock = (hours: number): void =>
                void device.mockImplementation(() => (now() + hours * 3600) * 1000);
            // Adds the right time in the Date header, as web servers do, however wrong the
            // device's clock is.
            const tellTime: typeof answer = async request => ({
                ...(await answer(request)),
                headers: { Date: new Date(now() * 1000).toUTCString() },
            });
            // Drops the answers to one function. If isTaken is true, the server has still done the
            // work; if not, the request never reaches it.
            const lose = (name: string, isTaken: boolean): void => {
                network.answer = async request => {
                    const isLost = request.body['wsfunction'] === name;
                    const response = isTaken || !isLost ? await tellTime(request) : undefined;

                    return isLost ? undefined : response;
                };
            };

            network.answer = tellTime;
            // From the laptop, an hour ago.
            onSite.push({ id: 1, useridfrom: 3, text: 'Ok', timecreated: now() - 3600 });
            await AddonMessages.getConversationMessages(CONVERSATION.id, { ignoreCache: true });
            // First a message that the site never got, which the sync has to send, then one that
            // it did get, which must not go out again.
            for (const isTaken of [false, true]) {
                setClock(clocks.written);
                lose(SEND, isTaken);
                expect(await send('Ok')).toBe(false);

                setClock(clocks.later);
                // The second answer gets lost, too.
                lose('core_message_get_conversation_messages', true);
                // The sync can't find out whether the message has arrived, so it has to fail
                // rather than send on a guess.
                await expect(sync()).rejects.toThrow();
                network.answer = tellTime;
                await sync();
            }
            // One from the laptop and one from each round: 1 + 1 + 1 = 3.
            expect(getTexts()).toEqual(['Ok', 'Ok', 'Ok']);

            // The clock and the network are shared with the tests that follow.
            device.mockRestore();
            network.answer = answer;
        },
    );

    it('gives refused messages back to who waits, keeps others with the reason, and sends what follows', async () => {
        const siteId = CoreSites.getCurrentSiteId();
        // Here somebody waits for the outcome, so the error goes to them and nothing is kept as
        // refused work.
        await expect(send('A rude one')).rejects.toThrow('Be kind');
        await expect(AddonMessages.sendMessage(4, 'Hello')).rejects.toThrow('Not to me');
        expect(await CoreRefusedWork.getAll(siteId)).toEqual([]);

        setOnline(false);
        // Without a connection nobody waits for the refusal, which comes only with the sync.
        await send('Another rude one');
        await send('Sorry');
        setOnline(true);
        await sync();
        // The refusal must not hold up what was written after it.
        expect(getTexts()).toEqual(['Sorry']);
        expect(await AddonMessagesOffline.getAllMessages()).toEqual([]);
        // The refused text is kept with the name and page of its conversation, so that the user
        // can get back to it.
        expect(await CoreRefusedWork.getAll(siteId)).toMatchObject([
            { text: 'Another rude one', name: 'Crew', page: `messages/discussion/${CONVERSATION.id}` },
        ]);
    });

    it('tells that somebody is blocked only once the site has done it', async () => {
        const heard = vi.fn();
        const listener = CoreEvents.on(AddonMessagesProvider.MEMBER_INFO_CHANGED_EVENT, heard);
        // The site answers with an exception, so nothing may be announced.
        await expect(AddonMessages.blockContact(4)).rejects.toThrow('No');
        expect(heard).not.toHaveBeenCalled();

        // What only follows can fail.
        server.functions['core_message_confirm_contact_request'] = () => [];
        await AddonMessages.confirmContactRequest(4);
        listener.off();
        // Once in all: the failed block has added nothing, and the confirmed request is announced
        // a single time.
        expect(heard).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ contactRequestConfirmed: true }));
    });

    it('knows without a connection whose request was accepted, and which contact was removed', async () => {
        // Gives the ids of the requests and those of the contacts, in this order.
        const getIds = async (): Promise<number[][]> =>
            Promise.all([
                AddonMessages.getContactRequests().then(({ requests }) => requests.map(({ id }) => id)),
                AddonMessages.getUserContacts().then(({ contacts }) => contacts.map(({ id }) => id)),
            ]);
        Object.assign(server.functions, {
            core_message_get_contact_requests: () => [{ id: 4 }, { id: 5 }, { id: 6 }],
            core_message_get_user_contacts: () => [{ id: 7 }, { id: 8 }],
            core_message_confirm_contact_request: () => [],
            core_message_decline_contact_request: () => [],
            core_message_delete_contacts: () => [],
        });
        // Stores both lists, which the calls below then have to keep right.
        await getIds();

        await AddonMessages.confirmContactRequest(4);
        await AddonMessages.declineContactRequest(5);
        await AddonMessages.removeContact(8);
        setOnline(false);
        // Of the requests 4, 5 and 6, the first was accepted and the second declined, which leaves
        // 6. The contacts 7 and 8 have gained 4 and lost 8. The fake site would still give the old
        // lists, so this can only come from the device.
        expect(await getIds()).toEqual([[6], [4, 7]]);
    });

    it('knows the preferences that the user has just changed without a connection', async () => {
        server.functions['core_message_get_user_message_preferences'] = () => ({
            preferences: { components: [{ displayname: 'System', notifications: [] }] },
            blocknoncontacts: 0,
        });
        await AddonMessages.getMessagePreferences();

        // The callback changes the preferences it is given, both a plain value and one deep
        // inside.
        await AddonMessages.editMessagePreferences(preferences => {
            preferences.blocknoncontacts = 1;
            preferences.components[0].displayname = 'Messages';
        });
        setOnline(false);
        // The site's answer wraps the preferences in an object, while the app returns what is
        // inside.
        expect(await AddonMessages.getMessagePreferences()).toEqual({
            components: [{ displayname: 'Messages', notifications: [] }],
            blocknoncontacts: 1,
        });
    });

    it('reads a page at a time, older ones never from the device', async () => {
        // One more than fits on a page. They are in order of age, so the newest has the id 51.
        onSite = Array.from({ length: 51 }, (_, id) => ({ id: id + 1, useridfrom: 4, text: `${id}`, timecreated: 5 }));
        // The list left by earlier tests must not be taken for the new one.
        await AddonMessages.invalidateConversationMessages(CONVERSATION.id);
        const first = await AddonMessages.getConversationMessages(CONVERSATION.id);
        // The first page has the ids 51 to 2, and the site's 5 seconds have become 5000
        // milliseconds.
        expect([first.messages.length, first.canLoadMore, first.messages[0].timecreated]).toEqual([50, true, 5000]);

        const readOlder = () => AddonMessages.getConversationMessages(CONVERSATION.id, { limitFrom: 50 });
        // Skipping 50 leaves only the oldest message, and nothing comes after it.
        expect(await readOlder()).toMatchObject({ messages: [{ id: 1 }], canLoadMore: false });

        setOnline(false);
        // This page was read a moment ago, yet it fails without a connection, while the first page
        // is still there.
        await expect(readOlder()).rejects.toThrow();
        expect((await AddonMessages.getConversationMessages(CONVERSATION.id)).messages).toHaveLength(50);
    });
});
