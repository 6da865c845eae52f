/*
 * Checks that lastRoutes sends an unknown address to the first screen only until the router has
 * navigated once.
 */
import { provideRouter } from '@angular/router';
import { Router } from '@core/singletons/angular';
import { useApp } from '../testing/unit/app';
import { lastRoutes } from './routes';

describe('an address that no screen has', () => {
    useApp([provideRouter([{ path: '', pathMatch: 'full', children: [] }, ...lastRoutes])]);

    test('opens the first screen when the app starts with it, and is an error later', async () => {
        await Router.navigateByUrl('/main/old/bookmark?id=3');
        expect(Router.url).toBe('/');

        // The navigation above has set Router.navigated, so the matcher now returns null.
        await expect(Router.navigateByUrl('/main/old/bookmark')).rejects.toThrow('Cannot match any routes');
    });
});
