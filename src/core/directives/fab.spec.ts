/*
 * Shows a button of a set height in a page whose own bottom padding is 16px, and reads that
 * padding back from the computed style. The test waits until room for the button has been added,
 * then hides the button and expects the page as it was before.
 */
import { Component } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFab } from '@ionic/angular/ion-fab';
import { NgZone } from '@core/singletons/angular';
import { useApp } from '../../testing/unit/app';
import { render } from '../../testing/unit/render';
import { CoreFabDirective } from './fab';

@Component({
    imports: [CoreFabDirective, IonContent, IonFab],
    template: `
        <style>
            .padded {
                --padding-bottom: 16px;
            }
        </style>
        <ion-content class="padded">
            <p>
                @if (isShown) {
                    <ion-fab core-fab><div [style.height.px]="height"></div></ion-fab>
                }
            </p>
        </ion-content>
    `,
})
class PageComponent {
    height = 72;
    isShown = true;
}

describe('a floating button', () => {
    const app = useApp();

    // A height of 72 gives 16 + 72 = 88. A height of 0 counts as 56, so the second row gives 16 +
    // 56 = 72.
    it.each([
        [72, '88px'],
        [0, '72px'],
    ])('of a height of %i finds room below the page, and gives it back', async (height, padding) => {
        const page = NgZone.run(() => render(app, PageComponent, { height }));
        const content: HTMLElement = page.location.nativeElement.querySelector('ion-content');
        const getPadding = (): string => getComputedStyle(content).getPropertyValue('--padding-bottom');

        await vi.waitFor(() => expect(getPadding()).toBe(padding));
        expect(content.querySelector(':scope > ion-fab')?.slot).toBe('fixed');

        NgZone.run(() => (page.instance.isShown = false));
        // The checks that follow don't wait, so the padding has to be restored while the directive
        // is being destroyed.
        page.changeDetectorRef.detectChanges();
        expect(getPadding()).toBe('16px');
        expect(content.querySelector('ion-fab')).toBeNull();
        page.destroy();
    });
});
