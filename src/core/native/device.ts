import { makeSingleton } from '@core/singletons/singletons';

/** The device that the app runs on. */
export abstract class CoreDevice {
    /** A desktop browser, and a phone's own one, count as "browser". */
    abstract readonly platform: 'android' | 'ios' | 'browser';

    /** Version of the operating system. */
    abstract readonly version: string;

    /** Empty where the system doesn't tell. */
    abstract readonly manufacturer: string;
    abstract readonly model: string;

    /** Names this installation to servers. Empty in a browser. */
    abstract readonly uuid: string;

    /** Resolves when the native capabilities can be used. */
    abstract ready(): Promise<void>;

    /** Leaves the app. Systems that don't know this do nothing. */
    abstract exitApp(): void;
}

export const Device = makeSingleton(CoreDevice);
