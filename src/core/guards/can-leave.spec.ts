/*
 * Checks when the callback given to `endWithPage` runs, with an injector in place of a page, since
 * destroying it fires its `DestroyRef`.
 */
import { createEnvironmentInjector, DestroyRef, EnvironmentInjector } from '@angular/core';
import { provideRouter } from '@angular/router';
import { Router } from '@core/singletons/angular';
import { useApp } from '../../testing/unit/app';
import { endWithPage } from './can-leave';

describe('What a page holds that was left', () => {
    const app = useApp([provideRouter([{ path: '**', children: [] }])]);

    it.each([
        ['ends with it', '/course', 1],
        ['stays when somebody has come back, and has to sign in again', '/form?id=7', 0],
    ])('%s', async (_, address, times) => {
        const page = createEnvironmentInjector([], app.injector.get(EnvironmentInjector));
        const end = vi.fn();
        await Router.navigateByUrl('/form?id=7');
        // Must follow the first navigation: `endWithPage` remembers the router's address at this
        // moment and drops the callback once a navigation ends there again.
        endWithPage(page.get(DestroyRef), end);
        await Router.navigateByUrl('/link');
        await Router.navigateByUrl(address);

        page.destroy();
        expect(end).toHaveBeenCalledTimes(times);
    });
});
