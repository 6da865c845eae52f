/*
 * Exercises the list of an open conversation by feeding it successive reads through `merge` and
 * checking order, object identity and display flags. Each test starts with a fresh list, so the
 * steps inside a test build on each other and their order matters. Sent messages go through `add`
 * and `settle` before a later read has to recognise them, while refused ones come in through
 * `setRefused` and outlast reads.
 */
import type { RefusedPiece } from '@core/services/refused-work';
import { CoreSites } from '@core/services/sites';
import { useApp } from '../../../testing/unit/app';
import type { ConversationMessage } from '../services/types';
import { AddonMessagesMessageList } from './message-list';

const OWN_ID = 2;
const DAY = 86_400_000;

/**
 * The time rises with the id, so message 3 stands at 3000 ms and sorting by time gives the order
 * of the ids. Author 3 is somebody other than `OWN_ID`.
 */
const message = (id: number, other: Partial<ConversationMessage> = {}): ConversationMessage => ({
    id,
    useridfrom: 3,
    text: `Message ${id}`,
    timecreated: id * 1000,
    ...other,
});

describe('AddonMessagesMessageList', () => {
    useApp();
    let list: AddonMessagesMessageList;
    const getIds = () => list.items.map(({ id }) => id);

    beforeEach(() => {
        // Must come before the list is built, because the list reads the user's id once, in a
        // field initialiser, to tell own messages from others.
        vi.spyOn(CoreSites.instance, 'getCurrentSiteUserId').mockReturnValue(OWN_ID);
        list = new AddonMessagesMessageList();
    });

    it('takes in what is new, keeps what it has, and drops what was deleted', () => {
        expect(list.merge([message(5), message(4), message(3)], true, 3000)).toHaveLength(3);
        list.merge([message(2), message(1)], false);
        const kept = list.items.at(-1);

        // The site has deleted the fourth, and writes the fifth another way.
        const added = list.merge(
            [message(7, { useridfrom: OWN_ID }), message(6), message(5, { text: 'Other' }), message(3)],
            true,
            3000,
        );
        // Message 7 is new too, but it is the user's own, and `merge` returns only those of
        // others.
        expect(added.map(({ id }) => id)).toEqual([6]);
        // Message 4, at 4000, is later than the limit of 3000 and was not read, so it goes.
        // Messages 1 and 2 were not read either, but lie before the limit and stay.
        expect(getIds()).toEqual([1, 2, 3, 5, 6, 7]);
        // The same object must remain, not an equal copy: a known message is updated in place.
        expect(list.items[3]).toBe(kept);

        // With no lower limit, each message with an id that is absent from the newest read counts
        // as deleted.
        list.merge([message(7, { useridfrom: OWN_ID })], true, -Infinity);
        expect(getIds()).toEqual([7]);
    });

    it('has what the site has refused where the conversation was by then, whatever is read', () => {
        const getTexts = () => list.items.map(({ text }) => text);
        const refused = { row: '{}', text: 'Refused', time: 3500 } as RefusedPiece;
        list.setRefused([refused]);
        list.merge([message(4), message(3)], true, -Infinity);
        // The time 3500 puts the refused text between 3000 and 4000.
        expect(getTexts()).toEqual(['Message 3', 'Refused', 'Message 4']);

        list.clear();
        list.merge([message(5)], true, -Infinity);
        expect(getTexts()).toEqual(['Refused', 'Message 5']);

        // It was sent again, or deleted.
        list.setRefused([]);
        expect(getTexts()).toEqual(['Message 5']);
    });

    it('has what waits at its end, and each message once when it gets to the site', () => {
        const sent = list.add('First');
        const waiting = list.add('Second');
        // One millisecond later, so that the time given by `settle` differs from the one set by
        // `add`. The row below must carry this time, since a message without an id is recognised
        // by its time and text.
        const timecreated = waiting.timecreated + 1;
        list.settle(waiting, { timecreated });
        expect(list.items.map(({ isSending }) => isSending)).toEqual([true, false]);

        list.settle(sent, { id: 9, timecreated: 9000, pending: false });
        const row = { useridfrom: OWN_ID, text: 'Second', timecreated, pending: true, conversationid: 4 };
        list.merge([message(9, { useridfrom: OWN_ID }), row], true, 9000);
        expect(list.items).toEqual([sent, waiting]);
        // Only with what the device knows of it can it be deleted.
        expect(waiting).toMatchObject({ conversationid: 4 });

        // The waiting row is absent from this read, so its item goes although it has no time limit
        // to pass. Message 10 has the same text but is matched by its id, so it comes in as a new
        // item.
        list.merge([message(9), message(10, { useridfrom: OWN_ID, text: 'Second' })], true, 9000);
        expect(getIds()).toEqual([9, 10]);
    });

    it('says who has written what, and when, once for several messages', () => {
        const at = (id: number, useridfrom: number, days: number) =>
            message(id, { useridfrom, timecreated: days * DAY });
        // The first four share one time on day 1. The third names its author because 4 follows 3,
        // the fourth is the user's own and never does, and the fifth opens a new day.
        list.merge([at(1, 3, 1), at(2, 3, 1), at(3, 4, 1), at(4, OWN_ID, 1), at(5, 4, 2)], true);

        expect(list.items.map(({ showDate, showUserData }) => [showDate, showUserData])).toEqual([
            [true, true],
            [false, false],
            [false, true],
            [false, false],
            [true, true],
        ]);
    });
});
