import { Injectable } from '@angular/core';
import { debounceTime, distinctUntilChanged, filter, fromEvent, map, merge, NEVER, share, skip, startWith } from 'rxjs';
import { CoreKeyboard } from '@core/native/keyboard';

/** A browser's own bars are lower, and each keyboard is higher, in pixels. */
const LOWEST_KEYBOARD = 150;

/** Milliseconds. Whoever taps a button leaves the field first, and nothing may move under the finger. */
const TAP_DURATION = 400;

const TOUCH = matchMedia('(pointer: coarse)');

/** A browser shows and hides the keyboard by itself, with the focus. The window tells of it by getting lower. */
@Injectable({ providedIn: 'root' })
export class KeyboardMock extends CoreKeyboard {
    private room = { width: innerWidth, height: innerHeight };

    private readonly height = merge(
        fromEvent(window, 'resize'),
        fromEvent(document, 'focusout').pipe(debounceTime(TAP_DURATION)),
    ).pipe(
        map(() => this.measure()),
        startWith(0),
        distinctUntilChanged(),
        skip(1),
        share(),
    );

    readonly onShow = this.height.pipe(filter(height => height > 0));
    readonly onHide = this.height.pipe(
        filter(height => !height),
        map(() => undefined),
    );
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

    private measure(): number {
        const isTyping = TOUCH.matches && !!document.activeElement?.matches('input, textarea, [contenteditable]');

        // Without a keyboard, or turned, the window has a new height of its own.
        if (!isTyping || innerWidth !== this.room.width || innerHeight > this.room.height) {
            this.room = { width: innerWidth, height: innerHeight };
        }
        const height = this.room.height - innerHeight;

        return height < LOWEST_KEYBOARD ? 0 : height;
    }
}
