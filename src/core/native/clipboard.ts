import { makeSingleton } from '@core/singletons/singletons';

/** The system's clipboard, as plain text. */
export abstract class CoreClipboard {
    abstract copy(text: string): Promise<void>;
    abstract paste(): Promise<string>;
}

export const Clipboard = makeSingleton(CoreClipboard);
