import { Injectable } from '@angular/core';
import { type Observable, Subject } from 'rxjs';
import { CoreNetworkConnection, NativeNetwork } from '@core/native/network';
import { makeSingleton } from '@core/singletons/singletons';
import { CorePlatform } from './platform';

/** How long a regained connection must last before it counts as stable. */
const SETTLING_TIME = 2000;

/** Tells whether the device is online, and how. */
@Injectable({ providedIn: 'root' })
export class CoreNetworkService {
    private connection = CoreNetworkConnection.UNKNOWN;
    private readonly changes = new Subject<void>();
    private readonly stableConnections = new Subject<void>();
    private settling?: ReturnType<typeof setTimeout>;
    private changedAt = -Infinity;

    /** Begins to follow the device's connection. */
    async initialize(): Promise<void> {
        await CorePlatform.ready();

        this.connection = NativeNetwork.getConnection();
        NativeNetwork.onChange.subscribe(() => this.update(NativeNetwork.getConnection()));
    }

    isOnline(): boolean {
        return this.connection !== CoreNetworkConnection.NONE;
    }

    /** Whether data may be slow or cost money. */
    isNetworkAccessLimited(): boolean {
        return this.isOnline() && !this.isWifi();
    }

    /** Whether the device is online on Wi-Fi, or on a cable. */
    isWifi(): boolean {
        return this.connection === CoreNetworkConnection.WIFI || this.connection === CoreNetworkConnection.ETHERNET;
    }

    /** Whether the device can tell Wi-Fi from mobile data. */
    canTellKind(): boolean {
        return NativeNetwork.canTellKind();
    }

    /** Whether the connection has ended, or become another, within the last milliseconds: requests don't outlive that. */
    hasChanged(milliseconds: number): boolean {
        return performance.now() - this.changedAt < milliseconds;
    }

    /** Emits, maybe outside the zone, when the device goes online or offline, or to another kind of connection. */
    onChange(): Observable<void> {
        return this.changes;
    }

    /**
     * Emits, maybe outside the zone, when the device is online again, or on Wi-Fi instead of mobile data, and has been so for two
     * seconds.
     */
    onConnectShouldBeStable(): Observable<void> {
        return this.stableConnections;
    }

    private update(connection: CoreNetworkConnection): void {
        if (connection === this.connection) {
            return;
        }

        const wasOnline = this.isOnline();
        const wasLimited = this.isNetworkAccessLimited();
        this.connection = connection;
        this.changedAt = performance.now();

        if (!this.isOnline()) {
            clearTimeout(this.settling);
        } else if (!wasOnline || (wasLimited && this.isWifi())) {
            clearTimeout(this.settling);
            this.settling = setTimeout(() => this.stableConnections.next(), SETTLING_TIME);
        }

        this.changes.next();
    }
}

export const CoreNetwork = makeSingleton(CoreNetworkService);
