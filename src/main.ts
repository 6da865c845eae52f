import { enableProdMode } from '@angular/core';
import { bootstrapApplication } from '@angular/platform-browser';
import { CoreConstants } from '@core/constants';
import { AppComponent } from './app/app.component';
import { appConfig } from './app/app.config';

if (CoreConstants.BUILD.isProduction) {
    enableProdMode();
}

// eslint-disable-next-line no-console
bootstrapApplication(AppComponent, appConfig).catch(error => console.error(error));
