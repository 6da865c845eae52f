import { CoreError } from '@core/classes/errors/error';
import type { CoreSite } from '@core/classes/site/site';
import { CoreApp } from '@core/services/app';
import { CoreConfig } from '@core/services/config';
import { CORE_SITE_CURRENT_SITE_ID_CONFIG } from '@core/services/database/sites';
import { CoreFile } from '@core/services/file';
import { CoreEvents } from '@core/singletons/events';
import type { CoreLogger } from '@core/singletons/logger';
import { ignoreErrors } from '@core/utils/promises';
import { followSiteClock } from '@core/utils/site-clock';
import type { SiteAccounts } from './accounts';
import { refuseOtherSites } from './fixed-sites';
import type { LogoutOptions, SiteRedirectData } from './types';

const LEGACY_TABLE = 'current_site';
const LEGACY_TABLE_MIGRATED = 'current_site_migrated';

/** The account in use, which the app comes back to when it starts again. */
export class SiteSession {
    /** Set in the moment in which an account is chosen or left, before anything is stored or announced. */
    currentSite?: CoreSite;
    private restored = false;
    /** The logout that is under way. */
    private leaving?: Promise<void>;

    constructor(
        private readonly accounts: SiteAccounts,
        private readonly logger: CoreLogger,
        /** Runs when somebody is signed in again without having signed in. */
        private readonly refresh: (site: CoreSite) => void,
    ) {
        CoreEvents.on(CoreEvents.SESSION_EXPIRED, () => void this.setReadableFiles());
    }

    /** Makes an account current. Resolves with false when the user must sign in again. */
    async load(siteId: string, redirectData: SiteRedirectData = {}): Promise<boolean> {
        this.logger.debug(`Load site ${siteId}`);

        const { siteUrl } = await this.accounts.getSite(siteId);

        await refuseOtherSites(siteUrl);

        const site = await this.enter(siteId);

        if (site.isLoggedOut()) {
            CoreEvents.trigger(CoreEvents.SESSION_EXPIRED, { ...redirectData }, siteId);

            return false;
        }

        void this.login(siteId);
        this.refresh(site);

        return true;
    }

    /** Makes an account current once the one before is left: listeners would take the late end of that for its own. */
    async enter(siteId: string): Promise<CoreSite> {
        await ignoreErrors(this.leaving);

        // The account may have been deleted meanwhile, or added anew.
        const site = this.accounts.getUsedSite(siteId);

        if (!site) {
            throw new CoreError('SiteId not found.');
        }

        this.currentSite = site;
        followSiteClock(site.getURL());

        return site;
    }

    async login(siteId: string): Promise<void> {
        const isReadable = this.setReadableFiles(siteId);

        try {
            await CoreConfig.set(CORE_SITE_CURRENT_SITE_ID_CONFIG, siteId);
        } catch (error) {
            // The next start asks who it is. For now, the app has no menu and no courses before the event.
            this.logger.error(`The account ${siteId} can't be remembered`, error);
        }
        await isReadable;

        CoreEvents.trigger(CoreEvents.LOGIN, {}, siteId);
    }

    async logout(options: LogoutOptions = {}): Promise<void> {
        const site = this.currentSite;

        if (site) {
            this.currentSite = undefined;
            this.leaving = this.leave(site, options);

            await this.leaving;
        }
    }

    private async leave(site: CoreSite, { forceLogout, removeAccount, isRedirected }: LogoutOptions): Promise<void> {
        const siteId = site.getId();
        const mustSignInAgain = forceLogout || site.getStoredConfig('tool_mobile_forcelogout') === '1';

        await Promise.allSettled([
            mustSignInAgain && this.accounts.setLoggedOut(siteId, true),
            this.removeStoredId(),
            this.setReadableFiles(),
        ]);

        try {
            if (removeAccount) {
                await this.accounts.delete(siteId);
            }
        } finally {
            // Also for an account that can't be deleted: the user has left it, and nothing answers on its pages.
            CoreEvents.trigger(CoreEvents.LOGOUT, isRedirected ? { isRedirected } : {}, siteId);
        }
    }

    /** Leaves the account, if it is still the current one, and makes its user sign in again. */
    async end(siteId: string): Promise<void> {
        await Promise.allSettled([
            this.currentSite?.getId() === siteId && this.logout(),
            this.accounts.setLoggedOut(siteId, true),
        ]);
    }

    async restore(): Promise<void> {
        if (this.restored) {
            throw new CoreError('Session already restored.');
        }

        this.restored = true;

        try {
            const siteId = await this.getStoredId();
            this.logger.debug(`Restore session in site ${siteId}`);
            await this.load(siteId);
        } catch {
            // Nobody was signed in, or the account can't be used any more: the app starts without one.
            void this.setReadableFiles();
        }
    }

    getStoredId(): Promise<string> {
        return CoreConfig.get<string>(CORE_SITE_CURRENT_SITE_ID_CONFIG);
    }

    async removeStoredId(): Promise<void> {
        await CoreConfig.delete(CORE_SITE_CURRENT_SITE_ID_CONFIG);
    }

    /** Whoever uses the device next must not open the files of this account by their addresses. */
    private async setReadableFiles(siteId?: string): Promise<void> {
        try {
            await CoreFile.setReadableAccount(siteId);
        } catch (error) {
            this.logger.error('The access to stored files could not be changed', error);
        }
    }

    /** Installations of an older version kept the current site in a table of its own. */
    async migrateLegacyTable(): Promise<void> {
        if (await CoreConfig.has(LEGACY_TABLE_MIGRATED)) {
            return;
        }

        try {
            const database = CoreApp.getDB();
            const { siteId } = await database.getRecord<{ siteId: string }>(LEGACY_TABLE);

            await CoreConfig.set(CORE_SITE_CURRENT_SITE_ID_CONFIG, siteId);
            await CoreApp.deleteTableSchema(LEGACY_TABLE);
            await database.dropTable(LEGACY_TABLE);
        } catch {
            // There is no such table, or nobody was signed in.
        } finally {
            await CoreConfig.set(LEGACY_TABLE_MIGRATED, 1);
        }
    }
}
