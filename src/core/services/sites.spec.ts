/*
 * Takes accounts through their life, from sign-in to deletion, against a fake site on a fake
 * network. Databases, files and secrets outlast a restart here, so a test that restarts sees what
 * was really stored and not what was still in memory. The variable site holds the site of the
 * running test, and network.answer decides who replies; where two sites exist, the first that has
 * an answer wins. Recorded events show in which order sessions and accounts begin and end. The
 * accounts are deleted after each test, but the notes schema and the app's configuration are
 * shared, so tests that change those set them back.
 */
import type { CoreSite } from '@core/classes/site/site';
import { CoreConstants } from '@core/constants';
import { FileMock } from '@core/features/emulator/services/file-system';
import { SecureStore } from '@core/native/secure-store';
import { CoreEvents } from '@core/singletons/events';
import { nextTick } from '@core/utils/timing';
import { useApp } from '../../testing/unit/app';
import { openDatabases } from '../../testing/unit/databases';
import { FakeSite } from '../../testing/unit/fake-site';
import { FakeNetwork } from '../../testing/unit/network';
import { CoreApp } from './app';
import { CoreConfig } from './config';
import { CoreCronDelegate } from './cron';
import { getDatabaseProviders } from './database';
import { WS_CACHE_TABLE } from './database/ws-cache';
import { CoreFile } from './file';
import { CoreSites } from './sites';
import { CoreSiteInfoCronHandler } from './sites/info-cron';
import { CORE_SITE_SCHEMAS, type SiteSchema } from './sites/schemas';
import { CoreUtils } from './utils/utils';

const NOTES = 'notes';

describe('CoreSites', () => {
    const network = new FakeNetwork();
    // Stands for the tables of a feature. Tests raise its version to provoke a migration and must
    // put it back to 1, because later tests sign in with the same object.
    const notes: SiteSchema = {
        name: 'Notes',
        version: 1,
        canBeCleared: [NOTES],
        tables: [{ name: NOTES, columns: [{ name: 'id', type: 'INTEGER', primaryKey: true }, { name: 'text' }] }],
        install: vi.fn(),
        migrate: vi.fn(),
    };
    const app = useApp([
        network.provider,
        ...getDatabaseProviders(),
        { provide: CORE_SITE_SCHEMAS, useValue: [notes], multi: true },
    ]);

    let site: FakeSite;
    let events: string[];

    // One name for the whole run: a restart loads the same files again, and the random part keeps
    // other runs apart.
    const files = `sites-${crypto.randomUUID()}`;
    const start = async (): Promise<void> => {
        CoreFile.setHTMLBasePath(await app.injector.get(FileMock).load(files));
        await openDatabases();
        CoreSites.initialize();
    };
    // Forgets what was only in memory, such as the current site. Objects fetched before belong to
    // the app that has ended, so tests get accounts and databases anew afterwards.
    const restart = async (): Promise<void> => {
        await app.restart();
        await start();
    };
    // Takes both steps of a sign-in: the password is exchanged for tokens, and the tokens make the
    // account, which becomes the current one. The user must be known to the fake site with a
    // password of this pattern, such as "bo" with "bo-password".
    const signIn = async (username = 'ana'): Promise<CoreSite> => {
        const { siteUrl, token, privateToken } = await CoreSites.getUserToken(
            site.url,
            username,
            `${username}-password`,
        );

        return CoreSites.getSite(await CoreSites.newSite(siteUrl, token, privateToken));
    };

    beforeAll(start);
    beforeEach(() => {
        // A new address for each test, because some things are kept by address and not by account,
        // such as the clock in the local storage.
        site = new FakeSite(`https://${crypto.randomUUID()}.example`);
        network.reset();
        // Binds the network to this one object. A test that puts another site into the variable
        // has to set the answer again.
        network.answer = site.answer;
        events = [];
        const { LOGIN, LOGOUT, SITE_ADDED, SITE_DELETED, SESSION_EXPIRED } = CoreEvents;
        // The listeners look up the variable at each event, so a test can assign an empty array to
        // forget the events of its preparations.
        const listeners = [LOGIN, LOGOUT, SITE_ADDED, SITE_DELETED, SESSION_EXPIRED].map(name =>
            CoreEvents.on(name, () => events.push(name)),
        );

        // Vitest calls the returned function after the test. Without it, the listeners of earlier
        // tests would record each event once more.
        return () => listeners.forEach(listener => listener.off());
    });
    afterEach(async () => {
        for (const siteId of await CoreSites.getSitesIds()) {
            await CoreSites.deleteSite(siteId);
        }
    });

    it('has the same session after a reload', async () => {
        const { id, token } = await signIn();
        expect(events).toEqual(['login', 'site_added']);
        expect(CoreSites.isLoggedIn()).toBe(true);

        await restart();
        // The stored session doesn't come back by itself: until restoreSession() is called there
        // is no current site.
        expect(CoreSites.getCurrentSite()).toBeUndefined();
        await CoreSites.restoreSession();

        const restored = CoreSites.getRequiredCurrentSite();
        expect(restored).toMatchObject({ id, token, privateToken: 'ana-private' });
        expect(restored.getInfo()).toMatchObject({ username: 'ana', userprivateaccesskey: 'ana-access-key' });
        expect(CoreSites.getCurrentSiteUserId()).toBe(3);
        // Only one restoration is possible for each start; a second call is refused, although the
        // first has succeeded.
        await expect(CoreSites.restoreSession()).rejects.toThrow('Session already restored.');
    });

    it('starts without a session after a logout', async () => {
        await signIn();
        await CoreSites.logout();
        // Nobody is signed in any more, so the second logout has to pass without an error and
        // without a second event.
        await CoreSites.logout();
        expect(events).toEqual(['login', 'site_added', 'logout']);

        await restart();
        // With no session stored this still resolves. The account itself is kept, as the last
        // check shows.
        await CoreSites.restoreSession();

        expect(CoreSites.isLoggedIn()).toBe(false);
        await expect(CoreSites.getSite()).rejects.toThrow('No current site found.');
        expect(await CoreSites.hasSites()).toBe(true);
    });

    it('keeps no secret in the databases', async () => {
        const { id } = await signIn();
        // This and the next call write the account again, so that updates are covered as well as
        // the first sign-in.
        await CoreSites.updateSiteInfo(id);
        await CoreSites.updateSiteTokenBySiteId(id, 'newer-token', 'newer-private');

        const stored = await Promise.all(
            [CoreApp.getDB(), await CoreSites.getSiteDb(id)].map(async database => {
                // SQLite lists its tables here, so a table that is added later is searched too
                // without being named in this test.
                const tables = await database.getRecords<{ name: string }>('sqlite_master', { type: 'table' });

                return Promise.all(tables.map(({ name }) => database.getAllRecords(name)));
            }),
        );

        // Proves that rows were really read. With an empty result the next check would pass
        // without having tested anything.
        expect(JSON.stringify(stored)).toContain('Ana Lopes');
        expect(JSON.stringify(stored)).not.toMatch(/token-|ana-private|access-key|password|newer-/);
        await restart();
        // The tokens are nevertheless there after a restart, so they come from a place outside of
        // the databases.
        expect(await CoreSites.getSite(id)).toMatchObject({ token: 'newer-token', privateToken: 'newer-private' });
    });

    it('asks to sign in again when the secrets are lost', async () => {
        const { id } = await signIn();
        // The secrets of an account have keys that begin with its id. The row of the account
        // stays, so the account is still known but can't be used.
        await SecureStore.deleteByPrefix(id);
        await restart();

        await expect(CoreSites.loadSite(id)).resolves.toBe(false);
    });

    it('deletes all of an account, and adds it again with empty tables', async () => {
        const account = await signIn();
        const table = await CoreSites.getSiteTable<{ id: number; text: string }>(NOTES);
        await table.insert({ id: 1, text: 'Mine' });
        await CoreFile.writeFile(`${CoreFile.getSiteFolder(account.id)}/a.txt`, 'Mine');

        await CoreSites.logout({ removeAccount: true });

        // The first two events are those of the sign-in. The deletion is announced while the
        // session still exists, and the logout follows.
        expect(events.slice(2)).toEqual(['site_deleted', 'logout']);
        expect(await CoreSites.getSites()).toEqual([]);
        expect(await SecureStore.get(`${account.id}:tokens`)).toBeUndefined();
        expect(await CoreUtils.promiseWorks(CoreFile.getDir(CoreFile.getSiteFolder(account.id)))).toBe(false);
        await expect(CoreSites.getSite(account.id)).rejects.toThrow('SiteId not found.');
        await expect(CoreSites.deleteSite(account.id)).rejects.toThrow('SiteId not found.');

        const again = await signIn();
        // The same user of the same site gets the same id again. Whatever is remembered by id must
        // therefore go with the account, or the new one would be given objects of the deleted
        // database.
        expect(again.id).toBe(account.id);
        const newTable = await CoreSites.getSiteTable<{ id: number; text: string }>(NOTES);
        expect(newTable).not.toBe(table);
        expect(await newTable.getMany()).toEqual([]);
        await newTable.insert({ id: 2, text: 'New' });
        // Reads past the table object, straight from the database of the new account, to see that
        // the row has arrived there.
        expect(await again.getDb().getAllRecords(NOTES)).toEqual([{ id: 2, text: 'New' }]);
    });

    it('can add an account again while it is being deleted', async () => {
        const { id } = await signIn();

        // Both deletions and the sign-in compete for one id. None may fail, since Promise.all()
        // would reject, and the account that remains has to be the new one with empty tables.
        const [again] = await Promise.all([signIn(), CoreSites.deleteSite(id), CoreSites.deleteSite(id)]);

        expect(await CoreSites.getSitesIds()).toEqual([id]);
        expect(await again.getDb().countRecords(NOTES)).toBe(0);
    });

    it('is left also when the account can’t be removed', async () => {
        const account = await signIn();
        // Fails a single time, so that the clean-up after the test can still delete the account.
        vi.spyOn(account, 'deleteDB').mockRejectedValueOnce(new Error('Locked'));

        await expect(CoreSites.logout({ removeAccount: true })).rejects.toThrow('Locked');

        // The error reaches the caller, but the user is out all the same. There is no
        // "site_deleted", because the account is still in the list.
        expect(events.slice(2)).toEqual(['logout']);
        expect(await CoreSites.getSitesIds()).toEqual([account.id]);
    });

    it('can be removed, and added again, when its database is damaged', async () => {
        const { id, db } = await signIn();
        // SQLite lets its own schema be overwritten in this mode. The bare word "CREATE" is no
        // valid statement, so the next opening can't read the schema.
        await db?.execute('PRAGMA writable_schema = ON');
        await db?.execute("UPDATE sqlite_master SET sql = 'CREATE' WHERE name = 'schema_versions'");
        await restart();
        await expect(CoreSites.getSite(id)).rejects.toThrow('Site database installation or update failed.');

        // Has to work without opening the account, which was just refused.
        await CoreSites.deleteSite(id);

        expect(await CoreSites.getSitesIds()).toEqual([]);
        expect(await (await signIn()).getDb().countRecords(NOTES)).toBe(0);
    });

    it('begins also when the device can’t remember it', async () => {
        // Stands for a device that can't store the setting. The user is signed in nevertheless,
        // with the usual events.
        vi.spyOn(CoreConfig.instance, 'set').mockRejectedValueOnce(new Error('Disk full'));

        await signIn();

        expect(events).toEqual(['login', 'site_added']);
    });

    it('opens no account that is being deleted', async () => {
        const { id } = await signIn();
        await CoreSites.logout();

        // Opening starts first and the deletion right behind it. The opening has to notice that
        // and reject, or a session would begin on an account that no longer exists. As one of the
        // two rejects, allSettled() is needed to wait for both.
        const [opened] = await Promise.allSettled([CoreSites.loadSite(id), CoreSites.deleteSite(id)]);

        expect(opened).toMatchObject({ reason: { message: 'SiteId not found.' } });
        expect(CoreSites.getCurrentSite()).toBeUndefined();
    });

    it('keeps the clock of a site as long as somebody has an account there', async () => {
        const ana = await signIn('ana');
        const bo = await signIn('bo');
        // Tells the clock of a time one hour behind the device's, so that there is a difference to
        // be stored.
        ana.clock.hear(Date.now() - 3_600_000, Date.now());
        const getLead = () => localStorage.getItem(`SiteClock:${new URL(site.url).host}`);

        await CoreSites.deleteSite(ana.id);
        // The entry is filed under the host, which both accounts share. Deleting the first must
        // leave it for the other, and only the last account takes it along.
        expect(getLead()).not.toBeNull();
        await CoreSites.deleteSite(bo.id);
        expect(getLead()).toBeNull();
    });

    it('opens an account when the one before is left', async () => {
        const ana = await signIn('ana');
        await signIn('bo');
        events = [];

        // Both start at once while "bo" is current. Opening "ana" has to wait until the logout is
        // through, since otherwise the logout could end the session that has just begun.
        await Promise.all([CoreSites.logout({ removeAccount: true }), CoreSites.loadSite(ana.id)]);

        await vi.waitFor(() => expect(events).toEqual(['site_deleted', 'logout', 'login']));
        expect(CoreSites.isCurrentSite(ana.id)).toBe(true);
    });

    it('starts anew on the way to another account when something of the first stays loaded', async () => {
        const ana = await signIn('ana');
        await signIn('bo');
        const opened = vi.fn();
        events = [];
        // Says that something of the session can't be unloaded, so that the app has to start anew
        // before another account may open.
        CoreSites.restartsAfterLogout = true;

        void CoreSites.loadSite(ana.id).then(opened);
        await vi.waitFor(() => expect(events).toEqual(['logout']));
        // Gives an opening that goes on by mistake the time to show itself before the checks.
        await nextTick();
        // Set back at once, or the logouts of later tests would restart as well.
        CoreSites.restartsAfterLogout = false;

        expect(opened).not.toHaveBeenCalled();
        expect(CoreSites.getCurrentSite()).toBeUndefined();
        // Fetches what was left in the storage for the next start: the account that was asked for,
        // with "main" as the path because loadSite() was given none.
        CoreApp.consumeStorageRedirect();
        expect(CoreApp.redirect).toMatchObject({ siteId: ana.id, redirectPath: 'main' });
    });

    it('keeps two accounts of one site apart', async () => {
        const ana = await signIn('ana');
        const bo = await signIn('bo');
        expect(CoreSites.isCurrentSite(bo)).toBe(true);
        expect(CoreSites.isCurrentSite(ana.id)).toBe(false);

        // With an id the table is that of the named account, without one that of the current
        // account, here "bo".
        const [table, tableOfBo] = await Promise.all([
            CoreSites.getSiteTable<{ id: number }>(NOTES, { siteId: ana.id }),
            CoreSites.getSiteTable<{ id: number }>(NOTES),
        ]);
        await table.insert({ id: 1 });
        expect(await tableOfBo.count()).toBe(0);

        const page = `${site.url}/course/view.php?id=5`;
        // Both accounts fit the page. With true as the second argument the current one is
        // preferred, so only "bo" is returned; without it both are, in no promised order.
        expect(await CoreSites.getSiteIdsFromUrl(page, true)).toEqual([bo.id]);
        expect((await CoreSites.getSiteIdsFromUrl(page)).sort()).toEqual([ana.id, bo.id].sort());
        // A user name counts for more than being current.
        expect(await CoreSites.getSiteIdsFromUrl(page, true, 'ana')).toEqual([ana.id]);
        // A relative address can only be meant for the current site, while an address such as the
        // next one, which isn't a web page, belongs to none.
        expect(await CoreSites.getSiteIdsFromUrl('course/view.php')).toEqual([bo.id]);
        expect(await CoreSites.getSiteIdsFromUrl('mailto:ana@campus.example')).toEqual([]);
        expect(await CoreSites.isStoredRootURL(page)).toEqual({ siteIds: [bo.id] });
        expect(await CoreSites.isStoredRootURL(`${site.url.replace('//', '//www.')}/`, 'ana')).toEqual({
            siteIds: [ana.id],
            site: ana,
        });

        await CoreSites.deleteSite(bo.id);
        // The table was fetched before "bo" was deleted and must still work, because it belongs to
        // the database of "ana".
        expect(await table.count()).toBe(1);
        expect((await CoreSites.getSite(ana.id)).token).toBe('ana-token-1');
    });

    it('knows whose a page is when one site lies in a folder of another', async () => {
        const outer = await signIn();
        const outerSite = site;
        site = new FakeSite(`${site.url}/archive`);
        // The inner site is asked first. It leaves requests for other addresses unanswered, and
        // those go on to the outer one.
        network.answer = request => site.answer(request) ?? outerSite.answer(request);
        const inner = await signIn();
        await CoreSites.loadSite(outer.id);

        const find = (path: string) => CoreSites.getSiteIdsFromUrl(outerSite.url + path, true);
        // The outer site is current and its address fits as well, but the longer address wins over
        // the preference for the current site.
        expect(await find('/archive/course/view.php?id=5')).toEqual([inner.id]);
        // "/archived/" begins with the same letters as "/archive" but is another folder, so whole
        // parts of the path have to be compared.
        expect(await find('/archived/')).toEqual([outer.id]);
        await CoreSites.loadSite(inner.id);
        expect(await find('/course/view.php?id=5')).toEqual([outer.id]);
    });

    it('belongs to no account without an id', async () => {
        await signIn();

        await expect(CoreSites.getSiteTable(WS_CACHE_TABLE, { siteId: '' })).rejects.toThrow('No current site found.');
    });

    it('goes on with a session that has ended only after a new sign-in', async () => {
        const { id } = await signIn();
        // Ends the session but keeps the account, which from now on needs a new sign-in.
        await CoreSites.logout({ forceLogout: true });
        expect(await CoreSites.getLoggedInSitesIds()).toEqual([]);
        await restart();

        const expired = vi.fn();
        CoreEvents.once(CoreEvents.SESSION_EXPIRED, expired);
        // Resolves with false instead of rejecting. The event carries the path, so that whoever
        // asks for the sign-in can go on to "course/5" afterwards.
        await expect(CoreSites.loadSite(id, { redirectPath: 'course/5' })).resolves.toBe(false);
        expect(expired).toHaveBeenCalledWith({ redirectPath: 'course/5', siteId: id });
        // The account is current already, though not logged in: the new sign-in has to know whom
        // it is for.
        expect(CoreSites.getCurrentSiteId()).toBe(id);
        expect(CoreSites.isLoggedIn()).toBe(false);

        // From here on the fake site goes by its second session, whose tokens end in 2.
        site.session = 2;
        // The new token alone completes the session, which is now also stored for the next start.
        await CoreSites.updateSiteToken(site.url, 'ana', 'ana-token-2');
        expect(CoreSites.isLoggedIn()).toBe(true);
        expect(await CoreSites.getStoredCurrentSiteId()).toBe(id);
        expect(CoreSites.getRequiredCurrentSite().token).toBe('ana-token-2');
    });

    it('uses only the sites that the app is made for', async () => {
        const ana = await signIn('ana');
        await signIn('bo');
        // The list now has two sites, but that of the accounts is marked as staging and doesn't
        // count until the setting below allows it.
        CoreConstants.CONFIG.sites = [{ url: 'https://other.example' }, { url: site.url, staging: true }];

        await expect(CoreSites.loadSite(ana.id)).rejects.toThrow('This app is not made for that site.');
        expect(CoreSites.isCurrentSite(ana)).toBe(false);

        await CoreConfig.set('stagingSites', 1);
        await expect(CoreSites.loadSite(ana.id)).resolves.toBe(true);
        expect(CoreSites.isCurrentSite(ana)).toBe(true);

        // The setting and the list outlive this test, and with them later sign-ins would be
        // refused.
        await CoreConfig.delete('stagingSites');
        CoreConstants.CONFIG.sites = [];
    });

    it('takes over the session of an older version once', async () => {
        const { id } = await signIn();
        await CoreSites.logout();
        // Without this mark the app takes itself for one that hasn't been migrated yet. The old
        // table is then built by hand.
        await CoreConfig.delete('current_site_migrated');
        const database = CoreApp.getDB();
        await database.createTable('current_site', [{ name: 'siteId', type: 'TEXT' }]);
        await database.insertRecord('current_site', { siteId: id });
        await restart();

        // Must come before the session is restored, which reads the place that the migration
        // fills.
        await CoreSites.migrateCurrentSiteLegacyTable();
        await CoreSites.restoreSession();

        expect(CoreSites.getCurrentSiteId()).toBe(id);
        // The old table is gone; for a missing table this call rejects instead of resolving with
        // false.
        await expect(CoreApp.getDB().tableExists('current_site')).rejects.toThrow();
        await CoreSites.logout();
        // A second run must not bring back the session that the user has ended in the meantime.
        await CoreSites.migrateCurrentSiteLegacyTable();
        await expect(CoreSites.getStoredCurrentSiteId()).rejects.toThrow();
    });

    it('finds the account of a site that has moved', async () => {
        const account = await signIn();
        const movedTo = `https://new-${crypto.randomUUID()}.example`;
        site.publicConfig = { httpswwwroot: movedTo };
        // The answer names the new address, and the account learns it from there. Its own address
        // is still the old one.
        await account.getPublicConfig();

        // Finds the account by the address it has learned, with or without a slash at the end. For
        // "bo", who has no account there, the same address finds nothing.
        await CoreSites.updateSiteToken(`${movedTo}/`, 'ana', 'token-of-the-new-address');

        expect(account.token).toBe('token-of-the-new-address');
        await expect(CoreSites.updateSiteToken(movedTo, 'bo', 'token')).rejects.toThrow('SiteId not found.');
    });

    // In the first case the account has asked for the new address before the sign-in. In the
    // second the app has merely restarted, so nobody has asked yet and the stored account is known
    // by its old address alone.
    it.each([
        { known: 'before', learn: (account: CoreSite) => account.getPublicConfig() },
        { known: 'by the old address', learn: restart },
    ])('signs in anew to the account of a site that has moved, which is known $known', async ({ learn }) => {
        const account = await signIn();
        const newSite = new FakeSite(`https://new-${crypto.randomUUID()}.example`);
        // This row shows at the end that the account was carried over with its data and not made
        // anew.
        await (await CoreSites.getSiteDb(account.id)).insertRecord(NOTES, { id: 1 });
        network.answer = request => newSite.answer(request) ?? site.answer(request);
        site.publicConfig = { httpswwwroot: newSite.url };
        await learn(account);

        expect(await CoreSites.newSite(newSite.url, 'ana-token-1')).toBe(account.id);
        expect(await CoreSites.getSitesIds()).toEqual([account.id]);
        expect(CoreSites.getRequiredCurrentSite().getURL()).toBe(newSite.url);
        expect(await (await CoreSites.getSiteDb(account.id)).countRecords(NOTES)).toBe(1);
    });

    // The user "ana" has the id 3 on the first site. In one case name and id agree but the sites
    // have nothing to do with each other; in the other the site has moved there, but the id is 8.
    // Neither is enough to be the same person, so a second account is made.
    it.each([
        { where: 'elsewhere', userid: 3, hasMoved: false },
        { where: 'on the site that theirs has become part of', userid: 8, hasMoved: true },
    ])('takes nobody with the same name $where for the same person', async ({ userid, hasMoved }) => {
        const account = await signIn();
        const other = new FakeSite(`https://other-${crypto.randomUUID()}.example`);
        other.users = [{ username: 'ana', password: '', userid, fullname: 'Ana Other' }];
        network.answer = request => other.answer(request) ?? site.answer(request);
        site.publicConfig = hasMoved ? { httpswwwroot: other.url } : {};
        await account.getPublicConfig();

        expect(await CoreSites.newSite(other.url, 'ana-token-1')).not.toBe(account.id);
        expect(await CoreSites.getSitesIds()).toHaveLength(2);
    });

    it('gives nothing of an account to whoever is at the old address of its site', async () => {
        const account = await signIn();
        const newSite = new FakeSite(`https://new-${crypto.randomUUID()}.example`);
        network.answer = request => newSite.answer(request) ?? site.answer(request);
        // Completes the move: the account now lives at the new address, and the update stores it.
        // The old address still answers, but can belong to somebody else by now.
        account.siteUrl = newSite.url;
        await CoreSites.updateSiteInfo(account.id);

        const stranger = await CoreSites.newSite(site.url, 'ana-token-1');
        expect(stranger).not.toBe(account.id);
        // Signing in there again finds the account made a moment ago, while the new address leads
        // to the first one.
        expect(await CoreSites.newSite(site.url, 'ana-token-1')).toBe(stranger);
        expect(await CoreSites.newSite(newSite.url, 'ana-token-1')).toBe(account.id);
        expect((await CoreSites.getSites()).map(({ siteUrl }) => siteUrl).sort()).toEqual(
            [newSite.url, site.url].sort(),
        );
    });

    it('starts at the new address of a site that has moved, once that has answered', async () => {
        const account = await signIn();
        const movedTo = `https://new-${crypto.randomUUID()}.example`;
        const restartAt = async (): Promise<string> => {
            await restart();

            return (await CoreSites.getSite(account.id)).getURL();
        };
        site.publicConfig = { httpswwwroot: movedTo };
        await account.getPublicConfig();
        await CoreSites.updateSiteInfo(account.id);
        // The new address is only announced so far and nothing has answered there, so the start
        // still uses the old one. If it were stored too early, a wrong announcement would cut the
        // account off.
        expect(await restartAt()).toBe(site.url);

        network.answer = new FakeSite(movedTo).answer;
        (await CoreSites.getSite(account.id)).siteUrl = movedTo;
        // Now the site answers at the new address, and only with this success is it stored for the
        // next start.
        await CoreSites.updateSiteInfo(account.id);
        expect(await restartAt()).toBe(movedTo);
    });

    it('signs in anew to a stored account without ending the new session', async () => {
        const older = await signIn();
        // Makes the site give out another token, as it does after the earlier session has ended.
        site.session = 2;

        const newer = await signIn();

        expect(await CoreSites.getSitesIds()).toEqual([older.id]);
        expect(CoreSites.getCurrentSite()).toBe(newer);
        // The older object is no longer the current one, but may still be in use somewhere. It
        // gets the new token too, so its requests don't fail with the old one.
        expect(older.token).toBe(newer.token);
    });

    it('refuses a wrong password with the code of the site', async () => {
        await expect(CoreSites.getUserToken(site.url, 'ana', 'wrong')).rejects.toMatchObject({
            errorcode: 'invalidlogin',
            message: 'Invalid login, please try again',
        });
        // Addresses end up in logs, so the password must travel in the body of the request.
        expect(network.requests.every(({ url }) => !url.includes('wrong'))).toBe(true);
    });

    describe('stored accounts', () => {
        it('are brought up to date once, whoever asks', async () => {
            const { id } = await signIn();
            expect(notes.install).toHaveBeenLastCalledWith(expect.anything(), id);
            // Forgets the call made by the sign-in, so that the check below sees only what happens
            // after the restart.
            vi.mocked(notes.install!).mockClear();
            notes.version = 3;
            await restart();

            const [one, other] = await Promise.all([CoreSites.getSite(id), CoreSites.getSite(id)]);
            expect(one).toBe(other);
            // Two callers ask at the same moment, yet there is one migration. It is given the
            // version that was stored, 1, and goes to 3 in a single step.
            expect(vi.mocked(notes.migrate!).mock.calls).toEqual([[one.getDb(), 1, id]]);
            expect(notes.install).not.toHaveBeenCalled();
            expect(await CoreSites.getSiteSchemasTable(one).getOneByPrimaryKey({ name: 'Notes' })).toEqual({
                name: 'Notes',
                version: 3,
            });
            notes.version = 1;
        });

        it('work without a feature whose tables could not be changed, which tries again when it needs them', async () => {
            const { id } = await signIn();
            await (await CoreSites.getSiteDb(id)).insertRecord(NOTES, { id: 1 });
            notes.version = 4;
            await restart();
            const failure = new Error('Disk full');
            // The first failure is for opening the account, the second for the first reading of
            // the table. Resetting also clears the count, so the three calls expected below are
            // counted from here.
            vi.mocked(notes.migrate!).mockReset().mockRejectedValueOnce(failure).mockRejectedValueOnce(failure);

            const account = await CoreSites.getSite(id);
            // The account opens despite the failure, and tables that don't belong to the feature
            // can be written and read.
            await account.setLocalSiteConfig('colour', 'green');
            expect(await account.getLocalSiteConfig('colour')).toBe('green');
            await expect(account.getDb().getAllRecords(NOTES)).rejects.toThrow('still on your device');

            // The third attempt succeeds, and changes the id from 1 to 2 so that readers can be
            // seen to have waited for it.
            vi.mocked(notes.migrate!).mockImplementationOnce(async db => {
                await db.updateRecords(NOTES, { id: 2 });
            });
            // Two readings at once have to share one attempt: two failures and one success make
            // three calls, not four.
            const found = await Promise.all([1, 2].map(() => account.getDb().getAllRecords(NOTES)));

            expect(found.flat()).toMatchObject([{ id: 2 }, { id: 2 }]);
            expect(notes.migrate).toHaveBeenCalledTimes(3);
            notes.version = 1;
        });

        it('are found by their links also when another can’t be opened', async () => {
            const ana = await signIn('ana');
            const bo = await signIn('bo');
            // A lone brace is no valid JSON, so the account of "bo" can't be loaded from its row.
            // The search must pass over it and still find "ana".
            await CoreApp.getDB().updateRecords('sites', { info: '{' }, { id: bo.id });
            await restart();

            expect(await CoreSites.getSiteIdsFromUrl(`${site.url}/course/view.php?id=5`)).toEqual([ana.id]);
            // Takes the unreadable row away, so that the clean-up after the test finds no account
            // it can't handle.
            await CoreApp.getDB().deleteRecords('sites', { id: bo.id });
            await restart();
        });

        it('can have tables of site plug-ins, each for itself', async () => {
            const ana = await signIn('ana');
            const schema: SiteSchema = {
                name: 'Plugin',
                version: 1,
                canBeCleared: ['plugin'],
                tables: [{ name: 'plugin', columns: [{ name: 'id', type: 'INTEGER', primaryKey: true }] }],
            };
            // Without an id the schema is registered for the current account, "ana". An account
            // that signs in later doesn't get it, since another site or user may not have the
            // plug-in.
            await CoreSites.registerSiteSchema(schema);
            const bo = await signIn('bo');

            expect(await ana.getDb().countRecords('plugin')).toBe(0);
            await expect(bo.getDb().countRecords('plugin')).rejects.toThrow();
            expect(CoreSites.getSiteTableSchemasToClear(ana)).toEqual([WS_CACHE_TABLE, NOTES, 'plugin']);
            expect(CoreSites.getSiteTableSchemasToClear(bo)).toEqual([WS_CACHE_TABLE, NOTES]);
        });

        it('are listed by site, address and user', async () => {
            // The small first letter matters: compared by character codes, "abe Adler" would come
            // after "Bo Lind".
            site.users.push({ username: 'abe', password: 'abe-password', userid: 5, fullname: 'abe Adler' });
            await signIn('bo');
            await signIn('abe');
            site = new FakeSite(`https://A-${crypto.randomUUID()}.example`);
            // Markup and the leading space must not decide the place of a site in the list. The id
            // 0 is no usable one, and the summary below has 1 instead.
            site.info = { sitename: ' <b>academy</b>', siteid: 0 };
            network.answer = site.answer;
            await signIn('ana');

            const summaries = await CoreSites.getSortedSites();

            expect(summaries.map(({ fullname }) => fullname)).toEqual(['Ana Lopes', 'abe Adler', 'Bo Lind']);
            expect(summaries[0]).toMatchObject({
                siteUrl: site.url,
                siteUrlWithoutProtocol: site.url.slice(8).toLowerCase(),
                siteHomeId: 1,
                loggedOut: false,
            });
            expect(await CoreSites.getSites([summaries[1].id])).toEqual([summaries[1]]);
        });
    });

    describe('information of a site', () => {
        it('is refreshed for all accounts, and stays when there is no answer', async () => {
            const ana = await signIn('ana');
            const bo = await signIn('bo');
            site.users = site.users.map(user => ({ ...user, fullname: `${user.fullname} II` }));
            site.settings = { tool_mobile_disabledfeatures: 'NoDelegate_CoreRating' };
            // Only "bo" is left without an answer, told by the token, so one run of the job has
            // both a success and a failure.
            network.answer = request => (request.body.wstoken === 'bo-token-1' ? undefined : site.answer(request));

            await CoreCronDelegate.forceCronHandlerExecution('CoreSiteInfoCronHandler');

            await restart();
            expect((await CoreSites.getSites()).map(({ fullname }) => fullname).sort()).toEqual([
                'Ana Lopes II',
                'Bo Lind',
            ]);
            // Both accounts are on one site, but each has its own stored settings: those of "bo"
            // are still the old ones.
            expect(await CoreSites.isFeatureDisabled('NoDelegate_CoreRating', ana.id)).toBe(true);
            expect(await CoreSites.isFeatureDisabled('NoDelegate_CoreRating', bo.id)).toBe(false);
        });

        it('is asked for by the daily job only where the start has not done it', async () => {
            await signIn('bo');
            await signIn('ana');
            // Makes it look as if the app had started five seconds ago. The current account,
            // "ana", then counts as fresh from the start, and the job asks only for "bo".
            vi.spyOn(performance, 'now').mockReturnValue(5000);
            network.requests.length = 0;

            await CoreSiteInfoCronHandler.execute();

            expect(new Set(network.requests.map(({ body }) => body['wstoken']))).toEqual(new Set(['bo-token-1']));
        });

        it('is stored also when the site keeps its settings to itself', async () => {
            site.settings = { tool_mobile_forcelogout: '1' };
            const { id } = await signIn();
            site.info = { sitename: 'New name' };
            const updated = vi.fn();
            CoreEvents.once(CoreEvents.SITE_UPDATED, updated);
            // Only the settings fail. Name and user are still stored and announced, and the
            // settings known from before stay instead of being emptied.
            network.answer = request =>
                request.body.wsfunction === 'tool_mobile_get_config' ? { status: 500 } : site.answer(request);

            await CoreSites.updateSiteInfo(id);

            expect(updated).toHaveBeenCalledWith(expect.objectContaining({ siteId: id, sitename: 'New name' }));
            const stored = await CoreSites.getSiteFromDB(id);
            expect(stored.getInfo()?.sitename).toBe('New name');
            expect(stored.getStoredConfig()).toEqual({ tool_mobile_forcelogout: '1' });
        });

        it('comes a moment later when the site had trouble with its settings', async () => {
            site.settings = { tool_mobile_disabledfeatures: 'NoDelegate_CoreRating' };
            let hasTrouble = true;
            network.answer = request => {
                const isAsked = request.body.wsfunction === 'tool_mobile_get_config';
                const answer = isAsked && hasTrouble ? { status: 500 } : site.answer(request);
                // The first request for the settings ends the trouble, while other requests leave
                // it as it is. So exactly one request fails and the next one for the settings
                // succeeds.
                hasTrouble &&= !isAsked;

                return answer;
            };

            const account = await signIn();

            // The sign-in doesn't fail over the settings. They are asked for again without a call
            // from here, so the test has to wait for them.
            await vi.waitFor(() => expect(account.isFeatureDisabled('NoDelegate_CoreRating')).toBe(true));
        });

        it('stays when the site answers with nothing', async () => {
            const { id } = await signIn();
            // An empty list instead of the information is no valid answer. A stored account
            // ignores it and keeps what it has, whereas a new one can't be made from it and is
            // refused.
            network.answer = request =>
                request.body.wsfunction === 'core_webservice_get_site_info' ? { body: [] } : site.answer(request);

            await CoreSites.updateSiteInfo(id);

            expect((await CoreSites.getSites())[0]).toMatchObject({ fullname: 'Ana Lopes', loggedOut: false });
            await expect(signIn('bo')).rejects.toMatchObject({ errorcode: 'invalidresponse' });
        });

        it('ends the session when the site has become too old', async () => {
            const { id } = await signIn();
            site.info = { version: '2018051699', release: '3.4.9' };

            // The error says that the user was logged out, and the stored account is marked the
            // same way, so that it asks for a new sign-in. New accounts are refused with the same
            // code.
            await expect(CoreSites.updateSiteInfo(id)).rejects.toMatchObject({
                errorcode: 'invalidorvelaversion',
                loggedOut: true,
            });
            expect((await CoreSites.getSites())[0].loggedOut).toBe(true);
            await expect(signIn('bo')).rejects.toMatchObject({ errorcode: 'invalidorvelaversion' });
        });
    });
});
