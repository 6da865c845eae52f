import { LocationStrategy, XhrFactory } from '@angular/common';
import { provideHttpClient } from '@angular/common/http';
import {
    APP_INITIALIZER,
    type ApplicationConfig,
    ApplicationInitStatus,
    type EnvironmentProviders,
    ErrorHandler,
    type Provider,
    provideZoneChangeDetection,
} from '@angular/core';
import { provideRouter, RouteReuseStrategy, ROUTES, UrlSerializer, withRouterConfig } from '@angular/router';
import { IonicRouteStrategy } from '@ionic/angular/ionic-route-strategy';
import { NavController } from '@ionic/angular/nav-controller';
import { isPlatform } from '@ionic/core/components';

import { corePageTransition } from '@core/classes/page-transition';
import { getDatabaseProviders } from '@core/services/database';
import { CoreHistoryService } from '@core/services/navigator/history';
import { CoreNavController } from '@core/services/navigator/nav-controller';
import { TextUrlSerializer } from '@core/services/navigator/url-serializer';
import { CoreSitesProvider } from '@core/services/sites';
import { SITES_CONTRACT } from '@core/services/sites/contract';
import { CoreEmulatorHelper } from '@core/features/emulator/services/emulator-helper';
import { provideTranslations } from '@core/singletons/translate';
import { LOAD_FEATURES } from '@core/utils/feature';
import { provideIonic } from '@core/utils/ionic';
import { CoreApplicationInitStatus } from '@core/utils/application-init-status';
import { initializers } from '../../generated/initializers';
import { features } from '../../generated/start';
import { CoreErrorHandler } from './error-handler';
import { lastRoutes, routes } from './routes';

/** What runs before the first screen. Adding one is adding a file to `core/initializers`. */
export function getInitializerProviders(): Provider[] {
    return initializers.map(initializer => ({ provide: APP_INITIALIZER, multi: true, useValue: initializer }));
}

/**
 * The framework listens to uploads where it is to tell of downloads. Then browsers ask a site before each request whether it may
 * come from here, which takes time, and which not all sites answer.
 */
function createRequest(): XMLHttpRequest {
    return Object.defineProperty(new XMLHttpRequest(), 'upload', { value: null });
}

/** Newcomers have no stored files, so their first page comes before the worker that serves them. */
async function loadFeatures(): Promise<EnvironmentProviders[]> {
    const [{ features }] = await Promise.all([
        import('../../generated/features'),
        CoreEmulatorHelper.startFilesWorker(),
    ]);

    return features;
}

export const appConfig: ApplicationConfig = {
    providers: [
        provideZoneChangeDetection({ eventCoalescing: true }),
        provideHttpClient(),
        { provide: XhrFactory, useValue: { build: createRequest } },
        // A page that refuses to be left keeps its entry in the browser's history.
        provideRouter(routes, withRouterConfig({ canceledNavigationResolution: 'computed' })),
        { provide: UrlSerializer, useClass: TextUrlSerializer },
        { provide: LocationStrategy, useExisting: CoreHistoryService },
        { provide: NavController, useClass: CoreNavController },
        { provide: RouteReuseStrategy, useClass: IonicRouteStrategy },
        provideIonic({
            hardwareBackButton: true,
            navAnimation: corePageTransition,
            // Only on iOS does the keyboard cover the page. Elsewhere the window shrinks, and padding would count it twice.
            scrollPadding: isPlatform('ios'),
        }),
        provideTranslations(),
        { provide: ErrorHandler, useClass: CoreErrorHandler },
        { provide: ApplicationInitStatus, useExisting: CoreApplicationInitStatus },
        getInitializerProviders(),
        getDatabaseProviders(),
        { provide: SITES_CONTRACT, useExisting: CoreSitesProvider },
        features,
        { provide: LOAD_FEATURES, useValue: loadFeatures },
        // Behind the routes of these features.
        { provide: ROUTES, multi: true, useValue: lastRoutes },
    ],
};
