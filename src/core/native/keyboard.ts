/*
 * Declares four event streams and two commands for the keyboard as an abstract class, which
 * callers reach through the exported singleton.
 */
import type { Observable } from 'rxjs';
import { makeSingleton } from '@core/singletons/singletons';

/** The on-screen keyboard. */
export abstract class CoreKeyboard {
    /** Emits the keyboard's height in pixels. */
    abstract readonly onShow: Observable<number>;
    /**
     * Carries no height, unlike onShow.
     */
    abstract readonly onHide: Observable<void>;
    abstract readonly onWillShow: Observable<void>;
    abstract readonly onWillHide: Observable<void>;

    abstract show(): void;
    abstract hide(): void;
}

export const Keyboard = makeSingleton(CoreKeyboard);
