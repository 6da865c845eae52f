/*
 * Tests how conversations are spread over the sections: which section opens first, how pages of
 * the site and waiting messages are put together, and how conversations are found and moved. Each
 * test gets new sections, since pages and counts stay in them. The conversations are made from
 * bare ids, so the expected lists can be read as lists of ids.
 */
import { CONVERSATION_TYPES } from '@core/site-protocol/messages';
import { useApp } from '../../../testing/unit/app';
import type { ConversationSummary, OfflineConversationMessage } from '../services/types';
import { AddonMessagesConversationSections, type PagePlace } from './conversation-sections';

const { GROUP, INDIVIDUAL } = CONVERSATION_TYPES;

/**
 * The id decides the rest: conversation 2 is with user 102 and has its last message at time 2. A
 * higher id is therefore newer, and pages are written from high to low.
 */
const conversation = (id: number, other: Partial<ConversationSummary> = {}): ConversationSummary => ({
    id,
    type: INDIVIDUAL,
    userid: id + 100,
    lastmessagedate: id,
    members: [],
    messages: [],
    ...other,
});

describe('AddonMessagesConversationSections', () => {
    useApp();
    let sections: AddonMessagesConversationSections;

    beforeEach(() => (sections = new AddonMessagesConversationSections()));

    // Starred, groups, private, notes to oneself.
    it.each([
        { counts: [1, 1, 1, 0], unread: [0, 0, 0, 0], first: 'favourites' },
        { counts: [1, 1, 1, 0], unread: [1, 0, 0, 0], first: 'favourites' },
        { counts: [1, 1, 1, 0], unread: [0, 1, 0, 0], first: 'group' },
        { counts: [1, 1, 1, 0], unread: [0, 1, 1, 0], first: 'individual' },
        { counts: [1, 1, 0, 1], unread: [0, 0, 0, 1], first: 'individual' },
        { counts: [0, 1, 1, 0], unread: [0, 0, 0, 0], first: 'group' },
        { counts: [0, 0, 0, 0], unread: [0, 0, 0, 0], first: 'individual' },
    ] as const)('opens $first first for $counts conversations, $unread unread', ({ counts, unread, first }) => {
        // Gives the four positions their names. The counts `[1, 1, 0, 1]` become individual 0 and
        // self 1, which the sections add up to 1 private conversation.
        const toCounts = ([favourites, group, individual, self]: readonly number[]) => ({
            ...{ favourites, group, individual, self },
        });
        sections.setCounts(toCounts(counts));
        sections.setUnread(toCounts(unread));

        // `toBe` asks for the very section, not one that looks alike. With unread `[0, 1, 1, 0]`
        // the private section wins over the groups, and with `[1, 0, 0, 0]` the starred one opens,
        // as nothing is unread elsewhere.
        expect(sections.getFirst()).toBe(sections[first]);
    });

    it('shows what waits as the newest, and counts for the next page only what the site has sent', async () => {
        const waiting = (conversationid: number, name: string): OfflineConversationMessage => ({
            conversationid,
            conversation: { name, subname: '', imageurl: '', isfavourite: 0, type: INDIVIDUAL },
            text: 'Waits',
            timecreated: 9_000,
            useridfrom: 2,
            pending: true,
        });
        const page = { conversations: [conversation(2), conversation(1)], canLoadMore: true };
        // The message for 1 finds its conversation on the page and becomes its last one. Nothing
        // on the page has id 7, so a conversation is made from what the message carries. Both are
        // dated 9000 and so come before 2, whose date is 2.
        await sections.setPage(sections.individual, page, [waiting(1, 'Known'), waiting(7, 'On no page')]);

        const { conversations, loadedCount } = sections.individual;
        expect(conversations.map(({ id, lastmessagepending }) => [id, !!lastmessagepending])).toEqual([
            [7, true],
            [1, true],
            [2, false],
        ]);
        // Three are shown, but 7 comes from a waiting message and must not count as loaded.
        expect(loadedCount).toBe(2);
    });

    it('keeps the place of who has scrolled further down when something was written, and shows nobody twice', async () => {
        const { individual } = sections;
        const getIds = () => individual.conversations.map(({ id }) => id);
        const setPage = (ids: number[], canLoadMore: boolean, place?: PagePlace) =>
            sections.setPage(individual, { conversations: ids.map(id => conversation(id)), canLoadMore }, [], place);
        await setPage([9, 8, 7], true);
        // The pages overlap at 7, as happens when a new message pushes a conversation down between
        // two requests.
        await setPage([7, 6, 5], false, 'next');
        expect(getIds()).toEqual([9, 8, 7, 6, 5]);

        // The page ends at date 8, so 7, 6 and 5 are older and stay. As they do, `canLoadMore`
        // keeps its earlier false, although the new page says true.
        await setPage([10, 9, 8], true, 'newest');
        expect([getIds(), individual.canLoadMore]).toEqual([[10, 9, 8, 7, 6, 5], false]);
        // Somebody wants to see it anew.
        await setPage([10, 9, 8], true);
        // Without a place the page counts as a first one, so 7, 6 and 5 go and its own
        // `canLoadMore` is taken over.
        expect([getIds(), individual.canLoadMore]).toEqual([[10, 9, 8], true]);
    });

    it('finds people among the private conversations, and moves starred ones', async () => {
        await sections.setPage(
            sections.group,
            { conversations: [conversation(1, { type: GROUP })], canLoadMore: false },
            [],
        );
        await sections.setPage(sections.individual, { conversations: [conversation(2)], canLoadMore: false }, []);
        // User 101 belongs to the group conversation, which a search by user passes over, while a
        // search by the id 1 does find it.
        expect([sections.find(undefined, 101), sections.find(undefined, 102)?.id, sections.find(1)?.id]).toEqual([
            undefined,
            2,
            1,
        ]);

        const starred = sections.find(2)!;
        // The star is set on the object that the section itself holds. `move` takes it out by
        // identity, so a copy would stay behind in the private section.
        starred.isfavourite = true;
        sections.move(starred);
        expect([sections.individual.conversations, sections.favourites.conversations]).toEqual([[], [starred]]);
    });
});
