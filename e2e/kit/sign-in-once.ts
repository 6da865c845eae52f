/*
 * Signs in each of the known users once, side by side in one browser, and hands what `readDevice`
 * returns for them to `keepDevices`. The browser and the servers stop only after that.
 */
import { chromium, type FullConfig } from '@playwright/test';
import { findChromium } from '../../tools/chromium';
import { startServers } from '../../tools/serve';
import { App } from './app';
import { keepDevices, KNOWN_USERS, letReadSecrets, readDevice, type Device, type KnownUser } from './device';

/** Before the first test: signs in for all those that begin with somebody who has the app. */
export default async function signInOnce({ projects }: FullConfig): Promise<void> {
    const servers = await startServers();
    const browser = await chromium.launch({ executablePath: findChromium(), args: servers.browserArguments });
    const signIn = async (username: KnownUser): Promise<[KnownUser, Device]> => {
        // `browser.newPage` opens a context of its own each time, so users who sign in at the same
        // moment share neither cookies nor storage.
        const page = await browser.newPage(projects[0].use);
        const app = new App(page, servers);

        servers.keptPart = 'nothing';
        await app.configure();
        await letReadSecrets(page);
        await app.signIn(username);

        return [username, await readDevice(page)];
    };

    keepDevices(Object.fromEntries(await Promise.all(KNOWN_USERS.map(signIn))) as Record<KnownUser, Device>);
    await browser.close();
    await servers.stop();
}
