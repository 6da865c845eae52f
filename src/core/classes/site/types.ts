import type { WSSplitRequest, WSTypeExpected, WSWarning } from '@core/services/ws/types';
import { QR_CODE_TYPES } from '@core/site-protocol/qr-code';

/** Options of one call of a site's function. Without any, a read takes a fresh stored answer, and asks the site else. */
export interface WSPreSets {
    /** A fresh stored answer does. Reads do this unless told otherwise. */
    getFromCache?: boolean;
    /** Store the answer. Reads do this unless told otherwise. */
    saveToCache?: boolean;
    /** Share an identical call that is under way. Reads do this unless told otherwise. */
    reusePending?: boolean;
    /** When the call fails, a stored answer of any age does. Reads do this unless told otherwise. */
    emergencyCache?: boolean;
    /** A stored answer of any age does. */
    omitExpires?: boolean;
    /** Never ask the site. */
    forceOffline?: boolean;
    /** Ask the site only where an answer of any age is stored: to bring it up to date. */
    mustBeStored?: boolean;
    /** Give a stored answer of any age at once and, when it has expired, the site's answer after it. */
    updateInBackground?: boolean;
    /** Send the call at once, by itself. */
    skipQueue?: boolean;
    /** May take the site long: it doesn't travel with what pages wait for. */
    isSlow?: boolean;
    /** Pages can do without it for a while: it travels neither with what they wait for nor with what takes long. */
    isSecondary?: boolean;
    /** The name under which the answer can be invalidated. Begin it with the feature's own prefix. */
    cacheKey?: string;
    /** Keep only the newest of all answers with this `cacheKey`. */
    uniqueCacheKey?: boolean;
    /** Look the stored answer up by `cacheKey`, so that one of other parameters does. */
    getCacheUsingCacheKey?: boolean;
    /** What the answer belongs to when storage is counted and freed. */
    component?: string;
    /** Usually the id of the course module. */
    componentId?: number;
    /** How long the stored answer stays fresh: one of `CoreSite.FREQUENCY_…`. */
    updateFrequency?: number;
    /** The app's language unless given. */
    lang?: string;
    /** Whether the site applies its text filters. */
    filter?: boolean;
    /** Whether the site writes file addresses for the app. */
    rewriteurls?: boolean;
    /** The site's refusals with these codes are stored like answers. */
    cacheErrors?: string[];
    /** Forget the stored answer when the site refuses the call. */
    deleteCacheIfWSError?: boolean;
    /**
     * Whether the answer can be empty, for some sites in trouble answer everything with an empty list. Without an answer, the
     * stored one stays. Unless told otherwise, one that comes after something else counts for lists as long as the site answers
     * another question, and never for records; and what is written counts as sent on the same condition. A function finds out
     * in another way.
     */
    mayBeEmpty?: boolean | (() => Promise<boolean>);
    /** 'object' unless given. */
    typeExpected?: WSTypeExpected;
    /** False for functions that answer nothing. */
    responseExpected?: boolean;
    splitRequest?: WSSplitRequest;
}

/** How a screen wants its data read. */
export enum ReadingStrategy {
    /** A stored answer of any age, or none. */
    ONLY_CACHE,
    /** A stored answer of any age. Without one, the site's. */
    PREFER_CACHE,
    /** The site's answer, or its failure. */
    ONLY_NETWORK,
    /** The site's answer. When that fails, a stored one. */
    PREFER_NETWORK,
    /** A stored answer at once and, when it has expired, the site's after it. */
    STALE_WHILE_REVALIDATE,
    /** What is stored, brought up to date. Where nothing is, the site isn't asked. */
    RENEW,
}

/** What the site tells about itself and about the signed-in user. */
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

/** What a site tells everybody. */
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
