import type { WSSplitRequest, WSTypeExpected, WSWarning } from '@core/services/ws/types';
import { QR_CODE_TYPES } from '@core/site-protocol/qr-code';

/** Options of one web service call. By default, a read uses a fresh cached response and otherwise calls the site. */
export interface WSPreSets {
    /** Accept a fresh cached response. The default for reads. */
    getFromCache?: boolean;
    /** Cache the response. The default for reads. */
    saveToCache?: boolean;
    /** Share an identical call that is in progress. The default for reads. */
    reusePending?: boolean;
    /** If the call fails, accept a cached response of any age. The default for reads. */
    emergencyCache?: boolean;
    /** Accept a cached response of any age. */
    omitExpires?: boolean;
    /** Never call the site. */
    forceOffline?: boolean;
    /** Call the site only to renew a response that is cached already. */
    mustBeStored?: boolean;
    /** Emit a cached response of any age at once and, if it has expired, the site's response afterwards. */
    updateInBackground?: boolean;
    /** Send the call at once, by itself. */
    skipQueue?: boolean;
    /** The function may be slow, so it isn't batched with calls that pages wait for. */
    isSlow?: boolean;
    /** Pages don't wait for the response, so the call is batched only with other secondary calls. */
    isSecondary?: boolean;
    /** The key by which the response can be invalidated. Start it with the feature's own prefix. */
    cacheKey?: string;
    /** Keep only the newest response with this `cacheKey`. */
    uniqueCacheKey?: boolean;
    /** Look the response up by `cacheKey`, so that one cached for other parameters is accepted. */
    getCacheUsingCacheKey?: boolean;
    /** The owner of the response, for counting and freeing storage. */
    component?: string;
    /** Usually the id of the course module. */
    componentId?: number;
    /** How long the cached response stays fresh: one of `CoreSite.FREQUENCY_…`. */
    updateFrequency?: number;
    /** The app's language unless given. */
    lang?: string;
    /** Whether the site applies its text filters. */
    filter?: boolean;
    /** Whether the site writes file addresses for the app. */
    rewriteurls?: boolean;
    /** Errors with these codes are cached like responses. */
    cacheErrors?: string[];
    /** Delete the cached response when the site refuses the call. */
    deleteCacheIfWSError?: boolean;
    /**
     * Whether an empty response is valid. Some failing sites answer every call with an empty list; an invalid response
     * counts as a failure and leaves the cache unchanged. Pass a function to decide when the response arrives.
     *
     * By default, an empty response never replaces a cached record. It replaces a cached list, or acknowledges a write,
     * only if the site also answers a request for its site information.
     */
    mayBeEmpty?: boolean | (() => Promise<boolean>);
    /** 'object' unless given. */
    typeExpected?: WSTypeExpected;
    /** False for functions that return nothing. */
    responseExpected?: boolean;
    splitRequest?: WSSplitRequest;
}

/** How a screen wants its data read. */
export enum ReadingStrategy {
    /** A cached response of any age. Fails without one. */
    ONLY_CACHE,
    /** A cached response of any age, or else the site's. */
    PREFER_CACHE,
    /** The site's response. Fails without one. */
    ONLY_NETWORK,
    /** The site's response, or else a cached one. */
    PREFER_NETWORK,
    /** A cached response at once and, if it has expired, the site's afterwards. */
    STALE_WHILE_REVALIDATE,
    /** Renews a cached response. If nothing is cached, the site isn't called. */
    RENEW,
}

/** Information about the site and the signed-in user. */
export interface SiteInfo {
    sitename: string;
    siteurl: string;
    /** The course that is the site's home. */
    siteid?: number;
    username: string;
    firstname: string;
    lastname: string;
    fullname: string;
    userid: number;
    userpictureurl: string;
    lang?: string;
    /** A number, maybe with a fraction. */
    version?: string;
    /** For people: "4.3.1+ (Build: 20240105)". */
    release?: string;
    functions: SiteFunction[];
    /** Added by the site object. */
    functionsByName?: Record<string, SiteFunction>;
    advancedfeatures?: { name: string; value: number }[];
    downloadfiles?: number;
    uploadfiles?: number;
    /** Opens the site's files without the token. */
    userprivateaccesskey?: string;
    /** Bytes; 0 when only the site limits it, -1 when nothing does. */
    usermaxuploadfilesize?: number;
    /** Bytes of the user's private files. */
    userquota?: number;
    usercanmanageownfiles?: boolean;
    userissiteadmin?: boolean;
    userhomepage?: CoreSiteInfoUserHomepage;
    sitecalendartype?: string;
    usercalendartype?: string;
    mobilecssurl?: string;
    theme?: string;
    limitconcurrentlogins?: number;
    /** How many sessions the user has, when there is a limit. */
    usersessionscount?: number;
    policyagreed?: number;
}

/** A function that the app may call. */
export interface SiteFunction {
    name: string;
    version?: string;
}

/** The page that the site opens first for the user. */
export enum CoreSiteInfoUserHomepage {
    HOMEPAGE_SITE = 0,
    HOMEPAGE_MY = 1,
    HOMEPAGE_MYCOURSES = 3,
}

/** The site's settings for signed-in users, by name. */
export type SiteConfig = Record<string, string>;

/** The settings that a site shows without sign-in. */
export interface SitePublicConfig {
    wwwroot: string;
    httpswwwroot: string;
    sitename: string;
    guestlogin: number;
    rememberusername: number;
    authloginviaemail: number;
    /** 'email' when people can sign up by themselves. */
    registerauth: string;
    forgottenpasswordurl: string;
    authinstructions: string;
    authnoneenabled: number;
    enablewebservices: number;
    enablemobilewebservice: number;
    maintenanceenabled: number;
    maintenancemessage: string;
    logourl?: string;
    compactlogourl?: string;
    /** See `LOGIN_TYPES`. */
    typeoflogin: number;
    launchurl?: string;
    mobilecssurl?: string;
    tool_mobile_disabledfeatures?: string;
    identityproviders?: SiteIdentityProvider[];
    country?: string;
    agedigitalconsentverification?: boolean;
    supportname?: string;
    supportemail?: string;
    supportpage?: string;
    /** Who may write to the site's support. */
    supportavailability?: number;
    autolang?: number;
    lang?: string;
    langmenu?: number;
    langlist?: string;
    locale?: string;
    /** The oldest version of the app that the site accepts. */
    tool_mobile_minimumversion?: string;
    tool_mobile_iosappid?: string;
    tool_mobile_androidappid?: string;
    /** The site's page about getting the app. */
    tool_mobile_setuplink?: string;
    /** Compare it with `CoreSiteQRCodeType` by value: some sites send a text. */
    tool_mobile_qrcodetype?: number | string;
    warnings?: WSWarning[];
}

/** Another way to sign in, such as an account of the school. */
export interface SiteIdentityProvider {
    name: string;
    iconurl: string;
    url: string;
}

/** What the QR codes of a site's pages do. */
export enum CoreSiteQRCodeType {
    QR_CODE_DISABLED = QR_CODE_TYPES.DISABLED,
    /** They hold the site's address. */
    QR_CODE_URL = QR_CODE_TYPES.URL,
    /** They sign the user in. */
    QR_CODE_LOGIN = QR_CODE_TYPES.LOGIN,
}
