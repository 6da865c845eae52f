/*
 * Drives an open conversation against a simulated site and compares the messages it shows with
 * those the site has. A test usually puts handlers over its own array of messages into
 * server.functions, signs in and calls reload; paging, searching, sending and deleting then work
 * on the same list. Signing in has to come before a discussion is made, because the site, the user
 * and the kind of messaging are fixed at construction. Where the order of requests matters,
 * network.answer is wrapped so that an answer can be held back.
 */
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { CoreDomUtils } from '@core/services/utils/dom';
import { useAccounts } from '../../../testing/unit/account';
import { MESSAGES_OFFLINE_SITE_SCHEMA } from '../services/database/messages';
import { AddonMessages } from '../services/messages';
import { AddonMessagesSync } from '../services/messages-sync';
import { AddonMessagesDiscussion } from './discussion';
import { deleteConversation } from './discussion-actions';

const OTHER_ID = 40;
/**
 * Has characters that HTML escapes, so a comparison with the discussion's name shows whether it
 * was escaped exactly once.
 */
const NAME = 'Tom & Jerry <3';

/**
 * Fields in other come last and win over the defaults.
 */
const user = (id: number, other: object = {}) => ({ id, fullname: NAME, profileimageurl: '', ...other });

describe('AddonMessagesDiscussion', () => {
    const { network, server, signIn } = useAccounts([
        { provide: CORE_SITE_SCHEMAS, useValue: [MESSAGES_OFFLINE_SITE_SCHEMA], multi: true },
    ]);

    describe('on a site that counts what was read apart', () => {
        /** Half of them are read, and half are of each. */
        const write = (count: number) => {
            // With 120, ids 1 to 60 are read and 61 to 120 are not, and odd ids are received. That
            // makes 30 messages for each pair of direction and read state, which the site pages
            // separately.
            const messages = Array.from({ length: count }, (_, index) => ({
                id: index + 1,
                isReceived: index % 2 === 0,
                isRead: index < count / 2,
                text: `Message ${index + 1}`,
                timecreated: 1000 + index,
            }));
            // The handlers close over the new array, so calling write again gives the site another
            // conversation without signing in again.
            Object.assign(server.functions, {
                core_message_get_messages: (sent: Record<string, string>) => {
                    const isReceived = Number(sent['useridfrom']) === OTHER_ID;
                    const start = Number(sent['limitfrom']);

                    // The filter makes a new array, so reverse leaves the original in ascending
                    // order for the comparison in the test. The offset counts from the newest
                    // message within one direction and one read state, not within the whole
                    // conversation.
                    return {
                        messages: messages
                            .filter(
                                message =>
                                    message.isReceived === isReceived && message.isRead === !!Number(sent['read']),
                            )
                            .reverse()
                            .slice(start, start + Number(sent['limitnum']))
                            .map(message => ({ ...message, useridfrom: Number(sent['useridfrom']) })),
                    };
                },
                core_message_mark_all_messages_as_read: () => {
                    // Moves messages from the unread group to the read one, which changes what the
                    // offsets of later requests refer to.
                    messages.filter(({ isReceived }) => isReceived).forEach(message => (message.isRead = true));

                    return true;
                },
                core_message_get_contacts: () => ({ online: [], offline: [user(OTHER_ID)], strangers: [] }),
                // The same person is a contact as well, but footerType looks at the block first.
                core_message_get_blocked_users: () => ({ users: [user(OTHER_ID)] }),
                core_user_get_users_by_field: () => [user(OTHER_ID)],
            });

            return messages;
        };

        beforeAll(async () => {
            // Signing in needs the handlers, not the messages: each test writes its own
            // afterwards.
            write(0);
            await signIn();
        });

        it('reads all of a long conversation', async () => {
            const messages = write(120);
            const discussion = new AddonMessagesDiscussion(undefined, OTHER_ID);
            await discussion.reload();
            expect([discussion.name, discussion.footerType]).toEqual(['Tom &amp; Jerry &lt;3', 'blocked']);
            // Done between two pages on purpose. The next offsets are counted from the read flags
            // in the list, so markMessagesAsRead has to set them there too; otherwise received
            // messages would be counted in the wrong group, and some would be asked for again or
            // left out.
            await discussion.markMessagesAsRead();
            // The limit of three turns a canLoadMore that stays true into a failed comparison
            // instead of an endless loop.
            for (let page = 0; page < 3 && discussion.canLoadMore; page++) {
                await discussion.load();
            }

            expect(discussion.list.items.map(({ id }) => id)).toEqual(messages.map(({ id }) => id));
        });

        it('finds a message however old it is, as long as somebody waits for it', async () => {
            // Id 2 is the second oldest of 3000, so nearly the whole conversation has to be loaded
            // to reach it.
            write(3000);
            const discussion = new AddonMessagesDiscussion(undefined, OTHER_ID);
            await discussion.reload();
            // Stops loadUntil before its first request, so find answers from what the first page
            // brought.
            discussion.isLeft = true;
            expect(await discussion.find(2, 1001)).toBe(false);

            discussion.isLeft = false;
            // There is no conversationId, so the time is ignored and older pages are read until
            // the id turns up. The limit doubles with each request, which keeps their number
            // small.
            expect(await discussion.find(2, 1001)).toBe(true);
            // One that was deleted since ends it as well.
            expect(await discussion.find(9000, 1001)).toBe(false);
        });
    });

    it('lets somebody write as soon as the other one has accepted', async () => {
        // The handler reads this at the time of the request, so changing it later changes the next
        // answer.
        let canmessage = false;
        Object.assign(server.functions, {
            core_message_get_conversations: () => ({ conversations: [] }),
            // Counts as a refusal by the site: the two have no conversation yet. lookupError stays
            // empty, and reload resolves.
            core_message_get_conversation_between_users: () => ({ exception: 'x', errorcode: 'none', message: 'None' }),
            core_message_get_member_info: () => [user(OTHER_ID, { canmessage, requirescontact: true })],
        });
        await signIn('bo');

        const discussion = new AddonMessagesDiscussion(undefined, OTHER_ID);
        await discussion.reload();
        expect(discussion.footerType).toBe('requiresContact');
        canmessage = true;
        // An earlier answer about the member may be stored. As long as the footer is not
        // 'message', loadConversation invalidates that answer and asks a second time, which is how
        // the new permission gets through.
        await discussion.reload();
        expect(discussion.footerType).toBe('message');
    });

    it('does not take trouble of the site for a conversation without messages', async () => {
        Object.assign(server.functions, {
            core_message_get_conversations: () => ({ conversations: [] }),
            // Neither a conversation nor a refusal, so it doesn't tell whether the two have
            // written to each other.
            core_message_get_conversation_between_users: () => [],
            core_message_get_member_info: () => [user(OTHER_ID, { canmessage: true })],
        });
        await signIn('bo');

        const discussion = new AddonMessagesDiscussion(undefined, OTHER_ID);
        // reload throws lookupError at its very end, after the member and the messages have been
        // dealt with, so the footer can still be used.
        await expect(discussion.reload()).rejects.toThrow();
        // One can write all the same.
        expect(discussion.footerType).toBe('message');
    });

    it('asks only for what is newer, and misses nothing', async () => {
        const say = (id: number, timecreated: number, useridfrom = OTHER_ID) => ({
            id,
            useridfrom,
            text: `Message ${id}`,
            timecreated,
        });
        const answers: number[] = [];
        let onSite = [say(3, 1020), say(2, 1010), say(1, 1000)];
        Object.assign(server.functions, {
            core_message_get_conversations: () => ({ conversations: [] }),
            core_message_get_conversation: () => ({ id: 9, members: [user(OTHER_ID)], messages: [], type: 2 }),
            core_message_get_conversation_messages: ({ timefrom }: Record<string, string>) => {
                // The bound is inclusive: asking from the time of the last read message brings
                // that message again. Others written in the same second would come with it.
                const messages = onSite.filter(({ timecreated }) => timecreated >= Number(timefrom));
                // Records how many messages each request brought, which tells a whole page from a
                // look at what is newer.
                answers.push(messages.length);

                return messages.length
                    ? { id: 9, members: [user(OTHER_ID)], messages }
                    : { exception: 'x', errorcode: 'invalidresponse', message: 'None' };
            },
            core_message_send_messages_to_conversation: (_: unknown, { userid }: { userid: number }) => {
                // Somebody was faster.
                onSite = [say(5, 1040, userid), say(4, 1030), ...onSite];

                // Tells about the user's own message 5 and says nothing of 4, which came just
                // before it.
                return [onSite[0]];
            },
        });
        await signIn('ana');

        const discussion = new AddonMessagesDiscussion(9);
        const getIds = () => discussion.list.items.map(({ id }) => id);
        await discussion.reload();
        // The last read message is 3, from 1020, so the request brings that one alone and nothing
        // new.
        expect(await discussion.fetchMessages()).toEqual([]);
        expect(answers).toEqual([3, 1]);

        await discussion.send('Me, too');
        // Sending doesn't move lastRead: the site is asked from 1020 again and answers with 5, 4
        // and 3. Had it moved on to 5, message 4 would be missed. Only 4 is returned, as 5 is the
        // user's own.
        expect((await discussion.fetchMessages()).map(({ id }) => id)).toEqual([4]);
        expect(answers).toEqual([3, 1, 3]);
        expect(getIds()).toEqual([1, 2, 3, 4, 5]);

        // The next visit begins with it, also without a connection.
        const later = new AddonMessagesDiscussion(9);
        // The whole page was read once, when it had three messages. Finding five here means that
        // the later, partial answers were added to what the device keeps.
        await later.loadStored();
        expect(later.list.items.map(({ id }) => id)).toEqual([1, 2, 3, 4, 5]);

        // The author has thought better of it.
        onSite = onSite.filter(({ id }) => id !== 5);
        // Message 5 was the last one read, from 1040, and nothing is left from then on, so the
        // site answers with its error. No answer names a deleted message; it shows only by being
        // absent.
        await discussion.fetchMessages();
        expect(getIds()).toEqual([1, 2, 3, 4]);
    });

    it('shows an old message with those around it, and the others from whichever side somebody comes', async () => {
        // Newest first, from 2000 down to 1. Message 700 gets the time 1233, as do 699 and 701, so
        // a time leads to the neighbourhood of a message and not to its exact place.
        const all = Array.from({ length: 2000 }, (_, index) => ({
            id: 2000 - index,
            useridfrom: 3,
            text: `Message ${2000 - index}`,
            // Some are written in the same second.
            timecreated: 1000 + Math.floor((2000 - index) / 3),
        }));
        const limits: number[] = [];
        Object.assign(server.functions, {
            core_message_get_conversations: () => ({ conversations: [] }),
            core_message_get_conversation: () => ({ id: 7, members: [], messages: [], type: 2 }),
            core_message_get_conversation_messages: (sent: Record<string, string>) => {
                // A copy, so that reverse below doesn't turn the site's own order around.
                const found = all.filter(({ timecreated }) => timecreated >= Number(sent['timefrom']));
                const start = Number(sent['limitfrom']);
                limits.push(Number(sent['limitnum']));

                return {
                    id: 7,
                    members: [],
                    messages: (Number(sent['newest']) ? found : found.reverse()).slice(start, start + limits.at(-1)!),
                };
            },
        });
        await signIn('ana');
        const discussion = new AddonMessagesDiscussion(7);
        const getIds = (): number[] => discussion.items.map(({ id }) => id!);
        // Ids of the messages directly after a gap; empty once nothing is missing.
        const getGap = (): number[] => discussion.items.flatMap(({ id, isAfterGap }) => (isAfterGap ? [id!] : []));
        await discussion.reload();
        // Forgets the first page, so that the sum below covers the search alone.
        limits.length = 0;

        expect(await discussion.find(700, all.find(({ id }) => id === 700)!.timecreated * 1000)).toBe(true);
        // Finding the place takes requests for single messages, followed by one page. Reading
        // every page down to 700 would ask for about 1300.
        expect(limits.reduce((sum, limit) => sum + limit)).toBeLessThan(150);
        expect(getIds().length).toBeLessThanOrEqual(100);
        // The newest page holds 50 messages, 1951 to 2000, and the gap lies right before it.
        expect(getGap()).toEqual([1951]);

        await discussion.load();
        await discussion.loadMissing(false);
        await discussion.loadMissing(true);
        // Only the last call moves this side. It asks from offset 49, which is 1951 itself, and
        // gets 1951 to 1902: one message overlaps to prove that nothing lies between.
        expect(getGap()).toEqual([1902]);

        // The first one after the gap is deleted meanwhile, and stays on the screen until the newest are read again.
        all.splice(
            all.findIndex(({ id }) => id === 1902),
            1,
        );
        // Rounds 0, 3, 6 and so on read from the newer side and the others from the older one, so
        // the gap closes from both. The limit of 40 ends the loop if it never does.
        for (let count = 0; count < 40 && getGap().length; count++) {
            await discussion.loadMissing(count % 3 === 0);
        }
        const ids = getIds();
        expect(getGap()).toEqual([]);
        // Holds only if the ids rise by one throughout, so it finds holes, repeats and wrong order
        // alike.
        expect(ids).toEqual(Array.from({ length: ids.length }, (_, index) => ids[0] + index));
        expect([ids[0] < 700, ids.at(-1)]).toEqual([true, 2000]);
    });

    it('leaves out no messages between those on the device and what was sent after many others', async () => {
        const say = (id: number, useridfrom = 3) => ({ id, useridfrom, text: `Message ${id}`, timecreated: 1000 + id });
        const onSite = Array.from({ length: 60 }, (_, index) => say(60 - index));
        Object.assign(server.functions, {
            core_message_get_conversations: () => ({ conversations: [] }),
            core_message_get_conversation: () => ({ id: 5, members: [], messages: [], type: 2 }),
            // The time asked for has no effect here; the answers depend on offset and limit.
            core_message_get_conversation_messages: ({ limitfrom, limitnum }: Record<string, string>) => ({
                id: 5,
                members: [],
                messages: onSite.slice(Number(limitfrom), Number(limitfrom) + Number(limitnum)),
            }),
            core_message_send_messages_to_conversation: (_: unknown, { userid }: { userid: number }) => {
                onSite.unshift(say(onSite.length + 1, userid));

                return [onSite[0]];
            },
        });
        await signIn('ana');
        await new AddonMessagesDiscussion(5).reload();
        // Adds 160 down to 61 while no discussion is looking, so the message sent next becomes
        // 161.
        onSite.unshift(...Array.from({ length: 100 }, (_, index) => say(160 - index)));
        await AddonMessages.sendMessageToConversationOnline(5, 'Late');

        const discussion = new AddonMessagesDiscussion(5);
        await discussion.loadStored();
        // The device may know 161 without those before it. Sharing that one with the new page must
        // not count as joined: readNewest looks for a shared message at the old end of the page,
        // and clears the list if there is none.
        await discussion.reload();
        const ids = discussion.items.map(({ id }) => id!);
        expect(ids).toEqual(Array.from({ length: ids.length }, (_, index) => ids[0] + index));
    });

    it('takes back a message that is deleted on its way, and says so when others still see it', async () => {
        const onSite: object[] = [];
        let isOnItsWay = false;
        let arrive = (): void => undefined;
        // The executor runs at once, so arrive is the real resolve function before anything can
        // call it.
        const isSlow = new Promise<void>(resolve => (arrive = resolve));
        Object.assign(server.functions, {
            core_message_get_conversations: () => ({ conversations: [] }),
            core_message_get_conversation: () => ({ id: 6, members: [], messages: [], type: 2 }),
            core_message_get_conversation_messages: () => ({ id: 6, members: [], messages: onSite }),
            core_message_send_messages_to_conversation: (_: unknown, { userid }: { userid: number }) => {
                onSite.push({ id: 1, useridfrom: userid, text: 'Oh no', timecreated: 1000 });

                return onSite;
            },
            // The site refuses to take the message back from the others, so it stays in the site's
            // answers.
            core_message_delete_message_for_all_users: () => ({
                exception: 'x',
                errorcode: 'nopermission',
                message: 'No',
            }),
        });
        await signIn('ana');
        const discussion = new AddonMessagesDiscussion(6);
        await discussion.reload();
        const { answer } = network;
        // Holds the request before the site sees it: the message is stored there only after
        // arrive, when the user has already deleted it.
        network.answer = async request => {
            if (request.body['wsfunction'] === 'core_message_send_messages_to_conversation') {
                isOnItsWay = true;
                await isSlow;
            }

            return answer(request);
        };

        // Not awaited, as it can't finish before arrive. The message is in the list at once, which
        // the deletion below relies on.
        const sending = discussion.send('Oh no');
        // Deleting earlier could catch the message while it is still waiting on the device, which
        // is a different case.
        await vi.waitFor(() => expect(isOnItsWay).toBe(true));
        await discussion.deleteMessage(discussion.items[0], false);
        expect(await AddonMessagesSync.hasWork('conversationid:6')).toBe(false);
        arrive();
        // fetchMessages returns nothing while a change is under way, so the sending has to end
        // first.
        await sending;
        network.answer = answer;
        await discussion.fetchMessages();
        expect(discussion.items.map(({ id }) => id)).toEqual([1]);
        expect(await AddonMessagesSync.getSyncWarnings('conversationid:6')).toHaveLength(1);
    });

    it('does not show a deleted message again because the site was asked before', async () => {
        const all = [2, 1].map(id => ({ id, useridfrom: 3, text: `Message ${id}`, timecreated: 1000 + id }));
        let onSite = all;
        Object.assign(server.functions, {
            core_message_get_conversations: () => ({ conversations: [] }),
            core_message_get_conversation: () => ({ id: 8, members: [], messages: [], type: 2 }),
            core_message_get_conversation_messages: () => ({ id: 8, members: [], messages: onSite }),
            core_message_delete_message: () => {
                // A new array instead of a change to the old one: the answer that is held back
                // must still contain both messages.
                onSite = all.slice(0, 1);

                return { status: true };
            },
        });
        await signIn('ana');
        const discussion = new AddonMessagesDiscussion(8);
        await discussion.reload();
        expect(discussion.items).toHaveLength(2);

        // The answer to the first look is late.
        const { answer } = network;
        let release = (): void => undefined;
        const isFree = new Promise<void>(resolve => (release = resolve));
        network.answer = async request => {
            // Answered before the wait, so the content is from before the deletion although it
            // arrives after it.
            const answered = answer(request);
            if (request.body['wsfunction'] === 'core_message_get_conversation_messages') {
                // Only this one request is held back. Having the original function in place again
                // also tells the test that the request has been made.
                network.answer = answer;
                await isFree;
            }

            return answered;
        };
        const look = discussion.fetchMessages();
        await vi.waitFor(() => expect(network.answer).toBe(answer));
        await discussion.deleteMessage(discussion.items[0], false);
        release();
        // The deletion has raised changesDone meanwhile, so readNewest drops the late answer and
        // reads again.
        await look;
        expect(discussion.items.map(({ id }) => id)).toEqual([2]);
    });

    it('lets nobody write into a conversation while it is being deleted: that would be deleted, too', async () => {
        await signIn('ana');
        const discussion = new AddonMessagesDiscussion(8);
        discussion.conversation = { id: 8, type: 2, members: [], messages: [] };
        vi.spyOn(CoreDomUtils.instance, 'showDeleteConfirm').mockResolvedValue(undefined);
        // Looks at the page at the moment it is called, and keeps the result for the check at the
        // end.
        const isLocked = vi.fn(() => !!document.querySelector('ion-loading'));
        // Stands in the middle of the deletion, the time when the page has to be covered.
        vi.spyOn(AddonMessages.instance, 'deleteConversation').mockImplementation(async () => void isLocked());

        await deleteConversation(discussion);
        // Fails as well if the deletion was never reached, since nothing would have been returned
        // then.
        expect(isLocked).toHaveReturnedWith(true);
    });
});
