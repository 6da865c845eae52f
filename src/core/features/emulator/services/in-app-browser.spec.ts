/*
 * Checks how windows are opened, retried and followed, with `window.open` replaced so that no real
 * one appears. What the fake returns picks the path: an object counts as an open window, and null
 * as a blocked one, which leads to an alert whose button opens it again.
 */
import { useApp } from '../../../../testing/unit/app';
import { InAppBrowserMock } from './in-app-browser';

describe('the in-app browser of a browser', () => {
    useApp();

    afterEach(() => {
        vi.restoreAllMocks();
        vi.useRealTimers();
    });

    it.each([
        { options: undefined, text: 'location=yes' },
        { options: 'toolbar=no', text: 'toolbar=no' },
        {
            options: { toolbarcolor: '#112233', clearsessioncache: 'yes' } as const,
            text: 'toolbarcolor=#112233,clearsessioncache=yes',
        },
    ])('writes its options as text: $text', ({ options, text }) => {
        const open = vi.spyOn(window, 'open').mockReturnValue({} as Window);

        new InAppBrowserMock().create('https://site.example', '_blank', options);
        expect(open.mock.calls).toEqual([['https://site.example', '_blank', text]]);
    });

    it('opens with a click when the browser has blocked it', async () => {
        const open = vi
            .spyOn(window, 'open')
            .mockReturnValueOnce(null)
            .mockReturnValue({ closed: false } as Window);
        const browser = new InAppBrowserMock().create('https://site.example');
        const exit = vi.fn();
        browser.on('exit').subscribe(exit);

        // The alert comes late, as the code for it is imported only when a window was blocked.
        const button = await vi.waitUntil(() =>
            document.querySelector<HTMLElement>('ion-alert:not(.overlay-hidden) .alert-button'),
        );
        expect(open).toHaveBeenCalledOnce();
        button.click();
        await vi.waitUntil(() => open.mock.calls.length === 2);
        // While the alert waits there is no window, yet that must not count as an exit.
        expect(exit).not.toHaveBeenCalled();
    });

    it('tells once when the user closed it, and gives the page no way back', async () => {
        vi.useFakeTimers();
        const opened = { closed: false, opener: window, close: () => (opened.closed = true) };
        vi.spyOn(window, 'open').mockReturnValue(opened as unknown as Window);

        const browser = new InAppBrowserMock().create('https://site.example');
        const exit = vi.fn();
        browser.on('exit').subscribe(exit);
        expect(opened.opener).toBeNull();

        // The window is looked at every 500 milliseconds, so ten checks pass here without an
        // event.
        await vi.advanceTimersByTimeAsync(5000);
        expect(exit).not.toHaveBeenCalled();

        browser.close();
        await vi.advanceTimersByTimeAsync(5000);
        // The first check after closing emits and completes, which also clears the interval. Later
        // checks would otherwise repeat the event.
        expect(exit.mock.calls).toEqual([[{ type: 'exit' }]]);
        expect(vi.getTimerCount()).toBe(0);
    });
});
