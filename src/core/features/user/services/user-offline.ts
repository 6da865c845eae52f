import { Injectable } from '@angular/core';
import { CoreSites } from '@core/services/sites';
import { makeSingleton } from '@core/singletons/singletons';
import { PREFERENCES_TABLE_NAME, type UserPreferenceRow } from './database/user';

/** Keeps the user's preferences, with the changes that the site doesn't have yet. */
@Injectable({ providedIn: 'root' })
export class CoreUserOfflineProvider {
    /** Rejects when the preference isn't known here. */
    async getPreference(name: string, siteId?: string): Promise<UserPreferenceRow> {
        const db = await CoreSites.getSiteDb(siteId);

        return db.getRecord(PREFERENCES_TABLE_NAME, { name });
    }

    /** @param onlineValue The site's value. Without it, the site keeps the one that is known of it. */
    async setPreference(
        name: string,
        value: string | null,
        onlineValue?: string | null,
        siteId?: string,
    ): Promise<UserPreferenceRow> {
        const db = await CoreSites.getSiteDb(siteId);

        if (onlineValue === undefined) {
            onlineValue = await this.getPreference(name, siteId).then(
                row => row.onlinevalue,
                () => null,
            );
        }

        const row: UserPreferenceRow = { name, value, onlinevalue: onlineValue ?? null };
        await db.insertRecord(PREFERENCES_TABLE_NAME, row);

        return row;
    }
}

export const CoreUserOffline = makeSingleton(CoreUserOfflineProvider);
