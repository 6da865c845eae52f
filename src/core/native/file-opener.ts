import { makeSingleton } from '@core/singletons/singletons';

/** Opens files of the device in another app. Both operations reject when no app takes the file. */
export abstract class CoreFileOpener {
    abstract open(url: string, mimeType: string): Promise<void>;

    /** Lets the user pick the app. */
    abstract openWithDialog(url: string, mimeType: string): Promise<void>;
}

export const FileOpener = makeSingleton(CoreFileOpener);
