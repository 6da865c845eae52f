/*
 * Checks that signing in waits for features whose code is loaded late. A sample feature brings a
 * table, a route and a slow start function, and its loader fails until a flag is switched. The
 * order of the collected events shows what waited for what.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { CoreEvents } from '@core/singletons/events';
import { useAccounts } from '../../testing/unit/account';
import { LOAD_FEATURES, onAppStart } from './feature';
import { MAIN_MENU_TAB_ROUTES, provideModuleRoutes, resolveModuleRoutes } from './routes';

describe('features of accounts', () => {
    const events: string[] = [];
    let isCodeReachable = false;

    const notes = makeEnvironmentProviders([
        {
            provide: CORE_SITE_SCHEMAS,
            useValue: [{ name: 'Notes', version: 1, tables: [{ name: 'notes', columns: [{ name: 'text' }] }] }],
            multi: true,
        },
        provideModuleRoutes(MAIN_MENU_TAB_ROUTES, [{ path: 'notes' }]),
        onAppStart(async () => {
            // Finishes in a later turn of the event loop. If signing in didn't wait for start
            // functions, 'in use' would come before 'registered'.
            await new Promise(resolve => setTimeout(resolve));
            events.push('registered');
        }),
    ]);
    const { app, signIn } = useAccounts([
        {
            provide: LOAD_FEATURES,
            useValue: async () => {
                // Read at each call, so the same loader can fail first and succeed later.
                if (!isCodeReachable) {
                    throw new Error('No connection');
                }

                return [notes];
            },
        },
    ]);

    it('are registered once, with tables and routes, before the first account is in use', async () => {
        CoreEvents.on(CoreEvents.LOGIN, () => events.push('in use'));

        // A failed load rejects the sign-in before any account is in use, and must not be
        // remembered: the next attempt loads again.
        await expect(signIn('ana')).rejects.toThrow('No connection');
        expect(events).toEqual([]);

        isCodeReachable = true;
        for (const user of ['ana', 'bo'] as const) {
            const site = await signIn(user);
            // Counting gives 0 only if the table exists, so this proves that the feature's schema
            // arrived before the database was made.
            expect(await site.getDb().countRecords('notes')).toBe(0);
        }

        // The second account adds no 'registered', as `CoreFeaturesProvider` keeps the promise of
        // its first registration.
        expect(events).toEqual(['registered', 'in use', 'in use']);
        expect(resolveModuleRoutes(app.injector, MAIN_MENU_TAB_ROUTES).siblings).toEqual([{ path: 'notes' }]);
    });
});
