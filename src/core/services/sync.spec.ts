/*
 * Checks the two halves of synchronisation: the base provider, which runs one synchronisation at a
 * time for an item and remembers its time and warnings, and CoreSync, which keeps items back while
 * they are in use. The sites and the network are replaced by plain objects whose current account
 * and connection the tests switch, while the records go to real tables, in a database for each
 * site.
 */
import { createEnvironmentInjector, DestroyRef, EnvironmentInjector } from '@angular/core';
import { CoreSyncBaseProvider } from '@core/classes/base-sync';
import { CoreEvents } from '@core/singletons/events';
import { useApp } from '../../testing/unit/app';
import { SITE_SCHEMA } from './database/sync';
import { CoreDB } from './db';
import { CoreNetworkService } from './network';
import { CoreSitesProvider } from './sites';
import { CoreSync } from './sync';

class TestSyncProvider extends CoreSyncBaseProvider<string> {
    protected override componentTranslatableString = 'core.course';

    constructor() {
        super('TestSync');
    }

    /**
     * Adds the same warning twice, so that the last test can see that it is listed once.
     */
    getWarning(error: unknown): string[] {
        const warnings: string[] = [];
        this.addOfflineDataDeletedWarning(warnings, 'Essay', error);
        this.addOfflineDataDeletedWarning(warnings, 'Essay', error);

        return warnings;
    }
}

describe('synchronisation', () => {
    const network = { online: true, isOnline: () => network.online };
    // Both methods read the current account when they are called, so a test can change accounts
    // halfway by setting this field.
    const sites = {
        current: 'a',
        getCurrentSiteId: () => sites.current,
        getSite: async (siteId?: string) => ({ getDb: () => CoreDB.getDB(`sync-${siteId ?? sites.current}`) }),
        getLoggedInSitesIds: async () => ['a', 'b', 'c'],
    };
    const app = useApp([
        { provide: CoreNetworkService, useValue: network },
        { provide: CoreSitesProvider, useValue: sites },
    ]);

    let sync: TestSyncProvider;

    beforeAll(async () => {
        // Site c gets no table: it only takes part in the run over all sites, which stores no
        // records.
        for (const siteId of ['a', 'b']) {
            await CoreDB.getDB(`sync-${siteId}`).createTablesFromSchema(SITE_SCHEMA.tables ?? []);
        }
    });

    // Ongoing runs are kept by the provider, so a new one starts without any. The account and the
    // connection are put back because some tests change them.
    beforeEach(() => {
        sync = new TestSyncProvider();
        network.online = true;
        sites.current = 'a';
    });

    it('runs once at a time for each item and site', async () => {
        // A placeholder for the type checker. The promise below runs its callback at once, so the
        // real function is in place before anyone calls it.
        let finish: (result: string) => void = () => undefined;
        const work = new Promise<string>(resolve => (finish = resolve));

        const first = sync.addOngoingSync(1, work);
        expect(sync.getOngoingSync(1)).toBeDefined();
        // The number 1 and the text "1" mean the same item, and the current site is the default.
        expect(sync.getOngoingSync('1', 'a')).toBe(sync.getOngoingSync(1));
        expect(sync.getOngoingSync(2)).toBeUndefined();
        expect(sync.getOngoingSync(1, 'b')).toBeUndefined();

        // Asked while the run is going on, this gets its result. Asked after the end, as below, it
        // gets undefined at once.
        const waiting = sync.waitForSync(1);
        finish('done');
        await expect(first).resolves.toBe('done');
        await expect(waiting).resolves.toBe('done');
        expect(sync.getOngoingSync(1)).toBeUndefined();
        await expect(sync.waitForSync(1)).resolves.toBeUndefined();
    });

    it('forgets a run that failed', async () => {
        const running = sync.addOngoingSync(1, Promise.reject(new Error('No answer')));
        // Whoever merely waits isn't told of the failure: only the one who started the run gets
        // the error.
        const waiting = sync.waitForSync(1);

        await expect(running).rejects.toThrow('No answer');
        await expect(waiting).resolves.toBeUndefined();
        expect(sync.getOngoingSync(1)).toBeUndefined();

        // Without a site there is nothing to file the run under, so it is refused.
        sites.current = '';
        await expect(sync.addOngoingSync(1, Promise.resolve(''))).rejects.toThrow('Site ID not supplied');
    });

    it('remembers time and warnings of each item, by site', async () => {
        await expect(sync.getSyncTime(5)).resolves.toBe(0);
        await expect(sync.isSyncNeeded(5)).resolves.toBe(true);

        // Both are stored at the same time on purpose: neither may wipe out what the other writes
        // to the item's record.
        await Promise.all([sync.setSyncTime(5), sync.setSyncWarnings(5, ['Lost "one"'])]);
        await expect(sync.isSyncNeeded(5)).resolves.toBe(false);
        await expect(sync.getSyncWarnings('5')).resolves.toEqual(['Lost "one"']);
        await expect(sync.getSyncTime(5, 'b')).resolves.toBe(0);

        await sync.setSyncWarnings(5, []);
        // A synchronisation that is exactly one interval old is already due for the next.
        await sync.setSyncTime(5, undefined, Date.now() - sync.syncInterval);
        await expect(sync.getSyncWarnings(5)).resolves.toEqual([]);
        await expect(sync.isSyncNeeded(5)).resolves.toBe(true);

        // Warnings that can't be read count as none, whereas the record of an item that was never
        // stored is an error.
        await CoreSync.insertOrUpdateSyncRecord('TestSync', 5, { warnings: 'no JSON' });
        await expect(sync.getSyncWarnings(5)).resolves.toEqual([]);
        await expect(CoreSync.getSyncRecord('TestSync', 6)).rejects.toThrow();
    });

    it('stays away from items in use', () => {
        CoreSync.blockOperation('quiz', 1);
        // Operations are told apart by name, so blocking twice as "player" leaves one block, and a
        // single unblocking ends it.
        CoreSync.blockOperation('quiz', 1, 'player');
        CoreSync.blockOperation('quiz', 1, 'player');
        // This ends the unnamed operation only; "player" still keeps the item.
        CoreSync.unblockOperation('quiz', 1);

        expect(CoreSync.isBlocked('quiz', '1')).toBe(true);
        expect(CoreSync.isBlocked('quiz', 1, 'b')).toBe(false);
        expect(CoreSync.isBlocked('lesson', 1)).toBe(false);

        CoreSync.unblockOperation('quiz', 1, 'player', 'a');
        // Unblocking a name that isn't there changes nothing.
        CoreSync.unblockOperation('quiz', 1, 'unknown');
        expect(CoreSync.isBlocked('quiz', 1)).toBe(false);

        CoreSync.blockOperation('quiz', 1);
        CoreSync.blockOperation('quiz', 1, undefined, 'b');
        // Signing out of a drops its blocks and leaves those of b.
        CoreEvents.trigger(CoreEvents.LOGOUT, { siteId: 'a' }, 'a');
        expect([CoreSync.isBlocked('quiz', 1), CoreSync.isBlocked('quiz', 1, 'b')]).toEqual([false, true]);
    });

    it('stays away from items of an open page, and not from those of a page that was left while it loaded', () => {
        // Stands for a page: destroying the injector runs what was registered with its DestroyRef.
        const page = createEnvironmentInjector([], app.injector.get(EnvironmentInjector));
        const destroyRef = page.get(DestroyRef);

        CoreSync.blockWhileOpen(destroyRef, 'glossary', 1);
        expect(CoreSync.isBlocked('glossary', 1)).toBe(true);
        // Another account may be in use by then.
        sites.current = 'b';
        // The block on item 1 was made for account a and must be lifted there, although b is
        // current now.
        page.destroy();
        // The page is gone already, so nobody would ever lift a block made now. None is made.
        CoreSync.blockWhileOpen(destroyRef, 'glossary', 2);
        expect([CoreSync.isBlocked('glossary', 1, 'a'), CoreSync.isBlocked('glossary', 2)]).toEqual([false, false]);
    });

    it('stays away from an item until all have let it go that hold it, such as the same page in two tabs', () => {
        // Each hold has a name of its own, so calling the first release twice can't let go of the
        // second.
        const [first, second] = [CoreSync.hold('glossary', 3), CoreSync.hold('glossary', 3)];

        first();
        first();
        expect(CoreSync.isBlocked('glossary', 3)).toBe(true);
        second();
        expect(CoreSync.isBlocked('glossary', 3)).toBe(false);
    });

    it('runs on one site or on all, and never offline', async () => {
        const synced: string[] = [];
        const syncSite = async (siteId: string): Promise<void> => {
            if (siteId === 'a') {
                throw new Error('Site a is down');
            }

            // Lets b and c finish later than a fails, so that the list shows whether they were
            // still carried out.
            await Promise.resolve();
            synced.push(siteId);
        };

        await expect(sync.syncOnSites('notes', syncSite)).rejects.toThrow('Site a is down');
        expect(synced).toEqual(['b', 'c']);

        // With a site given, the others are left alone, so the failing a doesn't matter.
        await sync.syncOnSites('notes', syncSite, 'b');
        expect(synced).toEqual(['b', 'c', 'b']);

        network.online = false;
        await expect(sync.syncOnSites('notes', syncSite)).rejects.toThrow(
            "Cannot sync 'notes' because device is offline.",
        );
        // Still three: offline, no site was even tried.
        expect(synced).toHaveLength(3);
    });

    it('tells what was lost, once', () => {
        const [warning, ...others] = sync.getWarning(new Error('Too late'));

        expect(others).toEqual([]);
        // The warning names the kind of activity, the item and the reason, in this order.
        expect(warning).toMatch(/Course.*Essay.*Too late/);
    });
});
