/*
 * Adds an entry to the settings on iOS that opens the shared files for tidying up.
 */
import { Injectable } from '@angular/core';
import type { SettingsHandler, SettingsHandlerData } from '@core/features/settings/services/settings-delegate';
import { CorePlatform } from '@core/services/platform';
import { makeSingleton } from '@core/singletons/singletons';
import { SHAREDFILES_PAGE_NAME } from '../../constants';

@Injectable({ providedIn: 'root' })
export class CoreSharedFilesSettingsHandlerService implements SettingsHandler {
    readonly name = 'CoreSharedFiles';
    readonly priority = 200;

    async isEnabled(): Promise<boolean> {
        return CorePlatform.isIOS();
    }

    getDisplayData(): SettingsHandlerData {
        // The page ends in 'root' to fill the ':hash' part of the list's route. Both parameters
        // are read by the list page, which turns hideSitePicker into showSitePicker = false. The
        // title is a key for translation, not a text.
        return {
            icon: 'fas-folder',
            title: 'core.sharedfiles.sharedfiles',
            page: `${SHAREDFILES_PAGE_NAME}/list/root`,
            params: { manage: true, hideSitePicker: true },
            class: 'core-sharedfiles-settings-handler',
        };
    }
}

export const CoreSharedFilesSettingsHandler = makeSingleton(CoreSharedFilesSettingsHandlerService);
