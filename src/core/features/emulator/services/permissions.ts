import { Injectable } from '@angular/core';
import { CorePermissions, PermissionStatus } from '@core/native/permissions';

/** A browser asks for the permission by itself when the position or the microphone is requested, so nothing stands in the way before. */
@Injectable({ providedIn: 'root' })
export class PermissionsMock extends CorePermissions {
    async getLocationStatus(): Promise<PermissionStatus> {
        return PermissionStatus.GRANTED;
    }

    async requestLocation(): Promise<void> {
        // Nothing to ask.
    }

    async isLocationEnabled(): Promise<boolean> {
        return true;
    }

    async requestMicrophone(): Promise<PermissionStatus> {
        return PermissionStatus.GRANTED;
    }

    openLocationSettings(): void {
        // A page can't open them.
    }

    openAppSettings(): void {
        // Nor these.
    }
}
