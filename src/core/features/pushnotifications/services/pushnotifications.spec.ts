/*
 * Runs the push service against a simulated site and a simulated phone, with the database and the
 * account handling in between. Subjects play the phone's push service, and the site's functions
 * answer through `network`, which also records the requests. Many checks therefore compare the
 * names of the device calls that the site received. The tests share one signed-in account, the
 * subscriptions and the stored rows, and run in order: the first depends on no push id having come
 * yet, and later ones restore what they change.
 */
import { Subject } from 'rxjs';
import type { SiteInfo } from '@core/classes/site/types';
import { CoreIconBadge } from '@core/native/badge';
import { CoreDevice } from '@core/native/device';
import { CoreNativeHttp, type NativeHttpRequest } from '@core/native/http';
import { CorePush, type PushMessage } from '@core/native/push';
import { CoreApp } from '@core/services/app';
import { CoreLocalNotifications } from '@core/services/local-notifications';
import { CorePlatform } from '@core/services/platform';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { CoreSites } from '@core/services/sites';
import { ApplicationInit } from '@core/singletons/angular';
import { useAccounts } from '../../../../testing/unit/account';
import { PENDING_UNREGISTER_TABLE_NAME, SITE_SCHEMA } from './database/pushnotifications';
import { CorePushNotificationsDelegate } from './push-delegate';
import { CorePushNotifications } from './pushnotifications';

describe('Push notifications', () => {
    // The tests push ids into `registration` to act as the phone; messages are handed to
    // `onMessageReceived` directly.
    const notification = new Subject<PushMessage>();
    const registration = new Subject<{ registrationId: string }>();
    const push = {
        // Hands out the same two subjects at each start, so what a test emits reaches whoever
        // subscribed last.
        init: async () => ({ notification, registration, error: new Subject() }),
        createChannel: async () => undefined,
        getPublicKey: vi.fn(async (): Promise<string | null> => null),
    };
    const setBadge = vi.fn();
    const device = {
        platform: 'browser',
        version: '14',
        manufacturer: 'Harbour',
        model: 'One',
        uuid: 'a1',
        ready: async () => undefined,
    };
    /** Phones send with a client of their own. */
    const http = {
        // Decodes the form body, so that `getCalls` can read the function's name, and lets
        // `network` decide on the answer.
        sendRequest: async (url: string, { method, body = '', responseType }: NativeHttpRequest) => {
            const sent = { method, url, body: Object.fromEntries(new URLSearchParams(body)) };
            const answer = await network.answer(sent);
            // Recorded also when no answer comes: failed attempts show up in `getCalls` until they
            // are taken.
            network.requests.push(sent);
            if (!answer) {
                // Stands for a lost connection: no answer from `network` becomes a rejection with
                // a status that no server sends.
                throw { status: -1, headers: {} };
            }

            return {
                status: 200,
                headers: {},
                data: responseType === 'text' ? JSON.stringify(answer.body) : answer.body,
            };
        },
    };
    const { network, server, signIn } = useAccounts([
        { provide: CorePush, useValue: push },
        { provide: CoreDevice, useValue: device },
        { provide: CoreNativeHttp, useValue: http },
        { provide: CoreIconBadge, useValue: { set: setBadge } },
        { provide: CORE_SITE_SCHEMAS, useValue: [SITE_SCHEMA], multi: true },
    ]);
    let removal: () => unknown;

    /** What the site was asked to do with the phone. */
    const getCalls = (): string[] =>
        network.requests
            .map(({ body }) => body['wsfunction'] ?? '')
            .filter(name => name.includes('user_device'))
            .map(name => name.replace('core_user_', ''));
    // Empties the whole list, including requests that have nothing to do with devices, so the next
    // check starts from nothing.
    const takeCalls = (): string[] => {
        const names = getCalls();
        network.requests = [];

        return names;
    };

    // The order counts: the account signs in before the phone counts as mobile, and the tables are
    // open before `registerDevice` begins to listen. `initialize` isn't called, so the handlers
    // for login and deleted sites aren't set up here, and the tests call the methods themselves.
    beforeAll(async () => {
        Object.assign(server.functions, {
            core_user_add_user_device: () => [],
            core_user_remove_user_device: () => removal(),
            core_user_update_user_device_public_key: () => ({ status: true }),
        });
        removal = () => ({ removed: true });
        await signIn();
        // Without this no device would be registered, unregistered or given a public key, since
        // the fake device calls itself a browser.
        vi.spyOn(CorePlatform.instance, 'isMobile').mockReturnValue(true);
        // Taps and received pushes wait for this promise before they go on to the delegate.
        vi.spyOn(ApplicationInit.instance, 'donePromise', 'get').mockResolvedValue(undefined as never);
        await CorePushNotifications.initializeDatabase();
        await CorePushNotifications.registerDevice();
    });
    afterAll(() => vi.restoreAllMocks());

    it('come to sites that know the phone as it is', async () => {
        // No id has come from the phone yet, so the call must fail before it reaches the site.
        await expect(CorePushNotifications.registerDeviceOnOrvela()).rejects.toThrow('pushID is not set');
        takeCalls();

        // Waits for the expected calls, then a little longer, so that a call too many is noticed
        // as well. For an empty list the first wait is over at once, and only the pause gives a
        // wrong call time to appear.
        const expectCalls = async (id: string, calls: string[]): Promise<void> => {
            registration.next({ registrationId: id });
            await vi.waitFor(() => expect(CorePushNotifications.getRequiredRegisterData().pushid).toBe(id));
            await vi.waitFor(() => expect(getCalls()).toEqual(calls));
            // The event does the same at this moment.
            await new Promise(resolve => setTimeout(resolve, 300));
            expect(takeCalls()).toEqual(calls);
        };

        // No row is stored yet, so the phone is removed and then added. The same id again matches
        // the row and causes no call; a new id only needs adding.
        await expectCalls('first', ['remove_user_device', 'add_user_device']);
        await expectCalls('first', []);
        await expectCalls('second', ['add_user_device']);
        // The row holds an empty key, which differs from `key`, so one update follows; after that
        // the stored key is equal. The fake keeps giving this key in the later tests.
        push.getPublicKey.mockResolvedValue('key');
        await expectCalls('second', ['update_user_device_public_key']);
        await expectCalls('second', []);
    });

    it.each([
        { trouble: 'no connection', answered: undefined },
        { trouble: 'trouble of the site', answered: { status: 503 } },
    ])(
        'end for an account that goes, also when its site hears of it later because of $trouble',
        async ({ answered }) => {
            const site = CoreSites.getRequiredCurrentSite();
            const { answer } = network;
            network.answer = () => answered;
            // Resolves although the site can't be reached, because the removal is stored for
            // later.
            await CorePushNotifications.unregisterDeviceOnOrvela(site);
            network.answer = answer;
            // Drops the failed attempt, so only the calls of the retries are counted.
            takeCalls();

            // The first retry gets through and deletes the pending row; the second finds none and
            // must stay silent.
            await CorePushNotifications.retryUnregisters();
            expect(takeCalls()).toEqual(['remove_user_device']);
            await CorePushNotifications.retryUnregisters();
            expect(takeCalls()).toEqual([]);
        },
    );

    it('are asked for again after a site has refused or said nothing', async () => {
        const { answer } = network;
        const accept = server.functions['core_user_add_user_device'];

        // With no answer the forced removal is put off without an error, and it is the adding that
        // rejects.
        network.answer = () => undefined;
        await expect(CorePushNotifications.registerDeviceOnOrvela(undefined, true)).rejects.toThrow();
        // The removal waits, and what it needs to sign in is for nobody to read.
        const [row] = await CoreApp.getDB().getAllRecords(PENDING_UNREGISTER_TABLE_NAME);
        // The row holds the address, which a retry needs to rebuild the site, but the token must
        // be kept elsewhere.
        expect(JSON.stringify(row)).toContain(server.url);
        expect(JSON.stringify(row)).not.toContain(CoreSites.getRequiredCurrentSite().getToken());
        network.answer = answer;

        // Now the removal succeeds and the adding is refused, so the device has no stored row when
        // this is over.
        server.functions['core_user_add_user_device'] = () => ({ exception: 'e', errorcode: 'x', message: 'No' });
        await expect(CorePushNotifications.registerDeviceOnOrvela(undefined, true)).rejects.toThrow('No');
        server.functions['core_user_add_user_device'] = accept;
        takeCalls();

        // No force is needed here: the missing row alone makes the service ask again. The removal
        // is called first, hence `toContain` instead of an exact list.
        await CorePushNotifications.registerDeviceOnOrvela();
        expect(takeCalls()).toContain('add_user_device');
    });

    it('are not taken back once the site has accepted the phone anew', async () => {
        const { answer } = network;
        network.answer = () => undefined;
        // Leaves a removal waiting, which the registration below has to cancel.
        await CorePushNotifications.unregisterDeviceOnOrvela(CoreSites.getRequiredCurrentSite());
        network.answer = answer;
        // Forced, so that the adding takes place whatever the stored row says.
        await CorePushNotifications.registerDeviceOnOrvela(undefined, true);
        takeCalls();

        await CorePushNotifications.retryUnregisters();
        // A waiting removal that survived would show up here as `remove_user_device` and cut off a
        // phone just accepted.
        expect(takeCalls()).toEqual([]);
    });

    it('open when they are tapped, and show and tell of themselves while the app is open', async () => {
        // Replaced to see what reaches the delegate without opening anything; the test of quick
        // taps puts the real method back.
        const clicked = vi.spyOn(CorePushNotificationsDelegate.instance, 'clicked').mockResolvedValue();
        const schedule = vi.spyOn(CoreLocalNotifications.instance, 'schedule').mockResolvedValue();
        const received = vi.fn();
        const site = CoreSites.getCurrentSiteId();
        CorePushNotificationsDelegate.on('receive').subscribe(received);
        const send = (data: Record<string, unknown>): Promise<void> =>
            CorePushNotifications.onMessageReceived({ title: 'News', message: 'Hello', additionalData: data });

        // Without `foreground` the push counts as tapped. It names no user, so the account at this
        // address is taken.
        await send({ siteurl: server.url, customdata: '{"appurl":"a"}' });
        expect(clicked.mock.lastCall?.[0]).toMatchObject({ site, title: 'News', customdata: { appurl: 'a' } });
        expect(schedule).not.toHaveBeenCalled();

        // The broken `customdata` must come out as an empty object, and the missing `notId` as id
        // 1.
        await send({ site, foreground: '1', customdata: '{' });
        // Still the single call from the push before: one that arrives while the app is open isn't
        // opened by itself.
        expect(clicked).toHaveBeenCalledOnce();
        expect(schedule.mock.lastCall?.[0]).toMatchObject({ id: 1, title: 'News', text: 'Hello' });
        expect(received).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ site, customdata: {} }));

        // Neither the id nor the name made from address and user fits an account, so the push is
        // dropped with an error.
        await expect(send({ site: 'gone' })).rejects.toThrow();
    });

    it('are for the account of their recipient, and for nobody who only has the same number elsewhere', async () => {
        const clicked = vi.spyOn(CorePushNotificationsDelegate.instance, 'clicked').mockResolvedValue();
        const own = CoreSites.getRequiredCurrentSite();
        // Gives back the account that the delegate was told of, or rejects if `readPush` found
        // none.
        const tap = async (data: Record<string, unknown>): Promise<unknown> => {
            await CorePushNotifications.onMessageReceived({ additionalData: { notif: '1', ...data } });

            return clicked.mock.lastCall?.[0].site;
        };

        expect(await tap({ siteurl: server.url, usertoid: String(own.getUserId()) })).toBe(own.getId());
        // The address fits but the user doesn't, and no other account at that address may stand
        // in.
        await expect(tap({ siteurl: server.url, usertoid: '99' })).rejects.toThrow('not on this device');
        await expect(tap({ siteurl: 'https://elsewhere.example' })).rejects.toThrow('not on this device');

        // The site has moved since the account was added.
        const { siteUrl } = own;
        own.siteUrl = 'https://moved.example';
        // No account is stored under this id; it is found because its present address and user
        // name give the same name.
        expect(await tap({ site: CoreSites.createSiteID(own.siteUrl, 'ana') })).toBe(own.getId());

        // Another one is at its old address, which the name of the account is made of.
        await CoreSites.addSite('other', server.url, 'token', { username: 'ana', userid: 8 } as SiteInfo);
        // The id of the first account was made from the old address, where `other` now is. Its own
        // name no longer fits, so the push belongs to `other`.
        expect(await tap({ site: own.getId() })).toBe('other');
        await CoreSites.deleteSite('other');
        // The address is put back because later tests use the same account.
        own.siteUrl = siteUrl;
    });

    it('open the one that was tapped last', async () => {
        // Earlier tests have replaced `clicked`, whose real waiting is what is tested here.
        vi.mocked(CorePushNotificationsDelegate.instance.clicked).mockRestore();
        const opened: string[] = [];
        let open = (): void => undefined;
        CorePushNotificationsDelegate.registerClickHandler({
            name: 'Test',
            priority: 1000,
            handles: async () => true,
            handleClick: async ({ title }) => {
                opened.push(title);
                // Keeps the opening unfinished until the test calls `open`, so that further taps
                // arrive meanwhile.
                await new Promise<void>(resolve => (open = resolve));
            },
        });

        const tap = (title: string): Promise<void> => CorePushNotificationsDelegate.clicked({ title, message: '' });

        const taps = [tap('first')];
        await vi.waitFor(() => expect(opened).toEqual(['first']));
        // Both wait for `first`. When it is done, `second` finds that it is no longer the latest
        // tap and gives up; only `third` opens.
        taps.push(tap('second'), tap('third'));
        open();
        await vi.waitFor(() => expect(opened).toEqual(['first', 'third']));
        // `open` has been set anew by the handler for `third`, so this second call ends a
        // different opening.
        open();
        await Promise.all(taps);
    });

    it('count on the icon for all accounts', async () => {
        const ana = CoreSites.getCurrentSiteId();
        const bo = (await signIn('bo')).getId();
        // Must come before the updates, since counts under a name that isn't registered are
        // answered with 0 and not stored.
        CorePushNotificationsDelegate.registerCounterHandler('News');

        await CorePushNotifications.updateAddonCounter('News', 3, ana);
        await CorePushNotifications.updateAddonCounter('News', 4, bo);
        expect(await CorePushNotifications.updateAddonCounter('Unknown', 9)).toBe(0);
        // 3 for one account and 4 for the other make 7; the 9 under the unknown name is left out.
        expect(setBadge).toHaveBeenLastCalledWith(7);
        expect(await CorePushNotifications.getSiteCounter(ana)).toBe(3);

        await CorePushNotifications.cleanSiteCounters(ana);
        // Waits because cleaning doesn't wait for the icon; the 4 of the other account remains.
        await vi.waitFor(() => expect(setBadge).toHaveBeenLastCalledWith(4));
    });
});
