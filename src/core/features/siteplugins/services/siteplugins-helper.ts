import { Injectable } from '@angular/core';
import { CoreCompile } from '@core/features/compile/services/compile';
import { CoreCoursesProvider } from '@core/features/courses/services/courses';
import { CoreLang } from '@core/services/lang';
import { CoreSites } from '@core/services/sites';
import { CoreEvents } from '@core/singletons/events';
import { CoreLogger } from '@core/singletons/logger';
import { makeSingleton } from '@core/singletons/singletons';
import { allPromises } from '@core/utils/promises';
import type { PluginKind } from '@core/site-protocol/site-plugins';
import { type Declaration, registerMainMenuHandler } from './kinds/entries';
import { CoreSitePlugins } from './siteplugins';
import { parse } from './siteplugins/plugin-list';
import { downloadStyles, loadStyles } from './siteplugins/styles';
import type { PluginContentResult, PluginHandlerDeclaration, SitePluginDescriptor } from './types';

/** What a script answers when there is nothing for this user. */
const HANDLER_DISABLED = 'core_site_plugins_helper_handler_disabled';

/** A handler that only some courses have. It learns when the user gets into more of them. */
export interface CourseRestrictHandler {
    /** A new answer of the plug-in is on its way. */
    updatingInit?(): void;
    setInitResult(initResult: PluginContentResult | null): void;
}

interface CourseRestrictHandlerEntry {
    plugin: SitePluginDescriptor;
    handlerName: string;
    handlerSchema: PluginHandlerDeclaration;
    handler: CourseRestrictHandler;
}

/** Kinds that the app doesn't know have none: a plug-in can be newer than the app. */
const REGISTER_FUNCTIONS = {
    CoreMainMenuDelegate: 'registerMainMenuHandler',
} as const satisfies Partial<Record<PluginKind, keyof CoreSitePluginsHelperProvider>> as Partial<
    Record<PluginKind, 'registerMainMenuHandler'>
>;

/** Makes handlers of what the plug-ins of a site declare, so that the app treats them like its own. */
@Injectable({ providedIn: 'root' })
export class CoreSitePluginsHelperProvider {
    readonly courseRestrictHandlers: Record<string, CourseRestrictHandlerEntry> = {};

    private readonly logger = CoreLogger.getInstance('CoreSitePluginsHelperProvider');

    constructor() {
        CoreEvents.on(
            CoreCoursesProvider.EVENT_MY_COURSES_CHANGED,
            ({ siteId, added }: { siteId: string; added: number[] }) => {
                if (added.length && CoreSites.isCurrentSite(siteId)) {
                    void this.reloadCourseRestrictHandlers();
                }
            },
        );
    }

    /** Loads the plug-ins of the site that the user has just come to, and tells the app. */
    async loadSitePluginsOf(siteId: string, plugins: SitePluginDescriptor[]): Promise<void> {
        try {
            await this.loadSitePlugins(plugins);
        } catch (error) {
            this.logger.error('Some site plugins could not be loaded', error);
        } finally {
            CoreEvents.trigger(CoreEvents.SITE_PLUGINS_LOADED, {}, siteId);
        }
    }

    /** One that fails doesn't keep the others back. */
    async loadSitePlugins(plugins: SitePluginDescriptor[]): Promise<void> {
        Object.keys(this.courseRestrictHandlers).forEach(name => delete this.courseRestrictHandlers[name]);
        CoreSitePlugins.plugins = plugins;

        await allPromises(plugins.map(plugin => this.loadSitePlugin(plugin)));
    }

    async loadSitePlugin(plugin: SitePluginDescriptor): Promise<void> {
        this.logger.debug('Load site plugin:', plugin);
        plugin.parsedHandlers ??= plugin.handlers ? parse(plugin.handlers, 'handlers') : null;
        plugin.parsedLang ??= plugin.lang ? parse(plugin.lang, 'lang') : null;

        CoreSitePlugins.setPluginsLoaded(true);
        this.loadLangStrings(plugin);

        await allPromises(
            Object.entries(plugin.parsedHandlers ?? {}).map(([name, schema]) =>
                this.registerHandler(plugin, name, schema),
            ),
        );
    }

    loadLangStrings({ parsedLang, addon }: SitePluginDescriptor): void {
        for (const [language, strings] of Object.entries(parsedLang ?? {})) {
            CoreLang.addSitePluginsStrings(language, strings, this.getPrefixForStrings(addon));
        }
    }

    /** The keys of a plug-in's texts begin so. */
    getPrefixForStrings(addon: string): string {
        return `plugin.${addon}.`;
    }

    getPrefixedString(addon: string, key: string): string {
        return this.getPrefixForStrings(addon) + key;
    }

    async registerHandler(
        plugin: SitePluginDescriptor,
        handlerName: string,
        handlerSchema: PluginHandlerDeclaration,
    ): Promise<void> {
        // Without its looks it still works.
        void this.applyStyles(plugin, handlerName, handlerSchema);

        const initResult = await this.executeHandlerInit(plugin, handlerSchema);
        if (initResult?.disabled) {
            return;
        }

        const register = REGISTER_FUNCTIONS[handlerSchema.delegate];
        if (!register) {
            this.logger.warn('Ignore site plugin because the app does not know its kind', plugin, handlerSchema);

            return;
        }

        const uniqueName = this[register](plugin, handlerName, handlerSchema, initResult);
        if (uniqueName) {
            CoreSitePlugins.setSitePluginHandler(uniqueName, { plugin, handlerSchema, initResult });
        }
    }

    registerMainMenuHandler(...declaration: Declaration): string | undefined {
        return registerMainMenuHandler(this, ...declaration);
    }

    downloadStyles(
        plugin: SitePluginDescriptor,
        handlerName: string,
        handlerSchema: PluginHandlerDeclaration,
        siteId = CoreSites.getCurrentSiteId(),
    ): Promise<string> {
        return downloadStyles(CoreSitePlugins.getHandlerUniqueName(plugin, handlerName), handlerSchema, siteId);
    }

    loadStyles(
        plugin: SitePluginDescriptor,
        handlerName: string,
        fileUrl: string,
        cssCode: string,
        version?: number,
        siteId = CoreSites.getCurrentSiteId(),
    ): void {
        loadStyles(CoreSitePlugins.getHandlerUniqueName(plugin, handlerName), fileUrl, cssCode, version, siteId);
    }

    /** Nothing for a declaration that needs no start. */
    async executeHandlerInit(
        plugin: SitePluginDescriptor,
        { init }: PluginHandlerDeclaration,
    ): Promise<PluginContentResult | null> {
        return init ? this.executeMethodAndJS(plugin, init, true) : null;
    }

    /** Has a method answer, and runs its script. The answer is the current account's own. */
    async executeMethodAndJS(
        plugin: SitePluginDescriptor,
        method: string,
        isInit = false,
    ): Promise<PluginContentResult> {
        const siteId = CoreSites.getCurrentSiteId();
        const result = await CoreSitePlugins.getContent(
            plugin.component,
            method,
            {},
            { getFromCache: false, deleteCacheIfWSError: isInit },
            siteId,
        );

        if (!result.javascript || !CoreSites.isCurrentSite(siteId)) {
            return result;
        }

        const instance = { HANDLER_DISABLED };
        CoreCompile.injectLibraries(instance);
        Object.assign(instance, CoreSitePlugins.createDataForJS(result));

        result.jsResult = CoreCompile.executeJavascript(instance, result.javascript);
        result.disabled ||= result.jsResult === HANDLER_DISABLED;

        return result;
    }

    private async applyStyles(
        plugin: SitePluginDescriptor,
        handlerName: string,
        handlerSchema: PluginHandlerDeclaration,
    ): Promise<void> {
        const siteId = CoreSites.getCurrentSiteId();

        try {
            const cssCode = await this.downloadStyles(plugin, handlerName, handlerSchema, siteId);
            const { url = '', version } = handlerSchema.styles ?? {};
            if (cssCode && CoreSites.isCurrentSite(siteId)) {
                this.loadStyles(plugin, handlerName, url, cssCode, Number(version) || undefined, siteId);
            }
        } catch (error) {
            this.logger.error('Error loading the styles of a site plugin', error, plugin);
        }
    }

    /** Asks plug-ins that are for some courses only again, when the user has come into a new one. */
    async reloadCourseRestrictHandlers(): Promise<void> {
        const entries = Object.values(this.courseRestrictHandlers);
        if (!entries.length) {
            return;
        }

        await Promise.all(
            entries.map(async ({ plugin, handlerSchema, handler }) => {
                handler.updatingInit?.();

                try {
                    handler.setInitResult(await this.executeHandlerInit(plugin, handlerSchema));
                } catch (error) {
                    this.logger.error('Error reloading course restrict handler', error, plugin);
                }
            }),
        );

        CoreEvents.trigger(CoreEvents.SITE_PLUGINS_COURSE_RESTRICT_UPDATED, {});
    }
}

export const CoreSitePluginsHelper = makeSingleton(CoreSitePluginsHelperProvider);
