import type { Observable } from 'rxjs';
import { makeSingleton } from '@core/singletons/singletons';

/** What the phone's own service is told before it sends anything. */
export interface PushOptions {
    android: { sound: boolean; icon: string; iconColor: string };
    ios: { alert: string; badge: boolean; sound: boolean };
    windows: { sound: boolean };
}

/** A message as the phone hands it over. What the server has added is in `additionalData`. */
export interface PushMessage {
    title?: string;
    message?: string;
    image?: string;
    additionalData?: Record<string, unknown>;
}

/** What comes of the phone's service once it has been started. */
export interface PushStreams {
    notification: Observable<PushMessage>;

    /** The id under which a server reaches this installation. */
    registration: Observable<{ registrationId: string }>;
    error: Observable<unknown>;
}

/** Messages that a server sends to the phone. */
export abstract class CorePush {
    /** Begins to receive. Can be repeated with other options. */
    abstract init(options: PushOptions): Promise<PushStreams>;

    /** Makes a kind of notifications that the user can set up in Android's settings, or renames it. */
    abstract createChannel(id: string, description: string, importance: number): Promise<void>;

    /** With it servers encrypt what only this phone may read. Some phones have none. */
    abstract getPublicKey(): Promise<string | null>;
}

export const Push = makeSingleton(CorePush);
