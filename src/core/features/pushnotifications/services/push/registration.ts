/*
 * Registers this installation with a site, removes it again, and keeps two records of that. The
 * site's own table holds what the site last accepted, and comparing it with the present data
 * decides which calls are needed. The app-wide pending table, with a token in the secure store,
 * holds removals that did not get through. `register` may remove first, then adds, stores the row
 * and drops any pending removal; `retryUnregisters` rebuilds the sites from the pending rows and
 * goes through `unregister` again. A push id must have been set before `register` is called.
 */
import type { CoreDatabaseTable } from '@core/classes/database/database-table';
import { CoreDatabaseCachingStrategy } from '@core/classes/database/database-table-proxy';
import { CoreError } from '@core/classes/errors/error';
import type { CoreSite } from '@core/classes/site/site';
import type { SiteInfo } from '@core/classes/site/types';
import { CoreConstants } from '@core/constants';
import { Device } from '@core/native/device';
import { Push } from '@core/native/push';
import { SecureStore } from '@core/native/secure-store';
import { CorePlatform } from '@core/services/platform';
import { CoreSites } from '@core/services/sites';
import { CoreSitesFactory } from '@core/services/sites-factory';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreEvents } from '@core/singletons/events';
import { isExpiredTokenError, isRefusedBySite } from '@core/utils/site-refusals';
import { ignoreErrors } from '@core/utils/promises';
import {
    type PendingUnregisterRow,
    REGISTERED_DEVICES_TABLE_NAME,
    type RegisteredDeviceRow,
} from '../database/pushnotifications';

/** This installation, for a site. */
export type RegisterData = Omit<RegisteredDeviceRow, 'publickey'>;

/**
 * `register` looks at `updatePublicKey` only when no full registration is due, since that one
 * sends the key too.
 */
export interface RegisterActions {
    register: boolean;
    unregister: boolean;
    updatePublicKey: boolean;
}

type DeviceData = RegisterData & { publickey?: string };
type PendingTable = Pick<CoreDatabaseTable<PendingUnregisterRow>, 'getMany' | 'insert' | 'deleteByPrimaryKey'>;

/** Tells sites where this phone can be reached, and takes it back when an account goes. */
export class PushRegistration {
    /** Names this installation to those who send. The phone's service gives a new one with each start. */
    pushId?: string;

    constructor(private readonly pending: PendingTable) {}

    getRequiredRegisterData(): RegisterData {
        // Thrown before a site is contacted, so a caller that comes too early changes nothing.
        if (!this.pushId) {
            throw new CoreError('Cannot get register data because pushID is not set.');
        }

        return {
            appid: CoreConstants.CONFIG.app_id,
            name: Device.manufacturer,
            model: Device.model,
            platform: `${Device.platform}-fcm`,
            version: Device.version,
            pushid: this.pushId,
            uuid: Device.uuid,
        };
    }

    async getPublicKey(): Promise<string | undefined> {
        return CorePlatform.isMobile() ? ((await Push.getPublicKey()) ?? undefined) : undefined;
    }

    async getActions(data: DeviceData, site: CoreSite, forceUnregister = false): Promise<RegisterActions> {
        // Skips the comparison with the stored row; adding sends the key along, so no separate
        // update is needed.
        if (forceUnregister) {
            return { register: true, unregister: true, updatePublicKey: false };
        }

        const { appid, uuid, name, model, platform, version, pushid, publickey } = data;
        // The version and the push id are left out of the search because they may change on the
        // same device. A table that can't be read counts as an empty one, which leads to a full
        // registration.
        const [row] = await ignoreErrors(
            getDevicesTable(site).then(table => table.getMany({ appid, uuid, name, model, platform })),
            [],
        );
        const isStored = row?.version === version && row.pushid === pushid;

        // With a row for push id `first`, the id `second` gives only `register`: the site is told
        // the new id without a removal. Without a row both `unregister` and `register` are set.
        // With an equal row, only a new key is sent.
        return {
            register: !isStored,
            unregister: !row,
            updatePublicKey: isStored && !!publickey && publickey !== row.publickey,
        };
    }

    async register(siteId?: string, forceUnregister?: boolean): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        // Rejects here if there is no push id, before anything is removed from the site.
        const data: DeviceData = { ...this.getRequiredRegisterData(), publickey: await this.getPublicKey() };
        const actions = await this.getActions(data, site, forceUnregister);

        if (actions.unregister) {
            // The site may not know the device at all.
            await ignoreErrors(this.unregister(site));
        }
        if (actions.register) {
            await site.write('core_user_add_user_device', data);
        } else if (actions.updatePublicKey) {
            await this.updatePublicKey(site, data);
        } else {
            return;
        }

        // Reached only when the site's call has gone through. After a failure the new data stays
        // unwritten, so the next call finds a difference and asks again.
        const table = await getDevicesTable(site);
        // A missing key is stored as empty text; a key that turns up later differs from it and is
        // sent as an update.
        await table.insert({ ...data, publickey: data.publickey ?? '' });

        if (actions.register) {
            // A removal that still waits would take back what the site has just accepted.
            await ignoreErrors(this.forgetPending(site.getId()));
            CoreEvents.trigger(CoreEvents.DEVICE_REGISTERED_IN_ORVELA, {}, site.getId());
        }
    }

    async updatePublicKey(site: CoreSite, { uuid, appid, publickey }: DeviceData): Promise<unknown> {
        // Without a key the site isn't called at all.
        return publickey
            ? site.write('core_user_update_user_device_public_key', { uuid, appid, publickey })
            : undefined;
    }

    /** Resolves also when the site can't be reached: then it is told later. */
    async unregister(site?: CoreSite): Promise<void> {
        if (!site || !CorePlatform.isMobile()) {
            throw new CoreError('Cannot unregister device');
        }

        const device = { appid: CoreConstants.CONFIG.app_id, uuid: Device.uuid };
        let isRemoved: boolean;

        try {
            isRemoved = (await site.write<{ removed: boolean }>('core_user_remove_user_device', device)).removed;
        } catch (error) {
            // A refusal or an expired token would meet the same answer later, so only other
            // failures, such as a lost connection, are put off.
            if (!isRefusedBySite(error) && !isExpiredTokenError(error)) {
                await this.postpone(site);

                return;
            }
            // Gives up the waiting removal only if it uses the token that was just refused. A
            // retry carries the stored token and therefore ends here, while one that waits with
            // another token may still succeed.
            if ((await SecureStore.get(getTokenKey(site.getId()))) === site.getToken()) {
                await ignoreErrors(this.forgetPending(site.getId()));
            }

            throw error;
        }

        // The site answered but removed nothing: the stored row and a waiting removal both stay.
        if (!isRemoved) {
            throw new CoreError('Cannot unregister device');
        }

        // The site has already let the device go, so a failure to tidy up on this side doesn't
        // make the call reject.
        await Promise.allSettled([
            getDevicesTable(site).then(table => table.delete(device)),
            this.forgetPending(site.getId()),
        ]);
    }

    /** Tells the sites that could not be reached before. */
    async retryUnregisters(siteId?: string): Promise<void> {
        const rows = await this.pending.getMany(siteId ? { siteid: siteId } : undefined);

        // The removals run side by side. One that rejects makes the whole call reject, but the
        // others still run on.
        await Promise.all(
            rows.map(async ({ siteid, siteurl, info }) => {
                // The account may be gone from the device by now, so a site is put together from
                // the row and the stored token.
                const token = await SecureStore.get(getTokenKey(siteid));
                const siteInfo = CoreTextUtils.parseJSON<SiteInfo | undefined>(info, undefined);

                await this.unregister(CoreSitesFactory.makeSite(siteid, siteurl, token, siteInfo));
            }),
        );
    }

    private async postpone(site: CoreSite): Promise<void> {
        // The key to the user's files is a secret.
        const { userprivateaccesskey: _, ...info } = site.getInfo() ?? {};

        // The token is written before the row: if this fails, no row is left that would be retried
        // without it.
        await SecureStore.set(getTokenKey(site.getId()), site.getToken() ?? '');
        await this.pending.insert({ siteid: site.getId(), siteurl: site.getURL(), info: JSON.stringify(info) });
    }

    private async forgetPending(siteid: string): Promise<void> {
        // The row goes first, because it is what starts a retry; a token left behind by a failed
        // second step starts nothing.
        await this.pending.deleteByPrimaryKey({ siteid });
        await SecureStore.delete(getTokenKey(siteid));
    }
}

/** Not one of the account's own keys, which go with it. */
const getTokenKey = (siteId: string): string => `unregister:${siteId}`;

/**
 * One row for each app and device, read from the database each time instead of from a cache.
 */
function getDevicesTable(site: CoreSite): Promise<CoreDatabaseTable<RegisteredDeviceRow>> {
    return CoreSites.getSiteTable<RegisteredDeviceRow>(REGISTERED_DEVICES_TABLE_NAME, {
        siteId: site.getId(),
        config: { cachingStrategy: CoreDatabaseCachingStrategy.None },
        primaryKeyColumns: ['appid', 'uuid'],
    });
}
