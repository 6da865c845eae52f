import { CoreCronDelegate } from '@core/services/cron';
import { CoreNetwork } from '@core/services/network';
import { NgZone } from '@core/singletons/angular';
import { ignoreErrors } from '@core/utils/promises';

/** Sends what waits for a connection once there is one, whenever its next turn would be. */
export default function watchNetwork(): void {
    CoreNetwork.onConnectShouldBeStable().subscribe(() => NgZone.run(() => void ignoreErrors(synchronize())));
}

async function synchronize(): Promise<void> {
    CoreCronDelegate.startNetworkHandlers();
    if (!(await CoreCronDelegate.isWaitingForWifi())) {
        await CoreCronDelegate.forceSyncExecution();
    }
}
