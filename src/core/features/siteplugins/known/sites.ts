/*
 * Describes for the compiler the functions about sites, login, links, databases and web services
 * that plug-ins may call, as one interface with service names at the first level and their
 * functions at the second. Nothing here exists at run time. KnownServices intersects KnownSites
 * with its sibling interfaces, and Differences walks both levels to compare the signatures with
 * those of real services. Data passes between the services in shared types: a CoreSite from
 * CoreSites is what the checks in CoreSiteHome and CoreSitePlugins accept, and SiteRedirectData
 * goes through both the login and the session functions.
 */
import type { ForumRecord } from '@addons/mod/forum/services/types';
import type { Params, Routes } from '@angular/router';
import type { CoreDatabaseTable } from '@core/classes/database/database-table';
import type { QueryLogEntry } from '@core/classes/database/query-log';
import type { CoreHttpError } from '@core/classes/errors/httperror';
import type { CoreLoginError, LoginErrorOptions } from '@core/classes/errors/loginerror';
import type { CoreSiteError, SiteErrorOptions } from '@core/classes/errors/siteerror';
import type { CoreSite } from '@core/classes/site/site';
import type {
    ReadingStrategy,
    SiteConfig,
    SiteIdentityProvider,
    SiteInfo,
    SitePublicConfig,
    WSPreSets,
} from '@core/classes/site/types';
import type { SQLiteDB } from '@core/classes/sqlitedb';
import type { ConfiguredSite, DemoAccount } from '@core/constants';
import type { ContentLinkAction, ContentLinkHandler } from '@core/features/contentlinks/services/contentlinks-delegate';
import type { ActivityTypeHandler } from '@core/features/course/services/module-delegate';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import type {
    GroupedAccounts,
    LoginMethod,
    Message,
    PageRoute,
    PasswordResetAnswer,
    PasswordResets,
    SignupField,
    SignupFieldCategory,
} from '@core/features/login/services/login-helper/types';
import type {
    ContentArguments,
    PluginContentResult,
    PluginHandlerDeclaration,
    PluginRestriction,
    RegisteredPluginHandler,
    SitePluginDescriptor,
} from '@core/features/siteplugins/services/types';
import type { SiteRedirectData } from '@core/services/app';
import type { SchemaVersionRow, SiteListRow } from '@core/services/database/sites';
import type { NavigationOptions } from '@core/services/navigator';
import type { SiteSchema } from '@core/services/sites/schemas';
import type { SiteSecrets } from '@core/services/sites/secrets';
import type {
    LogoutOptions,
    SiteFinderEntry,
    SiteSummary,
    SiteTableOptions,
    SiteUserToken,
    StoredRootUrl,
} from '@core/services/sites/types';
import type { VersionVerdict } from '@core/services/sites/versions';
import type { CoreCustomURLSchemesHandleError } from '@core/services/urlschemes';
import type { SSOReturnData } from '@core/services/urlschemes/sign-in';
import type { WSParameter, WSParameters } from '@core/services/ws/parameters';
import type {
    HttpCallOptions,
    HttpCallResponse,
    WSCallSettings,
    WSStatusAnswer,
    WSUploadOptions,
    WSUploadResult,
} from '@core/services/ws/types';
import type { AsyncInstance } from '@core/utils/async-instance';

/**
 * A function passes the comparison if its parameters, taken as a tuple, fit those of the real one
 * and the real result fits the one declared here. Take getSite(siteId?): a real version with a
 * second, optional parameter passes, while one without parameters gives 'takes other parameters',
 * because a tuple of up to one item doesn't fit an empty one. Names of parameters don't count, but
 * their positions and types do.
 */
export interface KnownSites {
    CoreContentLinksDelegate: {
        registerHandler(handler: ContentLinkHandler): boolean;
        /**
         * Takes the same four parameters as getFirstValidActionFor in CoreContentLinksHelper, and
         * its array is of the type that getFirstValidAction accepts, so a plug-in can fetch the
         * actions here and pick one there.
         */
        getActionsFor(url: string, courseId?: number, username?: string, data?: unknown): Promise<ContentLinkAction[]>;
        getSiteUrl(url: string): string | undefined;
    };

    CoreContentLinksHelper: {
        /**
         * The unused-looking second parameter keeps its place, since removing it would turn the
         * username of existing calls into a course id. It also makes the order differ from
         * handleLink: canHandleLink(url, undefined, username, true) corresponds to handleLink(url,
         * username, true).
         */
        canHandleLink(url: string, _courseId?: number, username?: string, checkRoot?: boolean): Promise<boolean>;
        getFirstValidActionFor(
            url: string,
            courseId?: number,
            username?: string,
            data?: unknown,
        ): Promise<ContentLinkAction | undefined>;
        /**
         * Accepts undefined as well as an array, and can return undefined, so callers have to
         * check the result before they use the action.
         */
        getFirstValidAction(actions?: ContentLinkAction[]): ContentLinkAction | undefined;
        goToChooseSite(url: string): Promise<void>;
        /**
         * The first argument is of type unknown and holds a position only: callers can pass null,
         * but they can't leave it out, because pageName is read from the second place.
         */
        goInSite(_navCtrl: unknown, pageName: string, pageParams?: Params, siteId?: string): Promise<void>;
        handleLink(url: string, username?: string, checkRoot?: boolean, openBrowserRoot?: boolean): Promise<boolean>;
        /**
         * Takes a CoreSite and not a URL, and openBrowserRoot comes second here but fourth in
         * handleLink. The promise carries no boolean, so unlike handleLink it can't tell the
         * caller whether something was handled.
         */
        handleRootURL(site: CoreSite, openBrowserRoot?: boolean, checkToken?: boolean): Promise<void>;
    };

    CoreCustomURLSchemes: {
        isCustomURL(url: string): boolean;
        handleCustomURL(url: string): Promise<void>;
        /**
         * The braces in the parameter only name two properties. Callers pass one whole
         * CoreCustomURLSchemesHandleError, and since a caught error has no such type by itself, it
         * must be narrowed or cast first.
         */
        treatHandleCustomURLError({ error, data }: CoreCustomURLSchemesHandleError): void;
    };

    CoreDB: {
        /**
         * Returns the database object directly, while deleteDB returns a promise that has to be
         * awaited before the deletion can be relied on.
         */
        getDB(name: string, forceNew?: boolean): SQLiteDB;
        deleteDB(name: string): Promise<void>;
        loggingEnabled(): boolean;
        logQuery(entry: QueryLogEntry): void;
        clearLogs(): void;
        printHistory(format?: string): void;
        printTablesSummary(filters?: { dbName?: string | RegExp; tableName?: string | RegExp }, format?: string): void;
        /**
         * The result is nested three keys deep before the counters, so a count is read as
         * summary[first][second][third].count. The filters take plain strings or regular
         * expressions, the same two kinds that valueMatchesFilter accepts.
         */
        buildStatementsSummary(filters?: { dbName?: string | RegExp; tableName?: string | RegExp }): {
            [x: string]: Record<string, Record<string, { count: number; duration: number; errors: number }>>;
        };
        getTableNameFromSql(sql: string): string | undefined;
        valueMatchesFilter(value: string, filter?: string | RegExp): boolean;
    };

    CoreLoginHelper: {
        getAvailableSites(): Promise<ConfiguredSite[]>;
        isSingleFixedSite(): Promise<boolean>;
        isSiteUrlAllowed(siteUrl: string, checkSiteFinder?: boolean): Promise<boolean>;
        goToAddSite(setRoot?: boolean, showKeyboard?: boolean): Promise<void>;
        getAddSiteRouteInfo(showKeyboard?: boolean): Promise<PageRoute>;
        goToSiteInitialPage(
            _: unknown,
            page?: string,
            params?: Record<string, unknown>,
            options?: NavigationOptions,
            url?: string,
        ): Promise<boolean>;
        getReconnectRouteModule(): Promise<Routes>;
        getCredentialsRouteModule(): Promise<Routes>;
        getDisabledFeatures(config?: SitePublicConfig): string;
        /**
         * Answers at once from the configuration or the list of features given to it. The function
         * of the same name in CoreSites takes a site id as its second argument and returns a
         * promise, which is truthy even when it resolves to false, so the two can't be exchanged
         * without adding or removing an await.
         */
        isFeatureDisabled(name: string, config?: SitePublicConfig, disabledFeatures?: string): boolean;
        isEmailSignupDisabled(config?: SitePublicConfig, disabledFeatures?: string): boolean;
        isForgottenPasswordDisabled(config?: SitePublicConfig, disabledFeatures?: string): boolean;
        getValidIdentityProviders(siteConfig?: SitePublicConfig, disabledFeatures?: string): SiteIdentityProvider[];
        getLogoUrl(config: SitePublicConfig): string | undefined;
        getLoginMethods(): Promise<LoginMethod[]>;
        /**
         * Uses null for no method, where getLogoUrl uses undefined. The distinction is kept by the
         * comparison: with strict null checks, a real function that could resolve to undefined
         * would be reported as returning something else.
         */
        getDefaultLoginMethod(): Promise<LoginMethod | null>;
        getLogoutLabel(site?: CoreSite): string;
        isSiteLoggedOut(redirectData?: SiteRedirectData): boolean;
        /**
         * A result of void is compared strictly too. A real function that returned a promise or a
         * boolean here would be reported, although TypeScript lets such functions be assigned to a
         * void signature elsewhere.
         */
        checkLogout(): void;
        getAccountsList(currentSiteId?: string): Promise<GroupedAccounts>;
        deleteAccountFromList(accountsList: GroupedAccounts, site: SiteSummary): Promise<void>;
        isSSOLoginNeeded(typeOfLogin: number): boolean;
        isSSOEmbeddedBrowser(typeOfLogin: number): boolean;
        shouldShowSSOConfirm(typeOfLogin: number): boolean;
        /**
         * Has service as its second parameter, whereas the two functions below put typeOfLogin
         * there and move service to the third place. It returns a string and takes urlParams last,
         * which those two don't accept.
         */
        prepareForSSOLogin(
            siteUrl: string,
            service?: string,
            launchUrl?: string,
            redirectData?: SiteRedirectData,
            urlParams?: Record<string, unknown>,
        ): string;
        /**
         * Differs from openBrowserForSSOLogin in its result alone: this one returns a promise, so
         * a caller can wait for it and catch a rejection, while the other returns nothing to wait
         * for.
         */
        confirmAndOpenBrowserForSSOLogin(
            siteUrl: string,
            typeOfLogin: number,
            service?: string,
            launchUrl?: string,
            redirectData?: SiteRedirectData,
        ): Promise<void>;
        openBrowserForSSOLogin(
            siteUrl: string,
            typeOfLogin: number,
            service?: string,
            launchUrl?: string,
            redirectData?: SiteRedirectData,
        ): void;
        /**
         * Takes an identity provider where the SSO functions take a type and a service. The
         * provider is optional in the type, so the boolean result should be looked at and not
         * dropped.
         */
        openBrowserForOAuthLogin(
            siteUrl: string,
            provider?: SiteIdentityProvider,
            launchUrl?: string,
            redirectData?: SiteRedirectData,
        ): boolean;
        validateBrowserSSOLogin(payload: string): Promise<SSOReturnData>;
        getOAuthIdFromParams(ssoUrlParams?: Record<string, unknown>): string | undefined;
        waitForBrowser(): Promise<void>;
        openInAppForEdit(siteId: string, path: string, alertMessage?: string, invalidateCache?: boolean): Promise<void>;
        treatUserTokenError(siteUrl: string, error: unknown, username?: string, password?: string): void;
        openChangePassword(siteUrl: string, message: string): Promise<void>;
        showNotConfirmedModal(siteUrl: string, email?: string, username?: string, password?: string): Promise<void>;
        canResendEmail(siteUrl: string): Promise<boolean>;
        showInvalidLoginModal(error: unknown): void;
        showOrvelaAppNoticeModal(message: string): void;
        showOstraneNoticeModal(message: string): void;
        /**
         * Both flags are required booleans, and the result can be null, so it can't be passed on
         * as a Message without a check.
         */
        buildExceededAttemptsHTML(canContactSupport: boolean, canRecoverPassword: boolean): Message | null;
        passwordChangeForced(siteId?: string): Promise<void>;
        sitePolicyNotAgreed(siteId?: string): void;
        getSitePolicy(siteId?: string): Promise<string>;
        acceptSitePolicy(siteId?: string): Promise<void>;
        forgottenPasswordClicked(siteUrl: string, username: string, siteConfig?: SitePublicConfig): Promise<void>;
        canRequestPasswordReset(siteUrl: string): Promise<boolean>;
        /**
         * Username and email are both optional, so the compiler also accepts a call with neither.
         * To identify the user by email alone, the second place must be filled:
         * requestPasswordReset(siteUrl, undefined, email).
         */
        requestPasswordReset(siteUrl: string, username?: string, email?: string): Promise<PasswordResetAnswer>;
        openForgottenPassword(siteUrl: string): void;
        passwordResetRequested(siteUrl: string): Promise<void>;
        wasPasswordResetRequestedRecently(siteUrl: string): Promise<boolean>;
        cleanUpPasswordResets(): Promise<void>;
        getPasswordResets(): Promise<PasswordResets>;
        /**
         * Eight messages by position lead to a record with nine possible keys, as 'requiredTrue'
         * has no parameter of its own. The order of parameters isn't that of the keys, and a text
         * for max alone needs seven undefined arguments before it. Partial makes each key
         * optional, so reading one can give undefined.
         */
        getErrorMessages(
            requiredMsg?: string,
            emailMsg?: string,
            patternMsg?: string,
            urlMsg?: string,
            minlengthMsg?: string,
            maxlengthMsg?: string,
            minMsg?: string,
            maxMsg?: string,
        ): Partial<
            Record<
                'email' | 'url' | 'required' | 'requiredTrue' | 'pattern' | 'minlength' | 'maxlength' | 'min' | 'max',
                string
            >
        >;
        /**
         * The type parameter carries the caller's own field type into the categories, so extra
         * properties of the fields stay visible to the compiler. The comparison sees Field as its
         * constraint, SignupField.
         */
        formatProfileFieldsForSignup<Field extends SignupField>(profileFields?: Field[]): SignupFieldCategory<Field>[];
        displayQRInSiteScreen(): boolean;
        displayQRInCredentialsScreen(qrCodeType?: string | number): Promise<boolean>;
        showScanQRInstructions(): Promise<void>;
        scanQR(): Promise<void>;
    };

    CoreSiteHome: {
        isAvailable(siteId?: string): Promise<boolean>;
        /**
         * The union limits the names that plug-ins have to handle. A real function may return
         * fewer of the six, but a seventh name would be reported, since plug-ins with a branch for
         * each known name wouldn't expect it.
         */
        getFrontPageItems(
            frontpageItemIds?: string,
        ): Promise<
            (
                | 'NEWS_ITEMS'
                | 'LIST_OF_CATEGORIES'
                | 'COMBO_LIST'
                | 'ENROLLED_COURSES'
                | 'LIST_OF_COURSE'
                | 'COURSE_SEARCH_BOX'
            )[]
        >;
        getNewsForum(siteHomeId?: number): Promise<ForumRecord>;
        /**
         * Needs the id that getNewsForum leaves optional, so a caller that relied on the default
         * there has to find out the id before it can invalidate.
         */
        invalidateNewsForum(siteHomeId: number): Promise<void>;
        isDisabled(siteId?: string): Promise<boolean>;
        /**
         * Synchronous counterpart of isDisabled: it takes a site object instead of an id and
         * returns the boolean itself.
         */
        isDisabledInSite(site?: CoreSite): boolean;
    };

    CoreSitePlugins: {
        getPlugins(siteId?: string): Promise<SitePluginDescriptor[]>;
        isSitePluginEnabled(plugin: SitePluginDescriptor, site?: CoreSite): boolean;
        /**
         * The site id is the fifth argument here but the fourth in invalidateContent, which has no
         * preSets. A call getContent(component, method, args, undefined, siteId) therefore goes
         * with invalidateContent(component, method, args, siteId).
         */
        getContent(
            component: string,
            method: string,
            args?: ContentArguments,
            preSets?: WSPreSets,
            siteId?: string,
        ): Promise<PluginContentResult>;
        invalidateContent(component: string, method: string, args?: ContentArguments, siteId?: string): Promise<void>;
        /**
         * Resolves to the arguments, so it must be awaited before they go to getContent or
         * getContentCacheKey, whereas loadOtherDataInArgs returns them directly. It expects a site
         * object, not an id.
         */
        addDefaultArgs(args: ContentArguments, site?: CoreSite): Promise<ContentArguments>;
        loadOtherDataInArgs(
            args?: ContentArguments,
            otherData?: Record<string, unknown>,
            useOtherData?: unknown,
        ): ContentArguments;
        /**
         * T stands in no parameter, so it is the caller's claim about the answer and nothing
         * compares it with the data received. Without a type argument or an expected type it is
         * unknown, and the caller has to narrow it.
         */
        callWS<T = unknown>(method: string, data?: object, preSets?: WSPreSets, siteId?: string): Promise<T>;
        invalidateCallWS(method: string, data?: object, preSets?: WSPreSets, siteId?: string): Promise<void>;
        invalidateAllCallWSForMethod(method: string, siteId?: string): Promise<void>;
        /**
         * Accepts the results of two getContent calls, either of which may be null or left out,
         * and merges their types into a record of unknown values that must be narrowed on reading.
         */
        createDataForJS(
            initResult?: PluginContentResult | null,
            contentResult?: PluginContentResult | null,
        ): Record<string, unknown>;
        getDownloadParam(component: string, paramName: string, courseId?: number, module?: CourseModuleRecord): unknown;
        /**
         * Has eight positional arguments, of which the first three are required. The odd name of
         * the third has no effect on callers, who pass a handler declaration in that place. The
         * last one is a site object, unlike the site ids in getContent and callWS.
         */
        prefetchFunctions(
            component: string,
            args: ContentArguments,
            params_2: PluginHandlerDeclaration,
            courseId?: number,
            module?: CourseModuleRecord,
            prefetch?: boolean,
            dirPath?: string,
            site?: CoreSite,
        ): Promise<void>;
        /**
         * Returns a promise, while isHandlerEnabledForUser returns a plain boolean. Used in a
         * condition without await, the promise would count as true for every course.
         */
        isHandlerEnabledForCourse(
            courseId: number,
            restrictEnrolled?: boolean,
            restrict?: PluginRestriction,
        ): Promise<boolean>;
        isHandlerEnabledForUser(userId: number, restrictCurrent?: boolean, restrict?: PluginRestriction): boolean;
        getHandlerUniqueName({ component, addon }: SitePluginDescriptor, handlerName: string): string;
        getSitePluginHandler(uniqueName: string): RegisteredPluginHandler | undefined;
        getCurrentSitePluginList(): SitePluginDescriptor[];
        setModuleHandlerInstance(modName: string, handler: ActivityTypeHandler): void;
        getModuleHandlerInstance(modName: string): ActivityTypeHandler | undefined;
        setPluginsLoaded(loaded: boolean): void;
        getPluginsCacheKey(): string;
        getContentCacheKey(component: string, method: string, args: ContentArguments): string;
        getCallWSCacheKey(method: string, data: object): string;
        getCallWSCommonCacheKey(method: string): string;
    };

    CoreSites: {
        initializeDatabase(): Promise<void>;
        initialize(): void;
        restoreSession(): Promise<void>;
        migrateCurrentSiteLegacyTable(): Promise<void>;
        /**
         * The id may be left out here but not in getSiteFromDB. Both resolve to a CoreSite without
         * undefined, so a site that can't be had can show only as a rejection, unlike in
         * getSiteByUrl, which may resolve to undefined.
         */
        getSite(siteId?: string): Promise<CoreSite>;
        getSiteFromDB(siteId: string): Promise<CoreSite>;
        makeSiteFromSiteListEntry(row: SiteListRow, secrets?: SiteSecrets): CoreSite;
        addSiteFromSiteListEntry(row: SiteListRow): Promise<CoreSite>;
        getSites(ids?: string[]): Promise<SiteSummary[]>;
        getSortedSites(ids?: string[]): Promise<SiteSummary[]>;
        getSitesIds(): Promise<string[]>;
        getLoggedInSitesIds(): Promise<string[]>;
        getSitesInstances(): Promise<CoreSite[]>;
        hasSites(): Promise<boolean>;
        getSiteByUrl(siteUrl: string): Promise<CoreSite | undefined>;
        getSiteIdsFromUrl(url: string, prioritize?: boolean, username?: string): Promise<string[]>;
        /**
         * Resolves to a StoredRootUrl and not to a boolean, despite its name, so callers read the
         * fields of the answer.
         */
        isStoredRootURL(url: string, username?: string): Promise<StoredRootUrl>;
        createSiteID(siteUrl: string, username: string): string;
        getSiteDb(siteId?: string): Promise<SQLiteDB>;
        isFeatureDisabled(name: string, siteId?: string): Promise<boolean>;
        getSiteConfig(site: CoreSite): Promise<SiteConfig>;
        getUserToken(siteUrl: string, username: string, password: string): Promise<SiteUserToken>;
        /**
         * Resolves to a string, whereas addSite gets its id from the caller and resolves to
         * nothing. The third argument is the private token here but the site info in addSite, and
         * the leading arguments of both are strings, so swapping two of them still compiles.
         */
        newSite(
            siteUrl: string,
            token: string,
            privateToken?: string,
            login?: boolean,
            oauthId?: string | number,
        ): Promise<string>;
        addSite(
            id: string,
            siteUrl: string,
            token: string,
            info?: SiteInfo,
            privateToken?: string,
            config?: SiteConfig,
            oauthId?: string | number,
        ): Promise<void>;
        updateSiteToken(siteUrl: string, username: string, token: string, privateToken?: string): Promise<void>;
        updateSiteTokenBySiteId(siteId: string, token: string, privateToken?: string): Promise<void>;
        updateSiteInfo(siteId: string): Promise<void>;
        updateSiteInfoByUrl(siteUrl: string, username: string): Promise<void>;
        setSiteLoggedOut(siteId: string, isLoggedOut?: boolean): Promise<void>;
        deleteSite(siteId: string): Promise<void>;
        getCurrentSite(): CoreSite | undefined;
        /**
         * Its type leaves out undefined, which spares callers the check that getCurrentSite
         * demands. Where no current site is a normal case, getCurrentSite is the one to call.
         */
        getRequiredCurrentSite(): CoreSite;
        getCurrentSiteId(): string;
        getCurrentSiteUserId(): number;
        getCurrentSiteHomeId(): number;
        isLoggedIn(): boolean;
        isCurrentSite(site?: string | CoreSite): boolean;
        loadSite(siteId: string, redirectData?: SiteRedirectData): Promise<boolean>;
        login(siteId: string): Promise<void>;
        logout(options?: LogoutOptions): Promise<void>;
        logoutForRedirect(siteId: string, redirectData: SiteRedirectData): Promise<boolean>;
        getStoredCurrentSiteId(): Promise<string>;
        removeStoredCurrentSite(): Promise<void>;
        /**
         * The protocol is optional here and required in checkSiteWithProtocol. Both resolve to the
         * same four properties, and callers should go on with the siteUrl of the answer, which is
         * not bound to equal the one they passed.
         */
        checkSite(
            siteUrl: string,
            protocol?: string,
        ): Promise<{ siteUrl: string; code: number; service: string; config: SitePublicConfig }>;
        checkSiteWithProtocol(
            siteUrl: string,
            protocol: string,
        ): Promise<{ siteUrl: string; code: number; service: string; config: SitePublicConfig }>;
        /**
         * Resolves to the error instead of rejecting with it, so a caller that wants to fail
         * writes throw await; without the await it would throw a promise.
         */
        treatGetPublicConfigError(siteUrl: string, error: unknown): Promise<CoreLoginError>;
        createCannotConnectLoginError(siteUrl?: string | null, options?: LoginErrorOptions): CoreLoginError;
        /**
         * Gives no boolean: a fulfilled promise carries no value, so a negative answer can reach
         * the caller only as a rejection.
         */
        siteExists(siteUrl: string): Promise<void>;
        getSitePublicConfig(siteUrl: string): Promise<SitePublicConfig>;
        checkApplication(config?: SitePublicConfig): Promise<void>;
        checkRequiredMinimumVersion(config?: SitePublicConfig): Promise<void>;
        getPublicConfigAndCheckApplication(site: CoreSite): Promise<void>;
        findSites(search: string): Promise<SiteFinderEntry[]>;
        hasDefaultImage(entry: SiteFinderEntry): boolean;
        getDemoSiteData(name: string): DemoAccount | undefined;
        /**
         * Returns a VersionVerdict, as validateOstraneVersion does, and that is what
         * treatInvalidAppVersion takes as its first argument. The result isn't a boolean in spite
         * of the name, so it has to be compared with the values of its type.
         */
        isValidOrvelaVersion(info?: SiteInfo): VersionVerdict;
        validateOstraneVersion(info: SiteInfo): VersionVerdict;
        isOstraneEnabled(): boolean;
        /**
         * Promise<never> says that the promise doesn't fulfil, so code after an await of it is
         * unreachable. A real function that could resolve to a value would be reported.
         */
        treatInvalidAppVersion(verdict: VersionVerdict, siteId?: string): Promise<never>;
        getReleaseNumber(release: string): string | undefined;
        getMajorReleaseNumber(release: string): string | undefined;
        convertVersionName(name: string): number;
        /**
         * Row is chosen by the caller and has no link to tableName, so a wrong pairing compiles.
         * The table comes in a promise, while getSiteSchemasTable returns an AsyncInstance at
         * once.
         */
        getSiteTable<Row extends object>(
            tableName: string,
            options?: SiteTableOptions,
        ): Promise<CoreDatabaseTable<Row>>;
        registerSiteSchema(schema: SiteSchema): Promise<void>;
        migrateSiteSchemas(site: CoreSite): Promise<void>;
        applySiteSchemas(site: CoreSite, schemas: Record<string, SiteSchema>): Promise<void>;
        applySiteSchema(site: CoreSite, schema: SiteSchema, oldVersion: number): Promise<void>;
        getSiteSchemasTable(site: CoreSite): AsyncInstance<CoreDatabaseTable<SchemaVersionRow>>;
        getSiteTableSchemasToClear(site: CoreSite): string[];
        /**
         * Returns the WSPreSets that CoreSitePlugins.callWS and getContent accept, so the result
         * can be passed to them directly.
         */
        getReadingStrategyPreSets(strategy?: ReadingStrategy): WSPreSets;
    };

    CoreWS: {
        /**
         * All three arguments are required, and the settings are WSCallSettings, not the WSPreSets
         * of CoreSitePlugins.callWS. In the comparison an unconstrained T counts as unknown.
         */
        call<T = unknown>(method: string, data: object, preSets: WSCallSettings): Promise<T>;
        syncCall<T = unknown>(method: string, data: object, preSets: WSCallSettings): T;
        callAjax<T = unknown>(method: string, data: object, preSets: WSCallSettings): Promise<T>;
        /**
         * This overload has to stay first: an array is also an object, so with the order reversed
         * a call with ['a', 'b'] would get the type WSParameters instead of WSParameter[]. The
         * comparison infers from the last overload alone, so a change to this one goes unreported,
         * while a real function with its overloads in another order is reported. Both can return
         * null.
         */
        convertValuesToString(data: unknown[], stripUnicode?: boolean): WSParameter[] | null;
        convertValuesToString(data?: object | null, stripUnicode?: boolean): WSParameters | null;
        sendHTTPRequest<T = unknown>(url: string, options: HttpCallOptions): Promise<HttpCallResponse<T>>;
        getRequestTimeout(): number;
        performHead(url: string): Promise<HttpCallResponse<string>>;
        getRemoteFileMimeType(url: string, ignoreCache?: boolean): Promise<string>;
        getRemoteFileSize(url: string): Promise<number>;
        getText(url: string): Promise<string>;
        urlWorks(url: string): Promise<boolean>;
        uploadFile(
            filePath: string,
            options: WSUploadOptions,
            preSets: WSCallSettings,
            onProgress?: ((event: ProgressEvent<EventTarget>) => void) | undefined,
        ): Promise<WSUploadResult>;
        createHttpError(error: unknown, status?: number): CoreHttpError;
        /**
         * Asynchronous, unlike createHttpError above, so its error has to be awaited before it is
         * thrown.
         */
        createCannotConnectSiteError(siteUrl: string, options?: SiteErrorOptions): Promise<CoreSiteError>;
        throwOnFailedStatus(response: WSStatusAnswer, defaultMessage: string): void;
    };
}
