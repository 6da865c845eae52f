/*
 * Starts a minimal Ionic app with a root component, an outlet and one route that matches any path.
 * Loading the module is enough to start it; the promise of the bootstrap is deliberately not
 * awaited.
 */
import { Component, provideZoneChangeDetection } from '@angular/core';
import { bootstrapApplication } from '@angular/platform-browser';
import { provideRouter, RouteReuseStrategy } from '@angular/router';
import { IonApp } from '@ionic/angular/ion-app';
import { IonicRouteStrategy } from '@ionic/angular/ionic-route-strategy';
import { IonRouterOutlet } from '@ionic/angular/ion-router-outlet';
import { provideIonicAngular } from '@ionic/angular/provide';
import { EmptyPage } from './empty-page';

/**
 * The host page must contain an app-root element, as Angular throws when the selector matches
 * nothing.
 */
@Component({
    selector: 'app-root',
    imports: [IonApp, IonRouterOutlet],
    template: '<ion-app><ion-router-outlet /></ion-app>',
})
class EmptyApp {}

/** The least that an app of this kind can be, to compare the app's start with. */
void bootstrapApplication(EmptyApp, {
    providers: [
        provideZoneChangeDetection({ eventCoalescing: true }),
        provideRouter([{ path: '**', component: EmptyPage }]),
        { provide: RouteReuseStrategy, useClass: IonicRouteStrategy },
        provideIonicAngular(),
    ],
});
