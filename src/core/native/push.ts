import { makeSingleton } from '@core/singletons/singletons';

/** Messages that a server sends to the phone. */
export abstract class CorePush {
    /** Makes a kind of notifications that the user can set up in Android's settings, or renames it. */
    abstract createChannel(id: string, description: string, importance: number): Promise<void>;
}

export const Push = makeSingleton(CorePush);
