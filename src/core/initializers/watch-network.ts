import { CoreCronDelegate } from '@core/services/cron';
import { CoreNetwork } from '@core/services/network';
import { CoreUtils } from '@core/services/utils/utils';
import { NgZone } from '@core/singletons/angular';

/** Sends what waits for a connection once there is one, whenever its next turn would be. */
export default function watchNetwork(): void {
    CoreNetwork.onConnectShouldBeStable().subscribe(() =>
        NgZone.run(() => {
            CoreCronDelegate.startNetworkHandlers();
            void CoreUtils.ignoreErrors(CoreCronDelegate.forceSyncExecution());
        }),
    );
}
