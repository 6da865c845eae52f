import { Injectable } from '@angular/core';
import { CoreSyncBaseProvider } from '@core/classes/base-sync';
import { CoreEvents } from '@core/singletons/events';
import { makeSingleton } from '@core/singletons/singletons';
import { ignoreErrors } from '@core/utils/promises';
import { isRefusedBySite } from '@core/utils/site-refusals';
import { CoreUser } from './user';
import { CoreUserOffline } from './user-offline';

const PREFERENCES = 'preferences';

/** Sends the preferences that the user changed without a connection. */
@Injectable({ providedIn: 'root' })
export class CoreUserSyncProvider extends CoreSyncBaseProvider<string[]> {
    static readonly AUTO_SYNCED = 'core_user_autom_synced';

    protected override componentTranslatableString = 'core.user.preferences';

    constructor() {
        super('CoreUserSync');
    }

    /** @param siteId All signed-in accounts unless given. */
    syncPreferences(siteId?: string): Promise<void> {
        return this.syncOnSites('user preferences', id => this.syncSitePreferences(id), siteId);
    }

    protected syncSitePreferences(siteId: string): Promise<string[]> {
        return (
            this.getOngoingSync(PREFERENCES, siteId) ??
            this.addOngoingSync(PREFERENCES, this.performSync(siteId), siteId)
        );
    }

    private async performSync(siteId: string): Promise<string[]> {
        const warnings: string[] = [];
        const preferences = await CoreUserOffline.getChangedPreferences(siteId);

        for (const { name, value, onlinevalue } of preferences) {
            // What was changed on the site in the meantime stays.
            const siteValue = await CoreUser.getUserPreferenceOnline(name, siteId, true);
            if (siteValue && siteValue !== onlinevalue) {
                await this.settle(name, value, siteValue, siteId);
                continue;
            }

            try {
                await CoreUser.updateUserPreferences([{ type: name, value }], undefined, undefined, siteId);
                await this.settle(name, value, value, siteId);
                await ignoreErrors(CoreUser.invalidateUserPreference(name, siteId));
            } catch (error) {
                if (!isRefusedBySite(error)) {
                    throw error;
                }

                await this.settle(name, value, onlinevalue, siteId);
                this.addOfflineDataDeletedWarning(warnings, name, error);
            }
        }

        await this.setSyncWarnings(PREFERENCES, warnings, siteId);
        await this.setSyncTime(PREFERENCES, siteId);
        if (preferences.length) {
            CoreEvents.trigger(CoreUserSyncProvider.AUTO_SYNCED, { warnings }, siteId);
        }

        return warnings;
    }

    /** Stores what the site has now, unless the user has changed the preference again since. */
    private async settle(name: string, sent: string | null, value: string | null, siteId: string): Promise<void> {
        const row = await CoreUserOffline.getPreference(name, siteId);

        await CoreUserOffline.setPreference(name, row.value === sent ? value : row.value, value, siteId);
    }
}

export const CoreUserSync = makeSingleton(CoreUserSyncProvider);
