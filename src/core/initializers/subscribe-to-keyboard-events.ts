/*
 * Forwards four keyboard events to CoreApp, each inside Angular's zone so that change detection
 * notices what the handlers change.
 */
import { Keyboard } from '@core/native/keyboard';
import { CoreApp } from '@core/services/app';
import { NgZone } from '@core/singletons/angular';

export default function subscribeToKeyboardEvents(): void {
    // Only this event passes a value on, the height in pixels.
    Keyboard.onShow.subscribe(height => NgZone.run(() => CoreApp.onKeyboardShow(height)));
    Keyboard.onHide.subscribe(() => NgZone.run(() => CoreApp.onKeyboardHide()));
    Keyboard.onWillShow.subscribe(() => NgZone.run(() => CoreApp.onKeyboardWillShow()));
    Keyboard.onWillHide.subscribe(() => NgZone.run(() => CoreApp.onKeyboardWillHide()));
}
