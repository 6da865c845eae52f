/*
 * Runs the outbox sync on the database of a signed-in test account against a simulated site, to
 * pin down what becomes of stored rows when requests succeed, get lost or are refused. `TalkSync`
 * sends the rows of two tables through replaceable functions, and an array records what has
 * arrived. Tests swap these functions to lose an acknowledgement or to refuse a row, and create a
 * second `TalkSync` on the same database to imitate a restart. This state is shared and reset
 * before each test, so the tests have to run one after another.
 */
import type { MockInstance } from 'vitest';
import { REFUSED_WORK_TABLE } from '@core/services/database/refused-work';
import { CoreNetwork } from '@core/services/network';
import { CoreOutboxJobService } from '@core/services/outbox-job';
import { CoreRefusedWork, type RefusedWork } from '@core/services/refused-work';
import { CoreSites } from '@core/services/sites';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { CoreSync } from '@core/services/sync';
import { CoreWS } from '@core/services/ws';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreEvents } from '@core/singletons/events';
import { useAccounts } from '../../../testing/unit/account';
import { CoreSyncBlockedError } from '../base-sync';
import { CoreNetworkError } from '../errors/networkerror';
import { CoreCanceledError } from '../errors/cancelederror';
import { CoreSiteError } from '../errors/siteerror';
import { CoreWSError } from '../errors/wserror';
import type { SQLiteDB } from '../sqlitedb';
import type { Outbox, OutboxItem, SyncResult } from './outbox';
import { CoreOutboxSyncProvider } from './outbox-sync';

interface Post {
    topic: number;
    created: number;
    content: string;
}

interface Vote {
    topic: number;
    area: string;
    value: number | null;
}

/**
 * Work is grouped by topic: `syncItem(5)` sends the rows whose `syncId` is 5. The `name` shows up
 * in alerts and warnings, and the members of `event` in the `talk_synced` event.
 */
const getTopic = ({ topic }: Post | Vote): OutboxItem => ({
    syncId: topic,
    name: `Topic ${topic}`,
    event: { topic },
});
/**
 * Stands for a decision of the site: the row is not sent again by itself. The return type `never`
 * lets the call stand in a conditional expression without changing its type.
 */
const refuse = (message = 'Too long'): never => {
    throw new CoreWSError({ exception: 'core_exception', errorcode: 'toolong', message });
};
/**
 * Stands for a request with an unknown outcome. Whether the row has arrived depends on whether the
 * test has added it to `site` before this call.
 */
const cut = (): never => {
    throw new CoreSiteError({ message: 'Cut off' });
};

describe('work that waits to be sent', () => {
    const tables = [
        {
            name: 'posts',
            columns: [{ name: 'topic', type: 'INTEGER' as const }, { name: 'created' }, { name: 'content' }],
            primaryKeys: ['topic', 'created'],
        },
        { name: 'votes', columns: ['topic', 'area', 'value'].map(name => ({ name })), primaryKeys: ['topic', 'area'] },
    ];
    const { signIn } = useAccounts([
        { provide: CORE_SITE_SCHEMAS, useValue: [{ name: 'Test', version: 1, tables }], multi: true },
    ]);

    /** What the site has received, in order of arrival. */
    let site: unknown[];
    let sendPost: (post: Post) => Promise<void>;
    let sendVote: (vote: Vote) => Promise<void>;
    let removedFiles: number[];
    let renewed: string[];

    const posts: Outbox<Post> = {
        table: 'posts',
        isOrdered: true,
        getItem: post => ({ ...getTopic(post), courseId: 3, text: post.content, page: `topics/${post.topic}` }),
        // Calls the variable instead of holding the function, so that a test can replace
        // `sendPost` between two syncs, or even during one.
        send: post => sendPost(post),
        // Compares the text alone, so it can't tell two rows with equal texts apart. Tests that
        // need this replace it with a version that returns ids.
        isOnSite: async ({ content }) => site.includes(content),
        removeFiles: async ({ created }) => void removedFiles.push(created),
        renew: async ({ content }) => void renewed.push(content),
    };
    // Has neither `isOnSite` nor a course, and its refused rows are deleted with a warning instead
    // of being kept.
    const votes: Outbox<Vote> = {
        table: 'votes',
        isTrivial: true,
        getItem: getTopic,
        send: vote => sendVote(vote),
    };

    // Tests exchange the `outboxes` of an instance with `Object.assign`. That works because
    // `protected` and `readonly` exist for the compiler only. The name given to `super` is also
    // the one under which `CoreSync.blockOperation` blocks an item.
    class TalkSync extends CoreOutboxSyncProvider {
        override readonly syncedEvent = 'talk_synced';
        protected override readonly outboxes = [posts, votes];

        constructor() {
            super('TalkSync');
        }
    }

    let sync: TalkSync;
    let db: SQLiteDB;
    let siteId: string;
    let events: object[];
    let showNews: MockInstance<typeof CoreDomUtils.showAlertWithOptions>;

    const store = async <Row extends object>({ table }: Outbox<Row>, row: Row): Promise<Row> => {
        await db.insertRecord(table, { ...row });

        return row;
    };
    // `topic` and `created` are the primary key. Writing again with the same `created` therefore
    // replaces the text, which is how the tests make an edit, while another `created` adds a row.
    const write = (content: string, created = 1, topic = 5): Promise<Post> => store(posts, { topic, created, content });
    /** Does what an update of the app does that stores more in a table. The test's end undoes it. */
    const addColumn = async (): Promise<void> => {
        // Rows that are already stored get the value 1. When they are read again they have a
        // member that is absent from whatever was recorded about them before.
        await db.execute('ALTER TABLE posts ADD COLUMN mood INTEGER DEFAULT 1');
        // Registered here instead of being done at the end of the test, so that the column also
        // goes if an assertion fails.
        onTestFinished(async () => void (await db.execute('ALTER TABLE posts DROP COLUMN mood')));
    };
    const jobs: CoreOutboxJobService[] = [];
    // Remembers the job so that `afterEach` can stop it. The tests about retrying pass three tiny
    // pauses, so that they needn't wait for the job's own.
    const makeJob = (pauses: number[] = []): CoreOutboxJobService => {
        const job = Object.assign(new CoreOutboxJobService(), { pauses });
        jobs.push(job);

        return job;
    };
    const getWaiting = async (): Promise<string[]> =>
        (await db.getAllRecords<Post>('posts')).map(({ content }) => content);

    beforeAll(async () => {
        const account = await signIn();
        [siteId, db] = [account.getId(), account.getDb()];
        // Registered once for the whole group. The callback looks up the variable `events` each
        // time, and so fills the array that `beforeEach` has created for the current test.
        CoreEvents.on('talk_synced', data => events.push(data as object));
    });

    beforeEach(async () => {
        // Has to come first, because it would also remove the spy that is set next. It gives back
        // the real clocks, too, which the wait for the site below needs after a test that has
        // mocked them.
        vi.restoreAllMocks();
        showNews = vi
            .spyOn(CoreDomUtils.instance, 'showAlertWithOptions')
            .mockResolvedValue({ onDidDismiss: async () => undefined } as never);
        // `deliver` hardly waits for a site that was silent a moment ago, so make sure that it has answered.
        const account = await CoreSites.getSite(siteId);
        await vi.waitFor(async () => expect(await account.isReachable(1_000)).toBe(true));
        [site, removedFiles, renewed, events] = [[], [], [], []];
        sendPost = async ({ content }) => void site.push(content);
        sendVote = async ({ area, value }) => void site.push(`${area}: ${value}`);
        // `sync` holds the records of unconfirmed attempts, and `refused_work` the refusals. If
        // they were left, a row with the same key and text in the next test would be taken for one
        // that was already tried or refused.
        await Promise.all(['posts', 'votes', 'sync', 'refused_work'].map(table => db.deleteRecords(table)));
        sync = new TalkSync();
    });

    afterEach(() => {
        // Stop the jobs' timers, or they would send the rows of the next test.
        jobs.splice(0).forEach(job => {
            Object.assign(job, { pauses: [] });
            clearTimeout(job['timer']);
        });
    });

    test('The rows of an item are sent in the order in which they were stored, and reported in one event', async () => {
        // The keys 9 and 2 run against the order of storing, so sorting by `created` would fail
        // the test. The post in topic 6 shows that the sync of topic 5 leaves other items alone.
        await write('Hello', 9);
        await write('Is somebody there?', 2);
        await store(votes, { topic: 5, area: 'a', value: 3 });
        await write('Elsewhere', 1, 6);

        expect(await sync.syncItem(5)).toEqual({ updated: true, warnings: [] });
        expect(site).toEqual(['Hello', 'Is somebody there?', 'a: 3']);
        expect(events).toMatchObject([{ topic: 5, syncId: 5, warnings: [] }]);
        expect(await getWaiting()).toEqual(['Elsewhere']);
        expect(removedFiles).toEqual([9, 2]);
    });

    test('Messages wait behind a message that could not be sent', async () => {
        await write('One', 1);
        await write('Two', 2);
        // 'Two' would be accepted if it were sent. That it still waits shows that an ordered
        // outbox stops at the first failure.
        sendPost = async ({ content }) => (content === 'One' ? Promise.reject(new Error('Fault')) : undefined);

        await expect(sync.syncItem(5)).rejects.toThrow('Fault');
        expect(await getWaiting()).toEqual(['One', 'Two']);
    });

    test('An edit made while the old text is being sent is kept and sent next', async () => {
        await write('Helo');
        sendPost = async ({ content }) => {
            if (content === 'Helo') {
                // Replaces the row while its old text is on the way. When 'Helo' is acknowledged,
                // the stored row is no longer the one that was sent, so it must not be deleted but
                // sent in turn.
                await write('Hello');
            }
            site.push(content);
        };

        await sync.syncItem(5);
        expect(site).toEqual(['Helo', 'Hello']);
        expect(await getWaiting()).toEqual([]);
        // Both versions have the same key and thus the same files. These may go only once the last
        // version has been accepted, not after the first.
        expect(removedFiles).toHaveLength(1);
    });

    test('afterSync receives the course even if the first row that was sent has none', async () => {
        const follow = vi.spyOn(sync as unknown as { afterSync(...args: unknown[]): Promise<void> }, 'afterSync');
        await store(votes, { topic: 5, area: 'a', value: 3 });
        // The table of posts is empty when the sync begins, and this row appears while the vote is
        // being sent. The sync has to look for rows again, and to take the course from the later
        // row, because votes don't tell one.
        sendVote = async () => void (await write('Hello'));

        await sync.syncItem(5);
        expect(site).toEqual(['Hello']);
        expect(follow).toHaveBeenCalledExactlyOnceWith(
            expect.objectContaining({ courseId: 3 }),
            siteId,
            expect.objectContaining({ updated: true }),
        );
    });

    test('A row that is deleted while other rows are being sent is not sent', async () => {
        await write('One', 1);
        await write('Two', 2);
        sendPost = async ({ content }) => {
            site.push(content);
            // Deletes 'Two' during the request for 'One'. A sync that worked through a list read
            // at the beginning would still send it.
            await db.deleteRecords('posts', { created: 2 });
        };

        await sync.syncItem(5);
        expect(site).toEqual(['One']);
    });

    test('A row whose acknowledgement was lost is not sent again, even after a restart', async () => {
        const row = await write('Hello');
        // The site stores the row before the connection breaks, so the device can't know that it
        // has arrived.
        sendPost = async ({ content }) => {
            site.push(content);
            cut();
        };
        expect(await sync.deliver(posts, row)).toBe(false);
        expect(await getWaiting()).toEqual(['Hello']);

        // `sendPost` is unchanged, so sending again would add a second 'Hello' and reject. The
        // sync succeeds because it asks `isOnSite` about the unconfirmed row first.
        expect(await new TalkSync().syncItem(5)).toEqual({ updated: true, warnings: [] });
        expect(site).toEqual(['Hello']);
        expect(await getWaiting()).toEqual([]);
        expect(await db.countRecords('sync', { component: 'sending posts' })).toBe(0);
    });

    test('After a restart, a row is not sent again while the site may still be processing it', async () => {
        const row = await write('Hello');
        await write('Never arrived', 2, 6);
        sendPost = async () => cut();
        await sync.deliver(posts, row);
        await expect(sync.syncItem(6)).rejects.toThrow('Cut off');

        // A start of the app that is later than the recorded attempts. Times that were measured
        // with `performance.now` in the earlier run mean nothing after it.
        vi.spyOn(performance, 'timeOrigin', 'get').mockReturnValue(Date.now() + 1);
        const sinceStart = vi.spyOn(performance, 'now').mockReturnValue(29_000);
        sendPost = async ({ content }) => void site.push(content);
        // Nothing shows yet that the row has arrived, but 29 seconds after the start its request
        // could still be at work. The sync refuses to decide instead of risking a duplicate.
        await expect(new TalkSync().syncItem(5)).rejects.toThrow(CoreSyncBlockedError);
        // The old request arrives late. The next sync finds the text and finishes the row without
        // sending it.
        site.push('Hello');
        await new TalkSync().syncItem(5);
        expect(site).toEqual(['Hello']);

        // From 30 seconds on, an unconfirmed row that the site doesn't have counts as lost. Topic
        // 6 is therefore sent now, whereas 29 seconds were still too few.
        sinceStart.mockReturnValue(30_000);
        await new TalkSync().syncItem(6);
        expect(site).toEqual(['Hello', 'Never arrived']);
    });

    test.each([
        ['', 0],
        [', also when the device had slept before', 3_600_000],
    ])('A row is not sent again right after the connection has changed%s', async (_, sleep) => {
        const now = Date.now();
        (await CoreSites.getSite(siteId)).clock.hear(now, now);
        // In the second case, the wall clock is an hour ahead while `performance.now` has hardly
        // moved, as after a sleep that this counter doesn't include. The hour must not be taken as
        // proof that the request is over.
        vi.spyOn(Date, 'now').mockReturnValue(now + sleep);
        const row = await write('Hello');
        sendPost = async () => cut();
        await sync.deliver(posts, row);

        // A request that was sent over the old connection can fail on the device and still reach
        // the site. So the row is held back, and found on the site after the late arrival below.
        vi.spyOn(CoreNetwork.instance, 'hasChanged').mockReturnValue(true);
        await expect(sync.syncItem(5)).rejects.toThrow(CoreSyncBlockedError);
        site.push('Hello');
        await sync.syncItem(5);
        expect([site, await getWaiting()]).toEqual([['Hello'], []]);
    });

    test('A change of the connection delays a row no longer than its own request could still arrive', async () => {
        const sinceStart = vi.spyOn(performance, 'now').mockReturnValue(0);
        vi.spyOn(CoreNetwork.instance, 'hasChanged').mockReturnValue(true);
        await write('Never arrived');
        sendPost = async () => cut();
        await expect(sync.syncItem(5)).rejects.toThrow('Cut off');

        sendPost = async ({ content }) => void site.push(content);
        // The attempt was made at 0. At 29,000 ms the row is still held, and at 30,000 ms it is
        // sent, although `hasChanged` goes on returning true: the wait is measured from the
        // attempt and not from the change.
        sinceStart.mockReturnValue(29_000);
        await expect(sync.syncItem(5)).rejects.toThrow(CoreSyncBlockedError);
        sinceStart.mockReturnValue(30_000);
        await sync.syncItem(5);
        expect(site).toEqual(['Never arrived']);
    });

    test('A row is not sent again right after its request has timed out', async () => {
        const timeout = CoreWS.getRequestTimeout();
        const sinceStart = vi.spyOn(performance, 'now').mockReturnValue(0);
        await write('Hello');
        sendPost = async () => {
            // Moves the clock while the request is running, so that the attempt begins at 0 and
            // fails at `timeout`.
            sinceStart.mockReturnValue(timeout);
            cut();
        };
        await expect(sync.syncItem(5)).rejects.toThrow('Cut off');

        // Three seconds after the failure the row is still blocked, this time without any change
        // of the connection. A request that has run into its timeout may only be slow, as the late
        // arrival below shows.
        sinceStart.mockReturnValue(timeout + 3_000);
        sendPost = async ({ content }) => void site.push(content);
        await expect(sync.syncItem(5)).rejects.toThrow(CoreSyncBlockedError);
        site.push('Hello');
        await sync.syncItem(5);
        expect([site, await getWaiting()]).toEqual([['Hello'], []]);
    });

    test('A row whose request failed an hour ago is sent right after a restart', async () => {
        const now = Date.now();
        (await CoreSites.getSite(siteId)).clock.hear(now, now);
        await write('Never arrived');
        sendPost = async () => cut();
        await expect(sync.syncItem(5)).rejects.toThrow('Cut off');

        vi.spyOn(performance, 'timeOrigin', 'get').mockReturnValue(now + 1);
        // Only one second has passed since the start, so this clock alone would hold the row back
        // as in the test with 29 seconds. The wall clock shows that an hour has passed since the
        // attempt, and that is enough.
        vi.spyOn(performance, 'now').mockReturnValue(1_000);
        vi.spyOn(Date, 'now').mockReturnValue(now + 3_600_000);
        sendPost = async ({ content }) => void site.push(content);
        await new TalkSync().syncItem(5);
        expect(site).toEqual(['Never arrived']);
    });

    test('What never arrived is sent also when the device’s clock was put back by a day since', async () => {
        await write('Never arrived');
        sendPost = async () => cut();
        await expect(sync.syncItem(5)).rejects.toThrow('Cut off');

        const [time, sinceStart] = [Date.now(), performance.now()];
        vi.spyOn(performance, 'timeOrigin', 'get').mockReturnValue(time + 1);
        vi.spyOn(performance, 'now').mockReturnValue(sinceStart + 30_000);
        // By this clock, the attempt lies almost a day in the future: 30 seconds have passed, but
        // 86,400 seconds were taken off. Waiting for the wall clock to catch up would hold the row
        // for a day, so the 30 seconds of `performance.now` have to count.
        vi.spyOn(Date, 'now').mockReturnValue(time + 30_000 - 86_400_000);
        sendPost = async ({ content }) => void site.push(content);
        await new TalkSync().syncItem(5);
        expect(site).toEqual(['Never arrived']);
    });

    test('A row is sent at once and found again if its ids are passed as texts', async () => {
        await write('Before', 1);
        // The column has the type INTEGER, so SQLite stores the text '5' as the number 5. The row
        // that is read back differs in type from the object given to `deliver`, and has to be
        // recognised all the same.
        const row = await store(posts, { topic: '5' as unknown as number, created: 2, content: 'Hello' });

        expect(await sync.hasWork('5')).toBe(true);
        expect(await sync.deliver(posts, row)).toBe(true);
        // The outbox is ordered, so delivering the second row sends the earlier one first.
        expect(site).toEqual(['Before', 'Hello']);
    });

    test('The same text written again is new work', async () => {
        await sync.deliver(posts, await write('Yes', 1));
        // The site has a 'Yes' by now, and `isOnSite` would confirm it. Two entries are expected
        // because a row that was never tried must be sent without relying on that answer.
        await sync.deliver(posts, await write('Yes', 2));
        expect(site).toEqual(['Yes', 'Yes']);
    });

    test.each([
        { title: 'The first acknowledgement is lost', arrives: true },
        { title: 'The first row is lost', arrives: false },
    ])('$title: each of several rows with the same text reaches the site once', async ({ arrives }) => {
        const getSync = () => Object.assign(new TalkSync(), { outboxes: [notes] });
        const notes: Outbox<Post> = {
            ...posts,
            isOrdered: false,
            // The acknowledgement of row 1 is lost in both cases, and `arrives` decides whether
            // its text is on the site. The later rows are accepted and return their ids.
            send: async ({ content, created }) => {
                if (created > 1 || arrives) {
                    site.push(content);
                }

                return created > 1 ? { newId: site.length } : cut();
            },
            // An id is the index plus one, so searching from index `lastId` finds only records
            // with higher ids. With two times 'Yes' and a `lastId` of 1, the search starts at
            // index 1 and returns 2. If nothing is found, -1 + 1 gives 0, which becomes undefined.
            isOnSite: async ({ content }, _siteId, lastId) => site.indexOf(content, lastId) + 1 || undefined,
        };

        await write('Yes', 1);
        await write('Yes', 2);
        await write('Yes', 3);
        await write('No', 4);
        await expect(getSync().syncItem(5)).rejects.toThrow('Cut off');
        expect(await getWaiting()).toEqual(['Yes']);

        notes.send = async ({ content }) => ({ newId: site.push(content) });
        await getSync().syncItem(5);
        await write('Yes', 5);
        await getSync().syncItem(5);
        // Rows 1, 2, 3 and 5 account for one 'Yes' each, whether row 1 was found on the site or
        // sent again. The list is sorted because the order of arrival doesn't matter here.
        expect([...site].sort()).toEqual(['No', 'Yes', 'Yes', 'Yes', 'Yes']);
        expect(await getWaiting()).toEqual([]);
        // Only the highest acknowledged id is kept.
        expect(await db.countRecords('sync', { component: 'sent posts 5' })).toBe(0);
    });

    test('Two unconfirmed rows with the same text are not mistaken for each other', async () => {
        const files: number[] = [];
        const notes: Outbox<Post> = {
            ...posts,
            isOrdered: false,
            send: async () => cut(),
            isOnSite: async ({ content }, _siteId, lastId) => site.indexOf(content, lastId) + 1 || undefined,
        };
        // Each call creates a new instance, so nothing is known but what the database holds. The
        // rejection after a lost request is expected and therefore dropped.
        const send = (): Promise<unknown> =>
            Object.assign(new TalkSync(), { outboxes: [notes] })
                .syncItem(5)
                .catch(() => undefined);

        await write('Yes', 1);
        await write('Yes', 2);
        // In the first sync neither row arrives. In the second, the first row arrives but its acknowledgement is lost.
        await send();
        notes.send = async ({ content, created }) => {
            site.push(content);
            files.push(created);
            cut();
        };
        await send();
        // `push` returns the new length, which is the id of the new record. The second `push`
        // notes which row was sent, and the multiplication by 0 keeps it out of the id.
        notes.send = async ({ content, created }) => ({ newId: site.push(content) + 0 * files.push(created) });
        await send();
        // Each row has reached the site exactly once. If one were taken for the other, a number
        // would be missing here or appear twice.
        expect(files).toEqual([1, 2]);
        expect(await getWaiting()).toEqual([]);
    });

    describe('that the user changes or takes back', () => {
        /** The site's records. A record's id is its index plus one, and a deleted record is undefined. */
        let records: (string | undefined)[];
        let isCut: boolean;
        let whileSending: (() => Promise<unknown>) | undefined;

        // Plays one request. What the user does meanwhile comes first, then the site stores the
        // record, and only then is the acknowledgement lost if `isCut` is set, so a cut request
        // has still taken effect.
        const sendPage = async (act: () => number): Promise<{ newId: number }> => {
            const meanwhile = whileSending;
            // Cleared before it runs, so that it belongs to this request alone. The callback can
            // then set another one for the next request, as some of the cases below do.
            whileSending = undefined;
            await meanwhile?.();
            const newId = act();

            return isCut ? cut() : { newId };
        };
        const pages: Outbox<Post> = {
            ...posts,
            send: ({ content }) => sendPage(() => records.push(content)),
            isOnSite: async ({ content }, _siteId, lastId) => records.indexOf(content, lastId) + 1 || undefined,
            // The key stays the same when the text is edited. This tells an edit, which has to
            // change the existing record, from another row, which needs a record of its own.
            isVersionOf: (row, earlier) => row.created === earlier.created,
            // The comma expression overwrites the record and then yields its id, which a change
            // doesn't alter.
            change: ({ content }, _siteId, id) => sendPage(() => ((records[id - 1] = content), id)),
            // Leaves a gap instead of removing the entry, because the ids of all later records
            // would move otherwise.
            takeBack: async (_row, _siteId, id) => void (records[id - 1] = undefined),
        };
        const { send } = pages;
        const syncAll = (): Promise<unknown> =>
            Object.assign(new TalkSync(), { outboxes: [pages] })
                .syncItem(5)
                .catch(() => undefined);
        // For the user, taking back is just deleting the row on the device. What the site may
        // already have of it can be known only from the record of the attempt.
        const takeBack = (): Promise<unknown> => db.deleteRecords('posts', { created: 1 });

        beforeEach(() => ([records, isCut, whileSending] = [[], false, undefined]));

        test.each<[string, () => Promise<unknown>, (string | undefined)[]]>([
            [
                'changed while being sent',
                async () => {
                    // The request for 'First' still creates record 1. The sync then finds 'Second'
                    // in its place and changes record 1, instead of adding a record 2.
                    whileSending = () => write('Second');
                    await syncAll();
                },
                ['Second'],
            ],
            [
                'changed while being sent, and the acknowledgement of the change is lost',
                async () => {
                    // The first callback makes the edit during the first request, and the inner
                    // one cuts the second request, which is the change. Record 1 then holds
                    // 'Second' without the device knowing it.
                    whileSending = async () => {
                        await write('Second');
                        whileSending = async () => (isCut = true);
                    };
                    await syncAll();
                },
                ['Second'],
            ],
            [
                'changed twice after its acknowledgement was lost',
                async () => {
                    // `isCut` stays set during both syncs, so the site goes from 'First' to
                    // 'Second' without a single acknowledgement. The final sync has to find record
                    // 1 under the latest text that was tried, and change it to 'Third'.
                    isCut = true;
                    await syncAll();
                    await write('Second');
                    await syncAll();
                    await write('Third');
                },
                ['Third'],
            ],
            [
                'changed, and changed back',
                async () => {
                    whileSending = async () => {
                        await write('Second');
                        whileSending = () => write('First');
                    };
                    await syncAll();
                },
                ['First'],
            ],
            [
                'changed back after the acknowledgement of the change was lost',
                async () => {
                    // The row ends with the text of its first attempt, but the site's record holds
                    // 'Second' by then. So a match with an older attempt must not count as done:
                    // the record has to be changed back.
                    whileSending = async () => {
                        await write('Second');
                        whileSending = async () => (isCut = true);
                    };
                    await syncAll();
                    await write('First');
                },
                ['First'],
            ],
            [
                'taken back while being sent',
                async () => {
                    // The row is gone before its request takes effect. The sync has to delete the
                    // record that it has just created.
                    whileSending = takeBack;
                    await syncAll();
                },
                [undefined],
            ],
            [
                'taken back after its acknowledgement was lost, beside a row with the same text',
                async () => {
                    // The site has one 'First', and a new row with the same text is waiting. The
                    // record belongs to the deleted row, so it is removed, and the new row gets
                    // record 2.
                    isCut = true;
                    await syncAll();
                    await takeBack();
                    await write('First', 2);
                },
                [undefined, 'First'],
            ],
            [
                'taken back before it arrives',
                async () => {
                    // The deleted row was never stored on the site, so there is nothing to take
                    // back, and the list stays empty.
                    pages.send = async () => cut();
                    await syncAll();
                    await takeBack();
                },
                [],
            ],
            [
                'left alone by an update of the app after its acknowledgement was lost',
                async () => {
                    // The row now has `mood`, while the recorded attempt was made without it. That
                    // difference comes from the update and must not be mistaken for an edit or for
                    // another row.
                    isCut = true;
                    await syncAll();
                    await addColumn();
                },
                ['First'],
            ],
            [
                'lost before an update of the app, and its acknowledgement after it',
                async () => {
                    // Leaves two unconfirmed attempts of the same row, one recorded without the
                    // new column and one with it.
                    pages.send = async () => cut();
                    await syncAll();
                    await addColumn();
                    pages.send = send;
                    isCut = true;
                    await syncAll();
                },
                ['First'],
            ],
            [
                'changed after an update of the app, whose acknowledgement was lost before it',
                async () => {
                    isCut = true;
                    await syncAll();
                    await addColumn();
                    await write('Second');
                },
                ['Second'],
            ],
        ])('%s, the site ends up with exactly what the user left', async (_, act, expected) => {
            await write('First');
            await act();

            // The last sync of each case runs with a working connection. It has to settle what the
            // earlier ones left open, so that no row and no recorded attempt remains.
            isCut = false;
            pages.send = send;
            await syncAll();
            expect(records).toEqual(expected);
            expect(await getWaiting()).toEqual([]);
            expect(await db.countRecords('sync', { component: 'sending posts' })).toBe(0);
        });

        test('The user is warned if the site refuses to delete a row that was taken back', async () => {
            const talk = Object.assign(new TalkSync(), { outboxes: [{ ...pages, takeBack: async () => refuse() }] });
            // Two things have this name. The function deletes the row on the device, and the
            // member of the outbox asks the site to delete the record, which it refuses here.
            whileSending = takeBack;
            await write('First');
            await talk.syncItem(5);

            expect(records).toEqual(['First']);
            expect(await talk.getSyncWarnings(5)).toEqual([expect.stringContaining('Topic 5')]);
            // The attempt is forgotten after the refusal. Otherwise each later sync would ask the
            // site to delete the record again.
            expect(await db.countRecords('sync', { component: 'sending posts' })).toBe(0);
            await db.deleteRecords('sync');
        });

        test('A row that was taken back is deleted on the site even if no other row is waiting', async () => {
            const job = makeJob();
            const loadSender = async () => Object.assign(new TalkSync(), { outboxes: [pages] });
            // Bypass `register`, which would start the job's timer.
            job['works'].push({ rows: [{ table: 'posts' }], loadSender });
            isCut = true;
            await write('First');
            await syncAll();
            // The table is empty from here on, and only the recorded attempt tells that the site
            // has something to delete. The job has to look there as well, or it would find no
            // reason to load the sync.
            await takeBack();

            isCut = false;
            await job.execute();
            expect(records).toEqual([undefined]);
            expect(await db.countRecords('sync', { component: 'sending posts' })).toBe(0);
        });

        test('A lost row that was then edited doesn’t overwrite another row with its old text', async () => {
            const notes: Outbox<Post> = {
                ...pages,
                isOrdered: false,
                send: async () => cut(),
                isOnSite: async (...question) => {
                    // Delays the answer about the old text, so that the other row's 'First' can
                    // reach the site before it. That record would then look like the lost one.
                    await new Promise(resolve => setTimeout(resolve, 50));

                    return pages.isOnSite?.(...question);
                },
            };
            const send = (): Promise<unknown> =>
                Object.assign(new TalkSync(), { outboxes: [notes] })
                    .syncItem(5)
                    .catch(() => undefined);
            await write('First');
            await send();
            await write('Second');
            await write('First', 2);

            notes.send = pages.send;
            await send();
            // If the new record were taken for the lost version of row 1, the change would
            // overwrite it, and only 'Second' would be left.
            expect([...records].sort()).toEqual(['First', 'Second']);
        });

        test('Older sites, which can’t change it, get each version once', async () => {
            // Names a function that the site doesn't offer, so `change` can't be used. An edit
            // then has to be sent as a record of its own.
            pages.changeFunction = 'not_there';
            isCut = true;
            await write('First');
            await syncAll();
            await write('Second');
            await syncAll();
            // Both requests were cut. This sync finds 'Second' on the site, and so neither sends
            // it a third time nor keeps it waiting.
            await syncAll();

            expect([records, await getWaiting()]).toEqual([['First', 'Second'], []]);
            delete pages.changeFunction;
        });

        test('Send attempts from earlier app versions find their rows on the site, and take nothing back', async () => {
            const { isOnSite } = pages;
            const { clock } = await CoreSites.getSite(siteId);
            // The site's clock is an hour behind the device's. A time recorded by the device thus
            // looks like an hour in the future to the site.
            vi.spyOn(clock, 'now').mockImplementation(() => Date.now() - 3_600_000);
            // The fourth argument is a time in seconds. One that lies more than a minute ahead of
            // the site's clock finds nothing, so the device's time can't be passed on as it is.
            pages.isOnSite = async (...question) =>
                question[3] * 1000 > clock.now() + 60_000 ? undefined : isOnSite?.(...question);
            records = ['First', 'Before'];
            // Only 'First' is stored as a row as well. 'Before' exists just as an attempt, which
            // otherwise means that the user has taken the row back. For these older records that
            // conclusion isn't drawn, so its text stays on the site.
            for (const row of [await write('First'), { topic: 5, created: 2, content: 'Before' }]) {
                // Earlier versions recorded the device's time.
                await db.insertRecord('sync', {
                    component: 'sending posts',
                    id: JSON.stringify(row),
                    time: Date.now(),
                });
            }

            await syncAll();
            expect([records, await getWaiting()]).toEqual([['First', 'Before'], []]);
            expect(await db.countRecords('sync', { component: 'sending posts' })).toBe(0);
            pages.isOnSite = isOnSite;
        });

        test('If the site refuses the change, its version stays and the change can be sent as a new record', async () => {
            const { change } = pages;
            whileSending = () => write('Second');
            pages.change = async () => refuse('Too late');
            await write('First');
            await syncAll();
            expect([records, await getWaiting()]).toEqual([['First'], ['Second']]);

            // `change` works again, but the user now sends the refused edit explicitly. It becomes
            // record 2, and the version that the site wanted to keep remains.
            pages.change = change;
            const [second] = await db.getAllRecords<Post>('posts');
            await Object.assign(new TalkSync(), { outboxes: [pages] }).deliver(pages, second);
            expect(records).toEqual(['First', 'Second']);
        });
    });

    test('A row that the site refuses as a duplicate of itself counts as accepted', async () => {
        sendPost = async ({ content }) => {
            site.push(content);
            // The text is already on the site when the refusal arrives. `isOnSite` confirms that,
            // so the caller gets true and no warning is left.
            refuse('You have said that already');
        };

        expect(await sync.deliver(posts, await write('Hello'))).toBe(true);
        expect(await sync.getSyncWarnings(5)).toEqual([]);
    });

    describe('refused', () => {
        beforeEach(() => {
            sendPost = async ({ content }) => refuse(`No ${content}`);
        });

        const getRefused = async (): Promise<Partial<RefusedWork>[]> =>
            (await CoreRefusedWork.getAll(siteId)).map(({ text, reason, page }) => ({ text, reason, page }));
        // The alert is raised after the sync has ended, so a test has to wait until the refusal is
        // marked as told.
        const waitUntilTold = (): Promise<void> =>
            vi.waitFor(async () => expect(await CoreRefusedWork.getAll(siteId)).toMatchObject([{ istold: 1 }]));

        test('it stays on the device with the reason, whole, and is not sent again by itself', async () => {
            const send = vi.fn(async ({ content }: Post) => refuse(`No ${content}`));
            sendPost = send;
            await write('jokes');
            await sync.syncItem(5);
            // Neither another sync of the item nor one of the whole site may try the row again.
            // The mock is called once, for the first sync.
            await sync.syncSite(siteId, true);

            expect(send).toHaveBeenCalledOnce();
            expect(await getWaiting()).toEqual(['jokes']);
            expect(removedFiles).toEqual([]);
            expect(await getRefused()).toEqual([{ text: 'jokes', reason: 'No jokes', page: 'topics/5' }]);
            await waitUntilTold();
        });

        test('it stays refused after an update of the app that adds a column, until the user saves or deletes it', async () => {
            const post = await write('jokes');
            await write('rumours', 2);
            await sync.syncItem(5);
            await vi.waitFor(() => expect(showNews).toHaveBeenCalled());
            await addColumn();
            sendPost = async ({ content }) => void site.push(content);
            // The stored rows have gained `mood`, but the refusals were recorded without it. They
            // still have to match, or both rows would be sent now that the site accepts
            // everything.
            await sync.syncItem(5);
            expect(site).toEqual([]);
            expect(await CoreRefusedWork.getReason('posts', post, siteId)).toBe('No jokes');

            // What the user has changed may be in the new column alone.
            expect(await sync.deliver(posts, await store(posts, { ...post, mood: 2 } as Post))).toBe(true);
            // Reads the row again because it now includes the new column. Discarding it has to
            // find the refusal that was recorded without that column.
            const [rumours] = await db.getAllRecords<Post>('posts');
            await sync.discard('posts', rumours, siteId);
            expect([site, await getWaiting()]).toEqual([['jokes'], []]);
            expect(await db.countRecords(REFUSED_WORK_TABLE)).toBe(0);
        });

        test('while the caller is waiting, only the caller receives the refusal', async () => {
            await expect(sync.deliver(posts, await write('jokes'))).rejects.toThrow('No jokes');
            // Asks for pending news explicitly. There is none, because the rejected `deliver` has
            // already brought the refusal to the caller.
            await CoreRefusedWork.tell(siteId);
            expect(await getRefused()).toMatchObject([{ text: 'jokes' }]);
            expect(showNews).not.toHaveBeenCalled();
        });

        test('after the caller has stopped waiting, one alert reports the refusal', async () => {
            // A ping that is never answered lets `deliver` give up after about 200 + 500 = 700 ms,
            // long before the refusal at 1,500 ms. With an answer, it would wait up to 5,000 ms
            // more and reject instead of returning false.
            vi.spyOn(CoreWS.instance, 'ping').mockReturnValue(new Promise(() => undefined));
            sendPost = async () => {
                await new Promise(resolve => setTimeout(resolve, 1_500));
                refuse();
            };

            expect(await sync.deliver(posts, await write('slow'))).toBe(false);
            await vi.waitFor(() => expect(showNews).toHaveBeenCalled());
            expect(showNews.mock.calls[0][0]).toMatchObject({ message: expect.stringMatching(/Topic 5.*Too long/) });
            await CoreRefusedWork.tell(siteId);
            expect(showNews).toHaveBeenCalledOnce();
            expect(await getRefused()).toMatchObject([{ text: 'slow' }]);
        });

        test('refusals that arrive while an alert is open are reported together after it', async () => {
            let closeAlert = (): void => undefined;
            const closed = new Promise<void>(resolve => (closeAlert = resolve));
            // Only the first alert stays open until `closeAlert` is called. Later ones use the
            // mock of `beforeEach`, which counts as closed at once.
            showNews.mockResolvedValueOnce({ onDidDismiss: () => closed } as never);
            for (const topic of [5, 6, 7]) {
                await write('jokes', topic, topic);
                await sync.syncItem(topic);
                await vi.waitFor(() => expect(showNews).toHaveBeenCalled());
            }
            // Three items have been refused by now, but the alert about topic 5 is still open.
            // Topics 6 and 7 have to wait, and then share the second alert.
            await CoreRefusedWork.tell(siteId);
            expect(showNews).toHaveBeenCalledOnce();

            closeAlert();
            await vi.waitFor(() => expect(showNews).toHaveBeenCalledTimes(2));
            expect(showNews.mock.calls.map(([options]) => options?.message)).toEqual([
                expect.stringContaining('Topic 5'),
                expect.stringContaining('refused 2 things'),
            ]);
        });

        test('an alert that is closed at once holds up no other', async () => {
            showNews.mockImplementation(async () => {
                let isOpen = true;
                // Closes the alert in the next task. Whoever calls `onDidDismiss` later gets a
                // promise that never resolves, and no further alert would follow.
                setTimeout(() => (isOpen = false));

                // Like a real alert, it only notifies listeners that were added before it closed.
                return { onDidDismiss: () => new Promise<void>(resolve => isOpen && resolve()) } as never;
            });
            for (const topic of [5, 6]) {
                await write('jokes', topic, topic);
                await sync.syncItem(topic);
                // Expects one alert after topic 5 and two after topic 6.
                await vi.waitFor(() => expect(showNews).toHaveBeenCalledTimes(topic - 4));
            }
        });

        test('the user can delete a row or send it again, also across a restart', async () => {
            await write('jokes', 1);
            await write('rumours', 2);
            await sync.syncItem(5);

            // The latest refusal comes first, so 'rumours' precedes 'jokes'.
            const [rumours, jokes] = await CoreRefusedWork.getAll(siteId);
            await new TalkSync().discard('posts', JSON.parse(rumours.row) as Post, siteId);
            await expect(sync.sendAgain(jokes.rows, siteId)).rejects.toThrow('No jokes');
            expect(await getRefused()).toMatchObject([{ text: 'jokes' }]);

            sendPost = async ({ content }) => void site.push(content);
            // Without a connection, sending again returns false, but the row has already lost its
            // refusal. It waits like any other row, and the sync after the restart sends it.
            vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValueOnce(false);
            expect(await sync.sendAgain(jokes.rows, siteId)).toBe(false);
            expect(await getRefused()).toEqual([]);
            await new TalkSync().syncItem(5);
            expect(site).toEqual(['jokes']);
            expect(await getWaiting()).toEqual([]);
            // The files of 'rumours' went when it was discarded, and those of 'jokes' only when
            // the site had accepted it.
            expect(removedFiles).toEqual([2, 1]);
        });

        test('sending again overrides only the newer work that the person has confirmed', async () => {
            const edits: Outbox<Post> = {
                ...posts,
                getItem: post => ({ ...posts.getItem(post), whole: 'story', label: async () => 'Hand in' }),
                versions: {
                    column: 'created',
                    // The version ids are 50 for 'first' and 60 for 'second', while their
                    // `created` columns hold 1 and 2. So the site has other work than either row
                    // was based on.
                    read: async ({ content }) => ({
                        id: content.length * 10,
                        reason: 'Changed since',
                        compare: () => ({ onSite: 'theirs', own: content }),
                    }),
                },
            };
            // Stands for a person who doesn't confirm in the modal, so sending again is cancelled.
            vi.spyOn(CoreDomUtils.instance, 'openModal').mockResolvedValue(false);
            const editor = Object.assign(new TalkSync(), { outboxes: [edits] });
            sendPost = async ({ content }) => void site.push(content);
            await write('first', 1);
            await write('second', 2);
            await editor.syncItem(5);
            await vi.waitFor(() => expect(showNews.mock.calls[0][0]).toMatchObject({ subHeader: 'Hand in' }));
            const [{ rows }] = await CoreRefusedWork.getAll(siteId);

            await expect(editor.sendAgain(rows, siteId)).rejects.toBeInstanceOf(CoreCanceledError);
            expect(site).toEqual([]);

            const newer = await editor.findNewerWork(rows, siteId);
            expect(newer).toMatchObject({ reason: 'Changed since', onSite: 'theirs', own: 'first' });
            // `newer` covers only what was shown for 'first', which is sent. 'second' meets a
            // version that nobody has confirmed, so the call is cancelled there and that row stays
            // refused.
            await expect(editor.sendAgain(rows, siteId, newer)).rejects.toBeInstanceOf(CoreCanceledError);
            expect(site).toEqual(['first']);
            expect(await CoreRefusedWork.getAll(siteId)).toMatchObject([{ text: 'second', label: 'Hand in' }]);
        });

        test('a person who is typing gets a toast, and the alert only after leaving the field', async () => {
            const showToast = vi.spyOn(CoreDomUtils.instance, 'showToast').mockResolvedValue(undefined as never);
            const field = document.body.appendChild(document.createElement('textarea'));
            // The focus in a text field is what makes the person count as typing.
            field.focus();
            await write('jokes');
            await sync.syncItem(5);

            await vi.waitFor(() => expect(showToast.mock.calls[0][0]).toContain('Topic 5'));
            expect(showNews).not.toHaveBeenCalled();

            field.remove();
            // The alert follows some time after the field has gone, so this waits longer than the
            // default of `vi.waitFor`.
            await vi.waitFor(() => expect(showNews).toHaveBeenCalledOnce(), { timeout: 10_000 });
            await expect.poll(() => CoreRefusedWork.getAll(siteId)).toMatchObject([{ istold: 1 }]);
        });

        test('rows with the same `whole` are shown, sent again and deleted together, and none is sent past a refused one', async () => {
            const story: Outbox<Post> = { ...posts, getItem: post => ({ ...posts.getItem(post), whole: 'story' }) };
            const teller = Object.assign(new TalkSync(), { outboxes: [story, votes] });
            const job = makeJob();
            job.register({ rows: [{ table: 'posts' }], loadSender: async () => teller });
            await write('Once', 1);
            await write('upon', 2);
            await write('a time', 3);
            await teller.syncItem(5);

            await vi.waitFor(() => expect(showNews).toHaveBeenCalled());
            expect(showNews.mock.calls[0][0]).toMatchObject({ message: expect.stringContaining('Topic 5') });
            const [refused, ...others] = await CoreRefusedWork.getAll(siteId);
            expect(others).toEqual([]);
            // One entry stands for the three rows, with their texts joined in order. The reason is
            // that of 'Once', the only row that was tried.
            expect(refused).toMatchObject({ text: 'Onceupona time', reason: 'No Once' });

            // The caller receives the refusal directly, so no further alert is shown for any of the rows.
            await expect(job.sendAgain(refused, siteId)).rejects.toThrow('No Once');
            await vi.waitFor(async () => expect(await getRefused()).toMatchObject([{ text: 'Onceupona time' }]));
            await CoreRefusedWork.tell(siteId);
            expect(showNews).toHaveBeenCalledOnce();

            // 'a time' would be accepted, but it comes after 'upon' in the same story. Sending it
            // would leave a gap, so it keeps waiting with the refused row.
            sendPost = async ({ content }) => (content === 'upon' ? refuse() : void site.push(content));
            await expect(job.sendAgain(refused, siteId)).rejects.toThrow('Too long');
            expect(site).toEqual(['Once']);
            expect(await getWaiting()).toEqual(['upon', 'a time']);

            await job.discard((await CoreRefusedWork.getAll(siteId))[0], siteId);
            expect(await getWaiting()).toEqual([]);
        });

        test('a form receives the refusal at once, even while other rows of its item are being sent', async () => {
            const notes = { ...posts, hasDraft: true };
            let arrive = (): void => undefined;
            const arrival = new Promise<void>(resolve => (arrive = resolve));
            // The first row is refused at once, while the request for the second stays open until
            // `arrive` is called.
            sendPost = async ({ content }) => (content === 'jokes' ? refuse() : arrival);
            const [jokes, slow] = [await write('jokes', 1), await write('slow', 2)];
            const talk = Object.assign(new TalkSync(), { outboxes: [notes] });
            const sending = talk.deliver(notes, jokes).catch(() => 'back');
            const others = talk.deliver(notes, slow);

            // The refused row has been deleted, because its form still holds the text. Only the
            // row that is on its way remains.
            await vi.waitFor(async () => expect(await getWaiting()).toEqual(['slow']));
            // The refusal has to reach the form while the other request is still open. A `deliver`
            // that waited for the whole item would lose this race after a second.
            expect(await Promise.race([sending, new Promise(resolve => setTimeout(resolve, 1_000))])).toBe('back');
            arrive();
            expect(await others).toBe(true);
            // Both callers have learned their outcome from `deliver`, so no event has to announce
            // it.
            expect(events).toEqual([]);
        });

        test('a row with `hasDraft` stays on the device if it is sent again outside its form', async () => {
            const notes = Object.assign(new TalkSync(), { outboxes: [{ ...posts, hasDraft: true }] });
            await write('jokes');
            await notes.syncItem(5);

            const [jokes] = await CoreRefusedWork.getAll(siteId);
            // No form holds the text here, so deleting the row as above would lose it.
            await expect(notes.sendAgain(jokes.rows, siteId)).rejects.toThrow('No jokes');
            expect(await getRefused()).toMatchObject([{ text: 'jokes' }]);
        });

        test('what the person has changed since is sent like anything new', async () => {
            await write('jokes');
            await sync.syncItem(5);
            sendPost = async ({ content }) => void site.push(content);

            // The refusal belongs to the old text. Replacing the row ends it at once, before any
            // sync runs.
            await write('facts');
            expect(await getRefused()).toEqual([]);
            await sync.syncItem(5);
            expect(site).toEqual(['facts']);
        });

        test('a trivial row leaves a warning, which is shown once together with the other warnings', async () => {
            sendVote = async ({ area }) => refuse(`No ${area}`);
            const show = vi.spyOn(CoreDomUtils.instance, 'showAlert').mockResolvedValue(undefined as never);
            await store(votes, { topic: 5, area: 'jokes', value: 1 });
            // Quotation marks and an emoji have to come through the storing of the warning
            // unharmed.
            await store(votes, { topic: 5, area: '"quotes" 😀', value: 1 });
            await sync.syncItem(5);
            await store(votes, { topic: 5, area: 'more', value: 1 });

            // Another row is refused while the alert about the first two is shown.
            show.mockImplementationOnce(async () => {
                // The third warning is stored while the first two are on the screen. Clearing the
                // warnings after the alert must not remove it unseen.
                await sync.syncItem(5);

                return undefined as never;
            });
            // Two calls at the same time must not show the same warnings twice. Of the four calls
            // in total, two lead to an alert.
            await Promise.all([sync.tellWarnings(5), sync.tellWarnings(5)]);
            await sync.tellWarnings(5);
            await sync.tellWarnings(5);

            expect(show.mock.calls.map(([, message]) => message)).toEqual([
                expect.stringMatching(/No jokes.*No "quotes" 😀/s),
                expect.stringContaining('No more'),
            ]);
            expect(show.mock.calls[1][1]).not.toContain('jokes');
            expect(await db.countRecords('votes')).toBe(0);
        });

        test('the refusal of a text that the user has since replaced is not reported', async () => {
            await write('old');
            sendPost = async ({ content }) => {
                if (content === 'old') {
                    await write('new');
                    // Throws, so the line below runs only for 'new'. By then the refused text is
                    // no longer stored, and its refusal concerns nobody.
                    refuse();
                }
                site.push(content);
            };

            expect(await sync.syncItem(5)).toEqual({ updated: true, warnings: [] });
            expect(site).toEqual(['new']);
            expect(await getRefused()).toEqual([]);
        });
    });

    test('Cached data is renewed only for rows that were accepted in the background', async () => {
        await sync.deliver(posts, await write('At once', 1));
        await write('Later', 2);
        await write('Refused', 3);
        sendPost = async ({ content }) => (content === 'Refused' ? refuse() : undefined);
        await sync.syncItem(5);

        // The caller of `deliver` has learned about 'At once' itself, and 'Refused' has changed
        // nothing on the site.
        expect(renewed).toEqual(['Later']);
    });

    test('A row stays until the cached lists have the site’s record, also when the connection ends before', async () => {
        const isOnline = vi.spyOn(CoreNetwork.instance, 'isOnline');
        const counts: number[] = [];
        const renew = async (): Promise<void> => {
            // Counts the rows while the lists are being renewed. The row must still be there, or
            // the user would see neither it nor the site's record if renewing failed.
            counts.push(await db.countRecords('votes'));
            // The connection ends in the middle of the first time.
            isOnline.mockReturnValue(counts.length > 1);
        };
        const lists = Object.assign(new TalkSync(), {
            outboxes: [{ ...votes, isOnSite: async () => site.includes('a: 3'), renew }],
        });
        await store(votes, { topic: 5, area: 'a', value: 3 });

        await expect(lists.syncItem(5)).rejects.toBeInstanceOf(CoreNetworkError);
        expect(await db.countRecords('votes')).toBe(1);

        isOnline.mockReturnValue(true);
        // `isOnSite` finds the vote, so this sync only repeats the renewal and then deletes the
        // row. That is why 'a: 3' is on the site once.
        await lists.syncItem(5);
        expect(counts).toEqual([1, 1]);
        expect(await db.countRecords('votes')).toBe(0);
        expect(site).toEqual(['a: 3']);
    });

    test('While an item is edited, only the row that the user has just saved is sent', async () => {
        const row = await write('First', 1);
        CoreSync.blockOperation('TalkSync', 5);

        await expect(sync.syncItem(5)).rejects.toBeInstanceOf(CoreSyncBlockedError);
        // For a single item the block is an error, but a sync of the whole site passes over the
        // item without failing.
        await sync.syncSite(siteId, true);
        expect(site).toEqual([]);

        await write('Draft', 2);
        // The block doesn't hold for the row that is handed over. 'Draft' belongs to the same
        // topic but stays behind, because the user is still editing.
        expect(await sync.deliver(posts, row)).toBe(true);
        expect(site).toEqual(['First']);

        CoreSync.unblockOperation('TalkSync', 5);
        await sync.syncSite(siteId, true);
        expect(site).toEqual(['First', 'Draft']);
    });

    test('Concurrent syncs of an item share one result', async () => {
        await write('Hello');
        const results: SyncResult[] = await Promise.all([
            sync.syncItem(5),
            sync.syncItem(5),
            sync.syncSite(siteId),
        ]).then(([first, second]) => [first, second]);

        // Compares identity, not content: the second caller has joined the running sync instead of
        // starting another.
        expect(results[0]).toBe(results[1]);
        expect(site).toEqual(['Hello']);
    });

    test('A row that is stored while a sync ends is sent by the next caller', async () => {
        const end = vi.spyOn(sync as unknown as { afterSync(): Promise<void> }, 'afterSync');
        const next = new Promise<SyncResult>((resolve, reject) =>
            end.mockImplementationOnce(async () => {
                await write('Two', 2);
                // Called when the rows have been sent but the sync hasn't ended. Joining it would
                // return a result without 'Two', so a new sync has to follow. It isn't awaited
                // here, so that the running one can end.
                sync.syncItem(5).then(resolve, reject);
            }),
        );
        await write('One', 1);

        await sync.syncItem(5);
        expect(await next).toEqual({ updated: true, warnings: [] });
        expect(site).toEqual(['One', 'Two']);
    });

    test('The job loads a sync service only when it has waiting rows', async () => {
        const load = vi.fn(async () => sync);
        const job = makeJob();
        job.register({ rows: [{ table: 'posts', where: 'topic = 5' }], loadSender: load });

        await job.execute();
        // A row of topic 6 doesn't meet the condition `topic = 5`, so the job still has no reason
        // to load the service.
        await write('Elsewhere', 1, 6);
        await job.execute();
        expect(load).not.toHaveBeenCalled();
        expect(await job.hasWork(siteId)).toBe(false);

        await write('Hello');
        expect(await job.hasWork(siteId)).toBe(true);
        await job.execute(siteId);
        expect(site).toContain('Hello');
    });

    test('The job retries soon after a temporary failure, even if the item was just synchronised', async () => {
        const job = makeJob([1, 1, 1]);
        job.register({ rows: [{ table: 'posts' }], loadSender: async () => sync });
        // Makes topic 5 an item that was synchronised a moment ago, which must not keep the job
        // from trying it again.
        await sync.deliver(posts, await write('Hello', 1));

        let faults = 2;
        // With `faults` at 2, the first two attempts are cut before anything arrives and the third
        // succeeds, which the three pauses allow for.
        sendPost = async ({ content }) => (faults-- > 0 ? cut() : void site.push(content));
        await write('Is somebody there?', 2);
        job.sendSoon();

        await vi.waitFor(() => expect(site).toEqual(['Hello', 'Is somebody there?']));
        await vi.waitFor(async () => expect(await getWaiting()).toEqual([]));
    });

    test('The job also retries soon when its run after reconnecting fails', async () => {
        const job = makeJob([1, 1, 1]);
        await write('Hello');
        let faults = 2;
        sendPost = async ({ content }) => (faults-- > 0 ? cut() : void site.push(content));
        job.register({ rows: [{ table: 'posts' }], loadSender: async () => sync });
        // Stops the timer that `register` has started, so that the first run is the one called
        // below.
        clearTimeout(job['timer']);

        await expect(job.execute()).rejects.toThrow('Cut off');
        await vi.waitFor(() => expect(site).toEqual(['Hello']));
        await vi.waitFor(async () => expect(await getWaiting()).toEqual([]));
    });

    test('Without a connection nothing is tried, so that it is sent at once when there is one', async () => {
        const isOnline = vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(false);

        expect(await sync.deliver(posts, await write('Hello'))).toBe(false);
        // The caller of `deliver` just gets false, whereas a sync without a connection is an
        // error.
        await expect(sync.syncItem(5)).rejects.toThrow(CoreNetworkError);
        expect(site).toEqual([]);
        expect(await sync.hasWork(5)).toBe(true);

        isOnline.mockReturnValue(true);
        // A changed connection holds back a row that was tried before. This one never was, because
        // nothing was attempted offline, so it goes out at once.
        vi.spyOn(CoreNetwork.instance, 'hasChanged').mockReturnValue(true);
        await sync.syncItem(5);
        expect(site).toEqual(['Hello']);
    });
});
