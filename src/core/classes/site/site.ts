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
 * An account of a user on a site: who it is, what the site offers, and the road to the site.
 *
 * Features read with `read` and write with `write`. Each reader gets a copy of the answer that it may change. Answers are
 * kept on the device: a feature names them with `cacheKey`, and calls `invalidateWsCacheForKey` when they have changed on
 * the site. `CoreSites` hands the objects out.
 *
 * An object without an id stands for a site where nobody has signed in yet. It keeps nothing on the device.
 */
export class CoreSite {
    // How long a stored answer stays fresh.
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

    /** Lifetimes of stored answers, in milliseconds, by update frequency. */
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

    // Who it is.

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

    /** 0, which is nobody's, until somebody has signed in. */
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

    /** Asks the site about itself and the user. `setInfo` stores the answer. */
    async fetchSiteInfo(): Promise<SiteInfo> {
        this.cleanUnicode = false;

        const info = await this.read<SiteInfo>(
            SITE_INFO_FUNCTION,
            {},
            { getFromCache: false, saveToCache: false, skipQueue: true },
        );

        if (!info.userid) {
            // Half an answer would make the site one that the app can't use, and sign the user out.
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

    /** The number that the site's `version` has in a release; 0 when the text is none. */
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

    /** What the site tells everybody. */
    getPublicConfig(options: { readingStrategy?: ReadingStrategy } = {}): Promise<SitePublicConfig> {
        return this.configuration.getPublicConfig(options.readingStrategy);
    }

    /** Asks the site, and takes over the address that it gives itself. */
    requestPublicConfig(): Promise<SitePublicConfig> {
        return this.configuration.requestPublicConfig();
    }

    // Calls of the site's functions.

    /** Grows whenever data that is known to be old serves, since the site gave none. */
    get oldAnswers(): number {
        return this.requests.oldAnswers;
    }

    /** Whether the site was asked not long ago, and has not answered: on a dead network calls take half a minute to fail. */
    isSilent(): boolean {
        return this.requests.silence.isSilent();
    }

    /** Whether the site shows within that many milliseconds that it is there. */
    isThere(milliseconds: number): Promise<boolean> {
        return this.requests.silence.isThere(milliseconds);
    }

    /** Gets data: from the device while it is fresh, else from the site, and without an answer from the device again. */
    read<T = unknown>(method: string, data: object = {}, preSets?: WSPreSets): Promise<T> {
        return firstValueFrom(this.readObservable<T>(method, data, preSets));
    }

    /** Changes something on the site. */
    write<T = unknown>(method: string, data: object = {}, preSets?: WSPreSets): Promise<T> {
        return firstValueFrom(this.writeObservable<T>(method, data, preSets));
    }

    /** Like `read`. With `updateInBackground` a stored answer can come first, and the site's after it. */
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

    /** Calls a function with exactly these options. It starts at once, and once for all who subscribe. */
    requestObservable<T = unknown>(method: string, data: object, preSets: WSPreSets): Observable<T> {
        return this.requests.requestObservable<T>(method, data, preSets);
    }

    /** How long an answer stays fresh, in milliseconds: longer where data may be slow or cost money. */
    getExpirationDelay(updateFrequency?: number): number {
        return getExpirationDelay(this.UPDATE_FREQUENCIES, updateFrequency);
    }

    /** For somebody who tries again: a stored answer may be why it has failed, so `read` asks the site as far as it can. */
    readAnew<T>(read: () => Promise<T>): Promise<T> {
        return this.requests.readAnew(read);
    }

    // Stored answers. An invalidated one is still there for times without a connection.

    invalidateWsCache(): Promise<void> {
        this.requests.invalidate(() => true);

        return this.cache.invalidateAll();
    }

    /**
     * Brings the stored answers of a key in line with what the user has just changed, without asking the site.
     *
     * @param edit May get an answer twice, or one that knows of the change already.
     */
    editWsCacheForKey<T>(key: string, edit: (answer: T) => void): Promise<void> {
        return this.editStored(key, inPlace(edit));
    }

    /** The same for a text in place of a record. */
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

    /** Stores an answer. Resolves when it is in the database; readers find it before. */
    saveToCache(method: string, data: object, response: unknown, preSets: WSPreSets = {}): Promise<void> {
        return this.cache.saveToCache(method, toSentForm(data), JSON.stringify(response), preSets);
    }

    /** Deletes a call's answer, or all answers with its `cacheKey`. */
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

    /** About how many bytes the stored answers of a component take. */
    getComponentCacheSize(component: string, componentId?: number): Promise<number> {
        return this.cache.getComponentSize(component, componentId);
    }

    /** About how many bytes all stored answers take. */
    getCacheUsage(): Promise<number> {
        return this.cache.getSize();
    }

    /** Bytes of the account's files on the device. */
    getSpaceUsage(): Promise<number> {
        return getSpaceUsage(this.id);
    }

    /** Bytes of the files and stored answers. */
    async getTotalUsage(): Promise<number> {
        const [files, answers] = await Promise.all([this.getSpaceUsage(), this.getCacheUsage()]);

        return files + answers;
    }

    /** Deletes the account's files. */
    deleteFolder(): Promise<void> {
        return deleteSiteFolder(this.id);
    }

    /** What a screen has stored for this account. Without a default it rejects when there is nothing. */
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

    /** Whether the site gives files to those who have the user's access key. Asks the site once. */
    checkTokenPluginFile(url: string): Promise<boolean> {
        return this.files.checkTokenPluginFile(url);
    }

    /** Like `fixPluginfileURL`, when it is known which kind of address works. */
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

    /** An address that signs the user in and leads to the page. Gives the page's own address when that can't be. */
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

/** Stored answers are found by the parameters as they are sent. */
function toSentForm(data: object): object {
    return CoreWS.convertValuesToString(data) ?? data;
}
