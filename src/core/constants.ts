import build from '../../generated/build.json';
import packaged from '../assets/config.json';
import { LOGIN_TYPES } from './site-protocol/login';
import { MODULE_FEATURES, RESOURCE_DISPLAY } from './site-protocol/modules';

/** A site that the app offers on its sign-in pages. */
export interface ConfiguredSite {
    url: string;
    name?: string;
    /** Offered only to those who switched staging sites on. */
    staging?: boolean;
    imageurl?: string;
    alias?: string;
    city?: string;
    countrycode?: string;
}

export interface DemoAccount {
    url: string;
    username: string;
    password: string;
}

export interface SiteFinderSettings {
    /** Answers `?search=TEXT` with a JSON list of sites. */
    url?: string;
    displaysitename?: boolean;
    displayimage?: boolean;
    displayalias?: boolean;
    displaycity?: boolean;
    displaycountry?: boolean;
    displayurl?: boolean;
    defaultimageurl?: string;
}

/** How a table answers: from the database, or from records kept in memory. */
export interface ConfiguredTableCaching {
    cachingStrategy?: 'eager' | 'lazy' | 'none';
    /** Milliseconds that an unused lazy table keeps its records. */
    lazyCacheLifetime?: number;
    debug?: boolean;
}

/** An entry that a configuration adds to the main menu. */
export interface ConfiguredMenuItem {
    type: string;
    url: string;
    /** One text for all languages, or one for each language code. */
    label: string | Record<string, string>;
    icon?: string;
}

/** What a packaged configuration sets. `CoreConfig` can change it while the app runs. */
export interface AppConfiguration {
    app_id: string;
    appname: string;
    versioncode: number;
    versionname: string;
    cache_update_frequency_usually: number;
    cache_update_frequency_often: number;
    cache_update_frequency_sometimes: number;
    cache_update_frequency_rarely: number;
    default_lang: string;
    languages: Record<string, string>;
    wsservice: string;
    demo_sites: Record<string, DemoAccount>;
    defaultZoomLevel: string;
    zoomlevels: Record<string, number>;
    customurlscheme: string;
    sites: ConfiguredSite[];
    multisitesdisplay: string;
    sitefindersettings: SiteFinderSettings;
    onlyallowlistedsites: boolean;
    skipssoconfirmation: boolean;
    forcedefaultlanguage: boolean;
    privacypolicy: string;
    notificoncolor: string;
    enableanalytics: boolean;
    enableonboarding: boolean;
    /** Where the HTML files and packages of courses run when the app runs in a browser. */
    framesorigin: string;
    forceColorScheme: string;
    forceLoginLogo: boolean;
    ioswebviewscheme: string;
    appstores: Record<string, string>;
    /** Where people get the usual edition of the app, when a site wants that one. */
    orvelaappurl?: string;
    wsrequestqueuelimit: number;
    wsrequestqueuedelay: number;
    calendarreminderdefaultvalue: number;
    toastDurations: Record<'short' | 'long' | 'sticky', number>;
    disableTokenFile: boolean;
    /** This is the enterprise edition of the app. */
    enterprise?: boolean;
    iabToolbarColors?: 'auto' | { background: string; text?: string };
    displayqronsitescreen?: boolean;
    displayqroncredentialscreen?: boolean;
    removeaccountonlogout?: boolean;
    iOSDefaultOpenFileAction?: string;
    disableUserTours?: boolean;
    disabledUserTours?: string[];
    databaseOptimizations?: ConfiguredTableCaching;
    databaseTableOptimizations?: Record<string, ConfiguredTableCaching>;
    customMainMenuItems?: ConfiguredMenuItem[];
}

export interface AppBuild {
    version: string;
    isProduction: boolean;
    isTesting: boolean;
    isDevelopment: boolean;
    lastCommitHash: string;
    /** Time of the last commit, in milliseconds since 1970: the same sources make the same build. */
    compilationTime: number;
}

/** The app's configuration, and what many features share. */
export class CoreConstants {
    /** Changed in place while the app runs: read it whenever a value is needed. */
    static readonly CONFIG: AppConfiguration = packaged.config;
    static readonly BUILD: Readonly<AppBuild> = { ...packaged.build, ...build };

    static readonly SECONDS_MINUTE = 60;
    static readonly SECONDS_DAY = 86400;
    static readonly MILLISECONDS_HOUR = 3600000;

    // Download states of files, packages, modules, sections and courses. They are stored.
    static readonly DOWNLOADED = 'zqCoreDownloaded';
    static readonly DOWNLOADING = 'zqCoreDownloading';
    static readonly NOT_DOWNLOADED = 'zqCoreNotDownloaded';
    static readonly OUTDATED = 'zqCoreOutdated';
    static readonly NOT_DOWNLOADABLE = 'zqCoreNotDownloadable';

    static readonly ICON_LOADING = 'hourglass';
    static readonly ICON_DOWNLOADING = 'cloud-download-outline';
    static readonly ICON_SYNC = 'sync';
    static readonly ICON_OUTDATED = 'refresh-circle';
    static readonly ICON_REFRESH = 'refresh';
    static readonly ICON_NOT_DOWNLOADED = 'cloud-download';
    static readonly ICON_DOWNLOADED = 'cloud-done';

    // Keys of the user's settings in the app's configuration table.
    static readonly SETTINGS_ZOOM_LEVEL = 'settings_zoom_level';
    static readonly SETTINGS_NOTIFICATION_SOUND = 'settings_notification_sound';
    static readonly SETTINGS_SEND_ON_ENTER = 'settings_send_on_enter';
    static readonly SETTINGS_RICH_TEXT_EDITOR = 'settings_rich_text_editor';
    static readonly SETTINGS_DEBUG_DISPLAY = 'settings_debug_display';
    static readonly SETTINGS_COLOR_SCHEME = 'settings_color_scheme';
    static readonly SETTINGS_ANALYTICS_ENABLED = 'settings_analytics_enabled';
    static readonly SETTINGS_SYNC_ONLY_ON_WIFI = 'settings_sync_only_on_wifi';

    static readonly FEATURE_GROUPS = MODULE_FEATURES.GROUPS;
    static readonly FEATURE_GROUPINGS = MODULE_FEATURES.GROUPINGS;
    static readonly FEATURE_MOD_INTRO = MODULE_FEATURES.MOD_INTRO;
    static readonly FEATURE_COMPLETION_TRACKS_VIEWS = MODULE_FEATURES.COMPLETION_TRACKS_VIEWS;
    static readonly FEATURE_GRADE_HAS_GRADE = MODULE_FEATURES.GRADE_HAS_GRADE;
    static readonly FEATURE_GRADE_OUTCOMES = MODULE_FEATURES.GRADE_OUTCOMES;
    static readonly FEATURE_BACKUP_ORVELA2 = MODULE_FEATURES.BACKUP_ORVELA2;
    static readonly FEATURE_SHOW_DESCRIPTION = MODULE_FEATURES.SHOW_DESCRIPTION;
    static readonly FEATURE_MOD_ARCHETYPE = MODULE_FEATURES.MOD_ARCHETYPE;
    static readonly FEATURE_MOD_PURPOSE = MODULE_FEATURES.MOD_PURPOSE;
    static readonly FEATURE_NO_VIEW_LINK = MODULE_FEATURES.NO_VIEW_LINK;

    static readonly MOD_ARCHETYPE_OTHER = 0;
    static readonly MOD_ARCHETYPE_RESOURCE = 1;

    static readonly MOD_PURPOSE_ASSESSMENT = 'assessment';
    static readonly MOD_PURPOSE_COLLABORATION = 'collaboration';
    static readonly MOD_PURPOSE_COMMUNICATION = 'communication';
    static readonly MOD_PURPOSE_CONTENT = 'content';
    static readonly MOD_PURPOSE_OTHER = 'other';

    static readonly RESOURCELIB_DISPLAY_AUTO = RESOURCE_DISPLAY.AUTO;
    static readonly RESOURCELIB_DISPLAY_EMBED = RESOURCE_DISPLAY.EMBED;
    static readonly RESOURCELIB_DISPLAY_FRAME = RESOURCE_DISPLAY.FRAME;
    static readonly RESOURCELIB_DISPLAY_OPEN = RESOURCE_DISPLAY.OPEN;
    static readonly RESOURCELIB_DISPLAY_DOWNLOAD = RESOURCE_DISPLAY.DOWNLOAD;
    static readonly RESOURCELIB_DISPLAY_POPUP = RESOURCE_DISPLAY.POPUP;

    static readonly LOGIN_SSO_CODE = LOGIN_TYPES.BROWSER;
    static readonly LOGIN_SSO_INAPP_CODE = LOGIN_TYPES.EMBEDDED_BROWSER;
    /** Where the data of a sign-in in the browser waits for its end, in the app's configuration table. */
    static readonly LOGIN_LAUNCH_DATA = 'login_launch_data';

    /** Stands for a site id where a path or an action belongs to no account. */
    static readonly NO_SITE_ID = 'no-site';
    /** An error with this message is not shown. */
    static readonly DONT_SHOW_ERROR = 'core.dont_show_error';

    static enableDevTools(): boolean {
        return !CoreConstants.BUILD.isProduction;
    }
}

/** The download state of a file, package, module, section or course. */
export type DownloadStatus =
    | typeof CoreConstants.DOWNLOADED
    | typeof CoreConstants.DOWNLOADING
    | typeof CoreConstants.NOT_DOWNLOADED
    | typeof CoreConstants.OUTDATED
    | typeof CoreConstants.NOT_DOWNLOADABLE;
