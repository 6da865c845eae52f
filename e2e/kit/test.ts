import { test as base, expect } from '@playwright/test';
import { SITES, startSite, type RunningSite } from '../../demo-site/server';
import { findChromium } from '../../tools/chromium';
import { serveApp } from '../../tools/serve';
import { App } from './app';

export { expect };

/** For `test.use(TABLET)`. Without it the screen is a phone's. */
export const TABLET = { viewport: { width: 1024, height: 768 } };

interface Servers {
    appPort: number;
    site: RunningSite;
    oldSite: RunningSite;
}

interface Fixtures {
    /** The page and what a person does with it. */
    app: App;
    /** The demo site: its records, its log of calls, its faults. It starts anew for each test. */
    site: RunningSite;
    /** The demo site that lacks what came later. */
    oldSite: RunningSite;
}

/**
 * A test of the built app. Each worker has servers of its own on free ports, and a browser that finds them under the
 * addresses that the app knows, so that tests run side by side and beside a started app.
 */
export const test = base.extend<Fixtures, { servers: Servers }>({
    servers: [
        // eslint-disable-next-line no-empty-pattern
        async ({}, use) => {
            const { port, server } = await serveApp(0);
            const site = await startSite(SITES.college);
            const oldSite = await startSite(SITES.school);

            await use({ appPort: port, site, oldSite });
            server.closeAllConnections();
            server.close();
            await site.stop();
            await oldSite.stop();
        },
        { scope: 'worker' },
    ],
    launchOptions: [
        async ({ servers }, use) => {
            const ports = [servers.appPort, getPort(servers.site), getPort(servers.oldSite)];
            const rules = ports.map((port, index) => `MAP localhost:${8100 + index} 127.0.0.1:${port}`);

            servers.site.url = 'http://localhost:8101';
            servers.oldSite.url = 'http://localhost:8102';
            await use({ executablePath: findChromium(), args: [`--host-resolver-rules=${rules.join()}`] });
        },
        { scope: 'worker' },
    ],
    site: async ({ servers }, use) => {
        servers.site.reset();
        await use(servers.site);
    },
    oldSite: async ({ servers }, use) => {
        servers.oldSite.reset();
        await use(servers.oldSite);
    },
    app: async ({ page, site }, use) => {
        const app = new App(page, site);

        await use(app);
        expect(app.faults, 'errors that nothing in the app handled').toEqual([]);
    },
});

function getPort(site: RunningSite): number {
    return Number(new URL(site.url).port);
}
