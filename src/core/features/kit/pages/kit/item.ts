import { Component } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';

/** What opens beside the list of the show room. */
@Component({
    selector: 'page-core-kit-item',
    imports: [IonContent, IonHeader, IonTitle, IonToolbar],
    template: `
        <ion-header>
            <ion-toolbar><ion-title>An item</ion-title></ion-toolbar>
        </ion-header>
        <ion-content class="ion-padding">It has a page of its own.</ion-content>
    `,
})
export class CoreKitItemPage {}
