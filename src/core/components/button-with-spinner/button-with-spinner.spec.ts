/*
 * Puts a real button into the component through a small host and flips `loading`, checking that
 * the spinner and the button take turns.
 */
import { Component } from '@angular/core';
import { useApp } from '../../../testing/unit/app';
import { findByLabel, render } from '../../../testing/unit/render';
import { CoreButtonWithSpinnerComponent } from './button-with-spinner';

@Component({
    imports: [CoreButtonWithSpinnerComponent],
    template: '<core-button-with-spinner [loading]="loading"><button>Save</button></core-button-with-spinner>',
})
class FormComponent {
    loading = true;
}

describe('CoreButtonWithSpinnerComponent', () => {
    const app = useApp();

    it('shows either its button or a spinner', async () => {
        const form = render(app, FormComponent);
        const element: HTMLElement = form.location.nativeElement;

        // Two full rounds, so that both parts are also seen coming back after having been removed.
        for (const loading of [true, false, true, false]) {
            form.instance.loading = loading;
            form.changeDetectorRef.detectChanges();

            // The part that leaves may stay in the page until its animation ends, so both counts
            // are retried until they hold together.
            await vi.waitFor(() => {
                expect(findByLabel(element, 'Loading')).toHaveLength(loading ? 1 : 0);
                expect(element.querySelectorAll('button')).toHaveLength(loading ? 0 : 1);
            });
        }
        form.destroy();
    });
});
