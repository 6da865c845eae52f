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
import { provideTranslateService, TranslateService } from '@ngx-translate/core';
import { firstValueFrom } from 'rxjs';
import { CoreEmulatorModule } from '@core/features/emulator/emulator.feature';
import { DatabaseMock } from '@core/features/emulator/services/database';
import { setSingletonsInjector } from '@core/singletons/singletons';
import { CoreTranslateService } from '@core/singletons/translate';

export interface TestApp {
    readonly injector: Injector;
    /** Starts the app anew on the same databases and files, as a reload of the page does. */
    restart(): Promise<void>;
}

/**
 * Gives the services' facades an app to run in, for the tests of a file or of a `describe` block: the browser's native
 * implementations, English texts, and databases that no other tests see.
 *
 * @param providers Replace or complete what the app provides.
 */
export function useApp(providers: (Provider | EnvironmentProviders)[] = []): TestApp {
    const store = `test-${crypto.randomUUID()}`;
    let app: ApplicationRef;

    const start = async (): Promise<void> => {
        app = await createApplication({
            providers: [
                provideZoneChangeDetection({ eventCoalescing: true }),
                provideRouter([]),
                provideLocationMocks(),
                provideHttpClient(),
                provideIonicAngular(),
                provideTranslateService(),
                CoreTranslateService,
                { provide: TranslateService, useExisting: CoreTranslateService },
                CoreEmulatorModule,
                ...providers,
            ],
        });
        setSingletonsInjector(app.injector);
        app.injector.get(DatabaseMock).store = store;

        const translate = app.injector.get(CoreTranslateService);
        translate.setTranslation('en', await getEnglishTexts());
        await firstValueFrom(translate.use('en'));
    };

    beforeAll(start);
    afterAll(() => app.destroy());

    return {
        get injector() {
            return app.injector;
        },
        async restart() {
            app.destroy();
            await start();
        },
    };
}

let englishTexts: Promise<Record<string, string>> | undefined;

function getEnglishTexts(): Promise<Record<string, string>> {
    englishTexts ??= fetch('assets/lang/en.json').then(response => response.json());

    return englishTexts;
}
