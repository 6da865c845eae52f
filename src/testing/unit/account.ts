import { type EnvironmentProviders, Injectable, type Provider } from '@angular/core';
import type { CoreSite } from '@core/classes/site/site';
import { getDatabaseProviders } from '@core/services/database';
import { CoreSites } from '@core/services/sites';
import { CoreWSProvider } from '@core/services/ws';
import { ignoreErrors } from '@core/utils/promises';
import { type TestApp, useApp } from './app';
import { openDatabases } from './databases';
import { FakeSite } from './fake-site';
import { FakeNetwork } from './network';

export interface TestAccounts {
    readonly app: TestApp;
    readonly network: FakeNetwork;
    /** Add its `functions` before somebody signs in: the app calls only those that it was told of. */
    readonly server: FakeSite;
    /** Makes a user's account the current one. */
    signIn(username?: 'ana' | 'bo'): Promise<CoreSite>;
}

/** The fake site is there. To look for its name in the real network can take seconds. */
@Injectable()
class FakeSiteClient extends CoreWSProvider {
    override async ping(): Promise<void> {
        // Anything that comes back is an answer.
    }
}

/** Like `useApp`, with a fake site where the users "ana" and "bo" have accounts. */
export function useAccounts(providers: (Provider | EnvironmentProviders)[] = []): TestAccounts {
    const network = new FakeNetwork();
    const server = new FakeSite(`https://${crypto.randomUUID()}.example`);
    const app = useApp([
        network.provider,
        { provide: CoreWSProvider, useClass: FakeSiteClient },
        ...getDatabaseProviders(),
        ...providers,
    ]);

    beforeAll(async () => {
        network.answer = server.answer;
        await openDatabases();
    });

    return {
        app,
        network,
        server,
        async signIn(username = 'ana') {
            // What the account's former object still has to store would count as new.
            const former = CoreSites.getSite(CoreSites.createSiteID(server.url, username));
            await ignoreErrors(former.then(site => site.invalidateWsCache()));

            const { token, privateToken } = await CoreSites.getUserToken(server.url, username, `${username}-password`);

            return CoreSites.getSite(await CoreSites.newSite(server.url, token, privateToken));
        },
    };
}
