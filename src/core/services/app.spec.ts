/*
 * Exercises the app service against a real set-up that can be restarted in the middle of a test,
 * which shows what survives in the database and in `localStorage` and what is lost with the
 * running app. Schema tests build on a database started once before them and started anew after a
 * restart. Timing tests replace the clock and move it by hand, and store addresses are checked
 * with a simulated platform. Spies are removed after each test.
 */
import { useApp } from '../../testing/unit/app';
import { CoreColors } from '../singletons/colors';
import { CoreEvents } from '../singletons/events';
import { type AppSchema, CoreApp, CoreAppProvider } from './app';
import { CoreConfig } from './config';
import { CorePlatform } from './platform';

const table = (name: string): Required<AppSchema>['tables'][0] => ({
    name,
    columns: [{ name: 'id', type: 'INTEGER', primaryKey: true }],
});

describe('CoreApp', () => {
    const app = useApp();

    // Needed again after each restart that is followed by work on the database. The first promise
    // is kept and awaited last, while the configuration is initialized in between.
    const startDatabase = async (): Promise<void> => {
        const started = CoreApp.initializeDatabase();
        await CoreConfig.initialize();
        await started;
    };

    beforeAll(startDatabase);
    afterEach(() => vi.restoreAllMocks());

    it('installs a schema once, and migrates it to later versions', async () => {
        const steps: string[] = [];
        // The steps count records in their own tables, which would fail if the tables weren't
        // created before `install` and `migrate` run. The number after "migrate" is the version
        // being left.
        const schema: AppSchema = {
            name: 'Test',
            version: 1,
            tables: [table('first')],
            install: async db => void steps.push(`install ${await db.countRecords('first')}`),
            migrate: async (db, oldVersion) =>
                void steps.push(`migrate ${oldVersion} ${await db.countRecords('second')}`),
        };
        const next = { ...schema, version: 2, tables: [table('first'), table('second')] };

        await CoreApp.createTablesFromSchema(schema);
        // The repeated call finds version 1 installed and must not run `install` again.
        await CoreApp.createTablesFromSchema(schema);
        expect(steps).toEqual(['install 0']);

        await app.restart();
        // Before the database is ready: it waits.
        const migrated = CoreApp.createTablesFromSchema(next);
        await startDatabase();
        await migrated;
        // An older schema after a newer one changes nothing: no step is added, and the installed
        // version stays 2.
        await CoreApp.createTablesFromSchema(schema);
        expect(steps).toEqual(['install 0', 'migrate 1 0']);
        expect(await CoreApp.getInstalledSchemaVersion(schema)).toBe(2);

        await CoreApp.deleteTableSchema('Test');
        // Zero stands for a schema that isn't installed, here because its record has just been
        // deleted.
        expect(await CoreApp.getInstalledSchemaVersion(schema)).toBe(0);
    });

    it('tries a failed migration again', async () => {
        // Just the first call rejects; later calls return undefined, so the second attempt
        // succeeds.
        const migrate = vi.fn().mockRejectedValueOnce(new Error('No'));
        await CoreApp.createTablesFromSchema({ name: 'Failing', version: 1 });

        const next = { name: 'Failing', version: 2, migrate };
        await expect(CoreApp.createTablesFromSchema(next)).rejects.toThrow('No');
        // The version must stay 1 after the failure. Were 2 stored already, the next call would
        // see nothing to do and the migration would be lost.
        expect(await CoreApp.getInstalledSchemaVersion(next)).toBe(1);
        await CoreApp.createTablesFromSchema(next);
        expect(migrate).toHaveBeenCalledTimes(2);
    });

    it('tells about the keyboard', () => {
        const heights: number[] = [];
        CoreEvents.on(CoreEvents.KEYBOARD_CHANGE, height => heights.push(height));

        CoreApp.onKeyboardShow(300);
        expect([CoreApp.isKeyboardShown, document.body.classList.contains('keyboard-is-open')]).toEqual([true, true]);
        CoreApp.onKeyboardHide();
        expect([CoreApp.isKeyboardShown, document.body.classList.contains('keyboard-is-open')]).toEqual([false, false]);
        // Hiding the keyboard is reported as a height of 0 through the same event.
        expect(heights).toEqual([300, 0]);
    });

    describe('with a clock', () => {
        beforeEach(() => vi.useFakeTimers());
        afterEach(() => vi.useRealTimers());

        it('ends a sign-in under way after ten seconds, or when it is told to', async () => {
            expect(CoreApp.isSSOAuthenticationOngoing()).toBe(false);
            // With no sign-in under way this resolves at once; otherwise the test would hang here,
            // as the clock stands still.
            await CoreApp.waitForSSOAuthentication();

            CoreApp.startSSOAuthentication();
            const waiting = CoreApp.waitForSSOAuthentication();
            // 9999 ms leave the sign-in under way, and one more completes the ten seconds. The
            // promise taken before must then resolve as well.
            vi.advanceTimersByTime(9999);
            expect(CoreApp.isSSOAuthenticationOngoing()).toBe(true);
            vi.advanceTimersByTime(1);
            expect(CoreApp.isSSOAuthenticationOngoing()).toBe(false);
            await waiting;

            CoreApp.startSSOAuthentication();
            CoreApp.finishSSOAuthentication();
            expect(CoreApp.isSSOAuthenticationOngoing()).toBe(false);
        });

        // A timeout of 0 means no limit, so a minute passes without an end. With 500 the wait ends
        // at exactly 500 ms but not at 499, and a resume after 1 ms ends it early with or without
        // a timeout.
        it.each([
            { timeout: 500, after: 500, resumes: false, ends: true },
            { timeout: 500, after: 499, resumes: false, ends: false },
            { timeout: 0, after: 60000, resumes: false, ends: false },
            { timeout: 500, after: 1, resumes: true, ends: true },
            { timeout: undefined, after: 1, resumes: true, ends: true },
        ])(
            'waits for the app to come back: $timeout ms, $resumes → $ends',
            async ({ timeout, after, resumes, ends }) => {
                const callback = vi.fn();
                void CoreApp.waitForResume(timeout).then(callback);
                vi.advanceTimersByTime(after);
                if (resumes) {
                    CorePlatform.resume.next();
                }
                // Promise callbacks run after the current code, so one turn is given to `callback`
                // before its calls are counted.
                await Promise.resolve();

                expect(callback).toHaveBeenCalledTimes(ends ? 1 : 0);
            },
        );
    });

    it('carries a redirect into the next run, once', async () => {
        CoreApp.storeRedirect('site', { urlToOpen: 'https://example.org' });
        // This one has nothing to open and must not replace the redirect stored for "site".
        CoreApp.storeRedirect('other', {});
        await app.restart();
        // Restarting alone doesn't bring the redirect back; it has to be read from the storage
        // explicitly.
        expect(CoreApp.redirect).toBeUndefined();

        CoreApp.consumeStorageRedirect();
        expect(CoreApp.redirect).toEqual({
            siteId: 'site',
            timemodified: expect.any(Number),
            urlToOpen: 'https://example.org',
        });
        await app.restart();
        // The first reading removed the stored entry, so a second run finds nothing and doesn't
        // open the address again.
        CoreApp.consumeStorageRedirect();
        expect(CoreApp.redirect).toBeUndefined();
    });

    it.each(['{}', '{"siteId"', 'null'])('drops the damaged redirect %s', stored => {
        const error = vi.spyOn(console, 'error').mockReturnValue();
        localStorage.setItem('CoreRedirect', stored);
        CoreApp.consumeStorageRedirect();

        expect([CoreApp.redirect, localStorage.getItem('CoreRedirect')]).toEqual([undefined, null]);
        // Only the cut-off text fails to parse and is logged. "{}" and "null" are valid JSON
        // without a site id, and are dropped silently.
        expect(error).toHaveBeenCalledTimes(stored === '{"siteId"' ? 1 : 0);
    });

    // The system's own entry wins and becomes a store address. Without one, a phone takes `mobile`
    // before `default`, as the second row shows: "a" belongs to Android and is passed over on iOS.
    // A browser ignores all the phone entries and takes `default`.
    it.each([
        { system: 'ios', stores: { ios: 'id1', mobile: 'm' }, url: /^itms-apps:\/\/.*\/app\/id1$/ },
        { system: 'ios', stores: { android: 'a', mobile: 'm', default: 'd' }, url: /^m$/ },
        { system: 'android', stores: { android: 'a.b', mobile: 'm' }, url: /^market:\/\/details\?id=a\.b$/ },
        { system: 'browser', stores: { ios: 'id1', android: 'a', mobile: 'm', default: 'd' }, url: /^d$/ },
    ])('finds the store for $system and $stores', ({ system, stores, url }) => {
        vi.spyOn(CorePlatform.instance, 'isIOS').mockReturnValue(system === 'ios');
        vi.spyOn(CorePlatform.instance, 'isAndroid').mockReturnValue(system === 'android');
        // Both phone systems count as mobile; the browser row answers no to all three questions.
        vi.spyOn(CorePlatform.instance, 'isMobile').mockReturnValue(system !== 'browser');

        expect(CoreApp.getAppStoreUrl(stores)).toMatch(url);
        expect(CoreApp.getAppStoreUrl({})).toBeUndefined();
    });

    it('leaves the status bar alone in a browser', () => {
        const color = vi.spyOn(CoreColors, 'getToolbarBackgroundColor');
        CoreApp.setStatusBarColor();

        // Not even the colour is looked up, so the method must return before it does any work.
        expect(color).not.toHaveBeenCalled();
    });

    it('has a time zone of its own only in automated runs', () => {
        expect([CoreAppProvider.isAutomated(), CoreAppProvider.getForcedTimezone()]).toEqual([false, undefined]);
    });
});
