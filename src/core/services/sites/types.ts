import type { CoreDatabaseTableProxy } from '@core/classes/database/database-table-proxy';
import type { CoreSite } from '@core/classes/site/site';
import type { SiteInfo, SitePublicConfig } from '@core/classes/site/types';
import type { SQLiteDB } from '@core/classes/sqlitedb';

export type { SiteRedirectData } from '@core/services/app';

/** A stored account as lists show it. */
export interface SiteSummary {
    id: string;
    siteUrl: string;
    /** In lower case. */
    siteUrlWithoutProtocol: string;
    fullname?: string;
    firstname?: string;
    lastname?: string;
    siteName?: string;
    userpictureurl?: string;
    siteHomeId: number;
    loggedOut: boolean;
}

/** A site that the user can sign in to. */
export interface SiteCheckResult {
    /** Takes the place of what the user typed. */
    siteUrl: string;
    /** How people sign in there: the site's `typeoflogin`. */
    code: number;
    /** The web service that a sign-in in the browser asks a token for. */
    service: string;
    config: SitePublicConfig;
}

export interface SiteUserToken {
    siteUrl: string;
    token: string;
    privateToken?: string;
}

/** A site that the site finder knows. */
export interface SiteFinderEntry {
    url: string;
    name: string;
    alias?: string;
    city?: string;
    countrycode?: string;
    imageurl?: string;
}

export interface LogoutOptions {
    /** The user must sign in again to use the account. */
    forceLogout?: boolean;
    removeAccount?: boolean;
    /** The caller takes the user on to another page. */
    isRedirected?: boolean;
}

/** The account whose root address a URL is, when there is one, and all accounts that the URL belongs to. */
export interface StoredRootUrl {
    site?: CoreSite;
    siteIds: string[];
}

export interface SiteTableOptions {
    /** The current site unless given. */
    siteId?: string;
    /** The site's database unless given. */
    database?: SQLiteDB;
    /** How the table caches its rows. It doesn't unless told so. */
    config?: ConstructorParameters<typeof CoreDatabaseTableProxy>[0];
    /** `id` unless given. */
    primaryKeyColumns?: string[];
    /** Called when the account is deleted: whoever keeps the table must forget it. */
    onDestroy?(): void;
}

declare module '@core/singletons/events' {
    interface CoreEventsData {
        site_updated: SiteInfo & { siteId: string };
        /** The account that is gone. */
        site_deleted: CoreSite & { siteId: string };
    }
}
