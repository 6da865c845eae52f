import type { SiteSchema } from '@core/services/sites/schemas';

export const USERS_TABLE_NAME = 'users';
export const PREFERENCES_TABLE_NAME = 'user_preferences';

/** Names and pictures of the people that the user has met, for times without a connection. */
export const SITE_SCHEMA: SiteSchema = {
    name: 'CoreUserProvider',
    version: 1,
    canBeCleared: [USERS_TABLE_NAME],
    tables: [
        {
            name: USERS_TABLE_NAME,
            columns: [
                { name: 'id', type: 'INTEGER', primaryKey: true },
                { name: 'fullname', type: 'TEXT' },
                { name: 'profileimageurl', type: 'TEXT' },
            ],
        },
    ],
};

/** Those that the site doesn't have yet. */
export const CHANGED_PREFERENCES = { table: PREFERENCES_TABLE_NAME, where: 'value IS NOT onlinevalue' };

export const OFFLINE_SITE_SCHEMA: SiteSchema = {
    name: 'CoreUserOfflineProvider',
    version: 1,
    tables: [
        {
            name: PREFERENCES_TABLE_NAME,
            columns: [
                { name: 'name', type: 'TEXT', unique: true, notNull: true },
                { name: 'value', type: 'TEXT' },
                { name: 'onlinevalue', type: 'TEXT' },
            ],
        },
    ],
};

export type StoredUserSummary = {
    id: number;
    fullname: string;
    profileimageurl: string;
};

export type UserPreferenceRow = {
    name: string;

    /** What the user has chosen on this device. */
    value: string | null;

    /** What the site had when it was last asked. It differs from the value while a change waits to be sent. */
    onlinevalue: string | null;
};
