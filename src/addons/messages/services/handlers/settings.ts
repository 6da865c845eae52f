/*
 * Adds an entry for messages to the settings of an account. It is enabled only while there is a
 * current site with messaging switched on, and its data points to the page in PAGE_NAME.
 */
import { Injectable } from '@angular/core';
import type { SettingsHandler, SettingsHandlerData } from '@core/features/settings/services/settings-delegate';
import { CoreSites } from '@core/services/sites';
import { makeSingleton } from '@core/singletons/singletons';

/** Leads from the preferences of an account to those of messages. */
@Injectable({ providedIn: 'root' })
export class AddonMessagesSettingsHandlerService implements SettingsHandler {
    static readonly PAGE_NAME = 'messages';

    readonly name = 'AddonMessages';
    readonly priority = 600;

    async isEnabled(): Promise<boolean> {
        // Without a current site the optional chain gives undefined, which becomes false.
        return !!CoreSites.getCurrentSite()?.canUseAdvancedFeature('messaging');
    }

    getDisplayData(): SettingsHandlerData {
        return {
            icon: 'fas-comments',
            title: 'addon.messages.messages',
            page: AddonMessagesSettingsHandlerService.PAGE_NAME,
            class: 'addon-messages-settings-handler',
        };
    }
}

export const AddonMessagesSettingsHandler = makeSingleton(AddonMessagesSettingsHandlerService);
