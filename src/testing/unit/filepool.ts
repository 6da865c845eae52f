import type { EnvironmentProviders, Provider } from '@angular/core';
import { Subject } from 'rxjs';
import { CoreCourseContentFileHandler } from '@core/features/course/classes/content-file-handler';
import { CoreNativeNetwork, CoreNetworkConnection } from '@core/native/network';
import { CoreFile } from '@core/services/file';
import { CoreFilepool } from '@core/services/filepool';
import { CoreNetwork } from '@core/services/network';
import { CorePluginFileDelegate } from '@core/services/plugin-file-delegate';
import { CoreSites } from '@core/services/sites';
import { type TestAccounts, useAccounts } from './account';
import { openDatabases } from './databases';
import { FakeDownloads, openFiles } from './files';

/** The device's connection, for a test to cut. */
export class FakeConnection extends CoreNativeNetwork {
    override readonly onChange = new Subject<void>();
    private isOnline = true;

    override getConnection(): CoreNetworkConnection {
        return this.isOnline ? CoreNetworkConnection.WIFI : CoreNetworkConnection.NONE;
    }

    override canTellKind(): boolean {
        return true;
    }

    setOnline(isOnline: boolean): void {
        this.isOnline = isOnline;
        this.onChange.next();
    }
}

export interface TestFilepool extends TestAccounts {
    readonly connection: FakeConnection;
    /** Give it an `answer`: every address has a file that holds its name otherwise. */
    readonly downloads: FakeDownloads;
    /** The account that is signed in. */
    readonly siteId: string;
    /** Address of a resource's file. */
    getUrl(name: string, revision?: number): string;
    /** Text of the copy on the device. */
    read(url: string): Promise<string>;
    /** Starts the app anew on the same databases and files. */
    restart(): Promise<void>;
}

/** Like `useAccounts`, with "ana" signed in and a pool of files that downloads from a fake site. */
export function useFilepool(providers: (Provider | EnvironmentProviders)[] = []): TestFilepool {
    const connection = new FakeConnection();
    const downloads = new FakeDownloads();
    const accounts = useAccounts([
        downloads.provider,
        { provide: CoreNativeNetwork, useValue: connection },
        ...providers,
    ]);
    const folder = `files-${crypto.randomUUID()}`;
    let siteId: string;

    const start = async (): Promise<void> => {
        await openFiles(accounts.app, folder);
        await CoreFilepool.initializeDatabase();
        await CoreNetwork.initialize();
        CorePluginFileDelegate.registerHandler(new CoreCourseContentFileHandler('Resource', 'mod_resource'));
        await CorePluginFileDelegate.updateHandlers();
    };

    beforeAll(async () => {
        siteId = (await accounts.signIn()).getId();
        await start();
    });

    beforeEach(() => {
        connection.setOnline(true);
        downloads.requests = [];
        downloads.contentType = undefined;
        downloads.answer = url => new URL(url).pathname.split('/').pop();
    });

    return {
        ...accounts,
        connection,
        downloads,
        get siteId() {
            return siteId;
        },
        getUrl: (name, revision = 1) =>
            `${accounts.server.url}/webservice/pluginfile.php/5/mod_resource/content/${revision}/${name}`,
        read: async url => CoreFile.readFile(await CoreFilepool.getInternalUrlByUrl(siteId, url)),
        async restart() {
            await accounts.app.restart();
            await openDatabases();
            await CoreSites.restoreSession();
            await start();
        },
    };
}
