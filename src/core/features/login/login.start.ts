import { makeEnvironmentProviders } from '@angular/core';
import { ROUTES } from '@angular/router';
import { CoreCronDelegate } from '@core/services/cron';
import { CoreURLSchemesSignIn } from '@core/services/urlschemes/sign-in';
import { onAppStart } from '@core/utils/feature';
import { routes } from './login.routes';
import { CoreLoginCronHandler } from './services/login-cron-handler';
import { CoreLoginHelperProvider } from './services/login-helper';
import { preloadFirstPage } from './services/preload-pages';
import { openPagesOfSession } from './services/session-pages';

export const CoreLoginModule = makeEnvironmentProviders([
    { provide: ROUTES, multi: true, useValue: [{ path: 'login', children: routes }] },
    { provide: CoreURLSchemesSignIn, useExisting: CoreLoginHelperProvider },
    onAppStart(() => {
        CoreCronDelegate.register(CoreLoginCronHandler.instance);
        openPagesOfSession();
        preloadFirstPage();
    }),
]);
