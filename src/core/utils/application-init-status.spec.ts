/*
 * Starts a real Angular application with CoreApplicationInitStatus as its status class, to see
 * when initializers run and when whenDone calls back. Each test passes one initializer to the
 * start helper. The facades work inside it because that class hands over its injector before the
 * base class collects the initializers.
 */
import { APP_INITIALIZER, ApplicationInitStatus } from '@angular/core';
import { createApplication } from '@angular/platform-browser';
import { setSingletonsInjector } from '../singletons/singletons';
import { ApplicationInit, NgZone } from '../singletons/angular';
import { CoreApplicationInitStatus } from './application-init-status';

const start = (initializer: () => unknown): ReturnType<typeof createApplication> =>
    createApplication({
        providers: [
            { provide: ApplicationInitStatus, useExisting: CoreApplicationInitStatus },
            { provide: APP_INITIALIZER, multi: true, useValue: initializer },
        ],
    });

describe('the start of the app', () => {
    it('lets initializers use facades, and waits for them', async () => {
        // Takes away the injector, so the facades below work only if the start itself sets one.
        setSingletonsInjector(undefined as never);
        const steps: string[] = [];
        const app = await start(async () => {
            ApplicationInit.whenDone(() => steps.push('done'));
            await NgZone.run(() => new Promise(resolve => setTimeout(resolve, 10)));
            steps.push('initialized');
        });
        // The promise is settled by now, but its callbacks still run as microtasks: 'late' is
        // missing on the next line, and there after the await, which was registered behind it.
        ApplicationInit.whenDone(() => steps.push('late'));

        expect(steps).not.toContain('late');
        await ApplicationInit.donePromise;
        expect(steps).toEqual(['initialized', 'done', 'late']);
        app.destroy();
    });

    it('fails with an initializer', async () => {
        const callback = vi.fn();
        const started = start(async () => {
            ApplicationInit.whenDone(callback);
            throw new Error('No');
        });

        await expect(started).rejects.toThrow('No');
        expect(callback).not.toHaveBeenCalled();
    });
});
