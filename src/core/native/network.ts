import type { Observable } from 'rxjs';
import { makeSingleton } from '@core/singletons/singletons';

/** Kinds of connections, under the names that phones give them. */
export enum CoreNetworkConnection {
    UNKNOWN = 'unknown',
    ETHERNET = 'ethernet',
    WIFI = 'wifi',
    CELL_2G = '2g',
    CELL_3G = '3g',
    CELL_4G = '4g',
    CELL = 'cellular',
    NONE = 'none',
}

/** What the device knows of its connection. */
export abstract class CoreNativeNetwork {
    /** The connection now. */
    abstract getConnection(): CoreNetworkConnection;

    /** Whether the device can tell Wi-Fi from mobile data. */
    abstract canTellKind(): boolean;

    /** Emits when the connection may have changed. */
    abstract readonly onChange: Observable<unknown>;
}

export const NativeNetwork = makeSingleton(CoreNativeNetwork);
