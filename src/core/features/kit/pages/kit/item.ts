import { Component } from '@angular/core';
import { PAGE_PARTS } from '@core/components/parts';

/** What opens beside the list of the show room. */
@Component({
    selector: 'page-core-kit-item',
    imports: [PAGE_PARTS],
    template: `
        <ion-header>
            <ion-toolbar><ion-title>An item</ion-title></ion-toolbar>
        </ion-header>
        <ion-content class="ion-padding">It has a page of its own.</ion-content>
    `,
})
export class CoreKitItemPage {}
