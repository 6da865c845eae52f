/*
 * Renders the frame component and checks which address its frame gets, whether a sandbox surrounds
 * it and when it takes the whole screen. `useAccounts` supplies the app and a site with a
 * signed-in user, while a mock replaces `CoreFolderFrames`, so tests can read what a page of the
 * device was started with and call its callbacks themselves. Each test begins with a new component
 * and sets its inputs through `show`. Loading is asynchronous and ends in a timer, so tests wait
 * for the address, an error or `initialized` before they check.
 */
import type { ComponentRef } from '@angular/core';
import { Subject } from 'rxjs';
import { CoreFolderFrames, type OpenFrame } from '@core/native/folder-frames';
import { CoreNetwork } from '@core/services/network';
import { CoreScreen, CoreScreenOrientation } from '@core/services/screen';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreIframeUtils } from '@core/services/utils/iframe';
import { getFrameAddress } from '@core/services/utils/iframe/elements';
import { Router } from '@core/singletons/angular';
import { CoreEvents } from '@core/singletons/events';
import { BackPriority } from '@core/utils/back-button';
import { CorePromisedValue } from '@core/utils/promised-value';
import { useAccounts } from '../../../testing/unit/account';
import { render } from '../../../testing/unit/render';
import { CoreIframeComponent } from './iframe';

/**
 * A page of the device that has loaded at once; `post` records what the component tells it.
 */
const openFrame = { loaded: Promise.resolve(), post: vi.fn(), close: vi.fn(async () => undefined) } satisfies OpenFrame;
const showPage = vi.fn<CoreFolderFrames['show']>(() => openFrame);
const accounts = useAccounts([{ provide: CoreFolderFrames, useValue: { show: showPage, setKeeper: () => undefined } }]);
let component: ComponentRef<CoreIframeComponent>;

const getFrame = (): HTMLIFrameElement => component.location.nativeElement.querySelector('iframe');
const getAddress = (): string => getFrameAddress(getFrame());

/**
 * Sets all inputs before the one change detection, so `load` sees a new `src` together with
 * options such as `allowAutoLogin`. Without a new `src` nothing loads.
 */
function show(inputs: Partial<Record<keyof CoreIframeComponent, unknown>>): void {
    Object.entries(inputs).forEach(([name, value]) => component.setInput(name, value));
    component.changeDetectorRef.detectChanges();
}

beforeAll(async () => {
    accounts.server.functions['tool_mobile_get_autologin_key'] = () => ({
        key: 'once',
        autologinurl: `${accounts.server.url}/autologin.php`,
    });
    await accounts.signIn();
});
beforeEach(() => (component = render(accounts.app, CoreIframeComponent)));
// The component listens on `window` and marks `body`. Destroying it undoes both, so the next test
// doesn't meet an old listener or a screen that is still full.
afterEach(() => {
    component.destroy();
    vi.restoreAllMocks();
});

// Signing in is on by default, yet both addresses come out without a key, as they don't belong to
// the site.
it.each([
    ['a video of YouTube', 'https://www.youtube.com/watch?v=abcdefghijk', 'https://www.youtube.com/embed/abcdefghijk'],
    ['another page', 'https://other.example/a?b=c', 'https://other.example/a?b=c'],
])('shows %s', async (_, src, expected) => {
    show({ src });

    await vi.waitFor(() => expect(getAddress()).toBe(expected));
});

// What counts is the path. `/go.php/a.pdf` ends in `.pdf`, but has `/pluginfile.php` only in its
// query, so it isn't taken for a file of the site and becomes a link.
it.each([
    { src: 'https://other.example/page', shown: 'in a sandbox' },
    { src: 'SITE/pluginfile.php/1/mod_page/content/0/a.html', shown: 'in a sandbox' },
    { src: 'SITE/pluginfile.php/1/mod_page/content/0/a.pdf', shown: 'without a sandbox' },
    { src: 'SITE/go.php/a.pdf?x=/pluginfile.php', shown: 'as a link' },
    { src: 'https://other.example/a.pdf', shown: 'as a link' },
])('shows $src $shown', async ({ src, shown }) => {
    const getLink = (): Element | null => component.location.nativeElement.querySelector('[core-link]');
    show({ src: src.replace('SITE', accounts.server.url), allowAutoLogin: false });
    // The timer that sets `initialized` sets the address in the same run, so both can be checked
    // after this.
    await vi.waitUntil(() => component.instance.initialized);

    expect(!!getLink()).toBe(shown === 'as a link');
    expect(!!getAddress()).toBe(shown !== 'as a link');
    expect(getFrame().sandbox.contains('allow-scripts')).toBe(shown !== 'without a sandbox');
    // With that right, a page could put itself in the place of the whole app.
    expect(getFrame().sandbox.value).not.toContain('top-navigation');
});

// `prepareRemoteUrl` does this only for sites from 3.7 on, so the test's site has to be one.
it('shows a video of Vimeo in the player of the site', async () => {
    show({ src: 'https://player.vimeo.com/video/123?h=ab' });

    await vi.waitFor(() => expect(getAddress()).toContain(`${accounts.server.url}/media/player/vimeo/wsplayer.php`));
});

it.each([
    ['a page of a package', 'a1b2/inner/page.html', 'a1b2'],
    ['a page that came alone', 'page.html', undefined],
])('shows %s apart, with what belongs to it', async (_, path, folder) => {
    // In this pool `a1b2/inner/page.html` belongs to the package folder `a1b2`, while `page.html`
    // lies directly in the pool and has no folder.
    const pool = `${location.origin}/_fs/files/sites/c3d4/filepool`;
    const open = vi.spyOn(CoreIframeUtils.instance, 'windowOpen').mockResolvedValue();
    const showError = vi.spyOn(CoreDomUtils.instance, 'showErrorModal').mockResolvedValue(null);
    // A failed load ends in an error message, which tells the test that the page has been handed
    // over.
    showPage.mockReturnValueOnce({ ...openFrame, loaded: Promise.reject(new Error('No service worker')) });
    show({ src: `${pool}/${path}` });
    await vi.waitFor(() => expect(showError).toHaveBeenCalledOnce());

    const [frame, { onOpen, ...page }] = showPage.mock.lastCall!;
    expect(frame).toBe(getFrame());
    // The component sets no address for files of the device; it gives the frame to
    // `CoreFolderFrames`.
    expect(getAddress()).toBe('');
    expect(page).toMatchObject({ url: `${pool}/${path}`, folder: folder && `${pool}/${folder}` });

    onOpen?.('https://other.example/', '_blank');
    expect(open.mock.calls).toEqual([['https://other.example/', '_blank']]);
});

// Browsers drop line breaks inside a scheme, so the second address would run as a script too.
// `/login` would be a page of the app itself.
it.each(['javascript:parent.hacked = true', ' java\nscript:parent.hacked = true', 'data:text/html,a', '/login', ''])(
    'leaves the frame empty for "%s"',
    async src => {
        show({ src });
        // Nothing should happen, so there is nothing to wait for but the timer in `load`.
        await new Promise(resolve => setTimeout(resolve, 20));

        expect(getAddress()).toBe('');
        expect(window).not.toHaveProperty('hacked');
    },
);

it('signs the user in, but not for a page that has been replaced by then', async () => {
    const site = CoreSites.getCurrentSite()!;
    const slow = new CorePromisedValue<string>();
    // Holds back only the first request. The second goes through and finishes first.
    vi.spyOn(site, 'getAutoLoginUrl').mockImplementationOnce(async () => slow);

    show({ src: `${site.getURL()}/old.php` });
    show({ src: `${site.getURL()}/new.php` });
    await vi.waitFor(() => expect(getAddress()).toContain(encodeURIComponent('/new.php')));
    // The key must not be readable in the markup, although `getFrameAddress` still finds the
    // address.
    expect(component.location.nativeElement.innerHTML).not.toContain('once');

    slow.resolve(`${site.getURL()}/old.php`);
    await slow;
    // Gives the older load time to go on. It has to stop because `src` is no longer the one it
    // began with.
    await new Promise(resolve => setTimeout(resolve, 20));
    expect(getAddress()).toContain(encodeURIComponent('/new.php'));
});

it('signs the user in also when the connection comes later', async () => {
    const connections = new Subject<void>();
    const isOnline = vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(false);
    vi.spyOn(CoreNetwork.instance, 'onConnectShouldBeStable').mockReturnValue(connections);
    const url = `${CoreSites.getCurrentSite()!.getURL()}/plan.php`;
    const getUrl = vi.spyOn(CoreSites.getCurrentSite()!, 'getAutoLoginUrl').mockResolvedValue(url);
    show({ src: url });
    await vi.waitFor(() => expect(getFrame().checkVisibility()).toBe(false));

    // Another answer than before shows that `load` ran again and asked for a new address, instead
    // of showing the first one.
    getUrl.mockResolvedValue(`${url}?key=once`);
    isOnline.mockReturnValue(true);
    connections.next();
    await vi.waitFor(() => expect(getAddress()).toBe(`${url}?key=once`));
    expect(getFrame().checkVisibility()).toBe(true);
});

// `toSize` adds the unit to a plain number and falls back to 100% where `formatPixelsSize` finds
// no size.
it.each([
    [300, '300px'],
    ['50%', '50%'],
    ['', '100%'],
    ['wide', '100%'],
])('is as wide as %s says', (iframeWidth, expected) => {
    show({ iframeWidth });

    expect(getFrame().style.width).toBe(expected);
});

describe('in full screen', () => {
    const isFullscreen = (): boolean => document.body.classList.contains('core-iframe-fullscreen');
    // Listeners run before `dispatchEvent` returns, so the result can be checked at once.
    const post = (data: string, source = getFrame().contentWindow, origin = ''): boolean =>
        window.dispatchEvent(new MessageEvent('message', { data, source, origin }));

    beforeEach(async () => {
        // A page of the device has no origin of the network, so `isSitePage` accepts its messages.
        // The text "true" is turned into a boolean by the input.
        show({ src: `${location.origin}/_fs/files/a.html`, showFullscreenOnToolbar: 'true' });
        await vi.waitUntil(() => component.instance.initialized);
    });

    it('does what its page asks for, and nobody else', () => {
        post('enterFullScreen', window);
        expect(isFullscreen()).toBe(false);

        const say = showPage.mock.lastCall![1].onMessage!;
        // A page can ask through a window message or through the callback of `CoreFolderFrames`;
        // both end in `switchFullscreen`.
        for (const ask of [post, say]) {
            ask('enterFullScreen');
            expect(isFullscreen()).toBe(true);

            ask('exitFullScreen');
            expect(isFullscreen()).toBe(false);
        }

        component.instance.toggleFullscreen();
        // Exactly once, because the page isn't told about changes that it asked for itself.
        expect(openFrame.post).toHaveBeenCalledExactlyOnceWith('enterFullScreen');
    });

    // Both the address in `src` and the sender must be of the site. The second case is a frame
    // that has moved on to a stranger's page.
    it.each([
        { src: 'SITE/mod/page/view.php', sender: 'SITE', isAllowed: true },
        { src: 'SITE/mod/page/view.php', sender: 'https://other.example', isAllowed: false },
        { src: 'https://other.example/', sender: 'https://other.example', isAllowed: false },
        { src: 'https://other.example/', sender: 'SITE', isAllowed: false },
    ])('lets the page of $sender in $src have the screen: $isAllowed', async ({ src, sender, isAllowed }) => {
        const { url } = accounts.server;
        show({ src: src.replace('SITE', url), allowAutoLogin: false });
        await vi.waitFor(() => expect(getAddress()).toBe(src.replace('SITE', url)));

        post('enterFullScreen', getFrame().contentWindow, sender.replace('SITE', new URL(url).origin));
        expect(isFullscreen()).toBe(isAllowed);
        // Leaving needs no matching origin: this message has an empty one and still ends the full
        // screen.
        post('exitFullScreen');
        expect(isFullscreen()).toBe(false);
    });

    // The shorter side decides at the start: 390 is below 600 whatever the height. The height
    // isn't mocked, so the tablet needs a real screen at least 600 pixels high.
    it.each([
        ['a phone', 390, true],
        ['a tablet', 768, false],
    ])('follows %s that is turned', async (_, width, isFullAtStart) => {
        vi.spyOn(screen, 'width', 'get').mockReturnValue(width);
        vi.spyOn(CoreScreen.instance, 'isLandscape', 'get').mockReturnValue(true);
        // Full screen is configured once, when a component initializes, and the one from
        // `beforeEach` has done that without `autoFullscreenOnRotate`.
        component.destroy();
        component = render(accounts.app, CoreIframeComponent);
        // Without such an ancestor the component takes its page for hidden and ignores turns.
        component.location.nativeElement.parentElement.classList.add('ion-page');
        show({ src: `${location.origin}/_fs/files/a.html`, autoFullscreenOnRotate: true });
        await vi.waitUntil(() => component.instance.initialized);
        expect(isFullscreen()).toBe(isFullAtStart);

        CoreEvents.trigger(CoreEvents.ORIENTATION_CHANGE, { orientation: CoreScreenOrientation.PORTRAIT });
        expect(isFullscreen()).toBe(false);
        CoreEvents.trigger(CoreEvents.ORIENTATION_CHANGE, { orientation: CoreScreenOrientation.LANDSCAPE });
        // The size matters only at the start; a later turn fills the screen of a tablet too.
        expect(isFullscreen()).toBe(true);
    });

    it('ends on "Back"', () => {
        /** Returns whether the full screen was there to be closed. Other components have handlers of their own. */
        const pressBack = (): boolean => {
            let isClosed = false;
            const register = (priority: number, close: () => void): void => {
                // Calls only the handler with the priority of the full screen, so that no other
                // one reacts to the press.
                if (priority === BackPriority.FULL_SCREEN) {
                    isClosed = true;
                    close();
                }
            };
            document.dispatchEvent(new CustomEvent('ionBackButton', { detail: { register } }));

            return isClosed;
        };

        component.instance.toggleFullscreen();
        expect(pressBack()).toBe(true);
        expect(isFullscreen()).toBe(false);

        // The next press leaves the page.
        expect(pressBack()).toBe(false);
    });

    it('ends when the user goes to another page, or the frame does', async () => {
        component.instance.toggleFullscreen();
        // The start of a navigation is enough to end the full screen, so it doesn't matter whether
        // the route can be opened.
        await Router.navigateByUrl('/').catch(() => undefined);
        expect(isFullscreen()).toBe(false);

        component.instance.toggleFullscreen();
        component.destroy();
        expect(isFullscreen()).toBe(false);
    });
});
