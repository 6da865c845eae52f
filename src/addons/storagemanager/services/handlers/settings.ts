/*
 * Describes the entry in the settings that opens the list of downloads. The singleton at the end
 * is what the feature's setup registers.
 */
import { Injectable } from '@angular/core';
import type { SettingsHandler, SettingsHandlerData } from '@core/features/settings/services/settings-delegate';
import { makeSingleton } from '@core/singletons/singletons';

/** Leads from the preferences to what is downloaded. */
@Injectable({ providedIn: 'root' })
export class AddonStorageManagerSettingsHandlerService implements SettingsHandler {
    /**
     * Serves as the route's path too. The page that lists the courses writes the same word out
     * when it opens one, so both must change together.
     */
    static readonly PAGE_NAME = 'storage';

    readonly name = 'AddonStorageManager';
    readonly priority = 400;

    async isEnabled(): Promise<boolean> {
        return true;
    }

    getDisplayData(): SettingsHandlerData {
        return {
            icon: 'fas-box-archive',
            title: 'addon.storagemanager.managedownloads',
            page: AddonStorageManagerSettingsHandlerService.PAGE_NAME,
            class: 'addon-storagemanager-settings-handler',
        };
    }
}

export const AddonStorageManagerSettingsHandler = makeSingleton(AddonStorageManagerSettingsHandlerService);
