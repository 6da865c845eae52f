/*
 * Lists the user's devices and lets each be switched on or off. The loader reads the list through
 * the airnotifier service and has its cached copy dropped through `forget`. A toggle changes the
 * row at once, then sends the change, and goes back if that fails. After a success the cached list
 * is invalidated, so that a later read doesn't bring back the old state.
 */
import { Component } from '@angular/core';
import { CoreLoader } from '@core/classes/loader/loader';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { FORM_PARTS, LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { Device } from '@core/native/device';
import { CoreDomUtils } from '@core/services/utils/dom';
import { ignoreErrors } from '@core/utils/promises';
import { AddonMessageOutputAirnotifier, type PushDevice } from '../../services/airnotifier';

type ListedDevice = PushDevice & { updating?: boolean };

/** The phones that get the site's notifications. */
@Component({
    selector: 'page-addon-message-output-airnotifier-devices',
    imports: [CoreLoadedComponent, FORM_PARTS, LIST_PARTS, PAGE_PARTS],
    templateUrl: './devices.html',
})
export class AddonMessageOutputAirnotifierDevicesPage {
    devices: ListedDevice[] = [];
    protected readonly loader = new CoreLoader({
        read: async () => {
            const devices = await AddonMessageOutputAirnotifier.getUserDevices();

            // The read hands back a function instead of setting the field, which leaves it to the
            // loader when the list changes.
            return () => (this.devices = devices);
        },
        forget: () => AddonMessageOutputAirnotifier.invalidateUserDevices(),
        errorText: 'addon.messageoutput_airnotifier.errorgetdevices',
    });

    async enableDevice(device: ListedDevice, toggle: HTMLIonToggleElement): Promise<void> {
        const enable = toggle.checked;
        device.enable = enable;
        device.updating = true;

        try {
            await AddonMessageOutputAirnotifier.enableDevice(device.id, enable);
            // A failure here must not reach the catch: the site has already taken the change, and
            // the toggle would go back wrongly.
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
        // Without the first check, a device with no uuid would count as this one wherever
        // `Device.uuid` is just as empty.
        return !!uuid && uuid === Device.uuid;
    }
}
