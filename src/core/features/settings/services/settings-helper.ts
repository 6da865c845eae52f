import { Injectable } from '@angular/core';
import { type Observable, Subject } from 'rxjs';
import { CoreError } from '@core/classes/errors/error';
import type { CoreSite } from '@core/classes/site/site';
import { CoreConstants } from '@core/constants';
import { CoreApp } from '@core/services/app';
import { CoreConfig } from '@core/services/config';
import { CoreCronDelegate } from '@core/services/cron';
import { CoreNavigator } from '@core/services/navigator';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { STAGING_SITES_SETTING } from '@core/services/sites/fixed-sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { getPlainName } from '@core/services/utils/text/plain-name';
import { CoreEvents } from '@core/singletons/events';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';

/** What an account keeps on the device. */
export interface SiteSpaceUsage {
    /** Rows of the tables that can be emptied. */
    cacheEntries: number;
    /** Bytes. */
    spaceUsage: number;
}

export enum CoreZoomLevel {
    NONE = 'none',
    MEDIUM = 'medium',
    HIGH = 'high',
}

export enum CoreColorScheme {
    LIGHT = 'light',
    DARK = 'dark',
    /** Follows the device. */
    SYSTEM = 'system',
}

/** The size of texts in per cent, as versions without zoom stored it. */
const OLD_FONT_SIZE_SETTING = 'CoreSettingsFontSize';
/** Sites switch the choice of colours off by this name. */
const DARK_MODE_FEATURE = 'NoDelegate_DarkMode';

/** Applies the settings of the whole app; synchronises accounts and deletes what they keep on the device. */
@Injectable({ providedIn: 'root' })
export class CoreSettingsHelperProvider {
    protected readonly syncPromises = new Map<string, Promise<void>>();
    protected readonly darkModeObservable = new Subject<boolean>();
    protected prefersDark?: MediaQueryList;
    protected colorSchemes?: CoreColorScheme[];
    protected currentColorScheme = CoreColorScheme.LIGHT;

    /** Applies the stored settings, and follows the accounts and the device. */
    async initialize(): Promise<void> {
        this.prefersDark = window.matchMedia('(prefers-color-scheme: dark)');

        if (!CoreConstants.CONFIG.forceColorScheme) {
            CoreEvents.onMultiple([CoreEvents.LOGIN, CoreEvents.SITE_UPDATED], () => this.applySiteColorScheme());
            CoreEvents.on(CoreEvents.LOGOUT, () => this.initColorScheme());
        }

        this.prefersDark.addEventListener('change', () => this.setColorScheme(this.currentColorScheme));

        await this.upgradeZoomLevel();
        await this.initDomSettings();
    }

    // Size.

    async getZoomLevel(): Promise<CoreZoomLevel> {
        return CoreConfig.get(
            CoreConstants.SETTINGS_ZOOM_LEVEL,
            CoreConstants.CONFIG.defaultZoomLevel as CoreZoomLevel,
        );
    }

    /** Per cent of the usual size. */
    async getZoom(): Promise<number> {
        return CoreConstants.CONFIG.zoomlevels[await this.getZoomLevel()] ?? 100;
    }

    applyZoomLevel(level: CoreZoomLevel): void {
        const zoom = CoreConstants.CONFIG.zoomlevels[level] ?? 100;

        document.body.style.setProperty('zoom', zoom === 100 ? '' : String(zoom / 100));
    }

    /** Takes the user's old choice over. */
    async upgradeZoomLevel(): Promise<void> {
        const fontSize = Number(await ignoreErrors(CoreConfig.get<number>(OLD_FONT_SIZE_SETTING, 0)));
        if (!fontSize) {
            return;
        }

        let level = CoreZoomLevel.NONE;
        if (fontSize < 100 && fontSize > 70) {
            level = fontSize > 90 ? CoreZoomLevel.HIGH : CoreZoomLevel.MEDIUM;
        }

        await ignoreErrors(CoreConfig.set(CoreConstants.SETTINGS_ZOOM_LEVEL, level));
        await ignoreErrors(CoreConfig.delete(OLD_FONT_SIZE_SETTING));
    }

    async initDomSettings(): Promise<void> {
        this.applyZoomLevel(await this.getZoomLevel());
        await this.applySiteColorScheme();
    }

    // Colours.

    /** Applies what the user has chosen, or what the app's configuration demands. */
    async initColorScheme(): Promise<void> {
        const { forceColorScheme } = CoreConstants.CONFIG;

        this.setColorScheme(
            (forceColorScheme as CoreColorScheme) ||
                (await CoreConfig.get(CoreConstants.SETTINGS_COLOR_SCHEME, CoreColorScheme.LIGHT)),
        );
    }

    /** Applies a scheme without storing it. */
    setColorScheme(scheme: CoreColorScheme): void {
        this.currentColorScheme = scheme;
        this.toggleDarkMode(
            scheme === CoreColorScheme.DARK || (scheme === CoreColorScheme.SYSTEM && !!this.prefersDark?.matches),
        );
    }

    getAllowedColorSchemes(): CoreColorScheme[] {
        this.colorSchemes ??= this.findAllowedColorSchemes();

        return this.colorSchemes;
    }

    /** Whether the site leaves no choice: the app is light then. */
    isColorSchemeDisabledInSite(site: CoreSite | undefined = CoreSites.getCurrentSite()): boolean {
        return !!site?.isFeatureDisabled(DARK_MODE_FEATURE);
    }

    async isColorSchemeDisabled(siteId?: string): Promise<boolean> {
        return this.isColorSchemeDisabledInSite(await CoreSites.getSite(siteId));
    }

    /** Whether the device tells which colours its user prefers. */
    canIUsePrefersColorScheme(): boolean {
        return window.matchMedia('(prefers-color-scheme)').media !== 'not all';
    }

    toggleDarkMode(enable = false): void {
        this.prepareNextStart(enable);
        if (CoreDomUtils.hasModeClass('dark') === enable) {
            return;
        }

        CoreDomUtils.toggleModeClass('dark', enable, { includeLegacy: true });
        this.darkModeObservable.next(enable);
        CoreApp.setStatusBarColor();
    }

    onDarkModeChange(): Observable<boolean> {
        return this.darkModeObservable;
    }

    // Sites for testers.

    /** Whether the app offers the sites that its configuration marks as staging. */
    async hasEnabledStagingSites(): Promise<boolean> {
        return Number(await CoreConfig.get(STAGING_SITES_SETTING, 0)) === 1;
    }

    /** Asks first where the sign-in pages have to be built anew; rejects when the user declines. */
    async setEnabledStagingSites(enabled: boolean): Promise<void> {
        const isLoggedIn = CoreSites.isLoggedIn();
        if (!isLoggedIn) {
            await CoreDomUtils.showConfirm('Are you sure that you want to enable/disable staging sites?');
        }

        await CoreConfig.set(STAGING_SITES_SETTING, enabled ? 1 : 0);

        if (!isLoggedIn) {
            await CoreNavigator.navigate('/');
            this.reloadApp();
        }
    }

    // Accounts.

    /** Sends what waits on the device and makes the app fetch everything anew. */
    async synchronizeSite(syncOnlyOnWifi: boolean, siteId: string): Promise<void> {
        const running = this.syncPromises.get(siteId);
        if (running) {
            return running;
        }

        const site = await CoreSites.getSite(siteId);
        const hasSyncHandlers = CoreCronDelegate.hasManualSyncHandlers();

        if (site.isLoggedOut()) {
            throw new CoreError(Translate.instant('core.settings.cannotsyncloggedout'));
        }
        if (hasSyncHandlers && !CoreNetwork.isOnline()) {
            throw new CoreError(Translate.instant('core.settings.cannotsyncoffline'));
        }
        if (hasSyncHandlers && syncOnlyOnWifi && CoreNetwork.isNetworkAccessLimited()) {
            throw new CoreError(Translate.instant('core.settings.cannotsyncwithoutwifi'));
        }

        // Another call may have come as far meanwhile.
        let promise = this.syncPromises.get(siteId);
        if (!promise) {
            promise = this.runSynchronization(site).finally(() => this.syncPromises.delete(siteId));
            this.syncPromises.set(siteId, promise);
        }

        return promise;
    }

    async getSiteSpaceUsage(siteId?: string): Promise<SiteSpaceUsage> {
        const site = await CoreSites.getSite(siteId);
        const [cacheEntries, spaceUsage] = await Promise.all([this.calcSiteClearRows(site), site.getTotalUsage()]);

        return { cacheEntries, spaceUsage };
    }

    async calcSiteClearRows(site: CoreSite): Promise<number> {
        const tables = CoreSites.getSiteTableSchemasToClear(site);
        const counts = await Promise.all(tables.map(table => site.getDb().countRecords(table)));

        return counts.reduce((sum, count) => sum + count, 0);
    }

    /** Deletes an account's files and stored data once the user agrees. What waits to be sent stays. */
    async deleteSiteStorage(siteName: string, siteId: string): Promise<SiteSpaceUsage> {
        await CoreDomUtils.showDeleteConfirm(
            'addon.storagemanager.deleteallsitedatainfo',
            { name: await getPlainName(siteName) },
            { header: Translate.instant('addon.storagemanager.confirmdeleteallsitedata') },
        );

        const site = await CoreSites.getSite(siteId);
        const [spaceUsage] = await Promise.all([
            this.deleteFiles(site),
            ...CoreSites.getSiteTableSchemasToClear(site).map(table => site.getDb().deleteRecords(table)),
        ]);

        CoreEvents.trigger(CoreEvents.SITE_STORAGE_DELETED, {}, siteId);

        return { cacheEntries: await this.calcSiteClearRows(site), spaceUsage };
    }

    protected reloadApp(): void {
        window.location.reload();
    }

    private findAllowedColorSchemes(): CoreColorScheme[] {
        const { forceColorScheme } = CoreConstants.CONFIG;
        if (forceColorScheme) {
            return [forceColorScheme as CoreColorScheme];
        }

        const schemes = [CoreColorScheme.LIGHT, CoreColorScheme.DARK];

        return this.canIUsePrefersColorScheme() ? [...schemes, CoreColorScheme.SYSTEM] : schemes;
    }

    private async applySiteColorScheme(): Promise<void> {
        if (!CoreConstants.CONFIG.forceColorScheme && this.isColorSchemeDisabledInSite()) {
            this.setColorScheme(CoreColorScheme.LIGHT);
        } else {
            await this.initColorScheme();
        }
    }

    /** The page is drawn before the app knows which colours it should have. */
    private prepareNextStart(isDark: boolean): void {
        document.documentElement.classList.remove('starts-dark');
        if (isDark) {
            localStorage.setItem('isDark', '1');
        } else {
            localStorage.removeItem('isDark');
        }
    }

    private async runSynchronization(site: CoreSite): Promise<void> {
        const siteId = site.getId();
        const { CoreFilepool } = await import('@core/services/filepool');

        try {
            await Promise.all([
                ignoreErrors(CoreFilepool.invalidateAllFiles(siteId)),
                // Both share one request. `updateSiteInfo` alone would resolve although the site can't be reached.
                site
                    .invalidateWsCache()
                    .then(() => Promise.all([site.fetchSiteInfo(), CoreSites.updateSiteInfo(siteId)])),
                CoreCronDelegate.forceSyncExecution(siteId),
            ]);
        } catch (error) {
            throw CoreTextUtils.addTitleToError(error, Translate.instant('core.settings.sitesyncfailed'));
        }
    }

    /** Resolves with the bytes that couldn't be deleted. */
    private async deleteFiles(site: CoreSite): Promise<number> {
        const siteId = site.getId();
        const [{ CoreCourse }, { CoreFilepool }] = await Promise.all([
            import('@core/features/course/services/course'),
            import('@core/services/filepool'),
        ]);

        // First, because it also stops what is being downloaded, and the app may end before all files are gone.
        await ignoreErrors(CoreFilepool.clearFilepool(siteId));
        await Promise.all([
            ignoreErrors(CoreFilepool.clearAllPackagesStatus(siteId)),
            ignoreErrors(CoreCourse.clearAllCoursesStatus(siteId)),
            ignoreErrors(site.deleteFolder()),
        ]);

        // Deleting tells of no failure, but files that are left do.
        const left = await site.getSpaceUsage();
        if (left > 0) {
            void CoreDomUtils.showErrorModal('addon.storagemanager.errordeletedownloadeddata', true);
        }

        return left;
    }
}

export const CoreSettingsHelper = makeSingleton(CoreSettingsHelperProvider);
