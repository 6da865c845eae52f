/*
 * Checks in a laid-out page how the styles act on Ionic's elements: the width of an alert on an
 * enlarged page, and the colours that a page sets through custom properties. Both tests read sizes
 * or colours from the document and poll for them, since the elements take their final look some
 * time after they are created. They share the app that `useApp` sets up.
 */
import { Component } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import { IonCardTitle } from '@ionic/angular/ion-card-title';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { CoreDomUtils } from '@core/services/utils/dom';
import { useApp } from '../testing/unit/app';
import { render } from '../testing/unit/render';

const app = useApp();

// The body outlasts a test, so its zoom would enlarge the next one too.
afterEach(() => (document.body.style.zoom = ''));

it('keeps dialogs inside the screen of a phone while texts are large', async () => {
    document.body.style.zoom = '1.2';
    const alert = await CoreDomUtils.showAlert(
        'Title',
        'A message that takes the whole width of the dialog, and more.',
    );
    const dialog = await vi.waitUntil(() => alert.querySelector<HTMLElement>('.alert-wrapper'));

    // Its box would tell the size that it has while it appears.
    await expect.poll(() => dialog.offsetWidth).toBeGreaterThan(0);
    expect(dialog.offsetWidth).toBeLessThan(alert.offsetWidth);
});

@Component({
    imports: [IonCard, IonCardTitle, IonItem, IonLabel],
    template: `
        <style>
            .mine {
                --background: rgb(1, 2, 3);
                --color: rgb(4, 5, 6);
            }
        </style>
        <ion-card class="mine"><ion-card-title>A card</ion-card-title></ion-card>
        <ion-card class="mine core-info-card"><ion-card-title>A message</ion-card-title></ion-card>
        <ion-item class="mine">
            <ion-label><h2>An item</h2></ion-label>
        </ion-item>
    `,
})
class ColouredComponent {}

it('lets pages colour Ionic’s elements by their custom properties', async () => {
    const page = render(app, ColouredComponent);
    const element: HTMLElement = page.location.nativeElement;
    const getColors = (selector: string, property: 'backgroundColor' | 'color'): string[] =>
        [...element.querySelectorAll(selector)].map(part => getComputedStyle(part)[property]);

    // One value for each card: the one with `core-info-card` has to take the page's background as
    // well.
    await expect.poll(() => getColors('ion-card', 'backgroundColor')).toEqual(['rgb(1, 2, 3)', 'rgb(1, 2, 3)']);
    // In the order of the document: the titles of both cards, then the heading in the item.
    await expect
        .poll(() => getColors('ion-card-title, h2', 'color'))
        .toEqual(['rgb(4, 5, 6)', 'rgb(4, 5, 6)', 'rgb(4, 5, 6)']);
    page.destroy();
});
