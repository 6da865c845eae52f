import { test as base, expect } from '@playwright/test';
import type { RunningSite } from '../../demo-site/server';
import { findChromium } from '../../tools/chromium';
import { findFirefox } from '../../tools/firefox';
import { startServers, type Servers } from '../../tools/serve';
import { App } from './app';

export { expect };

/** For `test.use(TABLET)`. Without it the screen is a phone's. */
export const TABLET = { viewport: { width: 1024, height: 768 } };

interface Fixtures {
    /** The page and what a person does with it. */
    app: App;
    /** The demo site: its records, its log of calls, its faults. It starts anew for each test. */
    site: RunningSite;
    /** The demo site that lacks what came later. */
    oldSite: RunningSite;
    skipWithoutBrowser: void;
}

/** A test of the built app. Each worker has a browser and servers of its own. */
export const test = base.extend<Fixtures, { servers: Servers }>({
    servers: [
        // eslint-disable-next-line no-empty-pattern
        async ({}, use) => {
            const servers = await startServers();

            await use(servers);
            await servers.stop();
        },
        { scope: 'worker' },
    ],
    launchOptions: [
        async ({ servers, browserName }, use) => {
            if (browserName === 'firefox') {
                await use({ executablePath: findFirefox(), firefoxUserPrefs: servers.firefoxPreferences });
                return;
            }
            await use({
                executablePath: findChromium(),
                // A camera and a microphone that everybody may use.
                args: [
                    ...servers.browserArguments,
                    // The database runs for seconds only: making its code faster takes longer than that saves.
                    '--js-flags=--liftoff-only',
                    '--use-fake-device-for-media-stream',
                    '--use-fake-ui-for-media-stream',
                ],
            });
        },
        { scope: 'worker' },
    ],
    // It goes first, before a browser is started.
    skipWithoutBrowser: [
        async ({ browserName }, use, { skip }) => {
            skip(browserName === 'firefox' && !findFirefox(), 'There is no Firefox on this machine.');
            await use();
        },
        { auto: true },
    ],
    site: async ({ servers }, use) => {
        servers.site.reset();
        await use(servers.site);
    },
    oldSite: async ({ servers }, use) => {
        servers.oldSite.reset();
        await use(servers.oldSite);
    },
    app: async ({ page, servers, site: _ }, use) => {
        const app = new App(page, servers);

        servers.keptPart = 'nothing';
        await app.configure();
        await use(app);
        expect(app.faults, 'errors that nothing in the app handled').toEqual([]);
    },
});
