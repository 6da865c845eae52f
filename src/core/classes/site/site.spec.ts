/*
 * Runs `CoreSite` against a fake server and network, with a real database behind the signed-in
 * account. One account is shared by most tests, while `visit` builds sites without an account, and
 * tests that depend on what a site object remembers load the account afresh. The tests mostly
 * judge by traffic and rows: the number of requests shows whether an answer came from storage, and
 * the tables show what was written, made stale or deleted. Mocks and the request log are reset
 * before each test, but server settings and stored rows carry over unless a test or group clears
 * them.
 */
import { CoreConstants } from '@core/constants';
import { FileMock } from '@core/features/emulator/services/file-system';
import { DatabaseErrorCode } from '@core/native/database';
import { CONFIG_TABLE, LAST_VIEWED_TABLE, type WsCacheRow } from '@core/services/database/sites';
import { WS_CACHE_TABLE } from '@core/services/database/ws-cache';
import { CoreDB } from '@core/services/db';
import { CoreFile } from '@core/services/file';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CoreUtils } from '@core/services/utils/utils';
import { QR_CODE_TYPES } from '@core/site-protocol/qr-code';
import { CoreEvents } from '@core/singletons/events';
import { useAccounts } from '../../../testing/unit/account';
import { CoreSite } from './site';
import { CoreSiteQRCodeType, ReadingStrategy, type SiteInfo } from './types';

describe('CoreSite', () => {
    const { app, network, server, signIn } = useAccounts();
    let site: CoreSite;

    // Signing in once is enough for the whole suite. The price is that stored answers and settings
    // stay between tests, so a test that counts requests needs parameters or keys of its own, or
    // an emptied cache.
    beforeAll(async () => {
        server.functions.get = () => ({ value: 1 });
        site = await signIn();
    });
    beforeEach(() => {
        vi.restoreAllMocks();
        network.answer = server.answer;
        // Starts a new log, so the request counts below don't include the sign-in or earlier
        // tests.
        network.requests = [];
    });

    // A site with neither account nor token. It has no database, so whatever it learns can live
    // only in the object.
    const visit = (url = server.url, info?: Partial<SiteInfo>) =>
        new CoreSite(undefined, url, undefined, info as SiteInfo | undefined);

    it('knows what the site offers', () => {
        const known = visit(server.url, {
            siteid: 5,
            functions: [{ name: 'get' }],
            advancedfeatures: [
                { name: 'messaging', value: 0 },
                { name: 'notes', value: 1 },
            ],
            downloadfiles: 1,
            uploadfiles: 0,
        });

        // "constructor" exists on every plain object, so a careless lookup by name would report it
        // as an available function.
        expect(['get', 'set', 'constructor'].map(name => known.wsAvailable(name))).toEqual([true, false, false]);
        // A feature that the site doesn't list counts as usable: "tags" is true. The caller can
        // turn that default round, as the next check does with `false`.
        expect(['messaging', 'notes', 'tags'].map(name => known.canUseAdvancedFeature(name))).toEqual([
            false,
            true,
            true,
        ]);
        expect(visit().canUseAdvancedFeature('notes', false)).toBe(false);
        expect([known.canDownloadFiles(), known.canUploadFiles(), known.getSiteHomeId()]).toEqual([true, false, 5]);
        // Before any site info is known, downloads and functions count as unavailable, and the
        // home id falls back to 1.
        expect([visit().canDownloadFiles(), visit().wsAvailable('get'), visit().getSiteHomeId()]).toEqual([
            false,
            false,
            1,
        ]);
        expect(CoreSiteQRCodeType.QR_CODE_LOGIN).toBe(QR_CODE_TYPES.LOGIN);
    });

    it('names a site that says nothing after the only one in the configuration', async () => {
        expect(await site.getSiteName()).toBe('Campus');
        // The configured name is used only while the list has one entry and the site gave no name.
        // An empty name from the site is still a name, as the last check shows.
        CoreConstants.CONFIG.sites = [{ url: server.url, name: 'Our school' }];
        expect(await visit().getSiteName()).toBe('Our school');
        CoreConstants.CONFIG.sites.push({ url: 'https://other.example' });
        expect(await visit(server.url, { sitename: '' }).getSiteName()).toBe('');
        // The configuration is a shared object that `restoreAllMocks` doesn't reset, so the list
        // is emptied by hand.
        CoreConstants.CONFIG.sites = [];
    });

    it('knows the features that the site has switched off, under their old names too', () => {
        const known = visit();
        expect(known.isFeatureDisabled('NoDelegate_CoreRating')).toBe(false);

        // Set after a first query on purpose: anything remembered from the earlier "not disabled"
        // must be dropped when the configuration changes.
        known.setConfig({
            tool_mobile_disabledfeatures:
                'CoreMainMenuDelegate_AddonMessages,NoDelegate_CoreRating, NoDelegate_Late,$zqLoginEmailSignup',
        });
        // Names are compared whole, so "NoDelegate_Core" doesn't match "NoDelegate_CoreRating".
        // The list is split at commas without trimming, so the entry after the blank matches only
        // with its blank. An empty name is never disabled.
        const names = [
            'CoreMainMenuDelegate_AddonMessages',
            'NoDelegate_CoreRating',
            'NoDelegate_Core',
            'NoDelegate_Late',
            ' NoDelegate_Late',
            '',
        ];
        expect(names.map(name => known.isFeatureDisabled(name))).toEqual([true, true, false, false, true, false]);
        // The old name in the list is translated into the new one, so only a query with the new
        // name finds it.
        expect(known.isFeatureDisabled('$zqLoginEmailSignup')).toBe(false);
        expect(known.isFeatureDisabled('CoreLoginEmailSignup')).toBe(true);
        expect(known.isOfflineDisabled()).toBe(false);

        known.setConfig({ tool_mobile_disabledfeatures: 'NoDelegate_CoreOffline' });
        expect(known.isOfflineDisabled()).toBe(true);
    });

    it('keeps answers fresh for longer where data may cost money', () => {
        const limited = vi.spyOn(CoreNetwork.instance, 'isNetworkAccessLimited').mockReturnValue(false);
        expect(site.getExpirationDelay(CoreSite.FREQUENCY_RARELY)).toBe(43200000);
        // An unknown frequency such as 7 gets the same delay as no frequency at all, not
        // `undefined` or `NaN`.
        expect([site.getExpirationDelay(7), site.getExpirationDelay()]).toEqual([420000, 420000]);
        limited.mockReturnValue(true);
        expect(site.getExpirationDelay(CoreSite.FREQUENCY_OFTEN)).toBe(1800000);
    });

    describe('stored answers', () => {
        // Stored as JSON, the 98 characters gain two quotation marks, so each row counts as
        // exactly 100 in the size checks below.
        const DATA = 'x'.repeat(98);
        // The key and component are also sent as call parameters. Rows are told apart by their
        // call, so two saves under one cache key but for different components give two rows
        // instead of replacing each other.
        const save = (key: string, component?: string, componentId?: number, uniqueCacheKey?: boolean) =>
            site.saveToCache('get', { key, component, componentId }, DATA, {
                cacheKey: key,
                component,
                componentId,
                uniqueCacheKey,
            });
        const getRows = () => site.getDb().getAllRecords<WsCacheRow>(WS_CACHE_TABLE);
        // An invalidated row has its expiration time cleared. Sorting makes the result independent
        // of row order; capitals sort before small letters, which is why "course:3" comes last.
        const getStale = async () =>
            (await getRows())
                .filter(({ expirationTime }) => !expirationTime)
                .map(({ key }) => key)
                .sort();

        beforeEach(async () => {
            // Flushes the pending responses of earlier tests.
            await site.getCacheUsage();
            // Has to follow the flush, or a response still waiting would be inserted into the
            // emptied table.
            await site.getDb().deleteRecords(WS_CACHE_TABLE);
        });

        // Saves made in the same turn are collected and inserted with a single statement call,
        // which the spy counts.
        it('are written together', async () => {
            const batches = vi.spyOn(site.getDb(), 'insertRecords');
            await Promise.all(['a', 'b', 'c'].map(key => save(key)));

            expect(batches).toHaveBeenCalledOnce();
            expect(await getRows()).toHaveLength(3);
        });

        it('are invalidated by key, by several keys, by the beginning of a key, or all', async () => {
            // Left unawaited so that the invalidation of "Course:1" meets rows that may not be
            // written yet; it must reach them all the same.
            const saved = Promise.all(
                ['Course:1', 'Course:2', 'course:3', 'Old:Course:1', 'Quiz:1', 'Quiz:2'].map(key => save(key)),
            );
            // An empty key must invalidate nothing. The next expectation would otherwise list more
            // than "Course:1".
            await site.invalidateWsCacheForKey('');
            await site.invalidateWsCacheForKey('Course:1');
            expect(await getStale()).toEqual(['Course:1']);
            await saved;

            await site.invalidateMultipleWsCacheForKey(['Quiz:1', 'Quiz:2']);
            await site.invalidateMultipleWsCacheForKey([]);
            expect(await getStale()).toEqual(['Course:1', 'Quiz:1', 'Quiz:2']);

            // The beginning is matched without regard to case, so "course:3" is included, while
            // "Old:Course:1" has the text only in its middle and stays fresh.
            await site.invalidateWsCacheForKeyStartingWith('Course:');
            expect(await getStale()).toEqual(['Course:1', 'Course:2', 'Quiz:1', 'Quiz:2', 'course:3']);

            const received = vi.fn();
            const listener = CoreEvents.on(CoreEvents.WS_CACHE_INVALIDATED, received);
            await site.read('get', { old: true });
            await site.invalidateWsCache();
            listener.off();
            await site.read('get', { old: true });
            await site.read('get', { old: true });
            // The first read asks the site, the one after the invalidation asks again, and the
            // last is served from storage: two requests for three reads.
            expect(network.requests).toHaveLength(2);
            expect(received).toHaveBeenCalledExactlyOnceWith({ siteId: site.getId() });
        });

        it('are stale for a reader who comes right after', async () => {
            const read = () => site.read('get', {}, { cacheKey: 'Now' });
            await read();
            // Deliberately not awaited. A read that starts in the same turn must already see the
            // row as stale.
            void site.invalidateWsCacheForKey('Now');
            await read();
            // Another invalidation goes first, so the one that matters has to take effect even
            // when it isn't the first in line. Only the last of the four reads is served from
            // storage, which leaves three requests.
            void site.invalidateWsCacheForKey('Other');
            void site.invalidateWsCacheForKey('Now');
            await read();
            await read();

            expect(network.requests).toHaveLength(3);
        });

        it('are stale also when they came while others were written', async () => {
            void save('Old');
            void site.invalidateWsCacheForKey('Old');
            // By now the old one is on its way to the database.
            await CoreUtils.nextTick();
            // Saved while the first batch is being written, so this row belongs to a later batch.
            // Its invalidation must wait for that batch, or the row would be written as fresh
            // afterwards.
            const saved = save('New');
            await site.invalidateWsCacheForKey('New');
            await saved;

            expect(await getStale()).toEqual(['New', 'Old']);
        });

        it('can be found by their key, and be the only one of it', async () => {
            const read = (time: number, uniqueCacheKey: boolean) =>
                site.read('get', { time }, { cacheKey: 'Latest', getCacheUsingCacheKey: true, uniqueCacheKey });
            // The two reads differ in their parameters, yet the second finds the answer of the
            // first through the shared cache key, hence one request.
            await read(1, false);
            await read(2, false);
            expect(network.requests).toHaveLength(1);

            await save('Latest');
            await save('Latest', 'Other');
            // Saving with `uniqueCacheKey` removes the other rows of the key, whatever their
            // component: the one from the read above and the two just saved.
            await save('Latest', 'Another', 1, true);
            expect(await getRows()).toMatchObject([{ key: 'Latest', component: 'Another' }]);
            expect(await read(3, true)).toBe(DATA);
        });

        it('stay when the disk has no room for the one that should take their place', async () => {
            // SQLite doesn't lower this limit below the present size of the database, so a value
            // of 1 means that the file can't grow any further.
            const allowPages = (count: number) => site.getDb().execute(`PRAGMA max_page_count = ${count}`);
            await save('Latest');
            await allowPages(1);
            const preSets = { cacheKey: 'Latest', uniqueCacheKey: true };

            // A million characters don't fit into the pages at hand. The older row may be removed
            // only together with a successful insert, otherwise a full disk would cost the user
            // the answer that was still there.
            await expect(site.saveToCache('get', {}, 'x'.repeat(1_000_000), preSets)).rejects.toMatchObject({
                code: DatabaseErrorCode.QUOTA,
            });
            await allowPages(1_000_000);

            expect(await getRows()).toMatchObject([{ data: `"${DATA}"` }]);
        });

        it('are the newest of their key also when all of them are stale', async () => {
            server.functions.repeat = parameters => ({ time: parameters['time'] });
            const read = (time: number, getFromCache = true) =>
                site.read('repeat', { time }, { cacheKey: 'Times', getCacheUsingCacheKey: true, getFromCache });

            // Both orders are tried so that picking the higher or lower parameter can't pass by
            // chance. In the second round the row of `time` 1 is written last and must win,
            // although 2 is larger.
            for (const [older, newer] of [
                [1, 2],
                [2, 1],
            ]) {
                await read(older, false);
                await read(newer, false);
                await site.invalidateWsCacheForKey('Times');
                // Without a connection a stale answer is acceptable. The parameter 3 has no row of
                // its own, so the lookup has to go by cache key and choose between two stale rows,
                // whose cleared expiration times can't tell which is newer.
                const offline = vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(false);
                // The fake server echoes the parameter as it received it, as text, hence the
                // conversion.
                expect(await read(3)).toEqual({ time: String(newer) });
                offline.mockRestore();
            }
        });

        it('can be deleted by the parameters of their call', async () => {
            const read = () => site.read('get', { page: 1 });
            await read();
            await site.deleteFromCache('get', { page: 1 });
            await read();

            expect(network.requests).toHaveLength(2);
        });

        it('are counted and deleted by component', async () => {
            await Promise.all([
                save('a', 'Quiz', 1),
                save('b', 'Quiz', 2),
                save('c', 'Quiz', 0),
                save('d', 'Page', 1),
                save('e'),
            ]);

            expect(await site.getCacheUsage()).toBe(500);
            expect(await site.getComponentCacheSize('Quiz')).toBe(300);
            expect(await site.getComponentCacheSize('Quiz', 2)).toBe(100);
            expect(await site.getComponentCacheSize('Book')).toBe(0);

            await site.deleteComponentFromCache('Quiz', 2);
            // An empty component deletes nothing. The same goes for the call two lines below,
            // which asks to delete by cache key but gives none.
            await site.deleteComponentFromCache('');
            await site.deleteFromCache('get', { key: 'e' });
            await site.deleteFromCache('get', {}, {}, true);
            expect((await getRows()).map(({ key }) => key).sort()).toEqual(['a', 'c', 'd']);

            // A component id of 0 works like no id here: rows "a" (id 1) and "c" (id 0) both go.
            // Together with "d", deleted by its key, that brings the usage to 0.
            await site.deleteComponentFromCache('Quiz', 0);
            await site.deleteFromCache('get', {}, { cacheKey: 'd' }, true);
            expect(await site.getCacheUsage()).toBe(0);
        });
    });

    it('remembers settings of screens, and what was viewed last', async () => {
        await expect(site.getLocalSiteConfig('sort')).rejects.toThrow();
        // A default of 0 must be returned as it is, not mistaken for a missing default, which
        // would reject as above.
        expect(await site.getLocalSiteConfig('sort', 0)).toBe(0);
        await site.setLocalSiteConfig('sort', 'name');
        expect(await site.getLocalSiteConfig('sort', 0)).toBe('name');

        const start = Date.now();
        await site.storeLastViewed('Book', 1, 7, { data: '3' });
        await site.storeLastViewed('Book', 2, 'page', { timeaccess: 5 });
        await site.storeLastViewed('Scorm', 1, 8);

        expect(await site.getLastViewed('Book', 3)).toBeUndefined();
        const row = await site.getLastViewed('Book', 1);
        // The id was stored as the number 7 and comes back as text. As no access time was given,
        // the time of saving is used.
        expect(row).toMatchObject({ value: '7', data: '3' });
        expect(row!.timeaccess).toBeGreaterThanOrEqual(start);
        // Without ids all rows of the component are returned; ids without a row, such as 3, are
        // skipped. The "Scorm" row never counts.
        const count = async (ids?: number[]) => (await site.getComponentLastViewed('Book', ids))?.length;
        expect([await count(), await count([2]), await count([1, 2, 3])]).toEqual([2, 1, 2]);
    });

    it('opens no table without an account, not even that of the current one', async () => {
        const visitor = visit();
        const { token, privateToken } = await CoreSites.getUserToken(server.url, 'bo', 'bo-password');
        // Gives the visitor a valid token so that its calls succeed. What it lacks is only the
        // database, and that is what the rest of the test depends on.
        Object.assign(visitor, { token, privateToken });
        visitor.setInfo(await visitor.fetchSiteInfo());

        await visitor.read('get', { visitor: 1 }, { cacheKey: 'Visitor' });
        await visitor.read('get', { visitor: 1 }, { cacheKey: 'Visitor' });
        // The second read has the same key and parameters but goes to the network too, because
        // there is nowhere to store the first answer.
        expect(network.requests.filter(({ body }) => body.wsfunction === 'get')).toHaveLength(2);

        const failure = 'Site DB not initialized';
        await expect(visitor.invalidateMultipleWsCacheForKey(['Visitor'])).rejects.toThrow(failure);
        await expect(visitor.invalidateWsCache()).rejects.toThrow(failure);
        await expect(visitor.setLocalSiteConfig('sort', 'visitor')).rejects.toThrow(failure);
        // Reading what was last viewed, the space used and deleting the folder tolerate the lack
        // of an account, whereas the writing calls above reject.
        expect(await visitor.getLastViewed('Book', 1)).toBeUndefined();
        expect(() => visitor.getDb()).toThrow(failure);
        expect([await visitor.getSpaceUsage(), await visitor.deleteFolder()]).toEqual([0, undefined]);

        // Looks for traces in the tables of the signed-in account, where a fallback to another
        // database would have put them. The shortened word matches both spellings, "Visitor" and
        // "visitor".
        for (const table of [WS_CACHE_TABLE, CONFIG_TABLE, LAST_VIEWED_TABLE]) {
            expect(JSON.stringify(await site.getDb().getAllRecords(table))).not.toContain('isitor');
        }
    });

    it("counts the account's storage", async () => {
        // A new, randomly named base folder keeps files of other tests out of the count.
        CoreFile.setHTMLBasePath(await app.injector.get(FileMock).load(crypto.randomUUID()));
        await CoreFile.writeFile(`${CoreFile.getSiteFolder(site.getId())}/notes.txt`, '1234');

        expect(await site.getSpaceUsage()).toBe(4);
        expect(await site.getTotalUsage()).toBe(4 + (await site.getCacheUsage()));
        await site.deleteFolder();
        // Deleting a folder that is already gone must not fail.
        await site.deleteFolder();
        expect(await site.getSpaceUsage()).toBe(0);
    });

    it('leaves nothing behind when an answer comes after the deletion of its account', async () => {
        // Uses an account of its own, since the shared one is still needed by later tests.
        const account = await signIn('bo');
        const name = account.getDb().name;
        let send!: () => void;
        network.answer = async request => {
            await new Promise<void>(resolve => (send = resolve));

            return server.answer(request);
        };
        const answer = account.read('get', { late: 1 });
        // Waits until the request has reached the network. Deleting the account earlier would test
        // a call that was never under way.
        await vi.waitFor(() => expect(send).toBeDefined());
        // Only the held request keeps waiting for `send`; requests made during the deletion are
        // answered normally.
        network.answer = server.answer;

        await CoreSites.deleteSite(account.getId());
        send();
        expect(await answer).toEqual({ value: 1 });
        // The answer still reaches its caller, but saving it may happen later. The pause gives
        // such a late write time to show itself before the tables are listed.
        await CoreUtils.wait(300);

        const tables = await CoreDB.getDB(name, true).getRecords('sqlite_master', { type: 'table' });
        expect(tables).toEqual([]);
        // Opening the database for the check created it again, so it is removed here.
        await CoreDB.deleteDB(name);
    });

    describe('configuration', () => {
        it('is read whole or by name', async () => {
            server.settings = { newsitems: '3', timezone: 'Europe/London' };
            // Discards the configuration stored by earlier tests, so that the settings above are
            // fetched.
            await site.invalidateConfig();

            expect(await site.getConfig()).toEqual(server.settings);
            expect(await site.getConfig('newsitems')).toBe('3');
            // The change on the server stays unseen by a normal read, which is served from
            // storage. Only the second argument makes the site ask again.
            server.settings.newsitems = '5';
            expect(await site.getConfig('newsitems')).toBe('3');
            expect(await site.getConfig('newsitems', true)).toBe('5');
            await expect(site.getConfig('missing')).rejects.toThrow('Site config not found: missing');
        });

        it('for everybody takes over the address that the site gives itself', async () => {
            server.publicConfig = { httpswwwroot: 'https://new.example/campus?x=1' };
            // The query is cut off both from the address given here and from the one the site
            // reports, so neither ends up in addresses built from it.
            const visitor = visit(`${server.url}?redirect=0`);
            expect(visitor.getURL()).toBe(server.url);
            expect(await visitor.getPublicConfig()).toMatchObject({ sitename: 'Campus' });
            expect(visitor.getURL()).toBe('https://new.example/campus');
            server.publicConfig = {};
        });

        it('for everybody is kept for times without a connection', async () => {
            server.publicConfig = { sitename: 'Kept' };
            await site.getPublicConfig({ readingStrategy: ReadingStrategy.PREFER_NETWORK });
            // No answer at all stands for a lost connection. Preferring the network then falls
            // back to the stored configuration, while insisting on it rejects.
            network.answer = () => undefined;

            expect(await site.getPublicConfig({ readingStrategy: ReadingStrategy.PREFER_NETWORK })).toMatchObject({
                sitename: 'Kept',
            });
            await expect(site.getPublicConfig({ readingStrategy: ReadingStrategy.ONLY_NETWORK })).rejects.toThrow();
            server.publicConfig = {};
        });

        // The first address fails with "codingerror". A site of unknown version is asked at the
        // second address, and if that fails too, the first error is reported. For version
        // 2020061500 the second error is reported instead, and 2019052000 isn't asked twice.
        it.each([
            { version: undefined, second: 'answers', result: 'Campus', calls: 2 },
            { version: undefined, second: 'refuses', result: 'codingerror', calls: 2 },
            { version: '2020061500', second: 'refuses', result: 'second', calls: 2 },
            { version: '2019052000', second: 'answers', result: 'codingerror', calls: 1 },
        ])(
            'of a site of version $version that redirects is asked again, which $second',
            async ({ version, second, result, calls }) => {
                const fail = (errorcode: string) => ({
                    body: [{ error: true, exception: { errorcode, message: errorcode } }],
                });
                network.answer = request => {
                    if (!request.url.includes('service-nologin')) {
                        return fail('codingerror');
                    }

                    return second === 'answers' ? server.answer(request) : fail('second');
                };
                const visitor = visit(server.url, version ? { version } : undefined);
                // Turns a rejection into its error code, so that success and failure can be
                // compared with the same column.
                const answer = visitor.requestPublicConfig().then(
                    ({ sitename }) => sitename,
                    ({ errorcode }) => errorcode,
                );

                expect(await answer).toBe(result);
                expect(network.requests).toHaveLength(calls);
            },
        );
    });

    describe('files', () => {
        it('belong to the site with http or https, and with or without "www."', () => {
            const campus = visit('https://school.example/campus');
            const urls = [
                'http://www.school.example/campus/view.php',
                'https://WWW.School.example/campus/',
                'https://school.example/Campus/',
                'https://school.example/campus',
                'https://school.example/campus2/',
                'https://school.example.evil/campus/',
                '',
            ];

            expect(urls.map(url => campus.containsUrl(url))).toEqual([true, true, false, true, false, false, false]);
            expect(campus.createSiteUrl('/mod/view.php', { d: 'a&b', n: undefined })).toBe(
                'https://school.example/campus/mod/view.php?d=a%26b',
            );
            expect(campus.isSitePluginFileUrl('https://school.example/campus/pluginfile.php/1/a.png')).toBe(true);
            expect(campus.isSitePluginFileUrl('https://other.example/campus/pluginfile.php/1/a.png')).toBe(false);
            expect(campus.isSiteThemeImageUrl('https://school.example/campus/theme/image.php/x')).toBe(true);
        });

        it.each([
            { status: 200, address: `tokenpluginfile.php/ana-access-key/1/a.png?offline=1` },
            { status: 404, address: `webservice/pluginfile.php/1/a.png?token=TOKEN&offline=1` },
        ])(
            'are asked for once, then all have the kind of address that works ($status)',
            async ({ status, address }) => {
                // Each row needs an account that hasn't learnt yet which kind of address works,
                // because the outcome is kept for later files.
                const account = await CoreSites.getSiteFromDB(site.getId());
                network.answer = () => ({ status });
                const url = `${server.url}/pluginfile.php/1/a.png`;
                const online = vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(false);
                // Without a connection the check assumes success and sends nothing. That
                // assumption must not be remembered, or the 404 row would go on using the wrong
                // address.
                expect(await account.checkTokenPluginFile(url)).toBe(true);
                online.mockReturnValue(true);

                // Three checks at once share one HEAD request. The set below then collapses to a
                // single address, and `fixPluginfileURL` gives the same one without checking.
                const fixed = await Promise.all([1, 2, 3].map(() => account.checkAndFixPluginfileURL(url)));
                expect(new Set([...fixed, account.fixPluginfileURL(url)])).toEqual(
                    new Set([`${server.url}/${address.replace('TOKEN', account.token!)}`]),
                );
                expect(network.requests.map(({ method }) => method)).toEqual(['HEAD']);
            },
        );
    });

    describe('pages in a browser', () => {
        beforeEach(() => {
            // The server hands out a key only for the right private token; otherwise it sends an
            // answer without one.
            server.functions.tool_mobile_get_autologin_key = ({ privatetoken }) =>
                privatetoken === 'ana-private'
                    ? { autologinurl: `${server.url}/autologin.php`, key: 'KEY', warnings: [] }
                    : {};
        });

        it('open with the user signed in, but not too often', async () => {
            const account = await CoreSites.getSiteFromDB(site.getId());
            server.settings = { tool_mobile_autologinmintimebetweenreq: '60' };
            await site.invalidateConfig();
            const url = `${server.url}/view.php?id=2&n=3`;
            // The target is encoded because its own "&n=3" would otherwise be read as a parameter
            // of the login page.
            const signedIn = `${server.url}/autologin.php?userid=3&key=KEY&urltogo=${encodeURIComponent(url)}`;

            // Neither a site without an account nor an address outside the site may lead to a key
            // request, as the empty log confirms.
            expect(await visit().getAutoLoginUrl(url)).toBe(url);
            expect(await account.getAutoLoginUrl('https://other.example/')).toBe('https://other.example/');
            expect(network.requests).toEqual([]);
            expect(await account.getAutoLoginUrl(url)).toBe(signedIn);
            expect(await account.getAutoLoginUrl(url)).toBe(url);

            // The setting is in seconds: 61,000 ms is just past the 60 that have to lie between
            // two keys. The call before came too early and got the plain address.
            vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 61_000);
            expect(await account.getAutoLoginUrl(url, false)).toBe(signedIn);
        });

        it('open all the same when the site gives no key', async () => {
            const account = await CoreSites.getSiteFromDB(site.getId());
            account.privateToken = 'other';
            expect(await account.getAutoLoginUrl(server.url)).toBe(server.url);
            // First the server answers without a key, now it doesn't answer at all. Both end with
            // the plain address, and the loading indicator must disappear as well.
            network.answer = () => undefined;
            expect(await account.getAutoLoginUrl(server.url)).toBe(server.url);
            await vi.waitFor(() => expect(document.querySelector('ion-loading')).toBeNull());
        });

        it('open after the message, and never show the key', async () => {
            const account = await CoreSites.getSiteFromDB(site.getId());
            const open = vi.spyOn(CoreUtils.instance, 'openInBrowser').mockResolvedValue();
            // Can't be awaited yet, as it settles only after the message has been confirmed by the
            // click below.
            const opened = account.openInBrowserWithAutoLogin(server.url, 'Edit it there');
            const button = await vi.waitUntil(() =>
                document.querySelector<HTMLElement>('ion-alert:not(.overlay-hidden) button.alert-button'),
            );
            expect(open).not.toHaveBeenCalled();
            button.click();
            await opened;

            // The browser gets the address with the key, while `originalUrl` carries the one
            // without it.
            expect(open).toHaveBeenCalledExactlyOnceWith(expect.stringContaining('key=KEY'), {
                showBrowserWarning: false,
                originalUrl: server.url,
            });
        });
    });
});
