import { mergeApplicationConfig } from '@angular/core';
import { bootstrapApplication } from '@angular/platform-browser';
import { ROUTES } from '@angular/router';
import { AppComponent } from '../../src/app/app.component';
import { appConfig } from '../../src/app/app.config';
import { EmptyPage } from './empty-page';

/** The app, which does all that it does at its start, but then shows an empty page. */
const emptyPageFirst = { provide: ROUTES, multi: true, useValue: [{ path: '**', component: EmptyPage }] };

queueMicrotask(() => {
    void bootstrapApplication(AppComponent, mergeApplicationConfig({ providers: [emptyPageFirst] }, appConfig));
});
