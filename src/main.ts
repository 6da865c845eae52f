import { enableProdMode } from '@angular/core';
import { bootstrapApplication } from '@angular/platform-browser';
import { CoreConstants } from '@core/constants';
import { AppComponent } from './app/app.component';
import { appConfig } from './app/app.config';

if (CoreConstants.BUILD.isProduction) {
    enableProdMode();
}

// Not while this script still runs: for a request that begins meanwhile, developer tools would read the whole script again.
queueMicrotask(() => {
    bootstrapApplication(AppComponent, appConfig).catch(async error => {
        // eslint-disable-next-line no-console
        console.error(error);

        const { showStartProblem } = await import('./app/start-problem');
        await showStartProblem(error);
    });
});
