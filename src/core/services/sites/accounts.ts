import type { CoreDatabaseTable } from '@core/classes/database/database-table';
import { CoreError } from '@core/classes/errors/error';
import type { CoreSite } from '@core/classes/site/site';
import { deleteUnsentFolder } from '@core/classes/site/storage';
import type { SiteConfig, SiteInfo } from '@core/classes/site/types';
import { createSiteId } from '@core/site-protocol/site-id';
import { CoreApp } from '@core/services/app';
import { openAppTable } from '@core/services/database/open-app-table';
import { APP_SCHEMA, SITES_TABLE_NAME, type SiteListRow } from '@core/services/database/sites';
import { CoreSitesFactory } from '@core/services/sites-factory';
import { CoreEvents } from '@core/singletons/events';
import type { CoreLogger } from '@core/singletons/logger';
import { asyncInstance } from '@core/utils/async-instance';
import { ignoreErrors, timeoutPromise } from '@core/utils/promises';
import { getSiteClock } from '@core/utils/site-clock';
import { isSameAddress } from './addresses';
import { isAllowedByFixedSites } from './fixed-sites';
import { makeSite, serializeInfo } from './rows';
import type { SiteSchemas } from './schemas';
import { deleteSecrets, readSecrets, type SiteSecrets, storeAccessKey, storeTokens } from './secrets';

/** Milliseconds that somebody who signs in waits for the old address of a site. */
const ADDRESS_TIMEOUT = 3000;

/** The stored accounts: their rows, and one site object for each account that was used. */
export class SiteAccounts {
    /** All rows are kept in memory. */
    private readonly table = asyncInstance<CoreDatabaseTable<SiteListRow>>();
    private readonly sites = new Map<string, CoreSite>();
    private readonly creations = new Map<string, Promise<CoreSite>>();
    /** Under way. Nobody gets such an account any more. */
    private readonly deletions = new Map<string, Promise<void>>();
    /** The last change of each account. */
    private readonly changes = new Map<string, Promise<unknown>>();

    constructor(
        private readonly schemas: SiteSchemas,
        private readonly logger: CoreLogger,
    ) {}

    async initializeDatabase(): Promise<void> {
        this.table.setInstance(await openAppTable<SiteListRow>(APP_SCHEMA, SITES_TABLE_NAME));
    }

    async getSite(siteId: string): Promise<CoreSite> {
        if (this.deletions.has(siteId)) {
            throw new CoreError('SiteId not found.');
        }

        return this.findSite(siteId);
    }

    /** The object that stands for the account now, if anybody has used it and nobody deletes it. */
    getUsedSite(siteId: string): CoreSite | undefined {
        return this.deletions.has(siteId) ? undefined : this.sites.get(siteId);
    }

    /** The object is remembered only once its tables exist. All who ask for it meanwhile get the same one. */
    getSiteOfRow(row: SiteListRow): Promise<CoreSite> {
        const site = this.sites.get(row.id);

        if (site) {
            return Promise.resolve(site);
        }

        let creation = this.creations.get(row.id);

        if (!creation) {
            creation = this.createSite(row).finally(() => this.creations.delete(row.id));
            this.creations.set(row.id, creation);
        }

        return creation;
    }

    /** Reads the account past all caches. The object is the caller's own. */
    async readSite(siteId: string): Promise<CoreSite> {
        try {
            const row = await CoreApp.getDB().getRecord<SiteListRow>(SITES_TABLE_NAME, { id: siteId });

            return makeSite(row, await readSecrets(siteId));
        } catch {
            throw new CoreError('SiteId not found');
        }
    }

    /**
     * Finds the user's account, also when the site has moved since it was added.
     *
     * @param userId Tells namesakes apart. With it, the sites of accounts that can be the same one are asked where they are now.
     */
    async findId(siteUrl: string, username: string, userId?: number): Promise<string> {
        const siteId = createSiteId(siteUrl, username);
        const row = (await this.getRows()).find(({ id }) => id === siteId);

        if (row && isSameAddress(row.siteUrl, siteUrl)) {
            return siteId;
        }

        const candidates = (await this.getSites()).filter(
            site => site.getInfo()?.username === username && (!userId || site.getUserId() === userId),
        );
        const findMoved = (): CoreSite | undefined => candidates.find(site => isSameAddress(site.getURL(), siteUrl));

        if (userId && !findMoved()) {
            await Promise.allSettled(
                candidates.map(site => timeoutPromise(site.requestPublicConfig(), ADDRESS_TIMEOUT)),
            );
        }

        // The site of the account with that id has moved. Whoever is at its old address now gets nothing of it.
        const freeId = row ? createSiteId(siteUrl, `${username}/${userId}`) : siteId;

        return findMoved()?.getId() ?? freeId;
    }

    /** Without those that are being deleted. */
    async getRows(): Promise<SiteListRow[]> {
        const rows = await this.table.getMany();

        return rows.filter(({ id }) => !this.deletions.has(id));
    }

    /** The objects of all accounts. One that can't be opened doesn't hide the others. */
    async getSites(): Promise<CoreSite[]> {
        const rows = await this.getRows();
        const sites = await Promise.allSettled(rows.map(row => this.getSiteOfRow(row)));

        return sites.flatMap(result => (result.status === 'fulfilled' ? result.value : []));
    }

    /**
     * Adds a user's account, or puts it in place of the stored one.
     *
     * @param siteUrl The address that the id of a new account is made of.
     */
    async add(
        siteUrl: string,
        info: SiteInfo,
        token: string,
        privateToken: string,
        oauthId?: string | number,
    ): Promise<CoreSite> {
        const siteId = await this.findId(siteUrl, info.username, info.userid);

        return this.change(siteId, async () => {
            const site = CoreSitesFactory.makeSite(siteId, siteUrl, token, info, privateToken);
            site.setOAuthId(oauthId);
            await this.schemas.migrate(site);

            if (siteId !== createSiteId(siteUrl, info.username)) {
                // The answers that the device has lead to the site's old address.
                await site.invalidateWsCache();
            }

            // A site whose policy isn't accepted yet refuses this, but not the user.
            const config = await ignoreErrors(site.getConfig());
            if (config) {
                site.setConfig(config);
            }

            await this.insertRow(
                { id: siteId, siteUrl: site.getURL(), oauthId },
                { token, privateToken },
                info,
                config,
            );

            const olderSite = this.sites.get(siteId);
            if (olderSite) {
                // Requests that are still under way go on with the new token, and don't end the new session.
                Object.assign(olderSite, { token, privateToken });
                olderSite.setLoggedOut(false);
            }
            this.sites.set(siteId, site);

            return site;
        });
    }

    async insertRow(
        { id, siteUrl, oauthId }: Pick<SiteListRow, 'id' | 'siteUrl' | 'oauthId'>,
        { token, privateToken }: SiteSecrets,
        info?: SiteInfo,
        config?: SiteConfig,
    ): Promise<void> {
        await storeTokens(id, token, privateToken);
        await storeAccessKey(id, info?.userprivateaccesskey);
        await this.table.insert({
            id,
            siteUrl,
            info: info ? serializeInfo(info) : null,
            config: config ? JSON.stringify(config) : null,
            loggedOut: 0,
            oauthId: oauthId ?? null,
        });
    }

    async setLoggedOut(siteId: string, isLoggedOut: boolean): Promise<void> {
        const site = await this.getSite(siteId);

        site.setLoggedOut(isLoggedOut);
        await this.table.update({ loggedOut: isLoggedOut ? 1 : 0 }, { id: siteId });
    }

    async setTokens(siteId: string, token: string, privateToken: string): Promise<void> {
        const site = await this.getSite(siteId);

        site.token = token;
        site.privateToken = privateToken;
        site.setLoggedOut(false);

        await storeTokens(siteId, token, privateToken);
        await this.table.update({ loggedOut: 0 }, { id: siteId });
    }

    /** Whether the object still stands for its account, which may be gone, or have been added again. */
    isKept(site: CoreSite): boolean {
        return this.getUsedSite(site.getId()) === site;
    }

    /**
     * Without a configuration the stored one stays.
     *
     * @param siteUrl Where the site has just answered. It can have moved: the next start must not begin at its old address.
     */
    async storeInfo(site: CoreSite, siteUrl: string, info: SiteInfo, config?: SiteConfig): Promise<void> {
        const id = site.getId();

        await storeAccessKey(id, info.userprivateaccesskey);
        await this.table.update(
            {
                info: serializeInfo(info),
                loggedOut: site.isLoggedOut() ? 1 : 0,
                ...(config && { config: JSON.stringify(config) }),
                ...((await isAllowedByFixedSites(siteUrl)) && { siteUrl }),
            },
            { id },
        );
    }

    /** Deletes the account's database, secrets, row and files, and announces it. */
    delete(siteId: string): Promise<void> {
        let deletion = this.deletions.get(siteId);

        if (!deletion) {
            this.logger.debug(`Delete site ${siteId}`);

            deletion = this.change(siteId, async () => {
                try {
                    await this.deleteAllOf(await this.findSiteToDelete(siteId));
                } finally {
                    this.deletions.delete(siteId);
                }
            });
            this.deletions.set(siteId, deletion);
        }

        return deletion;
    }

    /** Adds and deletes an account one after the other: a deletion would take the new one's tables along. */
    private change<Result>(siteId: string, work: () => Promise<Result>): Promise<Result> {
        const change = ignoreErrors(this.changes.get(siteId)).then(work);
        this.changes.set(siteId, change);

        return change;
    }

    private async findSite(siteId: string): Promise<CoreSite> {
        const site = this.sites.get(siteId);

        if (site) {
            return site;
        }

        const row = await ignoreErrors(this.table.getOneByPrimaryKey({ id: siteId }));

        if (!row) {
            throw new CoreError('SiteId not found.');
        }

        try {
            return await this.getSiteOfRow(row);
        } catch (error) {
            this.logger.error(`The account ${siteId} can't be used`, error);

            throw new CoreError('Site database installation or update failed.');
        }
    }

    /** An account whose tables can't be opened must go, too: its user could never sign in again. */
    private async findSiteToDelete(siteId: string): Promise<CoreSite> {
        try {
            return await this.findSite(siteId);
        } catch (error) {
            const [row] = await this.table.getMany({ id: siteId });

            if (!row) {
                throw error;
            }

            return makeSite(row, await ignoreErrors(readSecrets(siteId)));
        }
    }

    private async createSite(row: SiteListRow): Promise<CoreSite> {
        const site = makeSite(row, await readSecrets(row.id));
        await this.schemas.migrate(site);

        // The user may have signed in to the same account meanwhile.
        const newerSite = this.sites.get(row.id);
        if (newerSite) {
            return newerSite;
        }

        this.sites.set(row.id, site);

        return site;
    }

    private async deleteAllOf(site: CoreSite): Promise<void> {
        const siteId = site.getId();

        await site.deleteDB();
        this.sites.delete(siteId);
        await ignoreErrors(this.table.deleteByPrimaryKey({ id: siteId }));
        await ignoreErrors(deleteSecrets(siteId));
        if (!(await this.getRows()).some(({ siteUrl }) => getSiteClock(siteUrl) === site.clock)) {
            site.clock.forget();
        }
        await site.deleteFolder();
        await deleteUnsentFolder(siteId);

        CoreEvents.trigger(CoreEvents.SITE_DELETED, site, siteId);
    }
}
