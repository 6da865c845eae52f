/*
 * Checks that the labels of two buttons, one bound and one fixed, can be found after rendering and
 * after the bound one changes.
 */
import { Component } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { NgZone } from '@core/singletons/angular';
import { useApp } from '../../testing/unit/app';
import { findByLabel, render } from '../../testing/unit/render';
import { CoreUpdateNonReactiveAttributesDirective } from './update-non-reactive-attributes';

@Component({
    imports: [CoreUpdateNonReactiveAttributesDirective, IonButton],
    template: '<ion-button [attr.aria-label]="label" /><ion-button aria-label="Settings" />',
})
class ButtonsComponent {
    label = 'Show';
}

describe('labels of buttons', () => {
    const app = useApp();

    it('stay, and follow what the page says', async () => {
        const page = NgZone.run(() => render(app, ButtonsComponent));
        // Retries until each label is found exactly once. The expected array has two entries, so
        // pass two labels.
        const expectLabels = (...labels: string[]) =>
            vi.waitFor(() =>
                expect(labels.map(label => findByLabel(page.location.nativeElement, label).length)).toEqual([1, 1]),
            );

        await expectLabels('Show', 'Settings');
        // Labels may vanish a moment after they first appear, so they are checked again after a
        // pause.
        await new Promise(resolve => setTimeout(resolve, 100));
        await expectLabels('Show', 'Settings');

        // Changes only the bound label; the fixed one must survive.
        page.instance.label = 'Hide';
        page.changeDetectorRef.detectChanges();
        await expectLabels('Hide', 'Settings');
        page.destroy();
    });
});
