import { HammerGestureConfig } from '@angular/platform-browser';

/** Left, right, up and down. */
const ALL_DIRECTIONS = 30;

/**
 * Recognises swipes in every direction. Whoever binds to the framework's gestures provides it as `HAMMER_GESTURE_CONFIG`,
 * together with the recogniser, which the app itself has no use for.
 */
export class CoreHammerGestureConfig extends HammerGestureConfig {
    override overrides = { swipe: { direction: ALL_DIRECTIONS } };
}
