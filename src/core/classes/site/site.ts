import type { Observable } from 'rxjs';
import { firstValueFrom } from 'rxjs';
import type { InAppBrowserObject } from '@core/native/in-app-browser';
import type { LastViewedRow } from '@core/services/database/sites';
import { CoreDB } from '@core/services/db';
import type { OpenBrowserOptions, OpenInAppOptions } from '@core/services/utils/utils/browser';
import { CoreUrlUtils } from '@core/services/utils/url';
import { CoreWS } from '@core/services/ws';
import { createInvalidResponseError } from '@core/services/ws/errors';
import type { WSUploadOptions, WSUploadResult } from '@core/services/ws/types';
import { arrayToObject } from '@core/utils/lists';
import { getSiteClock, type SiteClock } from '@core/utils/site-clock';
import { CoreError } from '../errors/error';
import type { SQLiteDB } from '../sqlitedb';
import { AutoLogin } from './autologin';
import { type AnswerEdit, inPlace, SiteCache } from './cache';
import { SITE_INFO_FUNCTION } from './calls';
import { SiteConfiguration } from './configuration';
import { DisabledFeatures } from './disabled-features';
import { SiteFiles } from './files';
import { getExpirationDelay, getUpdateFrequencies, UPDATE_FREQUENCY } from './freshness';
import { canUseAdvancedFeature, getSiteName } from './identity';
import { SiteLocalTables } from './local-tables';
import { SiteRequests } from './requests';
import { deleteSiteFolder, getSpaceUsage } from './storage';
import type { ReadingStrategy, SiteConfig, SiteInfo, SitePublicConfig, WSPreSets } from './types';
import * as versions from './versions';

/**
 * A user's account on a site: its identity, the site's capabilities, and the calls to the site.
 *
 * Features call `read` and `write`. Each caller receives its own copy of the response and may change it. Responses are
 * cached on the device: a feature names them with `cacheKey`, and calls `invalidateWsCacheForKey` when the data has
 * changed on the site. `CoreSites` creates and hands out these objects.
 *
 * An object without an id stands for a site where nobody has signed in yet. It stores nothing on the device.
 */
export class CoreSite {
    // How long a cached response stays fresh.
    /** Minutes: the default. */
    static readonly FREQUENCY_USUALLY = UPDATE_FREQUENCY.USUALLY;
    static readonly FREQUENCY_OFTEN = UPDATE_FREQUENCY.OFTEN;
    static readonly FREQUENCY_SOMETIMES = UPDATE_FREQUENCY.SOMETIMES;
    /** Half a day. */
    static readonly FREQUENCY_RARELY = UPDATE_FREQUENCY.RARELY;

    /** The oldest release that the app can use. */
    static readonly MINIMUM_ORVELA_VERSION = '3.5';
    static readonly ORVELA_RELEASES = versions.ORVELA_RELEASES;

    /** Empty for an object without an account. */
    readonly id: string;
    siteUrl: string;
    infos?: SiteInfo;
    /** The site can't store some characters, such as emoji: they are left out of what is sent. */
    cleanUnicode = false;

    /** Lifetimes of cached responses, in milliseconds, by update frequency. */
    readonly UPDATE_FREQUENCIES = getUpdateFrequencies();

    /** Missing without an account, and after its deletion. */
    db?: SQLiteDB;
    private oauthId?: string | number;
    private readonly cache = new SiteCache(this);
    private readonly requests = new SiteRequests(this, this.cache);
    private readonly localTables = new SiteLocalTables(this);
    private readonly configuration = new SiteConfiguration(this, this.requests);
    private readonly disabledFeatures = new DisabledFeatures();
    private readonly files = new SiteFiles(this);
    private readonly autoLogin = new AutoLogin(this);

    constructor(
        id: string | undefined,
        siteUrl: string,
        public token?: string,
        infos?: SiteInfo,
        public privateToken?: string,
        public config?: SiteConfig,
        private loggedOut = false,
    ) {
        this.id = id ?? '';
        this.siteUrl = CoreUrlUtils.removeUrlParams(siteUrl);
        this.setInfo(infos);

        if (this.id) {
            this.initDB();
        }
    }

    // Identity.

    getId(): string {
        return this.id;
    }

    /** Without parameters; with or without a final slash. */
    getURL(): string {
        return this.siteUrl;
    }

    /** What time it is on the site, whatever the device's clock says. */
    get clock(): SiteClock {
        return getSiteClock(this.siteUrl);
    }

    getToken(): string | undefined {
        return this.token;
    }

    getInfo(): SiteInfo | undefined {
        return this.infos;
    }

    /** 0 until a user has signed in. */
    getUserId(): number {
        return this.infos?.userid ?? 0;
    }

    /** The course that is the site's home. */
    getSiteHomeId(): number {
        return this.infos?.siteid || 1;
    }

    /** An empty text when it isn't known. */
    getSiteName(): Promise<string> {
        return getSiteName(this.infos);
    }

    setInfo(infos?: SiteInfo): void {
        this.infos = infos;

        if (infos?.functions) {
            infos.functionsByName = arrayToObject(infos.functions, 'name');
        }
    }

    /** Requests the information about the site and the user. Pass the result to `setInfo`. */
    async fetchSiteInfo(): Promise<SiteInfo> {
        this.cleanUnicode = false;

        const info = await this.read<SiteInfo>(
            SITE_INFO_FUNCTION,
            {},
            { getFromCache: false, saveToCache: false, skipQueue: true },
        );

        if (!info.userid) {
            // An incomplete response would make the site look unsupported, and sign the user out.
            throw await createInvalidResponseError(this.siteUrl, SITE_INFO_FUNCTION);
        }

        return info;
    }

    /** Whether the user must sign in again. */
    isLoggedOut(): boolean {
        return this.loggedOut;
    }

    /** Changes this object only. `CoreSites.setSiteLoggedOut` stores it too. */
    setLoggedOut(loggedOut: boolean): void {
        this.loggedOut = loggedOut;
    }

    /** Whether the user signed in with an account of another provider. */
    isOAuth(): boolean {
        return !!this.oauthId;
    }

    setOAuthId(oauthId?: string | number): void {
        this.oauthId = oauthId;
    }

    // What the site offers.

    /** Whether the site offers a function to the app. */
    wsAvailable(name: string): boolean {
        return Object.hasOwn(this.infos?.functionsByName ?? {}, name);
    }

    /** Whether a part of the site, such as "messaging", is switched on. */
    canUseAdvancedFeature(featureName: string, whenUndefined = true): boolean {
        return canUseAdvancedFeature(this.infos, featureName, whenUndefined);
    }

    canDownloadFiles(): boolean {
        return Number(this.infos?.downloadfiles) > 0;
    }

    canUploadFiles(): boolean {
        return Number(this.infos?.uploadfiles) > 0;
    }

    /** Whether the site's administrator has switched a feature of the app off. */
    isFeatureDisabled(name: string): boolean {
        return this.disabledFeatures.has(this.config, name);
    }

    /** Whether the site allows neither downloads nor work without a connection. */
    isOfflineDisabled(): boolean {
        return this.isFeatureDisabled('NoDelegate_CoreOffline');
    }

    /**
     * Whether the site runs a release or a later one. Of a list, "3.6.5", "3.7.1" and "3.8" mean: 3.6 from 3.6.5 on, 3.7
     * from 3.7.1 on, and all from 3.8 on.
     */
    isVersionGreaterEqualThan(releases: string | string[]): boolean {
        return versions.isVersionGreaterEqualThan(this.infos?.version, releases);
    }

    /** The version number of a release, such as "4.1"; 0 when the text names no release. */
    getVersionNumber(release: string): number {
        return versions.getVersionNumber(release);
    }

    /** Splits "3.10.2" into "3.10" and 2. */
    getMajorAndMinor(release: string): versions.ReleaseParts | false {
        return versions.getMajorAndMinor(release);
    }

    /** The number of the release after a release's branch. */
    getNextMajorVersionNumber(release: string): number {
        return versions.getNextMajorVersionNumber(release);
    }

    // Configuration.

    /** The settings as they were last stored with the account. */
    getStoredConfig(): SiteConfig | undefined;
    getStoredConfig(name: string): string | undefined;
    getStoredConfig(name?: string): SiteConfig | string | undefined {
        return name ? this.config?.[name] : this.config;
    }

    /** Changes this object only. */
    setConfig(config?: SiteConfig): void {
        this.config = config;
    }

    /** One setting, or all of them. Rejects when the site doesn't have it. `ignoreCache` asks the site. */
    getConfig(name?: undefined, ignoreCache?: boolean): Promise<SiteConfig>;
    getConfig(name: string, ignoreCache?: boolean): Promise<string>;
    getConfig(name?: string, ignoreCache?: boolean): Promise<SiteConfig | string> {
        return this.configuration.getConfig(name, ignoreCache);
    }

    getConfigObservable(name?: undefined, readingStrategy?: ReadingStrategy): Observable<SiteConfig>;
    getConfigObservable(name: string, readingStrategy?: ReadingStrategy): Observable<string>;
    getConfigObservable(name?: string, readingStrategy?: ReadingStrategy): Observable<SiteConfig | string> {
        return this.configuration.getConfigObservable(name, readingStrategy);
    }

    invalidateConfig(): Promise<void> {
        return this.configuration.invalidateConfig();
    }

    /** The settings that the site shows without sign-in. */
    getPublicConfig(options: { readingStrategy?: ReadingStrategy } = {}): Promise<SitePublicConfig> {
        return this.configuration.getPublicConfig(options.readingStrategy);
    }

    /** Requests the public settings, and adopts the URL that the site states as its own. */
    requestPublicConfig(): Promise<SitePublicConfig> {
        return this.configuration.requestPublicConfig();
    }

    // Calls of the site's functions.

    /** Counts how often an invalidated response was used because the site gave none. */
    get oldAnswers(): number {
        return this.requests.oldAnswers;
    }

    /** Whether the site has recently failed to answer a ping. On a dead network, calls take 30 seconds to fail. */
    isSilent(): boolean {
        return this.requests.silence.isSilent();
    }

    /** Whether the site answers a ping within the given time. */
    isReachable(milliseconds: number): Promise<boolean> {
        return this.requests.silence.isReachable(milliseconds);
    }

    /**
     * Reads data: from the cache while it is fresh, otherwise from the site. If the call fails, a stale response is
     * used.
     */
    read<T = unknown>(method: string, data: object = {}, preSets?: WSPreSets): Promise<T> {
        return firstValueFrom(this.readObservable<T>(method, data, preSets));
    }

    /** Changes something on the site. */
    write<T = unknown>(method: string, data: object = {}, preSets?: WSPreSets): Promise<T> {
        return firstValueFrom(this.writeObservable<T>(method, data, preSets));
    }

    /** Like `read`. With `updateInBackground`, a cached response may be emitted first and the site's afterwards. */
    readObservable<T = unknown>(method: string, data: object = {}, preSets?: WSPreSets): Observable<T> {
        return this.requestObservable(method, data, {
            ...preSets,
            getFromCache: preSets?.getFromCache ?? true,
            saveToCache: preSets?.saveToCache ?? true,
            reusePending: preSets?.reusePending ?? true,
        });
    }

    writeObservable<T = unknown>(method: string, data: object = {}, preSets?: WSPreSets): Observable<T> {
        return this.requestObservable(method, data, {
            ...preSets,
            getFromCache: preSets?.getFromCache ?? false,
            saveToCache: preSets?.saveToCache ?? false,
            emergencyCache: preSets?.emergencyCache ?? false,
        });
    }

    /** Calls a function with exactly these options. The call starts at once, and all subscribers share it. */
    requestObservable<T = unknown>(method: string, data: object, preSets: WSPreSets): Observable<T> {
        return this.requests.requestObservable<T>(method, data, preSets);
    }

    /** How long a response stays fresh, in milliseconds. The time is longer on slow or metered networks. */
    getExpirationDelay(updateFrequency?: number): number {
        return getExpirationDelay(this.UPDATE_FREQUENCIES, updateFrequency);
    }

    /** Runs a retry. A cached response may have caused the failure, so reads prefer the site while `read` runs. */
    readAnew<T>(read: () => Promise<T>): Promise<T> {
        return this.requests.readAnew(read);
    }

    // The cache. An invalidated response is kept for offline use.

    invalidateWsCache(): Promise<void> {
        this.requests.invalidate(() => true);

        return this.cache.invalidateAll();
    }

    /**
     * Applies a change that the user has just made to the cached responses with a key, without calling the site.
     *
     * @param edit Must be idempotent: it may receive a response that already includes the change.
     */
    editWsCacheForKey<T>(key: string, edit: (answer: T) => void): Promise<void> {
        return this.editStored(key, inPlace(edit));
    }

    /** Replaces the cached responses with a key, for functions that return a string. */
    replaceWsCacheForKey(key: string, answer: string | null): Promise<void> {
        return this.editStored(key, () => JSON.stringify(answer));
    }

    editWsCacheForKeyStartingWith<T>(prefix: string, edit: (answer: T) => void): Promise<void> {
        this.requests.invalidate(ofRequest => ofRequest.startsWith(prefix), inPlace(edit));

        return this.cache.editPrefix(prefix, inPlace(edit));
    }

    invalidateWsCacheForKey(key: string): Promise<void> {
        this.requests.invalidate(ofRequest => !!key && ofRequest === key);

        return this.cache.invalidateKey(key);
    }

    invalidateMultipleWsCacheForKey(keys?: string[]): Promise<void> {
        this.requests.invalidate(ofRequest => !!ofRequest && !!keys?.includes(ofRequest));

        return this.cache.invalidateKeys(keys);
    }

    invalidateWsCacheForKeyStartingWith(prefix: string): Promise<void> {
        this.requests.invalidate(ofRequest => !!prefix && ofRequest.startsWith(prefix));

        return this.cache.invalidatePrefix(prefix);
    }

    /** Caches a response. Reads find it at once; the promise resolves when it is in the database. */
    saveToCache(method: string, data: object, response: unknown, preSets: WSPreSets = {}): Promise<void> {
        return this.cache.saveToCache(method, toSentForm(data), JSON.stringify(response), preSets);
    }

    /** Deletes the cached response of a call, or all responses with its `cacheKey`. */
    deleteFromCache(method: string, data: object, preSets: WSPreSets = {}, allCacheKey = false): Promise<void> {
        return this.cache.deleteFromCache(method, toSentForm(data), preSets, allCacheKey);
    }

    deleteComponentFromCache(component: string, componentId?: number): Promise<void> {
        return this.cache.deleteComponent(component, componentId);
    }

    // Storage.

    /** The account's own database, with the tables of all features. */
    getDb(): SQLiteDB {
        if (!this.db) {
            throw new CoreError('Site DB not initialized');
        }

        return this.db;
    }

    /** Deletes the account's database. The object can't open it again. */
    async deleteDB(): Promise<void> {
        const db = this.getDb();
        this.db = undefined;
        this.cache.close();
        this.localTables.close();

        try {
            await CoreDB.deleteDB(db.name);
        } catch (error) {
            this.db = db;

            throw error;
        }
    }

    /** Approximate size of a component's cached responses, in bytes. */
    getComponentCacheSize(component: string, componentId?: number): Promise<number> {
        return this.cache.getComponentSize(component, componentId);
    }

    /** Approximate size of all cached responses, in bytes. */
    getCacheUsage(): Promise<number> {
        return this.cache.getSize();
    }

    /** Bytes of the account's files on the device. */
    getSpaceUsage(): Promise<number> {
        return getSpaceUsage(this.id);
    }

    /** Bytes of the files and cached responses. */
    async getTotalUsage(): Promise<number> {
        const [files, answers] = await Promise.all([this.getSpaceUsage(), this.getCacheUsage()]);

        return files + answers;
    }

    /** Deletes the account's files. */
    deleteFolder(): Promise<void> {
        return deleteSiteFolder(this.id);
    }

    /** Reads a local setting of this account. Rejects when it is missing and no default is given. */
    getLocalSiteConfig<T extends string | number>(name: string, defaultValue?: T): Promise<T> {
        return this.localTables.getConfig(name, defaultValue);
    }

    setLocalSiteConfig(name: string, value: string | number): Promise<void> {
        return this.localTables.setConfig(name, value);
    }

    /** What the user viewed last of an item, such as the chapter of a book. */
    getLastViewed(component: string, id: number): Promise<LastViewedRow | undefined> {
        return this.localTables.getLastViewed(component, id);
    }

    /** The same for several items, or for all items of a component. */
    getComponentLastViewed(component: string, ids?: number[]): Promise<LastViewedRow[] | undefined> {
        return this.localTables.getComponentLastViewed(component, ids);
    }

    /** @param options.timeaccess Milliseconds; now unless given. */
    storeLastViewed(
        component: string,
        id: number,
        value: string | number,
        options?: { data?: string; timeaccess?: number },
    ): Promise<void> {
        return this.localTables.storeLastViewed(component, id, value, options);
    }

    // Addresses and files.

    /** Whether an address belongs to the site, with http or https, and with or without "www.". */
    containsUrl(url?: string): boolean {
        return this.files.containsUrl(url);
    }

    /** @param path From the site's root. */
    createSiteUrl(path: string, parameters?: Record<string, unknown>): string {
        return this.files.createSiteUrl(path, parameters);
    }

    /** The address that a file can be loaded from. It holds a secret of the user: never show it. */
    fixPluginfileURL(url: string): string {
        return this.files.fixPluginfileURL(url);
    }

    /** Whether the site serves files for the user's access key. The site is tested once. */
    checkTokenPluginFile(url: string): Promise<boolean> {
        return this.files.checkTokenPluginFile(url);
    }

    /** Like `fixPluginfileURL`, but first tests which kind of address the site serves. */
    checkAndFixPluginfileURL(url: string): Promise<string> {
        return this.files.checkAndFixPluginfileURL(url);
    }

    isSitePluginFileUrl(url: string): boolean {
        return this.files.isSitePluginFileUrl(url);
    }

    isSiteThemeImageUrl(url: string): boolean {
        return this.files.isSiteThemeImageUrl(url);
    }

    /** Puts a file of the device into a draft area, unless the options name another. */
    uploadFile(
        filePath: string,
        options: WSUploadOptions,
        onProgress?: (event: ProgressEvent) => void,
    ): Promise<WSUploadResult> {
        return this.files.uploadFile(filePath, options, onProgress);
    }

    // Pages of the site in a browser, with the user signed in.

    /** An address that signs the user in and redirects to the page. Falls back to the page's own address. */
    getAutoLoginUrl(url: string, showModal = true): Promise<string> {
        return this.autoLogin.getAutoLoginUrl(url, showModal);
    }

    /** @param alertMessage Shown for some seconds before. */
    async openInBrowserWithAutoLogin(url: string, alertMessage?: string, options?: OpenBrowserOptions): Promise<void> {
        await this.openWithAutoLogin(false, url, options, alertMessage);
    }

    /** @param alertMessage Shown for some seconds before. */
    openInAppWithAutoLogin(
        url: string,
        options?: OpenInAppOptions,
        alertMessage?: string,
    ): Promise<InAppBrowserObject> {
        return this.openWithAutoLogin(true, url, options, alertMessage);
    }

    openWithAutoLogin(
        inApp: true,
        url: string,
        options?: OpenInAppOptions,
        alertMessage?: string,
    ): Promise<InAppBrowserObject>;
    openWithAutoLogin(
        inApp: boolean,
        url: string,
        options?: OpenInAppOptions,
        alertMessage?: string,
    ): Promise<InAppBrowserObject | void>;
    openWithAutoLogin(
        inApp: boolean,
        url: string,
        options: OpenInAppOptions = {},
        alertMessage?: string,
    ): Promise<InAppBrowserObject | void> {
        return this.autoLogin.open(inApp, url, options, alertMessage);
    }

    private editStored(key: string, edit: AnswerEdit): Promise<void> {
        this.requests.invalidate(ofRequest => ofRequest === key, edit);

        return this.cache.edit(key, edit);
    }

    private initDB(): void {
        this.db = CoreDB.getDB(`Site-${this.id}`);
    }
}

/** Cached responses are identified by the parameters as they are sent. */
function toSentForm(data: object): object {
    return CoreWS.convertValuesToString(data) ?? data;
}
