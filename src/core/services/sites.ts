import { Injectable } from '@angular/core';
import type { CoreDatabaseTable } from '@core/classes/database/database-table';
import { CoreError } from '@core/classes/errors/error';
import { CoreLoginError, type LoginErrorOptions } from '@core/classes/errors/loginerror';
import { CoreSilentError } from '@core/classes/errors/silenterror';
import type { CoreSite } from '@core/classes/site/site';
import {
    ReadingStrategy,
    type SiteConfig,
    type SiteInfo,
    type SitePublicConfig,
    type WSPreSets,
} from '@core/classes/site/types';
import type { SQLiteDB } from '@core/classes/sqlitedb';
import { CoreConstants, type DemoAccount } from '@core/constants';
import { CoreEvents } from '@core/singletons/events';
import { CoreLogger } from '@core/singletons/logger';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { createSiteId } from '@core/site-protocol/site-id';
import type { AsyncInstance } from '@core/utils/async-instance';
import { untilCalm } from '@core/utils/calm';
import { CoreFeatures } from '@core/utils/feature';
import { ignoreErrors } from '@core/utils/promises';
import * as releases from '@core/utils/releases';
import { CoreApp } from './app';
import { CoreCronDelegate } from './cron';
import type { SchemaVersionRow, SiteListRow } from './database/sites';
import { CoreSitesFactory } from './sites-factory';
import { SiteAccounts } from './sites/accounts';
import { isSameAddress } from './sites/addresses';
import { checkRequiredMinimumVersion } from './sites/application';
import * as check from './sites/check';
import * as finder from './sites/finder';
import { refuseOtherSites } from './sites/fixed-sites';
import { CoreSiteInfoCronHandler } from './sites/info-cron';
import { findAccountsOfUrl, findRootUrl } from './sites/lookup';
import { getReadingStrategyPreSets } from './sites/reading-strategy';
import { makeSite } from './sites/rows';
import { CORE_SITE_SCHEMAS, type SiteSchema, SiteSchemas } from './sites/schemas';
import type { SiteSecrets } from './sites/secrets';
import { SiteSession } from './sites/session';
import { getUserToken } from './sites/sign-in';
import { sortSummaries, summarize } from './sites/summaries';
import { SiteTables } from './sites/tables';
import type {
    LogoutOptions,
    SiteCheckResult,
    SiteFinderEntry,
    SiteRedirectData,
    SiteSummary,
    SiteTableOptions,
    SiteUserToken,
    StoredRootUrl,
} from './sites/types';
import * as versions from './sites/versions';

/**
 * Keeps the accounts that the user has signed in to, and knows which of them is in use: the current site.
 * Whoever needs something of a site begins here, with `getSite`.
 */
@Injectable({ providedIn: 'root' })
export class CoreSitesProvider {
    static readonly VALID_VERSION = versions.VERDICTS.VALID_VERSION;
    static readonly ORVELA_APP = versions.VERDICTS.ORVELA_APP;
    static readonly OSTRANE_APP = versions.VERDICTS.OSTRANE_APP;
    static readonly INVALID_VERSION = versions.VERDICTS.INVALID_VERSION;

    /** Set by what can't be unloaded, such as site plug-ins: the app starts anew after the next logout. */
    restartsAfterLogout = false;

    private readonly logger = CoreLogger.getInstance('CoreSitesProvider');
    private readonly tables = new SiteTables(siteId => this.getSiteDb(siteId));
    private readonly schemas = new SiteSchemas(
        async () => {
            await CoreFeatures.register();

            return CoreFeatures.getProvided(CORE_SITE_SCHEMAS).flat();
        },
        this.tables,
        this.logger,
    );
    private readonly accounts = new SiteAccounts(this.schemas, this.logger);
    private readonly session = new SiteSession(this.accounts, this.logger, site => {
        void untilCalm().then(() => {
            void this.getPublicConfigAndCheckApplication(site);
            void ignoreErrors(this.updateSiteInfo(site.getId()));
        });
    });

    // Start.

    /** Opens the table of accounts. Until then, whoever asks for an account waits. */
    initializeDatabase(): Promise<void> {
        return this.accounts.initializeDatabase();
    }

    initialize(): void {
        CoreEvents.on(CoreEvents.SITE_DELETED, ({ siteId }) => void this.tables.destroy(siteId));
        CoreCronDelegate.register(CoreSiteInfoCronHandler.instance);
    }

    /** Makes the account current that was so when the app ended. Runs once; never fails because of the account. */
    restoreSession(): Promise<void> {
        return this.session.restore();
    }

    /** Takes over the current site of installations that kept it in a table of its own. */
    migrateCurrentSiteLegacyTable(): Promise<void> {
        return this.session.migrateLegacyTable();
    }

    // Accounts.

    /** The current site without an id. Rejects when there is no such account. */
    async getSite(siteId?: string): Promise<CoreSite> {
        if (siteId) {
            return this.accounts.getSite(siteId);
        }
        if (!this.session.currentSite) {
            // Whoever still asks for something has been left, and so has the account.
            throw new CoreSilentError('No current site found.');
        }

        return this.session.currentSite;
    }

    /** Reads the account past all caches. The object is the caller's own. */
    getSiteFromDB(siteId: string): Promise<CoreSite> {
        return this.accounts.readSite(siteId);
    }

    /** Without its secrets an account counts as logged out. */
    makeSiteFromSiteListEntry(row: SiteListRow, secrets?: SiteSecrets): CoreSite {
        return makeSite(row, secrets);
    }

    /** The object that all share, with its tables up to date. */
    addSiteFromSiteListEntry(row: SiteListRow): Promise<CoreSite> {
        return this.accounts.getSiteOfRow(row);
    }

    async getSites(ids?: string[]): Promise<SiteSummary[]> {
        const rows = await this.accounts.getRows();

        return rows.filter(({ id }) => !ids || ids.includes(id)).map(summarize);
    }

    /** By site name, then address, then the user's name. */
    async getSortedSites(ids?: string[]): Promise<SiteSummary[]> {
        return sortSummaries(await this.getSites(ids));
    }

    async getSitesIds(): Promise<string[]> {
        return (await this.accounts.getRows()).map(({ id }) => id);
    }

    async getLoggedInSitesIds(): Promise<string[]> {
        return (await this.accounts.getRows()).filter(({ loggedOut }) => !loggedOut).map(({ id }) => id);
    }

    getSitesInstances(): Promise<CoreSite[]> {
        return this.accounts.getSites();
    }

    async hasSites(): Promise<boolean> {
        return (await this.accounts.getRows()).length > 0;
    }

    async getSiteByUrl(siteUrl: string): Promise<CoreSite | undefined> {
        const row = (await this.accounts.getRows()).find(row => isSameAddress(row.siteUrl, siteUrl));

        return row && this.getSite(row.id);
    }

    /** The accounts that a URL belongs to. With `prioritize`, only the current site when it is one of them. */
    getSiteIdsFromUrl(url: string, prioritize?: boolean, username?: string): Promise<string[]> {
        return findAccountsOfUrl(this.accounts, this.session.currentSite, url, prioritize, username);
    }

    /** The account whose root address the URL is, if it is one, and all accounts that the URL belongs to. */
    isStoredRootURL(url: string, username?: string): Promise<StoredRootUrl> {
        return findRootUrl(this.accounts, this.session.currentSite, url, username);
    }

    /** The id of a user's account on a site, stored or not. */
    createSiteID(siteUrl: string, username: string): string {
        return createSiteId(siteUrl, username);
    }

    async getSiteDb(siteId?: string): Promise<SQLiteDB> {
        return (await this.getSite(siteId)).getDb();
    }

    async isFeatureDisabled(name: string, siteId?: string): Promise<boolean> {
        return (await this.getSite(siteId)).isFeatureDisabled(name);
    }

    /** All configuration settings, asked from the site. */
    getSiteConfig(site: CoreSite): Promise<SiteConfig> {
        return site.getConfig(undefined, true);
    }

    /** Asks the site for a token. Rejects with the site's `errorcode` when it refuses the user. */
    async getUserToken(siteUrl: string, username: string, password: string): Promise<SiteUserToken> {
        await refuseOtherSites(siteUrl);

        return getUserToken(siteUrl, username, password);
    }

    /**
     * Stores an account, in place of an older one of the same user, and resolves with its id.
     *
     * @param login False to store it only: the current site stays.
     * @param oauthId The identity provider that the user signed in with.
     */
    async newSite(
        siteUrl: string,
        token: string,
        privateToken = '',
        login = true,
        oauthId?: string | number,
    ): Promise<string> {
        await refuseOtherSites(siteUrl);

        const visitor = CoreSitesFactory.makeSite(undefined, siteUrl, token, undefined, privateToken);
        const info = await visitor.fetchSiteInfo();
        const verdict = this.isValidOrvelaVersion(info);

        if (verdict !== CoreSitesProvider.VALID_VERSION) {
            return this.treatInvalidAppVersion(verdict);
        }

        const site = await this.accounts.add(visitor.getURL(), info, token, privateToken, oauthId);
        const siteId = site.getId();

        if (login || this.isCurrentSite(siteId)) {
            await this.restartForOther(siteId);
            await this.session.enter(siteId);
            await this.login(siteId);
        }

        CoreEvents.trigger(CoreEvents.SITE_ADDED, {}, siteId);

        if (!site.getStoredConfig()) {
            // The site had trouble with it. Without its settings the app shows what the site has switched off.
            void untilCalm().then(() => ignoreErrors(this.updateSiteInfo(siteId)));
        }

        return siteId;
    }

    /** Stores the row of an account, in place of an older one. `newSite` does all that belongs to it. */
    addSite(
        id: string,
        siteUrl: string,
        token: string,
        info?: SiteInfo,
        privateToken = '',
        config?: SiteConfig,
        oauthId?: string | number,
    ): Promise<void> {
        return this.accounts.insertRow({ id, siteUrl, oauthId }, { token, privateToken }, info, config);
    }

    /** The account's tokens after its user signed in again. It is the one that the next start comes back to. */
    async updateSiteToken(siteUrl: string, username: string, token: string, privateToken = ''): Promise<void> {
        const siteId = await this.accounts.findId(siteUrl, username);

        await this.updateSiteTokenBySiteId(siteId, token, privateToken);
        await this.login(siteId);
    }

    updateSiteTokenBySiteId(siteId: string, token: string, privateToken = ''): Promise<void> {
        return this.accounts.setTokens(siteId, token, privateToken);
    }

    /**
     * Asks the site for its information and configuration. Without an answer the stored ones stay, and it resolves.
     * Rejects when the app can't use the site any more.
     */
    async updateSiteInfo(siteId: string): Promise<void> {
        const site = await this.getSite(siteId);
        const siteUrl = site.getURL();
        const info = await ignoreErrors(site.fetchSiteInfo());

        if (!info) {
            return;
        }

        site.setInfo(info);
        const verdict = this.isValidOrvelaVersion(info);

        if (verdict !== CoreSitesProvider.VALID_VERSION) {
            return this.treatInvalidAppVersion(verdict, siteId);
        }

        const config = await ignoreErrors(this.getSiteConfig(site));

        if (config) {
            site.setConfig(config);
        }
        if (this.accounts.isKept(site)) {
            await ignoreErrors(this.accounts.storeInfo(site, siteUrl, info, config));
            CoreEvents.trigger(CoreEvents.SITE_UPDATED, { ...info }, siteId);
        }
    }

    async updateSiteInfoByUrl(siteUrl: string, username: string): Promise<void> {
        await this.updateSiteInfo(await this.accounts.findId(siteUrl, username));
    }

    /** Marks whether the user must sign in again. */
    setSiteLoggedOut(siteId: string, isLoggedOut = true): Promise<void> {
        return this.accounts.setLoggedOut(siteId, isLoggedOut);
    }

    /** Removes the account with everything that the device has of it. */
    async deleteSite(siteId: string): Promise<void> {
        if (this.isCurrentSite(siteId)) {
            void this.logout();
        }

        await this.accounts.delete(siteId);
    }

    // The current site.

    getCurrentSite(): CoreSite | undefined {
        return this.session.currentSite;
    }

    /** Throws when there is none. */
    getRequiredCurrentSite(): CoreSite {
        if (!this.session.currentSite) {
            throw new CoreSilentError('You have to be signed in to a site.');
        }

        return this.session.currentSite;
    }

    /** An empty text when there is none. */
    getCurrentSiteId(): string {
        return this.session.currentSite?.getId() ?? '';
    }

    /** 0 when there is none. */
    getCurrentSiteUserId(): number {
        return this.session.currentSite?.getUserId() ?? 0;
    }

    getCurrentSiteHomeId(): number {
        return this.session.currentSite?.getSiteHomeId() || 1;
    }

    isLoggedIn(): boolean {
        return !!this.session.currentSite && !this.session.currentSite.isLoggedOut();
    }

    isCurrentSite(site?: CoreSite | string): boolean {
        const siteId = typeof site === 'string' ? site : site?.getId();

        return !!siteId && siteId === this.getCurrentSiteId();
    }

    /** Makes an account current. Resolves with false when its user must sign in again. */
    async loadSite(siteId: string, redirectData?: SiteRedirectData): Promise<boolean> {
        await this.restartForOther(siteId, redirectData);

        return this.session.load(siteId, redirectData);
    }

    /** Remembers the account for the next start, and announces that it is in use. */
    login(siteId: string): Promise<void> {
        return this.session.login(siteId);
    }

    logout(options?: LogoutOptions): Promise<void> {
        return this.session.logout(options);
    }

    /** Resolves with whether the app starts anew and goes there by itself: the caller then stops. */
    async logoutForRedirect(siteId: string, redirectData: SiteRedirectData): Promise<boolean> {
        if (!this.session.currentSite) {
            return false;
        }

        if (this.restartsAfterLogout) {
            CoreApp.storeRedirect(siteId, redirectData);
        }

        await this.logout({ isRedirected: true });

        return this.restartsAfterLogout;
    }

    /** What the account before has loaded must not run in the next. Then the app starts anew there, and nobody goes on here. */
    private async restartForOther(siteId: string, redirectData: SiteRedirectData = {}): Promise<void> {
        if (this.restartsAfterLogout && this.session.currentSite && !this.isCurrentSite(siteId)) {
            const isGoingSomewhere = !!redirectData.redirectPath || !!redirectData.urlToOpen;

            await this.logoutForRedirect(siteId, isGoingSomewhere ? redirectData : { redirectPath: 'main' });
            await new Promise(() => undefined);
        }
    }

    /** Rejects when there is none. */
    getStoredCurrentSiteId(): Promise<string> {
        return this.session.getStoredId();
    }

    removeStoredCurrentSite(): Promise<void> {
        return this.session.removeStoredId();
    }

    // Before somebody signs in.

    /** Whether there is a site that the app can use, and how people sign in. Tries the other protocol too. */
    checkSite(siteUrl: string, protocol?: string): Promise<SiteCheckResult> {
        return check.checkSite(siteUrl, protocol);
    }

    checkSiteWithProtocol(siteUrl: string, protocol: string): Promise<SiteCheckResult> {
        return check.checkSiteWithProtocol(siteUrl, protocol);
    }

    /** The error to show for a site that doesn't tell its public configuration. Never fails. */
    treatGetPublicConfigError(siteUrl: string, error: unknown): Promise<CoreLoginError> {
        return check.treatGetPublicConfigError(siteUrl, error);
    }

    /** Without an address it speaks of the current site. */
    createCannotConnectLoginError(siteUrl?: string | null, options: LoginErrorOptions = {}): CoreLoginError {
        const site = siteUrl || this.session.currentSite?.getURL();

        return new CoreLoginError({
            ...options,
            message:
                siteUrl || this.isLoggedIn()
                    ? Translate.instant('core.siteunavailablehelp', { site })
                    : Translate.instant('core.sitenotfoundhelp'),
        });
    }

    /** Like `checkSite` for old sites: asks the address that gives tokens. */
    siteExists(siteUrl: string): Promise<void> {
        return check.siteExists(siteUrl, (url, options) => this.createCannotConnectLoginError(url, options));
    }

    /** What a site tells everybody. */
    getSitePublicConfig(siteUrl: string): Promise<SitePublicConfig> {
        return CoreSitesFactory.makeSite(undefined, siteUrl).getPublicConfig();
    }

    /** Rejects, and tells the user, when the site doesn't accept this app. */
    checkApplication(config?: SitePublicConfig): Promise<void> {
        return this.checkRequiredMinimumVersion(config);
    }

    checkRequiredMinimumVersion(config?: SitePublicConfig): Promise<void> {
        return checkRequiredMinimumVersion(this.session, config);
    }

    /** Never fails: a refusal is between the user and the dialog that tells it. */
    async getPublicConfigAndCheckApplication(site: CoreSite): Promise<void> {
        const check = async (): Promise<void> =>
            this.checkApplication(await site.getPublicConfig({ readingStrategy: ReadingStrategy.ONLY_NETWORK }));

        await ignoreErrors(check());
    }

    findSites(search: string): Promise<SiteFinderEntry[]> {
        return finder.findSites(search);
    }

    hasDefaultImage(entry: SiteFinderEntry): boolean {
        return finder.hasDefaultImage(entry);
    }

    /** The demo account of that short name. */
    getDemoSiteData(name: string): DemoAccount | undefined {
        const accounts = CoreConstants.CONFIG.demo_sites;

        return Object.hasOwn(accounts, name) ? accounts[name] : undefined;
    }

    // Versions.

    isValidOrvelaVersion(info?: SiteInfo): versions.VersionVerdict {
        return versions.judgeVersion(info, this.isOstraneEnabled());
    }

    validateOstraneVersion(info: SiteInfo): versions.VersionVerdict {
        return versions.judgeEdition(info, this.isOstraneEnabled());
    }

    /** Whether this is the enterprise edition of the app. */
    isOstraneEnabled(): boolean {
        return !!CoreConstants.CONFIG.enterprise;
    }

    /** Always rejects. With a site id the account's user must sign in again. */
    async treatInvalidAppVersion(verdict: versions.VersionVerdict, siteId?: string): Promise<never> {
        if (siteId) {
            await this.setSiteLoggedOut(siteId);
        }

        throw versions.createVersionError(verdict);
    }

    /** "4.3.1" of "4.3.1+ (Build: 20240105)". */
    getReleaseNumber(release: string): string | undefined {
        return releases.getReleaseNumber(release);
    }

    /** "4.3" of "4.3.1+ (Build: 20240105)". */
    getMajorReleaseNumber(release: string): string | undefined {
        return releases.getMajorReleaseNumber(release);
    }

    /** A number that grows with the version: 40300 for "4.3.0" and "4.3". */
    convertVersionName(name: string): number {
        return releases.convertVersionName(name);
    }

    // Tables of the accounts.

    /** The table object that all who use the table share. */
    async getSiteTable<Row extends object>(
        tableName: string,
        options: SiteTableOptions = {},
    ): Promise<CoreDatabaseTable<Row>> {
        const siteId = options.siteId ?? this.getCurrentSiteId();

        // An object that belongs to no account must not get into the tables of another.
        if (!siteId) {
            throw new CoreError('No current site found.');
        }

        return this.tables.get<Row>(siteId, tableName, options);
    }

    /** Adds tables to the current site, for site plug-ins. Other features use `CORE_SITE_SCHEMAS`. */
    async registerSiteSchema(schema: SiteSchema): Promise<void> {
        if (this.session.currentSite) {
            await this.schemas.register(schema, this.session.currentSite);
        }
    }

    /** Resolves when the account's database has the tables that features ask for. */
    migrateSiteSchemas(site: CoreSite): Promise<void> {
        return this.schemas.migrate(site);
    }

    applySiteSchemas(site: CoreSite, schemas: Record<string, SiteSchema>): Promise<void> {
        return this.schemas.apply(site, schemas);
    }

    applySiteSchema(site: CoreSite, schema: SiteSchema, oldVersion: number): Promise<void> {
        return this.schemas.applyOne(site, schema, oldVersion);
    }

    /** Which version of each schema the account's database has. */
    getSiteSchemasTable(site: CoreSite): AsyncInstance<CoreDatabaseTable<SchemaVersionRow>> {
        return this.schemas.getVersionsTable(site);
    }

    /** Names of the account's tables that may be emptied to free storage. */
    getSiteTableSchemasToClear(site: CoreSite): string[] {
        return this.schemas.getTablesToClear(site);
    }

    /** The options of a site's `read` that a reading strategy stands for. */
    getReadingStrategyPreSets(strategy?: ReadingStrategy): WSPreSets {
        return getReadingStrategyPreSets(strategy);
    }
}

export const CoreSites = makeSingleton(CoreSitesProvider);
