import { useApp } from '../../../../testing/unit/app';
import { CoreEmulatorHelper } from './emulator-helper';

describe('CoreEmulatorHelper', () => {
    useApp();

    it('lets the app start when the server never answers for the worker of files', async () => {
        vi.spyOn(navigator.serviceWorker, 'register').mockReturnValue(new Promise(() => undefined));
        vi.useFakeTimers({ toFake: ['setTimeout'] });

        try {
            const start = CoreEmulatorHelper.startFilesWorker().then(() => 'started');
            await vi.advanceTimersByTimeAsync(3000);

            expect(await Promise.race([start, Promise.resolve('waiting')])).toBe('started');
            // Nobody waits for it again.
            await CoreEmulatorHelper.startFilesWorker();
        } finally {
            vi.useRealTimers();
            vi.restoreAllMocks();
        }
    });
});
