import { Component } from '@angular/core';
import { CoreModalComponent } from '@core/classes/modal-component';
import { BASIC_PARTS } from '@core/components/parts';

/** What the show room opens in a sheet. */
@Component({
    selector: 'core-kit-sheet',
    imports: [BASIC_PARTS],
    template: `
        <h2>A sheet</h2>
        <p>It waits for an answer.</p>
        <ion-button expand="block" [core-action]="() => close('Yes')">Answer</ion-button>
    `,
})
export class CoreKitSheetComponent extends CoreModalComponent<string> {}
