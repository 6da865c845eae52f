/*
 * Checks that both notification sources deliver a list completely, without repetition, and come to
 * an end. The service is replaced by functions that cut pages out of invented lists, so the
 * offsets and limits that the sources ask for decide what they get. Each test loads page after
 * page and then compares the collected items with what the site had.
 */
import { useAccounts } from '../../../testing/unit/account';
import { AddonNotifications, AddonNotificationsGetReadType as Type } from '../services/notifications';
import type { FormattedNotification } from '../services/types';
import {
    AddonLegacyNotificationsNotificationsSource,
    AddonNotificationsNotificationsSource,
} from './notifications-source';

describe('The notifications of a site', () => {
    const { signIn } = useAccounts();
    /** How many of each kind the site has. */
    let totals: Partial<Record<Type, number>>;

    beforeAll(async () => void (await signIn()));
    beforeEach(() => {
        // The ids follow from the offset, so a gap or an overlap between pages shows up as a wrong
        // number. Unread ones count from 0, the others from 1000: offset 20 of the latter begins
        // with 1020.
        vi.spyOn(AddonNotifications.instance, 'getNotificationsWithStatus').mockImplementation(
            async (type, { offset = 0, limit = 0 } = {}) =>
                Array.from({ length: Math.max(0, Math.min(limit, totals[type]! - offset)) }, (_, index) => ({
                    id: (type === Type.UNREAD ? 0 : 1000) + offset + index,
                })) as FormattedNotification[],
        );
    });
    afterEach(() => vi.restoreAllMocks());

    // Pairs such as 60 and 61 test an end right at a page and one just behind it. If the first
    // page holds 20, the next 40 reach exactly 60, and 61 needs a third.
    it.each([20, 21, 60, 61, 145])('come whole and once: %i', async total => {
        totals = { [Type.BOTH]: total };
        const source = new AddonNotificationsNotificationsSource();

        // The limit of ten keeps a source that never completes from running forever.
        for (let page = 0; page < 10 && !source.isCompleted(); page++) {
            await source.load();
        }

        expect(source.getItems()?.map(({ id }) => id)).toEqual(
            Array.from({ length: total }, (_, index) => 1000 + index),
        );
    });

    // Covers a change from unread to read within a page and right at its end, as well as either
    // kind missing.
    it.each([
        [3, 47],
        [20, 5],
        [40, 30],
        [45, 0],
        [0, 21],
        [0, 0],
    ])('come whole and once from an older one, %i unread ones before %i others', async (unread, read) => {
        totals = { [Type.UNREAD]: unread, [Type.READ]: read };
        const source = new AddonLegacyNotificationsNotificationsSource();

        for (let page = 0; page < 10 && !source.isCompleted(); page++) {
            await source.load();
        }

        expect(source.getItems()?.map(({ id }) => id)).toEqual([
            ...Array.from({ length: unread }, (_, index) => index),
            ...Array.from({ length: read }, (_, index) => 1000 + index),
        ]);
    });

    it.each([AddonNotificationsNotificationsSource, AddonLegacyNotificationsNotificationsSource])(
        'end where the site only gives the newest ones again and again',
        async Source => {
            const all = Array.from({ length: 90 }, (_, id) => ({ id }) as FormattedNotification);
            // Ignores the offset. Once a page brings no id that isn't known already, the source
            // has to stop, although the site still gives more than was asked for.
            vi.mocked(AddonNotifications.instance.getNotificationsWithStatus).mockImplementation(
                async (_, { limit = 0 } = {}) => all.slice(0, limit),
            );
            const source = new Source();

            for (let page = 0; page < 5; page++) {
                await source.load();
            }

            expect(source.isCompleted()).toBe(true);
        },
    );

    // 'some' reads ids 1, 4, 7 and so on, one after each page. 'all' also reads those that haven't
    // been loaded yet.
    it.each([
        { name: 'some', isReadLater: (id: number, page: number) => id === page * 3 + 1 },
        { name: 'all', isReadLater: () => true },
    ])('come whole and once from an older one, also when $name are read between two pages', async ({ isReadLater }) => {
        const all = Array.from({ length: 70 }, (_, id) => ({ id, read: id >= 45 }) as FormattedNotification);
        // Filters at each call, so a notification that was read leaves the unread list and moves
        // up the offsets of those behind it.
        vi.mocked(AddonNotifications.instance.getNotificationsWithStatus).mockImplementation(
            async (type, { offset = 0, limit = 0 } = {}) =>
                all.filter(({ read }) => read === (type === Type.READ)).slice(offset, offset + limit),
        );
        const source = new AddonLegacyNotificationsNotificationsSource();

        for (let page = 0; page < 10 && !source.isCompleted(); page++) {
            await source.load();
            // These are the same objects that the source has loaded, so it can see which of its
            // own were read since.
            all.filter(({ id }) => isReadLater(id, page)).forEach(notification => (notification.read = true));
        }

        // The order may differ after such moves. The length finds repeated ones, the set finds
        // missing ones.
        expect(source.getItems()).toHaveLength(all.length);
        expect(new Set(source.getItems())).toEqual(new Set(all));
    });
});
