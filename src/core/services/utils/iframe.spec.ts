import { Subject } from 'rxjs';
import type { CoreSite } from '@core/classes/site/site';
import { FileMock } from '@core/features/emulator/services/file-system';
import { CoreContentLinksDelegate } from '@core/features/contentlinks/services/contentlinks-delegate';
import { CoreNativeNetwork, CoreNetworkConnection } from '@core/native/network';
import { CoreFile } from '@core/services/file';
import { CoreNetwork } from '@core/services/network';
import { CoreWindow } from '@core/singletons/window';
import { useAccounts } from '../../../testing/unit/account';
import { CoreIframeUtils } from './iframe';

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

beforeEach(() => openWindow.mockReset().mockResolvedValue());
afterEach(() => document.body.replaceChildren());

function addFrame(attributes: Partial<HTMLIFrameElement> = {}): HTMLIFrameElement {
    return document.body.appendChild(Object.assign(document.createElement('iframe'), attributes));
}

const whenLoaded = (frame: HTMLElement): Promise<unknown> =>
    new Promise(resolve => frame.addEventListener('load', resolve, { once: true }));

describe('a package on the device', () => {
    const PAGES = {
        'index.html': `<script src="js/api.js"></script>
            <a href="page.html">In</a> <a href="page.html" target="_blank">New</a>
            <a href="https://other.example/a">Out</a> <a href="mailto:ana@school.example">Write</a>
            <a href="https://other.example/b" onclick="event.preventDefault()">Own</a>
            <svg><a href="https://other.example/c"><text y="20">Drawn</text></a></svg>
            <iframe src="inner/menu.html"></iframe>`,
        'js/api.js': 'parent.packageFound = document.title || location.pathname;',
        'page.html': '<title>Page</title>',
        'inner/menu.html': `<a href="../page.html" target="_top">Top</a> <a href="https://other.example/d">Far</a>
            <a href="../page.html">Here</a>`,
    };
    let folder: string;
    let frame: HTMLIFrameElement;

    beforeAll(async () => {
        const worker = await navigator.serviceWorker.register('/files-worker.js', { scope: '/_fs/' });
        await vi.waitUntil(() => worker.active?.state === 'activated');

        folder = await accounts.app.injector.get(FileMock).load(`files-${crypto.randomUUID()}`);
        CoreFile.setHTMLBasePath(folder);
        for (const [path, text] of Object.entries(PAGES)) {
            await CoreFile.writeFile(path, text);
        }
    });

    beforeEach(async () => {
        frame = addFrame({ src: `${folder}/index.html` });
        CoreIframeUtils.treatFrame(frame);
        await whenLoaded(frame);
    });

    const click = (document: Document | null | undefined, text: string): void => {
        const link = [...(document?.querySelectorAll('a') ?? [])].find(link => link.textContent === text);
        link?.firstElementChild?.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true }));
        link?.click?.();
    };
    const getInnerFrame = (): HTMLIFrameElement => frame.contentDocument!.querySelector('iframe')!;

    it('runs its own scripts, which reach the app', () => {
        expect(window).toHaveProperty('packageFound', new URL(`${folder}/index.html`).pathname);
        expect(frame.classList).not.toContain('core-loading');
    });

    it.each([
        ['New', 'page.html', '_blank'],
        ['Out', 'https://other.example/a', ''],
        ['Write', 'mailto:ana@school.example', ''],
        ['Drawn', 'https://other.example/c', ''],
    ])('opens the link "%s" through the app', async (text, url, target) => {
        click(frame.contentDocument, text);

        expect(openWindow.mock.calls).toEqual([[new URL(url, `${folder}/`).href, target]]);
    });

    it('leaves links alone that the package handles or that stay in it', async () => {
        click(frame.contentDocument, 'Own');
        click(frame.contentDocument, 'In');
        await whenLoaded(frame);

        expect(frame.contentDocument?.title).toBe('Page');
        expect(openWindow).not.toHaveBeenCalled();
    });

    it('treats frames inside it', async () => {
        click(getInnerFrame().contentDocument, 'Far');
        expect(openWindow.mock.calls).toEqual([['https://other.example/d', '']]);

        click(getInnerFrame().contentDocument, 'Top');
        await whenLoaded(frame);
        expect(frame.contentDocument?.title).toBe('Page');
    });

    it.each([
        ['page.html', `page.html`],
        ['/page.html?a=b', `page.html?a=b`],
        ['//other.example/a', 'https://other.example/a'],
        ['https://other.example/a', 'https://other.example/a'],
    ])('opens the window %s through the app', (url, expected) => {
        expect(frame.contentWindow?.open(url, 'help')).toBeNull();
        expect(openWindow.mock.calls).toEqual([[new URL(expected, `${folder}/`).href, 'help']]);
    });

    it('opens its own window in the frame', async () => {
        frame.contentWindow?.open('page.html', '_self');
        await whenLoaded(frame);

        expect(frame.contentDocument?.title).toBe('Page');
        expect(openWindow).not.toHaveBeenCalled();
    });
});

describe('without a connection', () => {
    const changeConnection = (to: CoreNetworkConnection): void => {
        connection = to;
        connectionChanges.next();
    };
    const REMOTE = 'https://videos.example/1';

    beforeEach(() => {
        vi.useFakeTimers();
        changeConnection(CoreNetworkConnection.NONE);
    });
    afterEach(() => {
        changeConnection(CoreNetworkConnection.WIFI);
        vi.useRealTimers();
    });

    it('shows one warning for a page of the internet, and the page when the connection is back', async () => {
        const frame = addFrame({ src: REMOTE });

        expect(CoreIframeUtils.checkOnlineFrameInOffline(frame, false)).toBe(true);
        expect(CoreIframeUtils.checkOnlineFrameInOffline(frame, false)).toBe(true);
        await vi.waitFor(() => expect(document.body.innerText).toContain('not available without a connection'));
        expect(document.querySelectorAll('.core-iframe-offline-warning')).toHaveLength(1);
        expect(frame.checkVisibility()).toBe(false);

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
            getSiteUrl: url => (url.startsWith(site.getURL()) ? site.getURL() : undefined),
            getActions: () => [{ action }],
        });
        CoreIframeUtils.checkOnlineFrameInOffline(addFrame({ src: `${site.getURL()}/mod/page/view.php?id=4` }), false);

        await vi.waitFor(() => expect(document.querySelector('ion-button')?.textContent).toBe('View embedded content'));
        document.querySelector('ion-button')?.click();
        await vi.waitFor(() => expect(action).toHaveBeenCalledWith(site.getId()));
    });

    it('drops a warning that comes after the connection', async () => {
        const frame = addFrame({ src: REMOTE });
        const warning = CoreIframeUtils.addOfflineWarning(frame, REMOTE, false);

        changeConnection(CoreNetworkConnection.WIFI);
        expect(CoreIframeUtils.checkOnlineFrameInOffline(frame, false)).toBe(false);
        await warning;
        expect(document.querySelector('.core-iframe-offline-warning')).toBeNull();
    });

    it('shows empty frames and files of the device', () => {
        for (const src of ['', 'about:blank', `${location.origin}/_fs/files/a.html`]) {
            expect(CoreIframeUtils.checkOnlineFrameInOffline(addFrame({ src }), false)).toBe(false);
        }
    });
});

it('signs the user in through one frame at a time', async () => {
    const url = `${site.getURL()}/mod/page/view.php`;
    const [first, second] = [addFrame(), addFrame()];
    const giveSecondUrl = vi.fn();

    const firstUrl = CoreIframeUtils.getAutoLoginUrlForIframe(first, `${url}?id=1`);
    void CoreIframeUtils.getAutoLoginUrlForIframe(second, `${url}?id=2`).then(giveSecondUrl);

    expect(new URL(await firstUrl).searchParams.get('urltogo')).toBe(`${url}?id=1`);
    expect(giveSecondUrl).not.toHaveBeenCalled();

    first.dispatchEvent(new Event('load'));
    await vi.waitFor(() => expect(giveSecondUrl).toHaveBeenCalledWith(`${url}?id=2`));
});

describe('on iOS', () => {
    const addScript = vi.fn();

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

        expect(addScript.mock.calls[0][0].file).toContain('/assets/js/iframe-treat-links.js');
        await vi.waitFor(() => expect(openWindow).toHaveBeenCalledTimes(2));
        expect(openWindow.mock.calls).toEqual([
            ['https://other.example/b', 'help'],
            ['https://other.example/a', '_blank'],
        ]);
    });

    it.each([
        ['the app itself', {}, () => window],
        ['another kind of message', { context: 'editor' }, () => addFrame().contentWindow],
        ['a relative address', { url: 'page.html' }, () => addFrame().contentWindow],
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
