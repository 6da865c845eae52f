import { CoreError } from '@core/classes/errors/error';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CoreSync } from '@core/services/sync';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreTimeUtils } from '@core/services/utils/time';
import { CoreLogger } from '@core/singletons/logger';
import { Translate } from '@core/singletons/translate';
import { getErrorMessageFromError } from '@core/utils/error-texts';
import { allPromises, ignoreErrors } from '@core/utils/promises';
import { getSiteTime } from '@core/utils/site-clock';

/** Milliseconds between two synchronisations of an item. */
export const SYNC_INTERVAL = 300_000;

/** The item is being edited, or its data is in use: the synchronisation has to wait. */
export class CoreSyncBlockedError extends CoreError {
    override name = 'CoreSyncBlockedError';
}

/** What the services share that send stored work to the site. An item is synchronised once at a time. */
export class CoreSyncBaseProvider<Result = void> {
    /** Names the component for the user: a language key, or the name of an activity type. */
    protected componentTranslatableString = 'generic component';

    readonly syncInterval = SYNC_INTERVAL;

    protected readonly logger;

    /** Items whose warnings are being shown. */
    private readonly told = new Set<string>();

    private readonly syncPromises = new Map<string, Map<string, Promise<Result>>>();

    /** @param component Under this name times and warnings are stored and items are blocked. */
    constructor(readonly component: string) {
        this.logger = CoreLogger.getInstance(component);
    }

    /** The component's name in the user's language. */
    get componentTranslate(): string {
        const moduleKey = `core.mod_${this.componentTranslatableString}`;
        const moduleName = Translate.instant(moduleKey);

        return moduleName === moduleKey ? Translate.instant(this.componentTranslatableString) : moduleName;
    }

    /** Lets others join the synchronisation until it ends. */
    async addOngoingSync(id: number | string, promise: Promise<Result>, siteId?: string): Promise<Result> {
        const site = siteId || CoreSites.getCurrentSiteId();

        if (!site) {
            throw new CoreError('CoreSyncBaseProvider: Site ID not supplied');
        }

        const syncId = this.getUniqueSyncId(id);
        const sitePromises = this.syncPromises.get(site) ?? new Map<string, Promise<Result>>();
        this.syncPromises.set(site, sitePromises.set(syncId, promise));

        try {
            return await promise;
        } finally {
            if (sitePromises.get(syncId) === promise) {
                sitePromises.delete(syncId);
            }
        }
    }

    getOngoingSync(id: number | string, siteId?: string): Promise<Result> | undefined {
        return this.syncPromises.get(siteId || CoreSites.getCurrentSiteId())?.get(this.getUniqueSyncId(id));
    }

    /** Never rejects. */
    async waitForSync(id: number | string, siteId?: string): Promise<Result | undefined> {
        return ignoreErrors(this.getOngoingSync(id, siteId));
    }

    async isSyncNeeded(id: number | string, siteId?: string): Promise<boolean> {
        // A time in the future comes from a clock that was wrong.
        return Math.abs(getSiteTime() - (await this.getSyncTime(id, siteId))) >= this.syncInterval;
    }

    /** Resolves with 0 when the item was never synchronised. */
    async getSyncTime(id: number | string, siteId?: string): Promise<number> {
        const record = await ignoreErrors(CoreSync.getSyncRecord(this.component, id, siteId));

        return record?.time ?? 0;
    }

    setSyncTime(id: number | string, siteId?: string, time = getSiteTime()): Promise<void> {
        return CoreSync.insertOrUpdateSyncRecord(this.component, id, { time }, siteId);
    }

    /** When the item was synchronised, for the user. Empty if it never was. */
    async getReadableSyncTime(id: number | string, siteId?: string): Promise<string> {
        const time = await this.getSyncTime(id, siteId);

        return time ? CoreTimeUtils.userDate(time, 'core.strftimedatetime') : '';
    }

    async getSyncWarnings(id: number | string, siteId?: string): Promise<string[]> {
        const record = await ignoreErrors(CoreSync.getSyncRecord(this.component, id, siteId));

        return CoreTextUtils.parseJSON<string[]>(record?.warnings ?? '', []);
    }

    setSyncWarnings(id: number | string, warnings: string[] = [], siteId?: string): Promise<void> {
        return CoreSync.insertOrUpdateSyncRecord(this.component, id, { warnings: JSON.stringify(warnings) }, siteId);
    }

    /** Shows the user what became of refused work: once, whoever asks for it first. */
    async tellWarnings(id: number | string, siteId = CoreSites.getCurrentSiteId()): Promise<void> {
        const key = `${siteId}#${this.getUniqueSyncId(id)}`;

        if (this.told.has(key) || siteId !== CoreSites.getCurrentSiteId()) {
            return;
        }

        this.told.add(key);
        try {
            const warnings = await this.getSyncWarnings(id, siteId);

            if (warnings.length) {
                // Forgotten only when they are on the screen: the app may be closed at any moment.
                await CoreDomUtils.showAlert(undefined, CoreTextUtils.buildMessage(warnings));
                await CoreSync.removeWarnings(this.component, id, warnings, siteId);
            }
        } finally {
            this.told.delete(key);
        }
    }

    /** The error for work that can't be sent yet, and is retried later. */
    createBlockedError(): CoreSyncBlockedError {
        return new CoreSyncBlockedError(Translate.instant('core.errorsyncblocked', { $a: this.componentTranslate }));
    }

    /** Tells the user that stored work could not be sent and is gone, and why. As HTML, for which the name is escaped. */
    protected getOfflineDataDeletedWarning(name: string, error: unknown): string {
        return Translate.instant('core.warningofflinedatadeleted', {
            component: this.componentTranslate,
            name: CoreTextUtils.escapeHTML(name),
            error: getErrorMessageFromError(error),
        });
    }

    protected addOfflineDataDeletedWarning(warnings: string[], name: string, error: unknown): void {
        const warning = this.getOfflineDataDeletedWarning(name, error);

        if (!warnings.includes(warning)) {
            warnings.push(warning);
        }
    }

    /** Runs the function for one account, or for all that are signed in. */
    async syncOnSites(
        syncFunctionLog: string,
        syncFunction: (siteId: string) => Promise<unknown>,
        siteId?: string,
    ): Promise<void> {
        if (!CoreNetwork.isOnline()) {
            const message = `Cannot sync '${syncFunctionLog}' because device is offline.`;
            this.logger.debug(message);

            throw new CoreError(message);
        }

        this.logger.debug(`Try to sync '${syncFunctionLog}' ${siteId ? `in site ${siteId}` : 'in all sites'}.`);

        const siteIds = siteId ? [siteId] : await CoreSites.getLoggedInSitesIds();

        await allPromises(siteIds.map(async id => syncFunction(id)));
    }

    protected getUniqueSyncId(id: number | string): string {
        return String(id);
    }
}
