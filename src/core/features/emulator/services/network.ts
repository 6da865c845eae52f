import { Injectable } from '@angular/core';
import { fromEvent, merge, NEVER } from 'rxjs';
import { CoreNativeNetwork, CoreNetworkConnection } from '@core/native/network';

/** What the browsers of phones tell of the connection. TypeScript doesn't know it. */
interface ConnectionInfo extends EventTarget {
    /** Missing on desktops. */
    type?: string;

    /** The user wants to save data, whatever the connection. */
    saveData?: boolean;
}

/** Where the browser doesn't tell the kind of the connection it counts as Wi-Fi, or nothing would download by itself. */
@Injectable({ providedIn: 'root' })
export class NetworkMock extends CoreNativeNetwork {
    private readonly info = (navigator as { connection?: ConnectionInfo }).connection;

    readonly onChange = merge(
        fromEvent(window, 'online'),
        fromEvent(window, 'offline'),
        this.info ? fromEvent(this.info, 'change') : NEVER,
    );

    getConnection(): CoreNetworkConnection {
        if (!navigator.onLine) {
            return CoreNetworkConnection.NONE;
        }

        return this.info?.type === 'cellular' || this.info?.saveData
            ? CoreNetworkConnection.CELL
            : CoreNetworkConnection.WIFI;
    }

    canTellKind(): boolean {
        return !!this.info?.type;
    }
}
