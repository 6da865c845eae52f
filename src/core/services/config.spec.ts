/*
 * Tests the stored settings and the changeable configuration, with `app.restart()` standing for a
 * new start of the app. The settings tests share one start, and the later ones ask for a name that
 * is never set. The environment tests restart before each case and collect the update events, so
 * they check how often a change is announced as well as its values.
 */
import { useApp } from '../../testing/unit/app';
import { CoreConstants } from '../constants';
import { CoreBrowser } from '../singletons/browser';
import { CoreEvents } from '../singletons/events';
import { CoreApp } from './app';
import { CoreConfig, CoreConfigProvider } from './config';

const { CONFIG } = CoreConstants;

describe('CoreConfig', () => {
    const app = useApp();

    const start = async (): Promise<void> => {
        // Begun here but awaited last, since `initialize()` touches no table.
        const databases = Promise.all([CoreApp.initializeDatabase(), CoreConfig.initializeDatabase()]);
        await CoreConfig.initialize();
        await databases;
    };

    describe('settings', () => {
        beforeAll(start);

        it('are kept until they are deleted', async () => {
            await CoreConfig.set('size', 4);
            // Same primary key, so this must replace the 4 and not fail.
            await CoreConfig.set('size', 5);
            await CoreConfig.set('name', 'Ada');
            await app.restart();
            // Asked before `start()` has set the table, so the call must wait. Awaiting it on this
            // line would block the very start it waits for.
            const early = CoreConfig.get('size');
            await start();

            expect(await early).toBe(5);
            expect(await CoreConfig.get('name', 'x')).toBe('Ada');
            expect(await CoreConfig.getFromDB('size')).toBe(5);
            expect(await CoreConfig.has('size')).toBe(true);

            await CoreConfig.delete('size');
            await CoreConfig.delete('size');
            expect(await CoreConfig.has('size')).toBe(false);
            await expect(CoreConfig.getFromDB('size')).rejects.toThrow();
        });

        // Only `undefined` means that no default was given. A test for truthiness in `get` would
        // make 0, false, null and '' fail.
        it.each([0, false, null, '', 'x'])('fall back to %j', async fallback => {
            expect(await CoreConfig.get('missing', fallback)).toBe(fallback);
        });

        it('fail when they are missing and have no default', async () => {
            await expect(CoreConfig.get('missing')).rejects.toThrow('No records found.');
        });
    });

    describe('the environment', () => {
        let events: unknown[];

        beforeEach(async () => {
            await app.restart();
            events = [];
            CoreEvents.on(CoreConfigProvider.ENVIRONMENT_UPDATED, data => events.push(data));
        });

        it('is changed in place, and reset to what it was', () => {
            // Nothing has changed yet, so there is no saved default to go back to, and no event.
            CoreConfig.resetEnvironment();
            expect(events).toEqual([]);

            CoreConfig.patchEnvironment({ wsrequestqueuelimit: 1, databaseTableOptimizations: { a: {}, b: {} } });
            CoreConfig.patchEnvironment({ databaseTableOptimizations: { c: {} } });
            expect(CONFIG).toMatchObject({ wsrequestqueuelimit: 1, databaseTableOptimizations: { c: {} } });
            // `toMatchObject` would accept leftover members a and b; the keys show that the object
            // was replaced, not merged.
            expect(Object.keys(CONFIG.databaseTableOptimizations ?? {})).toEqual(['c']);

            CoreConfig.resetEnvironment();
            // The member wasn't in the default, so the reset must remove its key.
            expect([CONFIG.wsrequestqueuelimit, 'databaseTableOptimizations' in CONFIG]).toEqual([10, false]);
            expect(events).toEqual([CONFIG, CONFIG, CONFIG]);
        });

        it('keeps changes of the default, and can drop the others first', () => {
            CoreConfig.patchEnvironment({ wsrequestqueuelimit: 1 }, { patchDefault: true });
            CoreConfig.patchEnvironment({ wsrequestqueuedelay: 2 });
            // Goes back to the default with the limit of 1, which drops the delay of 2. This reset
            // is silent: three events, not four.
            CoreConfig.patchEnvironment({ enableonboarding: false }, { reset: true });

            expect(CONFIG).toMatchObject({ wsrequestqueuelimit: 1, wsrequestqueuedelay: 100, enableonboarding: false });
            expect(events).toHaveLength(3);
        });

        it.each([
            { setting: '{"wsrequestqueuelimit": 3}', limit: 3, errors: 0 },
            { setting: '{"wsrequest', limit: 10, errors: 1 },
        ])('takes the development setting $setting, and starts anyway', async ({ setting, limit, errors }) => {
            const error = vi.spyOn(console, 'error').mockReturnValue();
            CoreBrowser.setDevelopmentSetting('Config', setting);
            await CoreConfig.initialize();
            CoreBrowser.clearDevelopmentSetting('Config');
            // Broken JSON is logged, not thrown, so this must resolve in both cases.
            await CoreConfig.ready();

            expect(CONFIG.wsrequestqueuelimit).toBe(limit);
            expect(error).toHaveBeenCalledTimes(errors);
            error.mockRestore();
        });
    });
});
