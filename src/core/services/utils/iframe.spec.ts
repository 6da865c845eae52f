/*
 * Runs the iframe service on real frames in the test page, with a simulated site and a connection
 * that the tests switch. Load events, connection changes and messages drive the service, and the
 * spy on CoreWindow.open records the windows it asks for. The signed-in site is shared by all
 * tests, while the spy is reset before each test and the page is emptied after it. The groups
 * cover frames without a connection, automatic login by turns, and what iOS adds.
 */
import { Subject } from 'rxjs';
import type { CoreSite } from '@core/classes/site/site';
import { CoreContentLinksDelegate } from '@core/features/contentlinks/services/contentlinks-delegate';
import { CoreNativeNetwork, CoreNetworkConnection } from '@core/native/network';
import { CoreNetwork } from '@core/services/network';
import { CoreWindow } from '@core/singletons/window';
import { useAccounts } from '../../../testing/unit/account';
import { CoreIframeUtils } from './iframe';

/**
 * The mocked network reads this variable at each call, so a test changes it by assignment.
 */
let connection = CoreNetworkConnection.WIFI;
const connectionChanges = new Subject<void>();
const accounts = useAccounts([
    { provide: CoreNativeNetwork, useValue: { getConnection: () => connection, onChange: connectionChanges } },
]);

const openWindow = vi.spyOn(CoreWindow, 'open');
let site: CoreSite;

beforeAll(async () => {
    accounts.server.functions['tool_mobile_get_autologin_key'] = () => ({
        key: 'once',
        autologinurl: `${accounts.server.url}/autologin.php`,
    });
    site = await accounts.signIn();
    await CoreNetwork.initialize();
});

// The reset also drops the implementation, so the resolved promise has to be set again; without it
// the spy would return undefined.
beforeEach(() => openWindow.mockReset().mockResolvedValue());
afterEach(() => document.body.replaceChildren());

function addFrame(attributes: Partial<HTMLIFrameElement> = {}): HTMLIFrameElement {
    return document.body.appendChild(Object.assign(document.createElement('iframe'), attributes));
}

describe('without a connection', () => {
    const changeConnection = (to: CoreNetworkConnection): void => {
        // The value changes before the announcement, so that listeners who ask for the connection
        // get the new one.
        connection = to;
        connectionChanges.next();
    };
    const REMOTE = 'https://videos.example/1';

    beforeEach(() => {
        // With fake timers, vi.waitFor moves the clock forward at each check, and the 10 seconds
        // further down pass at once.
        vi.useFakeTimers();
        changeConnection(CoreNetworkConnection.NONE);
    });
    afterEach(() => {
        changeConnection(CoreNetworkConnection.WIFI);
        vi.useRealTimers();
    });

    it('shows one warning for a page of the internet, and the page when the connection is back', async () => {
        const frame = addFrame({ src: REMOTE });

        expect(CoreIframeUtils.checkOnlineFrameInOffline(frame)).toBe(true);
        // A second check, as after another load event, still reports the frame as hidden but must
        // not add another warning.
        expect(CoreIframeUtils.checkOnlineFrameInOffline(frame)).toBe(true);
        await vi.waitFor(() => expect(document.body.innerText).toContain('not available without a connection'));
        expect(document.querySelectorAll('.core-iframe-offline-warning')).toHaveLength(1);
        expect(frame.checkVisibility()).toBe(false);

        // Spied on only now, so the calls hold nothing but what happens after the connection
        // returns: one writing of the same address, which loads the page again.
        const reload = vi.spyOn(frame, 'setAttribute');
        changeConnection(CoreNetworkConnection.WIFI);
        await vi.advanceTimersByTimeAsync(10000);
        expect(frame.checkVisibility()).toBe(true);
        expect(document.querySelector('.core-iframe-offline-warning')).toBeNull();
        expect(reload.mock.calls).toEqual([['src', REMOTE]]);
    });

    it('offers to open what the app can show itself', async () => {
        const action = vi.fn();
        CoreContentLinksDelegate.registerHandler({
            name: 'Pages',
            pattern: /\/mod\/page\/view\.php/,
            // Claims only addresses of the signed-in site, which ties the action to that site's
            // id.
            getSiteUrl: url => (url.startsWith(site.getURL()) ? site.getURL() : undefined),
            getActions: () => [{ action }],
        });
        CoreIframeUtils.checkOnlineFrameInOffline(addFrame({ src: `${site.getURL()}/mod/page/view.php?id=4` }));

        await vi.waitFor(() => expect(document.querySelector('ion-button')?.textContent).toBe('View embedded content'));
        document.querySelector('ion-button')?.click();
        await vi.waitFor(() => expect(action).toHaveBeenCalledWith(site.getId()));
    });

    it('drops a warning that comes after the connection', async () => {
        const frame = addFrame({ src: REMOTE });
        // Deliberately not awaited: the connection returns while the warning is still being
        // prepared, and it must then not be left in the page.
        const warning = CoreIframeUtils.addOfflineWarning(frame, REMOTE);

        changeConnection(CoreNetworkConnection.WIFI);
        expect(CoreIframeUtils.checkOnlineFrameInOffline(frame)).toBe(false);
        await warning;
        expect(document.querySelector('.core-iframe-offline-warning')).toBeNull();
    });

    it('shows empty frames and files of the device', () => {
        // An empty address, a blank page and a file served from the app's own origin need no
        // connection, so none of them is hidden.
        for (const src of ['', 'about:blank', `${location.origin}/_fs/files/a.html`]) {
            expect(CoreIframeUtils.checkOnlineFrameInOffline(addFrame({ src }))).toBe(false);
        }
    });
});

it('signs the user in through one frame at a time', async () => {
    const url = `${site.getURL()}/mod/page/view.php`;
    const [first, second] = [addFrame(), addFrame()];
    const giveSecondUrl = vi.fn();

    const firstUrl = CoreIframeUtils.getAutoLoginUrlForIframe(first, `${url}?id=1`);
    // The first call takes the turn before its first await, so this one, made in the same tick,
    // already has to wait.
    void CoreIframeUtils.getAutoLoginUrlForIframe(second, `${url}?id=2`).then(giveSecondUrl);

    expect(new URL(await firstUrl).searchParams.get('urltogo')).toBe(`${url}?id=1`);
    // Having the address isn't enough to end the turn; the first frame must load it, because only
    // then does the session exist.
    expect(giveSecondUrl).not.toHaveBeenCalled();

    first.dispatchEvent(new Event('load'));
    // The second frame gets its address unchanged, without a key, since the session of the first
    // serves it too.
    await vi.waitFor(() => expect(giveSecondUrl).toHaveBeenCalledWith(`${url}?id=2`));

    // An address that differs from the one asked for makes the second frame hold the turn until it
    // loads. An equal one would end the turn at once.
    vi.spyOn(site, 'getAutoLoginUrl').mockImplementationOnce(async () => `${url}?key=2`);
    await CoreIframeUtils.getAutoLoginUrlForIframe(second, url);
    const giveThirdUrl = vi.fn();
    void CoreIframeUtils.getAutoLoginUrlForIframe(addFrame(), url).then(giveThirdUrl);
    // The first frame's listener went away with its own turn, so loading again must not end the
    // turn of the second.
    first.dispatchEvent(new Event('load'));
    // A timer runs after all promise callbacks that are due, so a turn ended by mistake would show
    // in the next line.
    await new Promise(resolve => setTimeout(resolve));
    expect(giveThirdUrl).not.toHaveBeenCalled();
    second.dispatchEvent(new Event('load'));
    await vi.waitFor(() => expect(giveThirdUrl).toHaveBeenCalledWith(url));
});

describe('on iOS', () => {
    const scripts: { file: string }[] = [];
    const addScript = (script: { file: string }) => scripts.push(script);
    const activation = { isActive: true };

    // An own property hides the browser's getter on the prototype, and deleting it afterwards
    // brings the getter back. Tests change isActive on the shared object.
    beforeAll(() => void Object.defineProperty(navigator, 'userActivation', { value: activation, configurable: true }));
    afterAll(() => void Reflect.deleteProperty(navigator, 'userActivation'));

    // The web view's interface is faked on the test window itself, so the service adds its script
    // there and listens for messages on the same window.
    beforeAll(() => CoreIframeUtils.injectiOSScripts(Object.assign(window, { WKUserScript: { addScript } })));

    it('hears from frames that it cannot reach', async () => {
        // The app is the outermost window there; this page has the test runner around it.
        const script = (await (await fetch('/assets/js/iframe-treat-links.js')).text()).replaceAll(
            'window.top',
            'window.parent',
        );
        const frame = addFrame({
            srcdoc: `<script>${script}</script><a href="https://other.example/a" target="_blank">A</a>
                <script>open('https://other.example/b', 'help'); document.querySelector('a').click()</script>`,
        });
        frame.setAttribute('sandbox', 'allow-scripts');

        expect(scripts[0].file).toContain('/assets/js/iframe-treat-links.js');
        await vi.waitFor(() => expect(openWindow).toHaveBeenCalledTimes(2));
        // Both ways out of a frame end in the same call: open() passes its window name on, and the
        // clicked link passes its target.
        expect(openWindow.mock.calls).toEqual([
            ['https://other.example/b', 'help'],
            ['https://other.example/a', '_blank'],
        ]);
    });

    it('lets pages ask for one window after each tap', async () => {
        // Without a tap the first request is dropped.
        activation.isActive = false;
        await CoreIframeUtils.windowOpen('https://other.example/1');
        activation.isActive = true;
        let answer!: () => void;
        // Keeps the second window's promise open, so that the third request arrives while the
        // second is still being answered. It is dropped although isActive is still true.
        openWindow.mockReturnValueOnce(new Promise(resolve => (answer = resolve)));
        const asking = CoreIframeUtils.windowOpen('https://other.example/2');
        await CoreIframeUtils.windowOpen('https://other.example/3');
        answer();
        await asking;
        await CoreIframeUtils.windowOpen('https://other.example/4');

        // The last character of each address is its number: 1 had no tap and 3 came too early,
        // which leaves 2 and 4.
        expect(openWindow.mock.calls.map(([url]) => url.at(-1))).toEqual(['2', '4']);
    });

    // Each case spoils one thing in a message that would otherwise open a window. The sources are
    // functions because a frame has to be added within its test. URL parsing drops line breaks, so
    // the address split by one still counts as a script.
    it.each([
        ['the app itself', {}, () => window],
        ['another kind of message', { context: 'editor' }, () => addFrame().contentWindow],
        ['a relative address', { url: 'page.html' }, () => addFrame().contentWindow],
        ['a script', { url: 'java\nscript:lost = true' }, () => addFrame().contentWindow],
        ['a frame that wants to lead the app elsewhere', { name: '_self' }, () => addFrame().contentWindow],
    ])('ignores %s', async (_, part, getSource) => {
        const message = {
            environment: 'orvelaapp',
            context: 'iframe',
            action: 'window_open',
            url: 'https://x.example',
        };
        CoreIframeUtils.handleIframeMessage(
            new MessageEvent('message', { source: getSource(), data: { ...message, ...part } }),
        );

        expect(openWindow).not.toHaveBeenCalled();
    });
});
