/*
 * Opens a real sheet and presses one of its two buttons, to check that a text resolves the
 * promise, an error rejects it, and the modal is gone afterwards.
 */
import { Component } from '@angular/core';
import { CoreModalComponent } from '@core/classes/modal-component';
import { useApp } from '../../testing/unit/app';
import { CoreModals } from './modals';

@Component({
    template: `
        <button (click)="close('an answer')">Answer</button>
        <button (click)="close(failure)">Fail</button>
    `,
})
class QuestionComponent extends CoreModalComponent<string> {
    failure = new Error('No answer');
}

describe('CoreModals', () => {
    useApp();

    it.each([
        { button: 0, outcome: 'an answer' },
        { button: 1, outcome: new Error('No answer') },
    ])('closes a sheet with its outcome: $outcome', async ({ button, outcome }) => {
        // The rejection becomes a plain value, so both cases can be compared in the same way.
        const result = CoreModals.openSheet(QuestionComponent).catch(error => error);
        await vi.waitFor(() =>
            expect(document.querySelectorAll('ion-modal:not(.overlay-hidden) button')).toHaveLength(2),
        );

        document.querySelectorAll<HTMLElement>('ion-modal:not(.overlay-hidden) button')[button].click();
        expect(await result).toEqual(outcome);
        // The result arrives only after the dismissal, so no waiting is needed here.
        expect(document.querySelector('ion-modal')).toBeNull();
    });
});
