import { CoreCronDelegate } from '@core/services/cron';
import { CoreNetwork } from '@core/services/network';
import { NgZone } from '@core/singletons/angular';

/** Sends what waits for a connection once there is one. */
export default function watchNetwork(): void {
    CoreNetwork.onConnectShouldBeStable().subscribe(() => NgZone.run(() => CoreCronDelegate.startNetworkHandlers()));
}
