import { makeSingleton } from '@core/singletons/singletons';

/** The picture that covers the app while it starts. */
export abstract class CoreSplashScreen {
    abstract hide(): void;
}

export const SplashScreen = makeSingleton(CoreSplashScreen);
