import { Injectable } from '@angular/core';
import { NEVER } from 'rxjs';
import { CoreKeyboard } from '@core/native/keyboard';

/** A browser shows and hides the keyboard by itself, with the focus. */
@Injectable({ providedIn: 'root' })
export class KeyboardMock extends CoreKeyboard {
    readonly onShow = NEVER;
    readonly onHide = NEVER;
    readonly onWillShow = NEVER;
    readonly onWillHide = NEVER;

    show(): void {
        // It comes with the focus.
    }

    hide(): void {
        if (document.activeElement instanceof HTMLElement) {
            document.activeElement.blur();
        }
    }
}
