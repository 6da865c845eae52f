import type { AppSchema } from '@core/services/app';
import type { SiteSchema } from '@core/services/sites/schemas';

export const BADGE_TABLE_NAME = 'addon_pushnotifications_badge';
export const PENDING_UNREGISTER_TABLE_NAME = 'addon_pushnotifications_pending_unregister';
export const REGISTERED_DEVICES_TABLE_NAME = 'addon_pushnotifications_registered_devices_1';

/** How much of a feature an account's user hasn't read; under the name "site" of all features. */
export interface PushBadgeRow {
    siteid: string;
    addon: string;
    number: number;
}

/** An account that was deleted while its site could not be told. Its token is in the secure store. */
export interface PendingUnregisterRow {
    siteid: string;
    siteurl: string;

    /** What the site has told of itself, as JSON. */
    info: string;
}

/** This installation as a site has accepted it. */
export interface RegisteredDeviceRow {
    appid: string;
    uuid: string;
    name: string;
    model: string;
    platform: string;
    version: string;
    pushid: string;
    publickey: string;
}

export const APP_SCHEMA: AppSchema = {
    name: 'CorePushNotificationsProvider',
    version: 1,
    tables: [
        {
            name: BADGE_TABLE_NAME,
            columns: [
                { name: 'siteid', type: 'TEXT' },
                { name: 'addon', type: 'TEXT' },
                { name: 'number', type: 'INTEGER' },
            ],
            primaryKeys: ['siteid', 'addon'],
        },
        {
            name: PENDING_UNREGISTER_TABLE_NAME,
            columns: [
                { name: 'siteid', type: 'TEXT', primaryKey: true },
                { name: 'siteurl', type: 'TEXT' },
                { name: 'info', type: 'TEXT' },
            ],
        },
    ],
};

export const SITE_SCHEMA: SiteSchema = {
    name: 'AddonPushNotificationsProvider',
    version: 1,
    tables: [
        {
            name: REGISTERED_DEVICES_TABLE_NAME,
            columns: ['appid', 'uuid', 'name', 'model', 'platform', 'version', 'pushid', 'publickey'].map(name => ({
                name,
                type: 'TEXT' as const,
            })),
            primaryKeys: ['appid', 'uuid'],
        },
    ],
};
