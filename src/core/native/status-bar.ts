import { makeSingleton } from '@core/singletons/singletons';

/** The system's bar with the clock, above the app. */
export abstract class CoreStatusBar {
    /** @param lightText Whether its text is white, for dark colours. */
    abstract setBackgroundColor(color: string, lightText: boolean): void;

    abstract setVisible(visible: boolean): void;
}

export const StatusBar = makeSingleton(CoreStatusBar);
