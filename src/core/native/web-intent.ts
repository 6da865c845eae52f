import { makeSingleton } from '@core/singletons/singletons';

/** Asks other apps of an Android device to do something. */
export abstract class CoreWebIntent {
    /** Shows a URL in an app that can view its type; rejects when there is none. */
    abstract view(url: string, mimeType: string): Promise<void>;
}

export const WebIntent = makeSingleton(CoreWebIntent);
