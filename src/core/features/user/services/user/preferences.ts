import { CoreSite } from '@core/classes/site/site';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { ignoreErrors } from '@core/utils/promises';
import { waitBriefly } from '@core/utils/wait-briefly';
import { CoreUserOffline } from '../user-offline';

export interface PreferenceToSet {
    type: string;

    /** Nothing unsets the preference. */
    value?: string | null;
}

/** What is known here when the site can't be asked, or takes long: no page waits for the order of its list. */
export async function getUserPreference(name: string, siteId: string, cacheKey: string): Promise<string | null> {
    const row = await ignoreErrors(CoreUserOffline.getPreference(name, siteId));
    if (row && !CoreNetwork.isOnline()) {
        return row.value;
    }

    const value = await waitBriefly(readNewest(name, siteId, cacheKey, row?.value), await CoreSites.getSite(siteId));

    return value === undefined ? (row?.value ?? null) : value;
}

/** Which of the two wins: a change made here, or one made on the site since. */
async function readNewest(
    name: string,
    siteId: string,
    cacheKey: string,
    known?: string | null,
): Promise<string | null> {
    const onlineValue = await getUserPreferenceOnline(name, siteId, cacheKey);
    const row = await ignoreErrors(CoreUserOffline.getPreference(name, siteId));
    if (row && row.value !== known && row.value !== onlineValue) {
        // The user has chosen it while the site took long, and the answer is older.
        const site = await CoreSites.getSite(siteId);
        await site.invalidateWsCacheForKey(cacheKey);

        return row.value;
    }
    if (row && row.value !== row.onlinevalue && row.onlinevalue === onlineValue) {
        return row.value;
    }
    if (!onlineValue) {
        return null;
    }

    await ignoreErrors(CoreUserOffline.setPreference(name, onlineValue, onlineValue, siteId));

    return onlineValue;
}

export async function getUserPreferenceOnline(
    name: string,
    siteId: string | undefined,
    cacheKey: string,
    ignoreCache = false,
): Promise<string | null> {
    const site = await CoreSites.getSite(siteId);
    const { preferences } = await site.read<{ preferences: { value: string | null }[] }>(
        'core_user_get_user_preferences',
        { name },
        {
            cacheKey,
            updateFrequency: CoreSite.FREQUENCY_SOMETIMES,
            isSecondary: true,
            ...(ignoreCache ? { getFromCache: false, emergencyCache: false } : undefined),
        },
    );

    return preferences[0]?.value ?? null;
}

export async function updateUserPreferences(
    preferences: PreferenceToSet[],
    disableNotifications?: boolean,
    userId?: number,
    siteId?: string,
): Promise<void> {
    const site = await CoreSites.getSite(siteId);

    await site.write(
        'core_user_update_user_preferences',
        {
            userid: userId ?? site.getUserId(),
            preferences,
            ...(disableNotifications === undefined ? undefined : { emailstop: disableNotifications ? 1 : 0 }),
        },
        { responseExpected: false },
    );
}
