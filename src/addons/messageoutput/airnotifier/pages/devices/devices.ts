import { Component, type OnInit } from '@angular/core';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { FORM_PARTS, LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { Device } from '@core/native/device';
import { CoreDomUtils } from '@core/services/utils/dom';
import { ignoreErrors } from '@core/utils/promises';
import { AddonMessageOutputAirnotifier, type PushDevice } from '../../services/airnotifier';

type ListedDevice = PushDevice & { updating?: boolean };

/** The phones that get the site's notifications. */
@Component({
    selector: 'page-addon-message-output-airnotifier-devices',
    imports: [CoreEmptyBoxComponent, CoreLoadingComponent, FORM_PARTS, LIST_PARTS, PAGE_PARTS],
    templateUrl: './devices.html',
})
export class AddonMessageOutputAirnotifierDevicesPage implements OnInit {
    devices?: ListedDevice[];
    devicesLoaded = false;

    async ngOnInit(): Promise<void> {
        await this.fetchDevices();
    }

    async refreshDevices(refresher?: HTMLIonRefresherElement): Promise<void> {
        await ignoreErrors(AddonMessageOutputAirnotifier.invalidateUserDevices());
        await this.fetchDevices();
        void refresher?.complete();
    }

    async enableDevice(device: ListedDevice, toggle: HTMLIonToggleElement): Promise<void> {
        const enable = toggle.checked;
        device.enable = enable;
        device.updating = true;

        try {
            await AddonMessageOutputAirnotifier.enableDevice(device.id, enable);
            await ignoreErrors(AddonMessageOutputAirnotifier.invalidateUserDevices());
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
            device.enable = !enable;
            // When it fails at once, nothing has changed for the template.
            toggle.checked = !enable;
        } finally {
            device.updating = false;
        }
    }

    protected isCurrent({ uuid }: PushDevice): boolean {
        return !!uuid && uuid === Device.uuid;
    }

    private async fetchDevices(): Promise<void> {
        try {
            this.devices = await AddonMessageOutputAirnotifier.getUserDevices();
        } catch (error) {
            void CoreDomUtils.showErrorModalDefault(error, 'addon.messageoutput_airnotifier.errorgetdevices', true);
        }

        this.devicesLoaded = true;
    }
}
