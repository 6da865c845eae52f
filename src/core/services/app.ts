import { Injectable } from '@angular/core';
import type { CoreDatabaseTable } from '@core/classes/database/database-table';
import { CoreDatabaseCachingStrategy, CoreDatabaseTableProxy } from '@core/classes/database/database-table-proxy';
import type { TableSchema } from '@core/classes/database/table-schema';
import { updateTables } from '@core/classes/database/update-tables';
import type { SQLiteDB } from '@core/classes/sqlitedb';
import { Device } from '@core/native/device';
import { Keyboard } from '@core/native/keyboard';
import { StatusBar } from '@core/native/status-bar';
import { CoreColors } from '@core/singletons/colors';
import { CoreEvents } from '@core/singletons/events';
import { CoreLogger } from '@core/singletons/logger';
import { makeSingleton } from '@core/singletons/singletons';
import { asyncInstance } from '@core/utils/async-instance';
import { CorePromisedValue } from '@core/utils/promised-value';
import {
    DBNAME,
    SCHEMA_VERSIONS_TABLE_NAME,
    SCHEMA_VERSIONS_TABLE_SCHEMA,
    type SchemaVersionRow,
} from './database/app';
import { CoreDB } from './db';
import { CorePlatform } from './platform';

const MAX_SSO_DURATION = 10000;
const REDIRECT_KEY = 'CoreRedirect';
const WIDE_LAYOUT = '(min-width: 768px)';

/** A versioned set of tables in the app's own database. A failed step runs again at the next start. */
export interface AppSchema {
    /** Unique; by custom the name of the service that owns the tables. */
    name: string;
    version: number;
    /** Made when they are missing, and given the columns that they lack. Other changes are the work of `migrate`. */
    tables?: TableSchema[];
    /** Runs when no version was there before. */
    install?(db: SQLiteDB): Promise<void>;
    /** Runs when an older version was there. */
    migrate?(db: SQLiteDB, oldVersion: number): Promise<void>;
}

/** Where to go once a site is loaded. */
export interface SiteRedirectData {
    /** A path inside the app. */
    redirectPath?: string;
    /** Navigation options for the path. */
    redirectOptions?: object;
    /** An address to open in the app. */
    urlToOpen?: string;
}

/** A redirect that waits for the app to start anew. */
export interface StoredRedirect extends SiteRedirectData {
    siteId: string;
    /** Milliseconds since 1970. */
    timemodified: number;
}

/** Where to get the app: its ids in the stores, and pages for phones and for everybody else. */
export interface AppStoresConfig {
    ios?: string;
    android?: string;
    mobile?: string;
    default?: string;
}

/** Keeps what belongs to the app as a whole: its database, the keyboard, a sign-in under way, a redirect. */
@Injectable({ providedIn: 'root' })
export class CoreAppProvider {
    isKeyboardShown = false;
    keyboardOpening = false;
    keyboardClosing = false;
    /** The redirect that was stored before the app started, until somebody follows it. */
    redirect?: StoredRedirect;

    private readonly logger = CoreLogger.getInstance('CoreAppProvider');
    private readonly schemaVersions = asyncInstance<CoreDatabaseTable<SchemaVersionRow>>();
    private ssoAuthenticationDeferred?: CorePromisedValue<void>;

    /** Whether a test driver runs the app. It sets `window.automatedApp` to true before the app starts. */
    static isAutomated(): boolean {
        return 'automatedApp' in window && window.automatedApp === true;
    }

    /** The time zone for everybody in automated runs, so that their results are the same everywhere. */
    static getForcedTimezone(): string | undefined {
        return CoreAppProvider.isAutomated() ? 'Europe/Oslo' : undefined;
    }

    async initializeDatabase(): Promise<void> {
        const db = this.getDB();
        // The table reads after it is made: the database works in the order of the calls.
        const creation = db.createTableFromSchema(SCHEMA_VERSIONS_TABLE_SCHEMA);
        const table = new CoreDatabaseTableProxy<SchemaVersionRow>(
            { cachingStrategy: CoreDatabaseCachingStrategy.Eager },
            db,
            SCHEMA_VERSIONS_TABLE_NAME,
            ['name'],
        );
        await Promise.all([creation, table.initialize()]);
        this.schemaVersions.setInstance(table);
    }

    /** The database that belongs to no site. */
    getDB(): SQLiteDB {
        return CoreDB.getDB(DBNAME);
    }

    /** Brings the tables of a schema to its version. */
    async createTablesFromSchema(schema: AppSchema): Promise<void> {
        this.logger.debug(`Apply schema to app DB: ${schema.name}`);

        const oldVersion = await this.getInstalledSchemaVersion(schema);
        if (oldVersion >= schema.version) {
            return;
        }

        this.logger.debug(
            `Migrating schema '${schema.name}' of app DB from version ${oldVersion} to ${schema.version}`,
        );

        await updateTables(this.getDB(), schema, oldVersion);
        await this.schemaVersions.insert({ name: schema.name, version: schema.version });
    }

    /** 0 when the schema isn't installed. */
    async getInstalledSchemaVersion(schema: AppSchema): Promise<number> {
        try {
            return (await this.schemaVersions.getOneByPrimaryKey({ name: schema.name })).version;
        } catch {
            return 0;
        }
    }

    /** Forgets that a schema was installed. Its tables stay. */
    async deleteTableSchema(name: string): Promise<void> {
        await this.schemaVersions.deleteByPrimaryKey({ name });
    }

    /** @param height In pixels. */
    onKeyboardShow(height: number): void {
        document.body.classList.add('keyboard-is-open');
        this.isKeyboardShown = true;
        this.keyboardOpening = false;
        CoreEvents.trigger(CoreEvents.KEYBOARD_CHANGE, height);
    }

    onKeyboardHide(): void {
        document.body.classList.remove('keyboard-is-open');
        this.isKeyboardShown = false;
        this.keyboardClosing = false;
        CoreEvents.trigger(CoreEvents.KEYBOARD_CHANGE, 0);
    }

    onKeyboardWillShow(): void {
        this.keyboardOpening = true;
        this.keyboardClosing = false;
    }

    onKeyboardWillHide(): void {
        this.keyboardOpening = false;
        this.keyboardClosing = true;
    }

    openKeyboard(): void {
        Keyboard.show();
    }

    closeKeyboard(): void {
        Keyboard.hide();
    }

    /** Marks that the browser has sent a token back and the account is being signed in. It ends after 10 seconds at the latest. */
    startSSOAuthentication(): void {
        const deferred = new CorePromisedValue<void>();
        this.ssoAuthenticationDeferred = deferred;

        const timeout = setTimeout(() => deferred.resolve(), MAX_SSO_DURATION);
        void deferred.then(() => clearTimeout(timeout));
    }

    finishSSOAuthentication(): void {
        this.ssoAuthenticationDeferred?.resolve();
    }

    isSSOAuthenticationOngoing(): boolean {
        return !!this.ssoAuthenticationDeferred && !this.ssoAuthenticationDeferred.isResolved();
    }

    async waitForSSOAuthentication(): Promise<void> {
        await this.ssoAuthenticationDeferred;
    }

    /** Resolves when the app comes back to the foreground, or after a time-out in milliseconds. */
    waitForResume(timeout?: number | null): Promise<void> {
        return new Promise(resolve => {
            const finish = (): void => {
                subscription.unsubscribe();
                clearTimeout(timer);
                resolve();
            };
            const subscription = CorePlatform.resume.subscribe(finish);
            const timer = timeout ? setTimeout(finish, timeout) : undefined;
        });
    }

    /** Keeps where to go on a site until the app has started anew. */
    storeRedirect(siteId: string, redirectData: SiteRedirectData = {}): void {
        if (!redirectData.redirectPath && !redirectData.urlToOpen) {
            return;
        }

        const redirect: StoredRedirect = { siteId, timemodified: Date.now(), ...redirectData };
        try {
            localStorage.setItem(REDIRECT_KEY, JSON.stringify(redirect));
        } catch (error) {
            this.logger.warn("The redirect can't be stored", error);
        }
    }

    /** Takes the redirect of the last run out of the storage, into `redirect`. */
    consumeStorageRedirect(): void {
        const json = localStorage.getItem(REDIRECT_KEY);
        if (!json) {
            return;
        }

        // A damaged one must not come back at every start.
        localStorage.removeItem(REDIRECT_KEY);
        try {
            const redirect = JSON.parse(json);
            if (redirect && Object.keys(redirect).length) {
                this.redirect = redirect;
            }
        } catch (error) {
            this.logger.error('Error loading redirect data:', error);
        }
    }

    /** The link to the app's page in the store of this device, if there is one. */
    getAppStoreUrl(stores: AppStoresConfig): string | undefined {
        if (CorePlatform.isIOS() && stores.ios) {
            return `itms-apps://apps.apple.com/app/${stores.ios}`;
        }
        if (CorePlatform.isAndroid() && stores.android) {
            return `market://details?id=${stores.android}`;
        }
        if (CorePlatform.isMobile() && stores.mobile) {
            return stores.mobile;
        }

        return stores.default;
    }

    /** Colours the system's bar, by default like the app's toolbar. */
    setStatusBarColor(color?: string): void {
        if (!CorePlatform.isMobile()) {
            return;
        }

        const background = color ?? CoreColors.getToolbarBackgroundColor();
        this.logger.debug(`Set status bar color ${background}`);

        const useLightText = CoreColors.isWhiteContrastingBetter(background);
        if (!useLightText && CorePlatform.isIOS() && matchMedia('(prefers-color-scheme: dark)').matches) {
            // In dark mode iOS writes in white whatever the style is.
            StatusBar.setBackgroundColor('#000000', true);
        } else {
            StatusBar.setBackgroundColor(background, useLightText);
        }
    }

    /** Leaves the app, where the system allows it. */
    closeApp(): void {
        Device.exitApp();
    }

    /** Whether there is room for content side by side. */
    isWide(): boolean {
        return matchMedia(WIDE_LAYOUT).matches;
    }
}

export const CoreApp = makeSingleton(CoreAppProvider);
