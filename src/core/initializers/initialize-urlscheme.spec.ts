/*
 * Follows addresses of the app's scheme from both ways in: the global `handleOpenURL` and pages
 * loading in the in-app browser. The start of the app is a promise that the test resolves itself,
 * so it can look at what happens before and after. The handler is replaced by a spy, and its calls
 * show which addresses got through.
 */
import { CoreInAppBrowser } from '@core/native/in-app-browser';
import { CoreCustomURLSchemes } from '@core/services/urlschemes';
import { CoreUtils } from '@core/services/utils/utils';
import { CoreApplicationInitStatus } from '@core/utils/application-init-status';
import { CorePromisedValue } from '@core/utils/promised-value';
import { Subject } from 'rxjs';
import { useApp } from '../../testing/unit/app';
import initializeURLScheme from './initialize-urlscheme';
import prepareInAppBrowser from './prepare-inapp-browser';

describe("addresses of the app's own scheme", () => {
    const donePromise = new CorePromisedValue<void>();
    const pages = new Subject<{ type: string; url: string }>();
    // Only "loadstart" is connected to `pages`; other events get a subject that never emits.
    const browser = { on: (name: string) => (name === 'loadstart' ? pages : new Subject()), close: vi.fn() };
    useApp([
        { provide: CoreApplicationInitStatus, useValue: { donePromise } },
        { provide: CoreInAppBrowser, useValue: { create: () => browser } },
    ]);

    const open = (url: string): Promise<void> =>
        (window as unknown as { handleOpenURL(url: string): Promise<void> }).handleOpenURL(url);

    it('are opened once, when the app has started, also from the browser above it', async () => {
        const handle = vi.spyOn(CoreCustomURLSchemes.instance, 'handleCustomURL').mockResolvedValue();
        initializeURLScheme();
        prepareInAppBrowser();

        // Not awaited here, because it stays pending until `donePromise` resolves.
        const launch = open('rirarodazuzu://link=https://school.example');
        // The same address again within 3000 milliseconds returns at once, so awaiting it doesn't
        // block; the next one returns because it lacks the app's scheme.
        await open('rirarodazuzu://link=https://school.example');
        await open('https://school.example');
        expect(handle).not.toHaveBeenCalled();

        donePromise.resolve();
        await launch;
        expect(handle.mock.calls).toEqual([['rirarodazuzu://link=https://school.example']]);

        CoreUtils.openInApp('https://school.example/launch');
        pages.next({ type: 'loadstart', url: 'https://school.example/launch' });
        expect(browser.close).not.toHaveBeenCalled();

        pages.next({ type: 'loadstart', url: 'rirarodazuzu://token=abc' });
        expect(browser.close).toHaveBeenCalledOnce();
        // The event gives back no promise to await, so the spy is polled.
        await vi.waitUntil(() => handle.mock.lastCall?.[0] === 'rirarodazuzu://token=abc');
    });
});
