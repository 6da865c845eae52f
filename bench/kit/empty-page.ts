/*
 * Starts an Ionic app whose only screen is a header with a title above an empty content area.
 * Bootstrapping happens on loading the module, and the catch-all route leads any address to that
 * one page.
 */
import { Component, provideZoneChangeDetection } from '@angular/core';
import { bootstrapApplication } from '@angular/platform-browser';
import { provideRouter, RouteReuseStrategy } from '@angular/router';
import { IonApp } from '@ionic/angular/ion-app';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonicRouteStrategy } from '@ionic/angular/ionic-route-strategy';
import { IonRouterOutlet } from '@ionic/angular/ion-router-outlet';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { provideIonicAngular } from '@ionic/angular/provide';

/**
 * Has no state and loads no data, so what remains is the cost of the framework and of these four
 * Ionic components.
 */
@Component({
    selector: 'app-empty-page',
    imports: [IonContent, IonHeader, IonTitle, IonToolbar],
    template: `
        <ion-header>
            <ion-toolbar>
                <ion-title>Empty</ion-title>
            </ion-toolbar>
        </ion-header>
        <ion-content />
    `,
})
class EmptyPage {}

/**
 * The outlet puts the routed page inside ion-app. The page that loads this needs an app-root
 * element for it.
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
