/*
 * Checks how the worker of files starts and how a newer version of it takes over, with a service
 * worker registration that is faked. Timers are faked as well, so seconds pass at once, and each
 * test puts the real ones back even when it fails.
 */
import { runInInjectionContext } from '@angular/core';
import { useApp } from '../../../../testing/unit/app';
import { CoreEmulatorHelper, CoreEmulatorHelperProvider } from './emulator-helper';

describe('CoreEmulatorHelper', () => {
    const app = useApp();

    it('lets the app start when the server never answers for the worker of files', async () => {
        vi.spyOn(navigator.serviceWorker, 'register').mockReturnValue(new Promise(() => undefined));
        vi.useFakeTimers({ toFake: ['setTimeout'] });

        try {
            const start = CoreEmulatorHelper.startFilesWorker().then(() => 'started');
            await vi.advanceTimersByTimeAsync(3000);

            // The race doesn't wait: "waiting" wins if the start hasn't settled after the three
            // seconds.
            expect(await Promise.race([start, Promise.resolve('waiting')])).toBe('started');
            // Nobody waits for it again.
            await CoreEmulatorHelper.startFilesWorker();
        } finally {
            vi.useRealTimers();
            vi.restoreAllMocks();
        }
    });

    it('lets a new version of the worker take over while the app is hidden, not while a page is left', async () => {
        const waiting = { postMessage: vi.fn() };
        const registration = { waiting, active: { postMessage: vi.fn() } } as unknown as ServiceWorkerRegistration;
        vi.spyOn(navigator.serviceWorker, 'register').mockResolvedValue(registration);
        vi.spyOn(navigator.serviceWorker, 'ready', 'get').mockReturnValue(Promise.resolve(registration));
        const isHidden = vi.spyOn(document, 'hidden', 'get');
        const setHidden = async (hidden: boolean, time: number): Promise<void> => {
            isHidden.mockReturnValue(hidden);
            document.dispatchEvent(new Event('visibilitychange'));
            await vi.advanceTimersByTimeAsync(time);
        };
        // clearTimeout is faked too, because the real one can't cancel a fake timer.
        vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });

        try {
            // A new instance, because the shared helper was already started by the test above.
            const helper = runInInjectionContext(app.injector, () => new CoreEmulatorHelperProvider());
            const start = helper.startFilesWorker();
            await vi.advanceTimersByTimeAsync(3000);
            await start;

            // Half a second hidden is what leaving a page looks like, and coming back must cancel
            // the take-over. Five seconds hidden in a row must send it, once.
            await setHidden(true, 500);
            await setHidden(false, 5000);
            expect(waiting.postMessage).not.toHaveBeenCalled();

            await setHidden(true, 5000);
            expect(waiting.postMessage).toHaveBeenCalledExactlyOnceWith('take-over');
        } finally {
            vi.useRealTimers();
            vi.restoreAllMocks();
        }
    });
});
