import { Injectable } from '@angular/core';
import { fromEvent, merge } from 'rxjs';
import { CoreNativeNetwork, CoreNetworkConnection } from '@core/native/network';

/** Browsers on desktops don't tell the kind of the connection: it counts as Wi-Fi, or nothing would download by itself. */
@Injectable({ providedIn: 'root' })
export class NetworkMock extends CoreNativeNetwork {
    readonly onChange = merge(fromEvent(window, 'online'), fromEvent(window, 'offline'));

    getConnection(): CoreNetworkConnection {
        return navigator.onLine ? CoreNetworkConnection.WIFI : CoreNetworkConnection.NONE;
    }
}
