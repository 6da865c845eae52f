import { Inject, Injectable, Optional } from '@angular/core';
import type { CoreDatabaseTable } from '@core/classes/database/database-table';
import type { CoreLoginError, LoginErrorOptions } from '@core/classes/errors/loginerror';
import type { CoreSite } from '@core/classes/site/site';
import type { ReadingStrategy, SiteConfig, SiteInfo, SitePublicConfig, WSPreSets } from '@core/classes/site/types';
import type { SQLiteDB } from '@core/classes/sqlitedb';
import type { DemoAccount } from '@core/constants';
import { makeSingleton } from '@core/singletons/singletons';
import { CORE_SITE_SCHEMAS, type SiteSchema } from './sites/schemas';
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

/**
 * Keeps the accounts that the user has signed in to, and knows which of them is in use: the current site.
 * Whoever needs something of a site begins here, with `getSite`.
 */
@Injectable({ providedIn: 'root' })
export class CoreSitesProvider {
    /** Verdicts about a site's version and edition. */
    static readonly VALID_VERSION = 1;
    /** The site is for the standard app, and this is the enterprise edition. */
    static readonly ORVELA_APP = 2;
    /** The site is for the enterprise edition, and this is the standard app. */
    static readonly OSTRANE_APP = 3;
    /** The site is older than the app supports. */
    static readonly INVALID_VERSION = -1;

    constructor(@Optional() @Inject(CORE_SITE_SCHEMAS) siteSchemas: SiteSchema[][] | null) {
        void siteSchemas;
    }

    // Start-up

    /** Opens the table of accounts. Until then, whoever asks for an account waits. */
    declare initializeDatabase: () => Promise<void>;
    declare initialize: () => void;
    /** Makes the account current that was so when the app ended. Runs once; never fails because of the account. */
    declare restoreSession: () => Promise<void>;
    /** Takes over the current site of installations that kept it in a table of its own. */
    declare migrateCurrentSiteLegacyTable: () => Promise<void>;

    // Accounts

    /** The current site without an id. Rejects when there is no such account. */
    declare getSite: (siteId?: string) => Promise<CoreSite>;
    /** Reads the account as it is stored. The object is the caller's own. */
    declare getSiteFromDB: (siteId: string) => Promise<CoreSite>;
    declare getSites: (ids?: string[]) => Promise<SiteSummary[]>;
    /** By site name, then address, then the user's name. */
    declare getSortedSites: (ids?: string[]) => Promise<SiteSummary[]>;
    declare getSitesIds: () => Promise<string[]>;
    declare getLoggedInSitesIds: () => Promise<string[]>;
    declare getSitesInstances: () => Promise<CoreSite[]>;
    declare hasSites: () => Promise<boolean>;
    declare getSiteByUrl: (siteUrl: string) => Promise<CoreSite | undefined>;
    /** The accounts that a URL belongs to. With `prioritize`, only the current site when it is one of them. */
    declare getSiteIdsFromUrl: (url: string, prioritize?: boolean, username?: string) => Promise<string[]>;
    declare isStoredRootURL: (url: string, username?: string) => Promise<StoredRootUrl>;
    /** The id of a user's account on a site, stored or not. */
    declare createSiteID: (siteUrl: string, username: string) => string;
    declare getSiteDb: (siteId?: string) => Promise<SQLiteDB>;
    declare isFeatureDisabled: (name: string, siteId?: string) => Promise<boolean>;
    /** All configuration settings, as the site gives them. */
    declare getSiteConfig: (site: CoreSite) => Promise<SiteConfig>;

    /** Asks the site for a token. Rejects with the site's `errorcode` when it refuses the user. */
    declare getUserToken: (siteUrl: string, username: string, password: string) => Promise<SiteUserToken>;
    /**
     * Stores an account, in place of an older one of the same user, and resolves with its id.
     *
     * @param login False to store it only: the current site stays.
     * @param oauthId The identity provider that the user signed in with.
     */
    declare newSite: (
        siteUrl: string,
        token: string,
        privateToken?: string,
        login?: boolean,
        oauthId?: string | number,
    ) => Promise<string>;
    /** The account's tokens after the user signed in again. It becomes the stored current site. */
    declare updateSiteToken: (
        siteUrl: string,
        username: string,
        token: string,
        privateToken?: string,
    ) => Promise<void>;
    declare updateSiteTokenBySiteId: (siteId: string, token: string, privateToken?: string) => Promise<void>;
    /** Asks the site for its information and configuration. Without an answer the stored ones stay, and it resolves. */
    declare updateSiteInfo: (siteId: string) => Promise<void>;
    declare updateSiteInfoByUrl: (siteUrl: string, username: string) => Promise<void>;
    /** Marks whether the user must sign in again. */
    declare setSiteLoggedOut: (siteId: string, isLoggedOut?: boolean) => Promise<void>;
    /** Removes the account with everything that the device has of it. */
    declare deleteSite: (siteId: string) => Promise<void>;

    // The current site

    declare getCurrentSite: () => CoreSite | undefined;
    /** Throws when there is none. */
    declare getRequiredCurrentSite: () => CoreSite;
    /** An empty text when there is none. */
    declare getCurrentSiteId: () => string;
    /** 0 when there is none. */
    declare getCurrentSiteUserId: () => number;
    declare getCurrentSiteHomeId: () => number;
    declare isLoggedIn: () => boolean;
    declare isCurrentSite: (site?: CoreSite | string) => boolean;
    /** Makes an account current. Resolves with false when the user must sign in again. */
    declare loadSite: (siteId: string, redirectData?: SiteRedirectData) => Promise<boolean>;
    /** Remembers the current site for the next start, and announces it. */
    declare login: (siteId: string) => Promise<void>;
    declare logout: (options?: LogoutOptions) => Promise<void>;
    /** Resolves with whether the app starts anew and goes there by itself: the caller then stops. */
    declare logoutForRedirect: (siteId: string, redirectData: SiteRedirectData) => Promise<boolean>;
    /** Rejects when there is none. */
    declare getStoredCurrentSiteId: () => Promise<string>;
    declare removeStoredCurrentSite: () => Promise<void>;

    // Checks before somebody signs in

    /** Whether there is a site that the app can use, and how people sign in. Tries the other protocol too. */
    declare checkSite: (siteUrl: string, protocol?: string) => Promise<SiteCheckResult>;
    /** Like `checkSite` for old sites: asks the address that gives tokens. */
    declare siteExists: (siteUrl: string) => Promise<void>;
    declare createCannotConnectLoginError: (siteUrl: string | null, options?: LoginErrorOptions) => CoreLoginError;
    /** What a site tells everybody. */
    declare getSitePublicConfig: (siteUrl: string) => Promise<SitePublicConfig>;
    /** Rejects, and tells the user, when the site wants a newer app. */
    declare checkApplication: (config?: SitePublicConfig) => Promise<void>;
    declare findSites: (search: string) => Promise<SiteFinderEntry[]>;
    declare hasDefaultImage: (entry: SiteFinderEntry) => boolean;
    /** The demo account of that short name. */
    declare getDemoSiteData: (name: string) => DemoAccount | undefined;

    // Versions

    /** One of the verdicts above. */
    declare isValidOrvelaVersion: (info?: SiteInfo) => number;
    declare isOstraneEnabled: () => boolean;
    declare getReleaseNumber: (release: string) => string | undefined;
    /** Major and minor release: "4.3". */
    declare getMajorReleaseNumber: (release: string) => string | undefined;

    // Tables of the accounts

    /** The table object that all who use the table share. */
    declare getSiteTable: <Row extends object>(
        tableName: string,
        options?: SiteTableOptions,
    ) => Promise<CoreDatabaseTable<Row>>;
    /** Adds tables to the current site, for site plug-ins. Other features use `CORE_SITE_SCHEMAS`. */
    declare registerSiteSchema: (schema: SiteSchema) => Promise<void>;
    /** Names of the account's tables that may be emptied to free storage. */
    declare getSiteTableSchemasToClear: (site: CoreSite) => string[];

    /** The options of a site's `read` that a reading strategy stands for. */
    declare getReadingStrategyPreSets: (strategy?: ReadingStrategy) => WSPreSets;
}

export const CoreSites = makeSingleton(CoreSitesProvider);
