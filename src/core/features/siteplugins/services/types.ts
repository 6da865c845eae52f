import type { RemoteFileInfo } from '@core/services/file-helper';
import type { PluginKind } from '@core/site-protocol/site-plugins';

/** A plug-in of the site that brings something to the app. */
export interface SitePluginDescriptor {
    component: string;
    addon: string;
    version: string;
    /** JSON: the declarations by name. */
    handlers?: string;
    /** JSON: texts by language and key. */
    lang?: string;
    parsedHandlers?: Record<string, PluginHandlerDeclaration> | null;
    parsedLang?: Record<string, Record<string, string>> | null;
}

/** Yes or no, as different sites write it. */
type Flag = boolean | number | string;

/** One thing that a plug-in adds to the app. */
export interface PluginHandlerDeclaration {
    delegate: PluginKind;
    /** What gives its screen. */
    method?: string;
    /** What runs when it is registered. */
    init?: string;
    styles?: { url?: string; version?: number | string };
    /** `title` is one of the plug-in's own texts. */
    displaydata?: {
        title?: string;
        icon?: string;
        class?: string;
        /** "title": the block is only a title, which opens its content. */
        type?: string;
    };
    priority?: number;
    ptrenabled?: Flag;
    /** The component whose kind it is of, if that isn't the plug-in itself. */
    orvelacomponent?: string;
    /** What downloads call, each with the names of its parameters. */
    offlinefunctions?: Record<string, string[]>;

    // Courses.
    /** Whether it stands in the course's menu instead of having a tab. */
    ismenuhandler?: Flag;

    // Activities.
    nolinkhandlers?: boolean;
    supportedfeatures?: Record<string, unknown>;
    /** What gives the row in the course. */
    coursepagemethod?: string;
    downloadbutton?: boolean;
    manualcompletionalwaysshown?: boolean;
    isresource?: Flag;
    /** An expression for the names of updates that outdate a download. */
    updatesnames?: string;
    displayopeninbrowser?: Flag;
    displaydescription?: Flag;
    displayrefresh?: Flag;
    displayprefetch?: Flag;
    displaysize?: Flag;
    displaygrades?: Flag;

    // Course formats.
    canviewallsections?: boolean | null;
    displaycourseindex?: boolean | null;
    displaysectionselector?: boolean | null;

    // What the app notes of those without a screen of their own.
    methodTemplates?: PluginTemplate[];
    methodJSResult?: unknown;
    methodOtherdata?: Record<string, unknown>;
}

export interface PluginTemplate {
    id: string;
    html: string;
}

/** Only some people or courses have it. */
export interface PluginRestriction {
    users?: number[];
    courses?: number[];
}

/** What a plug-in answers on the site. */
export interface PluginContentResult {
    templates: PluginTemplate[];
    javascript?: string;
    otherdata: Record<string, unknown>;
    files?: RemoteFileInfo[];
    restrict?: PluginRestriction;
    disabled?: boolean;
    /** What its script has answered, once it ran. */
    jsResult?: unknown;
    /** Of the handler whose start has answered this. */
    handlerName?: string;
}

export interface RegisteredPluginHandler {
    plugin: SitePluginDescriptor;
    handlerSchema: PluginHandlerDeclaration;
    initResult: PluginContentResult | null;
}

export type ContentArguments = Record<string, unknown>;
