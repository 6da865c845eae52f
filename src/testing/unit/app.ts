import { provideHttpClient } from '@angular/common/http';
import { provideLocationMocks } from '@angular/common/testing';
import {
    type ApplicationRef,
    type EnvironmentProviders,
    type Injector,
    type Provider,
    provideZoneChangeDetection,
} from '@angular/core';
import { createApplication } from '@angular/platform-browser';
import { provideRouter } from '@angular/router';
import { provideIonicAngular } from '@ionic/angular/provide';
import { firstValueFrom } from 'rxjs';
import { CoreConstants } from '@core/constants';
import { DatabaseMock } from '@core/features/emulator/services/database';
import { FileMock } from '@core/features/emulator/services/file-system';
import { NetworkMock } from '@core/features/emulator/services/network';
import { SecureStoreMock } from '@core/features/emulator/services/secure-store';
import { CoreNativeDatabase } from '@core/native/database';
import { CoreDevice } from '@core/native/device';
import { CoreFileSystem } from '@core/native/file-system';
import { CoreNativeNetwork } from '@core/native/network';
import { CoreSecureStore } from '@core/native/secure-store';
import { CoreSitesProvider } from '@core/services/sites';
import { SITES_CONTRACT } from '@core/services/sites/contract';
import { CoreEvents } from '@core/singletons/events';
import { setSingletonsInjector } from '@core/singletons/singletons';
import { provideTranslations, Translate } from '@core/singletons/translate';
import { resetCalm } from '@core/utils/calm';
import { setDatesLocale } from '@core/utils/dates';
import { followSiteClock } from '@core/utils/site-clock';

const OVERLAYS = 'ion-action-sheet, ion-alert, ion-loading, ion-modal, ion-popover, ion-toast';

export interface TestApp {
    readonly injector: Injector;
    /** Starts the app anew on the same databases and files, as a reload of the page does. */
    restart(): Promise<void>;
}

/**
 * Gives the services' facades an app to run in, for the tests of a file or of a `describe` block: English texts, the
 * browser's database, files and secure store, and a store of each that no other tests see.
 *
 * @param providers Complete or replace what the app provides, such as `CoreEmulatorModule` for all native capabilities.
 */
export function useApp(providers: (Provider | EnvironmentProviders)[] = []): TestApp {
    const store = `test-${crypto.randomUUID()}`;
    let app: ApplicationRef;

    let cleanUp: () => void;

    const start = async (): Promise<void> => {
        cleanUp = rememberGlobalState();
        resetCalm();
        app = await createApplication({
            providers: [
                provideZoneChangeDetection({ eventCoalescing: true }),
                provideRouter([]),
                provideLocationMocks(),
                provideHttpClient(),
                provideIonicAngular(),
                provideTranslations(),
                { provide: CoreNativeDatabase, useExisting: DatabaseMock },
                { provide: CoreDevice, useValue: { platform: 'browser', version: '', ready: async () => undefined } },
                { provide: CoreFileSystem, useExisting: FileMock },
                { provide: CoreNativeNetwork, useExisting: NetworkMock },
                { provide: CoreSecureStore, useExisting: SecureStoreMock },
                { provide: SITES_CONTRACT, useExisting: CoreSitesProvider },
                ...providers,
            ],
        });
        setSingletonsInjector(app.injector);
        app.injector.get(DatabaseMock).store = store;
        app.injector.get(SecureStoreMock).store = store;
        Object.assign(app.injector.get(CoreDevice), { filesFolder: store });

        await firstValueFrom(Translate.use('en'));
    };

    const stop = (): void => {
        app.destroy();
        cleanUp();
    };

    beforeAll(start);
    afterAll(stop);

    return {
        get injector() {
            return app.injector;
        },
        async restart() {
            stop();
            await start();
        },
    };
}

/** Test files share a page: what an app leaves behind outside its services would reach the next one's. */
function rememberGlobalState(): () => void {
    const listeners = CoreEvents['listeners'];
    const listenersBefore = new Map([...listeners].map(([name, ofEvent]) => [name, new Set(ofEvent)]));
    const configBefore = { ...CoreConstants.CONFIG };
    const { lang, dir } = document.documentElement;

    return () => {
        Object.assign(document.documentElement, { lang, dir });
        setDatesLocale('en');
        followSiteClock();
        document.querySelectorAll(OVERLAYS).forEach(overlay => overlay.remove());
        listeners.clear();
        listenersBefore.forEach((ofEvent, name) => listeners.set(name, ofEvent));
        Object.keys(CoreConstants.CONFIG).forEach(key => Reflect.deleteProperty(CoreConstants.CONFIG, key));
        Object.assign(CoreConstants.CONFIG, configBefore);
    };
}
