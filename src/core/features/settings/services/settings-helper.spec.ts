/*
 * Runs the settings helper against a test app whose accounts, server and network come from
 * `useAccounts`. A test signs in as "ana", changes what the server, the network or a dialog
 * answers, and then reads the result from the document, the stored configuration or the account's
 * database and files. Spies are set on the `instance` of a singleton, because the helper reaches
 * its services through these. The colour tests share one document and one helper, so their order
 * matters.
 */
import { CoreCanceledError } from '@core/classes/errors/cancelederror';
import { CoreConstants } from '@core/constants';
import { SITE_SCHEMA as COURSE_SCHEMA } from '@core/features/course/services/database/course';
import { SITE_SCHEMA as USER_SCHEMA } from '@core/features/user/services/database/user';
import { CoreConfig } from '@core/services/config';
import { CoreCronDelegate } from '@core/services/cron';
import { CoreFile } from '@core/services/file';
import { CoreFilepool } from '@core/services/filepool';
import { CoreNavigator } from '@core/services/navigator';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreEvents } from '@core/singletons/events';
import { FileMock } from '@core/features/emulator/services/file-system';
import { useAccounts } from '../../../../testing/unit/account';
import { CoreColorScheme, CoreSettingsHelper, CoreSettingsHelperProvider } from './settings-helper';

const { app, network, signIn, server } = useAccounts([
    { provide: CORE_SITE_SCHEMAS, multi: true, useValue: [COURSE_SCHEMA, USER_SCHEMA] },
]);
const isDark = () => document.documentElement.classList.contains('dark');

beforeAll(async () => {
    // The mock gets a new random name in each run, and what it resolves with becomes the base path
    // of the files that the tests write.
    CoreFile.setHTMLBasePath(await app.injector.get(FileMock).load(crypto.randomUUID()));
    // The helper uses the file pool when it synchronises and when it deletes, and ignores its
    // rejections there, so the tests wouldn't report a pool that isn't ready.
    await CoreFilepool.initializeDatabase();
});

// Sizes between 90 and 100 become "high", and those above 70 up to 90 "medium". So 95 is high and
// 80 is medium, while 62.5 is too small and 100 isn't below 100: both end as "none".
it.each([
    [95, 'high'],
    [80, 'medium'],
    [62.5, 'none'],
    [100, 'none'],
])('takes the old text size of %d over as "%s"', async (size, level) => {
    await CoreConfig.set('CoreSettingsFontSize', size);
    await CoreSettingsHelper.upgradeZoomLevel();

    expect(await CoreSettingsHelper.getZoomLevel()).toBe(level);
    // The old setting has to go: `initialize` runs the upgrade at every start, and a size left
    // behind would overwrite a level chosen later.
    expect(await CoreConfig.has('CoreSettingsFontSize')).toBe(false);
});

describe('The colours', () => {
    it("are the user's, but light in a site that allows no others", async () => {
        await CoreConfig.set(CoreConstants.SETTINGS_COLOR_SCHEME, CoreColorScheme.DARK);
        // Also registers the listeners for signing in and out that the rest of this test relies
        // on.
        await CoreSettingsHelper.initialize();
        expect(isDark()).toBe(true);

        // Set before signing in, because the LOGIN event makes the helper ask the site whether the
        // feature is disabled.
        server.settings = { tool_mobile_disabledfeatures: 'NoDelegate_DarkMode' };
        await signIn('ana');
        await vi.waitFor(() => expect(isDark()).toBe(false));

        server.settings = {};
        await CoreSites.logout();
        // Dark is still stored, as the site's light scheme was applied without being saved. The
        // LOGOUT listener awaits the stored scheme first, so the class may return later than
        // `logout` resolves.
        await vi.waitFor(() => expect(isDark()).toBe(true));
    });

    // Needs a dark document at the start, as the test before leaves it; otherwise the first scheme
    // would change nothing.
    it('tell a change once', () => {
        const changes: boolean[] = [];
        const subscription = CoreSettingsHelper.onDarkModeChange().subscribe(isDark => changes.push(isDark));

        // Light removes the class and emits false, dark adds it and emits true, and the second
        // dark finds the class in place and returns before it emits.
        for (const scheme of [CoreColorScheme.LIGHT, CoreColorScheme.DARK, CoreColorScheme.DARK]) {
            CoreSettingsHelper.setColorScheme(scheme);
        }
        subscription.unsubscribe();

        expect(changes).toEqual([false, true]);
    });

    it('can be forced by the configuration', async () => {
        CoreConfig.patchEnvironment({ forceColorScheme: 'light' });
        // A new helper, because the allowed schemes are kept after the first call and the shared
        // one may already hold its own. Calling `initColorScheme` rather than `initialize` adds no
        // listeners.
        const helper = new CoreSettingsHelperProvider();
        await helper.initColorScheme();

        expect(isDark()).toBe(false);
        expect(helper.getAllowedColorSchemes()).toEqual(['light']);
        CoreConfig.patchEnvironment({ forceColorScheme: '' });
    });
});

describe('Synchronising by hand', () => {
    it('runs once at a time for an account', async () => {
        const siteId = (await signIn('ana')).getId();
        const sync = vi.spyOn(CoreCronDelegate.instance, 'forceSyncExecution');

        // None of the three finds a running synchronisation at first, since they wait for the site
        // together. The first to resume stores its promise, and the other two find it at the
        // second look and share it.
        await Promise.all([1, 2, 3].map(() => CoreSettingsHelper.synchronizeSite(false, siteId)));
        expect(sync).toHaveBeenCalledOnce();

        // A failed run must leave the map too, or later calls would get the same rejection. With
        // the shared run, this failure and the retry below, the count is 1 + 1 + 1 = 3.
        sync.mockRejectedValueOnce(new Error('The site is busy'));
        await expect(CoreSettingsHelper.synchronizeSite(false, siteId)).rejects.toMatchObject({
            title: "The account couldn't be synchronised",
        });
        await CoreSettingsHelper.synchronizeSite(false, siteId);
        expect(sync).toHaveBeenCalledTimes(3);
    });

    it('fails if the site can’t be reached, also when nothing is waiting', async () => {
        const site = await signIn('ana');
        const { answer } = network;
        // The device still counts as online, so the checks up front pass and it is the request for
        // the site's information that fails. Restoring the answer in `onTestFinished` also works
        // when an expectation fails.
        network.answer = async () => ({ status: 503, body: '' });
        onTestFinished(() => void (network.answer = answer));

        await expect(CoreSettingsHelper.synchronizeSite(false, site.getId())).rejects.toMatchObject({
            title: "The account couldn't be synchronised",
        });
    });

    it('needs an account that is signed in, then a connection, then Wi-Fi if the user wants it', async () => {
        const site = await signIn('ana');
        const synchronize = () => CoreSettingsHelper.synchronizeSite(true, site.getId());
        // Without handlers the helper skips the checks for a connection and for Wi-Fi. The steps
        // below lift one obstacle at a time, so each message shows which check comes next.
        vi.spyOn(CoreCronDelegate.instance, 'hasManualSyncHandlers').mockReturnValue(true);
        const isOnline = vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(false);
        vi.spyOn(CoreNetwork.instance, 'isWifi').mockReturnValue(false);

        site.setLoggedOut(true);
        await expect(synchronize()).rejects.toThrow('sign in');
        site.setLoggedOut(false);
        await expect(synchronize()).rejects.toThrow('need a connection');
        isOnline.mockReturnValue(true);
        await expect(synchronize()).rejects.toThrow('Wi-Fi');
    });
});

describe('Deleting what an account stores', () => {
    const fill = async () => {
        const site = await signIn('ana');
        await site.getDb().insertRecord('users', { id: 7, fullname: 'Eva' });
        // Four characters of one byte each: the 4 that the tests expect as space usage.
        await CoreFile.writeFile(`${CoreFile.getSiteFolder(site.getId())}/notes.txt`, '1234');

        return site;
    };

    it('needs consent, and leaves nothing', async () => {
        const site = await fill();
        const question = vi.spyOn(CoreDomUtils.instance, 'showDeleteConfirm');
        const told = vi.fn();
        const listener = CoreEvents.on(CoreEvents.SITE_STORAGE_DELETED, told);

        // The question comes before anything is touched, so declining must keep both the rows and
        // the 4 bytes.
        question.mockRejectedValueOnce(new CoreCanceledError());
        await expect(CoreSettingsHelper.deleteSiteStorage('Campus', site.getId())).rejects.toThrow(CoreCanceledError);
        expect((await CoreSettingsHelper.getSiteSpaceUsage(site.getId())).cacheEntries).toBeGreaterThan(0);
        expect(await site.getSpaceUsage()).toBe(4);

        question.mockResolvedValueOnce();
        expect(await CoreSettingsHelper.deleteSiteStorage('Campus', site.getId())).toMatchObject({ spaceUsage: 0 });
        expect(await site.getDb().countRecords('users')).toBe(0);
        expect(await site.getSpaceUsage()).toBe(0);
        // Once for two calls: the declined one rejects before it reaches the event.
        expect(told).toHaveBeenCalledOnce();
        listener.off();
    });

    it('tells of files that stay', async () => {
        const site = await fill();
        vi.spyOn(CoreDomUtils.instance, 'showDeleteConfirm').mockResolvedValue();
        // The folder stays although the deletion seems to succeed. The helper measures what is
        // left afterwards, finds 4 bytes, shows the error and returns them.
        vi.spyOn(site, 'deleteFolder').mockResolvedValue();
        const alert = vi.spyOn(CoreDomUtils.instance, 'showErrorModal').mockResolvedValue(null);

        expect(await CoreSettingsHelper.deleteSiteStorage('Campus', site.getId())).toMatchObject({ spaceUsage: 4 });
        expect(alert).toHaveBeenCalledOnce();
    });
});

it('asks before it builds the sign-in pages anew for staging sites', async () => {
    // Counts the reloads instead of doing them, as a real one would tear down the page that runs
    // the test.
    class Helper extends CoreSettingsHelperProvider {
        reloads = 0;

        protected override reloadApp(): void {
            this.reloads++;
        }
    }
    const helper = new Helper();
    const question = vi.spyOn(CoreDomUtils.instance, 'showConfirm');
    vi.spyOn(CoreNavigator.instance, 'navigate').mockResolvedValue(true);

    // With an account signed in, the setting is stored without a question or a reload.
    await signIn('ana');
    await helper.setEnabledStagingSites(true);
    expect(question).not.toHaveBeenCalled();
    expect(helper.reloads).toBe(0);

    await CoreSites.logout();
    question.mockRejectedValueOnce(new CoreCanceledError());
    await expect(helper.setEnabledStagingSites(false)).rejects.toThrow(CoreCanceledError);
    // Still the value stored while signed in: declining rejects before the setting is written.
    expect(await helper.hasEnabledStagingSites()).toBe(true);

    question.mockResolvedValueOnce(undefined);
    await helper.setEnabledStagingSites(false);
    expect(await helper.hasEnabledStagingSites()).toBe(false);
    expect(helper.reloads).toBe(1);
});
